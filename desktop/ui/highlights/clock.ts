// Time for the highlights player. Operators look at their streaming software while a reel runs, and browsers let the
// timers of a hidden page through once a second, later once a minute. Those of a worker keep time.

export interface Clock {
  now(): number;
  wait(ms: number): Promise<void>;
  /** Answers how to end it. */
  every(ms: number, tick: () => void): () => void;
}

/** What the worker is asked for. It answers the id each time the timer goes off. */
export type TimerOrder = { id: number; ms: number; repeats: boolean } | { id: number; ends: true };

export function createWorkerClock(): Clock {
  const worker = new Worker(new URL("clock-worker.js", import.meta.url), { type: "module" });
  const waiting = new Map<number, () => void>();
  let lastId = 0;
  worker.onmessage = ({ data: id }: MessageEvent<number>) => waiting.get(id)?.();

  function start(ms: number, repeats: boolean, goesOff: () => void): number {
    const id = ++lastId;
    waiting.set(id, goesOff);
    worker.postMessage({ id, ms, repeats } satisfies TimerOrder);
    return id;
  }
  return {
    now: () => Date.now(),
    wait: (ms) =>
      new Promise((resolve) => {
        const id = start(ms, false, () => {
          waiting.delete(id);
          resolve();
        });
      }),
    every(ms, tick) {
      const id = start(ms, true, tick);
      return () => {
        if (waiting.delete(id)) worker.postMessage({ id, ends: true } satisfies TimerOrder);
      };
    },
  };
}
