// The music under a short highlights reel. It runs on through every scene, and finds its place again after a pause.

import type { ReelPresentation } from "../../contract/feed";

/** Takes every state of the reels, and nothing when the host is lost. */
export function createMiniclipAudio(
  music: HTMLAudioElement = new Audio(),
): (reel: ReelPresentation | undefined) => void {
  let loadedUrl = "";
  let reelId: ReelPresentation["id"] | undefined;
  let playing: Promise<void> | undefined;
  music.loop = false;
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

  return (reel) => {
    const { audioEnabled, audioUrl = "", volume }: Partial<ReelPresentation["audio"]> = reel?.audio ?? {};
    const isActive = reel?.active === true;
    music.volume = Math.min(100, Math.max(0, Number(volume) || 0)) / 100;
    if (!isActive || audioEnabled !== true || audioUrl === "") {
      pause();
      if (isActive) return;
      music.currentTime = 0;
      reelId = undefined;
      return;
    }
    const elapsedS = Math.max(0, Number(reel.elapsedMs) || 0) / 1000;
    if (audioUrl !== loadedUrl || reel.id !== reelId) {
      pause();
      loadedUrl = audioUrl;
      reelId = reel.id;
      music.src = audioUrl;
      music.load();
      music.currentTime = elapsedS;
    }
    if (reel.paused) pause();
    else if (!playing) {
      music.currentTime = elapsedS;
      play();
    }
  };
}
