// Long preparations take turns with the graphics that share their page's thread, and with the page's own pictures.

const SLICE_MS = 8;
let beganAt = 0;

/** Between two steps: hands the thread over if this has taken it for long enough. */
export async function breathe(): Promise<void> {
  if (performance.now() - beganAt < SLICE_MS) return;
  await nextTask();
  beganAt = performance.now();
}

/** Work that says with each `yield` where it could be interrupted. */
export type Steps<Result = void> = Generator<void, Result>;

export async function inSlices<Result>(steps: Steps<Result>): Promise<Result> {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
    await breathe();
  }
}

/** Timers would wait for longer, and in hidden pages for a whole second. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
