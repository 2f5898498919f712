import { expect, test } from "vitest";
import { readConfiguration } from "../configuration/shape";
import type { Feed } from "../feed/feed";
import { closePage, openPage } from "../regions/activities";
import { REGIONS_AT_START, type Regions } from "../regions/regions";
import type { Schedule } from "../regions/schedule";
import { serveIntroFilm } from "./intro-film";

const source = openPage(REGIONS_AT_START, 1, "intro", "obs");

test.each<[string, Regions, boolean]>([
  ["has the film to itself", REGIONS_AT_START, true],
  ["has it beside the stream", source, false],
  ["has it beside a source in another scene", closePage(source, 1, 0, true), false],
  ["has it to itself again", closePage(source, 1, 0), true],
])("the music plays over the game while that %s", (_, regions, isHeard) => {
  let settingsFor: (page: { target: string }) => { musicUrl: string };
  serveIntroFilm({
    feed: {
      keep: (_, compose) => (settingsFor = compose as never),
      on() {},
      onGreeted() {},
      onGone() {},
    } as Partial<Feed> as Feed,
    schedule: { regions } as Schedule,
    config: () => readConfiguration({}),
    log() {},
  });
  const heardOn = (target: string) => settingsFor({ target }).musicUrl !== "";
  expect([heardOn("game"), heardOn("obs")]).toEqual([isHeard, true]);
});
