// Hears from the podium's pages whether they have the ceremony ready, and writes down what took them how long.

import type { PodiumPrepared } from "../../../contract/feed";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";

/** One after the other; what else pages measure is part of the composition. */
const STEPS = [
  "frameLoadMs",
  "catalogMs",
  "flagsMs",
  "fontsMs",
  "assetsMs",
  "compositionMs",
  "anthemMs",
  "tagMs",
];

export function createPodiumDesk({
  feed,
  schedule,
  log,
}: {
  feed: Feed;
  schedule: Schedule;
  log(line: string): void;
}): void {
  /** By page: it says once more that it is ready when the ceremony begins. */
  const logged = new Map<number, string>();

  feed.on("PodiumPrepared", ({ eventId, error, timing }, page) => {
    if (page.client !== "podium") return;
    const succeeded = error === null;
    schedule.happen({ kind: "filmPrepared", item: "podium", eventId, page: page.id, succeeded });
    const line = `${eventId} ${error}`;
    if (logged.get(page.id) === line) return;
    logged.set(page.id, line);
    const place = page.target === "game" ? "over the game" : "on the stream";
    log(`The podium ${place} ${succeeded ? summaryOf(timing) : `can't be shown: ${error}`}`);
  });
  feed.onGone(({ id }) => logged.delete(id));
}

function summaryOf(timing: PodiumPrepared["timing"]): string {
  const totalMs = STEPS.reduce((sum, step) => sum + (timing[step] ?? 0), 0);
  const single = Object.entries(timing).filter(([step]) => step !== "compositionMs");
  const [slowest] = single.sort(([, one], [, other]) => other - one);
  const part = slowest ? `, of which ${slowest[0].replace(/Ms$/, "")} took ${slowest[1]} ms` : "";
  return `was ready after ${totalMs} ms${part}.`;
}
