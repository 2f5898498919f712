// Hears from the podium's pages whether they have the ceremony ready, and writes down what took them how long.

import type { PodiumPrepared } from "../../../contract/feed";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";
import { placeOf, preparationText } from "./film-report";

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

export function servePodiumFilm({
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
    log(`The podium ${placeOf(page)} ${succeeded ? summaryOf(timing) : `can't be shown: ${error}`}`);
  });
  feed.onGone(({ id }) => logged.delete(id));
}

function summaryOf(timing: PodiumPrepared["timing"]): string {
  const totalMs = STEPS.reduce((sum, step) => sum + (timing[step] ?? 0), 0);
  const { compositionMs: _, ...others } = timing;
  return `${preparationText(totalMs, others)}.`;
}
