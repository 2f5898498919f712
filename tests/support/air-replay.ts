// What viewers see in place of the live race: the simulator's replay with what was on air then, a clip, or a recording that is scanned.

import { type Region, type RegionItem, regionOf, type Target } from "../../contract/regions";
import type { Telemetry } from "../../contract/telemetry";
import type { Newsroom } from "../../desktop/host/events/newsroom";
import { pitListFor } from "../../desktop/host/events/pit-feed";
import type { Picture } from "../../desktop/host/regions/playback";
import type { Schedule } from "../../desktop/host/regions/schedule";
import { createCornerWatch } from "../../desktop/host/replay/corner";
import { itemsIn } from "../../desktop/host/replay/replay";
import type { Graphic } from "./air-pages";
import { isInCorner, lapPctAt, type Race, SESSION_INFO } from "./air-race";
import type { Road } from "./air-road";
import { SQUARE_CIRCUIT } from "./square-circuit";

export type Replay = ReturnType<typeof openReplay>;
type Card = ReturnType<Newsroom["replayed"]>[number];

/** So far behind the live race. */
const REPLAYED_S = 15;
const CLOCK = { paused: false, speed: 1 };

const corners = createCornerWatch(async () => SQUARE_CIRCUIT);
corners.follow({ WeekendInfo: { TrackID: SQUARE_CIRCUIT.id } });

/** The story says what it shows, and the host follows it. */
export function openReplay(race: Race) {
  const timeThen = () => race.now.time - REPLAYED_S;

  const replay = {
    picture: "live" as Picture,
    /** What the replayed moment shows; null where the host never saw it. */
    stored: [] as readonly Graphic[] | null,
    /** Of that, what the regions that follow the replay have to show. */
    onAir: new Map<RegionItem, unknown>(),
    /** A reel, or a scan of the recording, has the whole picture. */
    isScanning: false,
    /** The director shows a replay. */
    isTapeWorked: false,

    cutTo(picture: Picture): void {
      replay.picture = picture;
      if (picture === "live") replay.onAir = new Map();
    },
    /** As a page sees it. */
    shows(item: Graphic): boolean {
      if (item === "corner") return replay.stored !== null && isInCorner(timeThen());
      return replay.stored?.includes(item) === true;
    },

    /** Its next frame. What was on air then has its place before pages hear of it. */
    follow(schedule: Schedule, newsroom: Newsroom, { feed }: Road): void {
      const following = schedule.following();
      const then = race.liveAt(timeThen());
      const cards = replay.stored
        ? following.flatMap((region) => newsroom.replayed(region, then, SESSION_INFO, CLOCK))
        : [];
      replay.onAir = onAirIn(following, cards);
      schedule.followReplayedMoment();
      for (const { region, kind, data } of cards) {
        const compose = ({ target }: { target: Target }) =>
          kind === "PitstopShow" ? pitListFor(target, data, schedule.regions) : data;
        feed.send(kind, compose as never, (page) => page.region === region);
      }
    },
  };

  function onAirIn(following: readonly Region[], cards: readonly Card[]): Map<RegionItem, unknown> {
    const { stored } = replay;
    const items = (stored ?? []).filter((item) => following.includes(regionOf(item)));
    const onAir = new Map<RegionItem, unknown>(items.map((item) => [item, { active: true }]));
    if (stored && following.includes("right")) {
      const frame = { CamCarIdx: 0, CarIdxLapDistPct: [lapPctAt(timeThen())] };
      onAir.set("corner", corners.at(frame as unknown as Telemetry));
    }
    for (const item of cards.flatMap(itemsIn)) onAir.set(item as RegionItem, { active: true });
    return onAir;
  }

  return replay;
}
