import { expect, test } from "vitest";
import { readConfiguration } from "../configuration/shape";
import type { Audience } from "../feed/audience";
import type { Feed } from "../feed/feed";
import type { Schedule } from "../regions/schedule";
import { serveIntroFilm } from "./intro-film";

test("every page plays the music, so that each can take over, and one of them is heard", () => {
  let settingsFor: (audience: Partial<Audience>) => { musicUrl: string; musicVolume: number };
  serveIntroFilm({
    feed: {
      keep: (_, compose) => (settingsFor = compose as never),
      on() {},
      onGone() {},
    } as Partial<Feed> as Feed,
    schedule: {} as Schedule,
    config: () => readConfiguration({}),
    log() {},
  });
  const [named, other] = [
    settingsFor!({ target: "obs", sounds: ["intro"] }),
    settingsFor!({ target: "game" }),
  ];
  expect([named.musicVolume, other.musicVolume]).toEqual([70, 0]);
  expect(other.musicUrl).toBe(named.musicUrl);
});
