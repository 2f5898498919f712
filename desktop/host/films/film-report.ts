// How the log tells of a film that its pages have got ready.

import type { Page } from "../feed/feed";

export function placeOf({ target }: Pick<Page, "target">): string {
  return target === "game" ? "over the game" : "on the stream";
}

/** `steps`: what took how many milliseconds, each under a name such as "fontsMs". */
export function preparationText(totalMs: unknown, steps: Readonly<Record<string, unknown>>): string {
  const [slowest] = Object.entries(steps).sort(([, one], [, other]) => Number(other) - Number(one));
  const part = slowest ? `, of which ${slowest[0].replace(/Ms$/, "")} took ${slowest[1]} ms` : "";
  return `was ready after ${totalMs} ms${part}`;
}
