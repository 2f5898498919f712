// Runs beside the panel's page and keeps the time of its player.

import type { TimerOrder } from "./clock";

const repeating = new Map<number, ReturnType<typeof setInterval>>();

addEventListener("message", ({ data }: MessageEvent<TimerOrder>) => {
  const { id } = data;
  if ("ends" in data) {
    clearInterval(repeating.get(id));
    repeating.delete(id);
  } else if (data.repeats) {
    repeating.set(
      id,
      setInterval(() => postMessage(id), data.ms),
    );
  } else setTimeout(() => postMessage(id), data.ms);
});
