// The film's music. It plays at its own speed whatever a replay does, and is only moved when the film's clock jumps.

import { clamp } from "../scene/numbers";

const FADE_OUT_MS = 3000;

export interface IntroMusic {
  /** From this moment of the film on. */
  play(address: string, volume: number, positionMs: number): void;
  stop(options?: { rewinds?: boolean }): void;
  fadeOut(): void;
  readonly isFading: boolean;
}

export function createIntroMusic(): IntroMusic {
  const player = new Audio();
  player.preload = "auto";
  let fade = 0;
  /** A start waits for the file, and must not come after the stop that followed it. */
  let revision = 0;

  function cancelFade(): void {
    cancelAnimationFrame(fade);
    fade = 0;
  }

  function start(positionMs: number): void {
    const target = Math.max(0, positionMs) / 1000;
    if (target >= player.duration) {
      player.pause();
      player.currentTime = player.duration;
      return;
    }
    player.currentTime = target;
    player.play().catch((reason) => console.warn("[intro] The music does not play:", reason));
  }

  function stop({ rewinds = true } = {}): void {
    revision++;
    cancelFade();
    player.pause();
    if (rewinds && player.readyState > 0) player.currentTime = 0;
  }

  return {
    stop,
    play(address, volume, positionMs) {
      cancelFade();
      const own = ++revision;
      const url = new URL(address, location.href).href;
      if (player.src !== url) player.src = url;
      player.volume = clamp(volume);
      const askedAt = performance.now();
      const begin = () => own === revision && start(positionMs + performance.now() - askedAt);
      if (player.readyState >= HTMLMediaElement.HAVE_METADATA) begin();
      else player.addEventListener("loadedmetadata", begin, { once: true });
    },
    fadeOut() {
      cancelFade();
      if (player.paused) {
        stop();
        return;
      }
      const from = player.volume;
      const beganAt = performance.now();
      const step = (now: number) => {
        const share = clamp((now - beganAt) / FADE_OUT_MS);
        player.volume = from * (1 - share);
        if (share < 1) fade = requestAnimationFrame(step);
        else stop();
      };
      fade = requestAnimationFrame(step);
    },
    get isFading() {
      return fade !== 0;
    },
  };
}
