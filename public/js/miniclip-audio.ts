// The music under a short highlights reel. It runs on through every scene and closes with the reel. One that is longer than its
// music ends in silence.

import type { ReelPresentation } from "../../contract/feed";

/** Before the end of the reel, and when somebody ends it sooner. */
const FADES_MS = 3500;
const CUT_SHORT_MS = 500;
const STEP_MS = 40;

export function createMiniclipAudio(
  music: HTMLAudioElement = new Audio(),
): (reel: ReelPresentation | undefined) => void {
  let loadedUrl = "";
  let reelId: ReelPresentation["id"] | undefined;
  let playing: Promise<void> | undefined;
  let volume = 0;
  let silence = { atMs: Number.POSITIVE_INFINITY, fadeMs: FADES_MS };
  let fading: ReturnType<typeof setInterval> | undefined;
  music.preload = "auto";

  function pause(): void {
    clearInterval(fading);
    music.pause();
    playing = undefined;
  }

  function end(): void {
    pause();
    music.currentTime = 0;
    reelId = undefined;
  }

  function play(): void {
    const started = music.play();
    playing = started;
    clearInterval(fading);
    fading = setInterval(fade, STEP_MS);
    started.catch((error: Error) => {
      // The next state tries again, unless it already has: it would make the music jump.
      if (playing === started) playing = undefined;
      if (error.name !== "AbortError") console.warn("[miniclip audio]", error.message);
    });
  }

  function fade(): void {
    const share = (silence.atMs - performance.now()) / silence.fadeMs;
    music.volume = volume * Math.min(1, Math.max(0, share));
    if (share <= 0 && silence.fadeMs === CUT_SHORT_MS) end();
  }

  function placeAt(elapsedMs: unknown): void {
    const elapsedS = Math.max(0, Number(elapsedMs) || 0) / 1000;
    music.currentTime = elapsedS;
  }

  return (reel) => {
    const { audio, elapsedMs, leftMs = Number.POSITIVE_INFINITY } = reel ?? {};
    const { audioEnabled, audioUrl = "" } = audio ?? {};
    const isActive = reel?.active === true;
    if (!isActive) {
      const isEnding = silence.fadeMs === CUT_SHORT_MS;
      if (!playing) end();
      else if (!isEnding) silence = { atMs: performance.now() + CUT_SHORT_MS, fadeMs: CUT_SHORT_MS };
      return;
    }
    volume = Math.min(100, Math.max(0, Number(audio?.volume) || 0)) / 100;
    silence = { atMs: performance.now() + leftMs, fadeMs: FADES_MS };
    fade();
    if (audioEnabled !== true || audioUrl === "") {
      pause();
      return;
    }
    if (audioUrl !== loadedUrl || reel?.id !== reelId) {
      pause();
      loadedUrl = audioUrl;
      reelId = reel?.id;
      music.src = audioUrl;
      music.load();
      placeAt(elapsedMs);
    }
    if (reel?.paused) pause();
    // The browser would begin again with music that is over.
    else if (!playing && !(Number(elapsedMs) >= music.duration * 1000)) {
      placeAt(elapsedMs);
      play();
    }
  };
}
