// Takes a picture of a page whenever something moved there, one at a time.

export interface Camera {
  /** Begins afresh, with a picture at once. */
  start(): void;
  stop(): void;
  /** Something may have changed on the page. */
  notice(): void;
}

const BETWEEN_PICTURES_MS = 40;
/** The race has the rest. */
const MOST_OF_THE_TIME = 0.4;
/** A page that nothing happens on must not be photographed for ever, whatever its browser takes for a change. */
const AFTER_SAME_PICTURE_MS = 1_000;
/** The browser forgets a picture that it was asked for while the page gave way to another. */
const FORGOTTEN_MS = 10_000;

export function createCamera(
  takePicture: () => Promise<Buffer>,
  onPicture: (picture: Buffer) => void,
): Camera {
  /** Raised at each start and stop: what was under way then is of no use any more. */
  let series = 0;
  let isBusy = false;
  let noticed = 0;
  let last: Buffer | undefined;

  async function takeAll(): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    const current = series;
    while (current === series && noticed > 0) {
      // Taking a picture draws the page once more, which is noticed as well.
      noticed = -1;
      const begunMs = performance.now();
      const picture = await Promise.race([takePicture().catch(() => undefined), pause(FORGOTTEN_MS)]);
      if (current !== series) return;
      noticed = Math.max(noticed, 0);
      const restMs = (performance.now() - begunMs) * (1 / MOST_OF_THE_TIME - 1);
      const isSame = !picture || last?.equals(picture);
      if (!isSame) onPicture((last = picture));
      await pause(isSame ? AFTER_SAME_PICTURE_MS : Math.max(BETWEEN_PICTURES_MS, restMs));
    }
    if (current === series) isBusy = false;
  }

  function reset(): void {
    series += 1;
    isBusy = false;
    noticed = 0;
    last = undefined;
  }

  function notice(): void {
    noticed += 1;
    void takeAll();
  }

  return {
    start() {
      reset();
      notice();
    },
    stop: reset,
    notice,
  };
}

const pause = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms, undefined).unref());
