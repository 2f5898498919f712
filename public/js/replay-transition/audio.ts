// The sound of a transition: once for each, from its beginning, and never after the card has gone.

import type { ReplayTransitionState } from "../../../contract/feed";

/** A sound that starts later than this would run behind the picture. */
const LATEST_START_MS = 250;

export function createTransitionAudio(
  sound: HTMLAudioElement = new Audio(),
): (state: ReplayTransitionState | undefined) => void {
  let loadedUrl = "";
  /** The transition whose beginning has been heard or missed. */
  let judged: ReplayTransitionState["id"] | undefined;
  sound.loop = false;
  sound.preload = "auto";

  function stop(): void {
    sound.pause();
    sound.currentTime = 0;
  }

  return (state) => {
    const {
      enabled,
      audioEnabled,
      audioUrl = "",
      audioMode,
      volume,
    }: Partial<ReplayTransitionState["audio"]> = state?.audio ?? {};
    const direction = state?.kind === "live" ? "exit" : "entry";
    const isWanted =
      enabled !== false &&
      audioEnabled === true &&
      audioUrl !== "" &&
      (audioMode === "both" || audioMode === direction);
    sound.volume = Math.min(100, Math.max(0, Number(volume) || 0)) / 100;
    if (!isWanted || !state?.active) stop();
    if (isWanted && audioUrl !== loadedUrl) {
      stop();
      loadedUrl = audioUrl;
      sound.src = audioUrl;
      sound.load();
    }
    // A host that starts again counts its cards from the beginning.
    if (!state) judged = undefined;
    if (!state?.active || state.id === undefined || state.id === null || state.id === judged) return;
    judged = state.id;
    const isLate = state.serverTime - state.enterAt > LATEST_START_MS;
    if (!isWanted || state.phase !== "enter" || isLate) return;
    sound.currentTime = 0;
    sound.play().catch((error: Error) => {
      if (error.name !== "AbortError") console.warn("[replay] The sound was refused:", error.message);
    });
  };
}
