// Whether viewers see this page. Streaming software also draws a source for its operator alone: in the preview of the next scene.

/** Told whenever it changes. Viewers see the page until the streaming software says otherwise. */
export function watchPreview(tell: (isPreviewed: boolean) => void): void {
  if (!globalThis.window) return;
  let told = false;
  function note(isPreviewed: boolean): void {
    if (isPreviewed !== told) tell((told = isPreviewed));
  }
  // Streaming software says so to the outer page alone.
  const outer = window.frameElement?.ownerDocument.defaultView ?? window;
  // Of a source that comes into view it only says whether it is on air too if it is. All others are in a preview.
  outer.addEventListener("obsSourceVisibleChanged", () => note(true));
  outer.addEventListener("obsSourceActiveChanged", (event) =>
    note((event as CustomEvent<{ active?: boolean }>).detail?.active === false),
  );
}
