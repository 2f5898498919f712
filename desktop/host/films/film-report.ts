// How the log tells of a film that its pages have got ready, or have not.

import type { Page } from "../feed/feed";
import type { Schedule } from "../regions/schedule";

export function placeOf({ target }: Pick<Page, "target">): string {
  return target === "game" ? "over the game" : "on the stream";
}

/** `steps`: what took how many milliseconds, each under a name such as "fontsMs". */
export function preparationText(totalMs: unknown, steps: Readonly<Record<string, unknown>>): string {
  const [slowest] = Object.entries(steps).sort(([, one], [, other]) => Number(other) - Number(one));
  const part = slowest ? `, of which ${slowest[0].replace(/Ms$/, "")} took ${slowest[1]} ms` : "";
  return `was ready after ${totalMs} ms${part}`;
}

/** Pages say why they can't show a film. One that hangs says nothing. */
export function tellOfLateFilms(schedule: Schedule, log: (line: string) => void): void {
  schedule.onLateFilm(({ item, target }) =>
    log(`The ${item} ${placeOf({ target })} can't be shown: its page was not ready in time.`),
  );
}
