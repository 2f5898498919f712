// For work that must not hold up a frame. What takes seconds is done in pieces: pages and panel are answered in between, and frames
// wait their turn.

/** Shorter than the time between two frames, so that nobody notices. */
const SLICE_MS = 20;

/** Does the work piece by piece. `pause` is called each time before others have their turn. */
export async function inSlices(work: Iterable<unknown>, pause: () => void): Promise<void> {
  let sliceEndsMs = performance.now() + SLICE_MS;
  for (const _ of work) {
    if (performance.now() < sliceEndsMs) continue;
    pause();
    await new Promise(setImmediate);
    sliceEndsMs = performance.now() + SLICE_MS;
  }
}

const BETWEEN_FRAMES_MS = 20;

/** For what can wait. Pages that have just been sent a frame may need this very core to read it. */
export function betweenFrames(work: () => void): void {
  setTimeout(work, BETWEEN_FRAMES_MS).unref();
}

type Step = () => void | Promise<void>;

/** Takes one step after the other: at once, unless an earlier one takes its time. */
export function createQueue(): (step: Step) => void {
  const waiting: Step[] = [];
  let isBusy = false;

  function goOn(): void {
    while (!isBusy && waiting.length > 0) {
      const work = waiting.shift()!();
      if (!work) continue;
      isBusy = true;
      void work.finally(() => {
        isBusy = false;
        goOn();
      });
    }
  }

  return (step) => {
    waiting.push(step);
    goOn();
  };
}
