// A film of many small motions on one time axis. All are laid out beforehand and stand still; then the film can be put to any
// moment, and plays on from there without a script.

export interface Score {
  /** It holds its first value until then, and its last one afterwards. */
  track(element: Element | null, property: AnimatedProperty, keyframes: readonly Keyframe[]): void;
  /** Plays from that moment on, or shows it when the speed is 0. Whether anything had to be moved. */
  play(elapsedMs: number, speed: number): boolean;
  clear(): void;
}

/** Its easing leads to the next one. */
export type Keyframe = readonly [atMs: number, value: string | number, easing?: string];
type AnimatedProperty = "opacity" | "transform" | "clipPath" | "visibility" | "color" | "--slat";

/** A film that plays is left alone as long as nobody can see the difference. */
const DRIFT_MS = 100;

export function createScore(): Score {
  const motions: Animation[] = [];
  let playing = { elapsedMs: 0, atMs: 0, speed: 0 };

  return {
    track(element, property, keyframes) {
      if (!element) return;
      const [from] = keyframes[0]!;
      const lastsMs = Math.max(1, keyframes.at(-1)![0] - from);
      const motion = element.animate(
        keyframes.map(([atMs, value, easing = "linear"]) => ({
          offset: Math.min(1, (atMs - from) / lastsMs),
          [property]: value,
          easing,
        })),
        // A motion that stops at its very end may be a hair's breadth short of it, and a step would never be taken.
        { delay: from, duration: lastsMs, endDelay: 100, fill: "both" },
      );
      motion.pause();
      motions.push(motion);
    },

    play(elapsedMs, speed) {
      const nowMs = performance.now();
      const expectedMs = playing.elapsedMs + (nowMs - playing.atMs) * playing.speed;
      if (speed > 0 && speed === playing.speed && Math.abs(expectedMs - elapsedMs) < DRIFT_MS) return false;
      playing = { elapsedMs, atMs: nowMs, speed };
      // A common start keeps them together, and one that is over does not begin again.
      const now = Number(document.timeline.currentTime);
      for (const motion of motions) {
        if (speed === 0) {
          motion.pause();
          motion.currentTime = elapsedMs;
        } else {
          motion.playbackRate = speed;
          motion.startTime = now - elapsedMs / speed;
        }
      }
      return true;
    },

    clear() {
      for (const motion of motions.splice(0)) motion.cancel();
      playing = { elapsedMs: 0, atMs: 0, speed: 0 };
    },
  };
}
