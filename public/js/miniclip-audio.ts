// The music under a short highlights reel. It runs on through every scene and stops with the reel. One that is longer than its
// music ends in silence.

import type { ReelPresentation } from "../../contract/feed";

export function createMiniclipAudio(
  music: HTMLAudioElement = new Audio(),
): (reel: ReelPresentation | undefined) => void {
  let loadedUrl = "";
  let reelId: ReelPresentation["id"] | undefined;
  let playing: Promise<void> | undefined;
  music.preload = "auto";

  function pause(): void {
    music.pause();
    playing = undefined;
  }

  function play(): void {
    const started = music.play();
    playing = started;
    started.catch((error: Error) => {
      // The next state tries again, unless it already has: it would make the music jump.
      if (playing === started) playing = undefined;
      if (error.name !== "AbortError") console.warn("[miniclip audio]", error.message);
    });
  }

  function placeAt(elapsedMs: unknown): void {
    const elapsedS = Math.max(0, Number(elapsedMs) || 0) / 1000;
    music.currentTime = elapsedS;
  }

  return (reel) => {
    const { audio, elapsedMs } = reel ?? {};
    const { audioEnabled, audioUrl = "", volume } = audio ?? {};
    music.volume = Math.min(100, Math.max(0, Number(volume) || 0)) / 100;
    if (reel?.active !== true) {
      pause();
      music.currentTime = 0;
      reelId = undefined;
      return;
    }
    if (audioEnabled !== true || audioUrl === "") {
      pause();
      return;
    }
    if (audioUrl !== loadedUrl || reel.id !== reelId) {
      pause();
      loadedUrl = audioUrl;
      reelId = reel.id;
      music.src = audioUrl;
      music.load();
      placeAt(elapsedMs);
    }
    if (reel.paused) pause();
    // The browser would begin again with music that is over.
    else if (!playing && !(Number(elapsedMs) >= music.duration * 1000)) {
      placeAt(elapsedMs);
      play();
    }
  };
}
