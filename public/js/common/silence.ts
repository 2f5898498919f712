// Whether this page can be heard: a browser's tab may play nothing until somebody has clicked in it.

const ASKS_AGAIN_MS = 1000;

/** Told whenever it changes, and first when the page turns out to be silent. */
export function watchSilence(tell: (isSilent: boolean) => void): void {
  let told = false;
  const context = new AudioContext();
  const asking = setInterval(ask, ASKS_AGAIN_MS);
  context.onstatechange = ask;

  function ask(): void {
    const isSilent = context.state !== "running";
    if (!isSilent) {
      clearInterval(asking);
      context.onstatechange = null;
      void context.close();
    } else if (navigator.userActivation?.hasBeenActive !== false) {
      // It answers with a change of its state, or not at all.
      void context.resume();
    }
    if (isSilent !== told) tell((told = isSilent));
  }
}
