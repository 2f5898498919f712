// Over the game, the operator may use a mirrored page or drag its window. The page itself is elsewhere, so that what
// mouse and keyboard do here goes to the host.
import type { MirrorInput, MouseUse } from "../../contract/feed";

/** Gives the function that says what the mouse is for from now on. */
export function watchHands(send: (input: MirrorInput) => void): (use: MouseUse | undefined) => void {
  let use: MouseUse | undefined;
  let grabbed: { x: number; y: number } | undefined;

  function on<Name extends keyof WindowEventMap>(name: Name, act: (event: WindowEventMap[Name]) => void) {
    const listener = (event: WindowEventMap[Name]) => {
      if (!use) return;
      // Else a picture would be dragged out of the window, or the page's menu would open.
      event.preventDefault();
      act(event);
    };
    addEventListener(name, listener, { passive: false });
  }

  const place = (event: MouseEvent) => ({
    x: event.clientX / innerWidth,
    y: event.clientY / innerHeight,
    modifiers: modifiersOf(event),
  });
  const mouse = (action: "move" | "press" | "release", button: number, event: MouseEvent) => {
    if (use === "usesPage") send({ kind: "mouse", action, ...place(event), button, clicks: event.detail });
  };

  on("mousedown", (event) => {
    focus();
    grabbed = inRealPixels(event);
    mouse("press", event.button, event);
  });
  on("mouseup", (event) => {
    grabbed = undefined;
    mouse("release", event.button, event);
  });
  on("mousemove", (event) => {
    mouse("move", heldButton(event), event);
    if (use !== "movesWindow" || !grabbed) return;
    const now = inRealPixels(event);
    send({ kind: "drag", right: now.x - grabbed.x, down: now.y - grabbed.y });
    grabbed = now;
  });
  on("contextmenu", () => {});
  on("wheel", (event) => {
    if (use === "usesPage") send({ kind: "wheel", ...place(event), right: event.deltaX, down: event.deltaY });
  });
  for (const [name, action] of [
    ["keydown", "press"],
    ["keyup", "release"],
  ] as const) {
    addEventListener(name, (event) => {
      // The paste that follows brings the text itself: the page has no way to the operator's clipboard.
      const isPaste = (event.ctrlKey || event.metaKey) && event.code === "KeyV";
      if (use !== "usesPage" || isPaste) return;
      event.preventDefault();
      const { key, code, keyCode } = event;
      send({ kind: "key", action, key, code, keyCode, modifiers: modifiersOf(event) });
    });
  }
  addEventListener("paste", ({ clipboardData }) => {
    const text = clipboardData?.getData("text/plain");
    if (use === "usesPage" && text) send({ kind: "paste", text });
  });

  return (next) => {
    if (next === use) return;
    use = next;
    grabbed = undefined;
    if (use) document.body.dataset["mouse"] = use;
    else delete document.body.dataset["mouse"];
  };
}

function modifiersOf({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent): number {
  return (altKey ? 1 : 0) + (ctrlKey ? 2 : 0) + (metaKey ? 4 : 0) + (shiftKey ? 8 : 0);
}

function heldButton({ buttons }: MouseEvent): number {
  return buttons & 1 ? 0 : buttons & 4 ? 1 : buttons & 2 ? 2 : -1;
}

/** On the screen, not in the window: that moves along. */
const inRealPixels = ({ screenX, screenY }: MouseEvent) => ({
  x: Math.round(screenX * devicePixelRatio),
  y: Math.round(screenY * devicePixelRatio),
});
