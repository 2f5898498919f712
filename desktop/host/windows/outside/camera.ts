// Takes a picture of a page whenever something moved there, one at a time.

export interface Camera {
  /** Something may have changed on the page. */
  notice(): void;
  watch(on: boolean): void;
}

const BETWEEN_PICTURES_MS = 40;
/** A page that nothing happens on must not be photographed for ever, whatever its browser takes for a change. */
const AFTER_SAME_PICTURE_MS = 1000;

export function createCamera(
  takePicture: () => Promise<Buffer>,
  onPicture: (picture: Buffer) => void,
): Camera {
  let isWatching = false;
  let last: Buffer | undefined;
  let isBusy = false;
  let noticed = 0;

  async function takeAll(): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    while (isWatching && noticed > 0) {
      // Taking a picture draws the page once more, which is noticed as well.
      noticed = -1;
      const picture = await takePicture().catch(() => undefined);
      noticed = Math.max(noticed, 0);
      const isSame = !picture || last?.equals(picture);
      if (!isSame && isWatching) onPicture((last = picture));
      await new Promise((resolve) =>
        setTimeout(resolve, isSame ? AFTER_SAME_PICTURE_MS : BETWEEN_PICTURES_MS),
      );
    }
    isBusy = false;
  }

  return {
    notice() {
      noticed += 1;
      void takeAll();
    },
    watch(on) {
      isWatching = on;
      last = undefined;
      noticed = on ? 1 : 0;
      void takeAll();
    },
  };
}
