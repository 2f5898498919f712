// The host of the random stories: the parts of it that bring graphics on air, with the operator's settings and what the panel hears.

import { expect } from "vitest";
import type { AirTimes } from "../../contract/bridge";
import type { Configuration } from "../../contract/configuration";
import { BLOCKING_ITEMS, type RegionItem } from "../../contract/regions";
import { type Change, inOrder } from "../../desktop/host/configuration/changes";
import { readConfiguration } from "../../desktop/host/configuration/shape";
import { createNewsroom } from "../../desktop/host/events/newsroom";
import { serveIntroFilm } from "../../desktop/host/films/intro-film";
import { stageOf } from "../../desktop/host/regions/programme";
import { showsPlayerClassOnly } from "../../desktop/host/regions/region-config";
import { createSchedule, type Schedule } from "../../desktop/host/regions/schedule";
import type { SessionEnd } from "../../desktop/host/regions/showings";
import type { RegionEvent } from "../../desktop/host/regions/steps";
import { createLivePointsCard } from "../../desktop/host/results/live-points-on-air";
import type { StandIn } from "./air-pages";
import { type Race, SESSION_INFO } from "./air-race";
import type { Replay } from "./air-replay";
import type { Road } from "./air-road";

export type Host = ReturnType<typeof openHost>;

/** Whatever decides what viewers see. */
export interface OnAir {
  race: Race;
  road: Road;
  replay: Replay;
  host: Host;
}

interface Surroundings extends Omit<OnAir, "host"> {
  /** The race calls for these graphics, and nobody at the panel. */
  hearCall(items: readonly RegionItem[]): void;
}

const TABLE_S = 8;

export function openHost(surroundings: Surroundings) {
  const { race, road, replay } = surroundings;
  let config = settingsAtFirst();
  /** As the panel has heard it. */
  let air: AirTimes = {};
  let parts = start();

  function start(): Parts {
    const started = startParts(surroundings, () => config);
    started.schedule.onAirChange((times) => {
      air = times;
    });
    return started;
  }

  return {
    get config() {
      return config;
    },
    get schedule() {
      return parts.schedule;
    },
    get air() {
      return air;
    },
    change(change: Change) {
      if (!change.ok) throw new Error(change.error);
      const before = config;
      config = change.config;
      parts.schedule.happen({ kind: "settings", before });
      road.feed.refresh("InformationDisplay");
    },
    /** For every live frame. */
    followRace() {
      const { newsroom, livePointsCard } = parts;
      const { camCarIdx, beganAt } = race.now;
      newsroom.follow();
      livePointsCard.follow(beganAt);
      if (road.camCarIdx !== camCarIdx) road.tellCamera(camCarIdx);
    },
    followReplay: () => replay.follow(parts.schedule, parts.newsroom, road),
    endSession(by: SessionEnd) {
      parts.schedule.happen({ kind: "sessionEnded", by });
      road.tellCamera(-1);
      if (by !== "next") road.feed.startSession();
      if (by === "restarted") parts.schedule.turns.takeUp([]);
    },
    takeFilm({ item, id: page }: StandIn, { eventId, lastsMs }: { eventId: string; lastsMs: number }) {
      const film = { kind: "filmPrepared", item, page, succeeded: true } as const;
      parts.schedule.happen(item === "intro" ? { ...film, lastsMs } : { ...film, eventId });
    },

    /** It goes on with what it has kept. */
    restart() {
      const turns = structuredClone([...parts.schedule.turns.parts()]);
      parts.schedule.stop();
      road.breakOff();
      air = {};
      parts = start();
      parts.schedule.turns.takeUp(turns);
    },
  };
}

type Parts = ReturnType<typeof startParts>;

function startParts({ race, road, replay, hearCall }: Surroundings, config: () => Configuration) {
  const { feed } = road;
  const schedule: Schedule = createSchedule(feed, () => ({
    config: config(),
    session: race.now.isRunning ? stageOf(race.live()) : undefined,
    hasCars: race.now.isRunning,
    isReplayBlank: replay.stored === null && schedule.following().length > 0,
    isTakenOff: () => replay.isScanning,
    isTapeWorked: replay.isTapeWorked,
    replayed: replay.onAir,
  }));
  const happen = (event: RegionEvent) => {
    if (event.kind === "show") hearCall(event.items);
    schedule.happen(event);
  };
  /** What comes by itself goes through here. */
  const watched: Schedule = Object.create(schedule, { happen: { value: happen } });
  const newsroom = createNewsroom({
    feed,
    schedule: watched,
    raceLog: race.log,
    config,
    session: () => SESSION_INFO,
    bestLapDriverOf: () => undefined,
    isReplayBlank: () => replay.stored === null,
    viewOf: (region) => ({
      live: race.live(),
      carClassId: showsPlayerClassOnly(config(), region) ? 1 : undefined,
    }),
  });
  const livePointsCard = createLivePointsCard({
    feed,
    schedule: watched,
    config,
    live: race.live,
    momentOf: () => expect.unreachable(),
  });
  serveIntroFilm({ feed, schedule, config, log() {} });
  for (const item of BLOCKING_ITEMS) schedule.provide(item, () => ({ ready: {} }));
  schedule.provide("livepoints", ({ byHand }) =>
    byHand || livePointsCard.isDue() ? { ready: {} } : { refused: "show.nothingToShow" },
  );
  return { schedule, newsroom, livePointsCard };
}

function settingsAtFirst(): Configuration {
  const isOnAtFirst = { drsEnable: { game: true, obs: true } };
  const config = inOrder(readConfiguration({ regions: { top: { items: isOnAtFirst } } }));
  for (const table of ["championship", "pointsbyround", "raceresults"] as const)
    config[table].showDuration = TABLE_S;
  config.championship.startAfter = "raceresults";
  return config;
}
