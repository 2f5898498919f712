// The races of classes that drive together, against whole races of which everything is known.

import { beforeAll, describe, expect, test } from "vitest";
import type { LivePositionsRecord } from "../../../contract/positions";
import { SESSION_FLAG_BITS } from "../../../contract/telemetry";
import { createTimeline } from "../replay/timeline";
import { readSessionText } from "../simulator/session-text";
import { sessionDocument } from "../simulator/weekend/document";
import { telemetryAt, type View } from "../simulator/weekend/moment";
import { RACE } from "../simulator/weekend/session";
import { standingsAt } from "../simulator/weekend/timesheet";
import { type Weekend, weekendOf } from "../simulator/weekend/weekend";
import { limitToClass } from "./class-order";
import { createTiming } from "./timing";

interface Seen {
  time: number;
  whole: LivePositionsRecord;
  classes: Map<number, LivePositionsRecord>;
}

function follow(weekend: Weekend) {
  const race = weekend.session(RACE.num);
  const document = readSessionText(sessionDocument(weekend, race, 0, 1))!;
  const timing = createTiming();
  const timeline = createTimeline();
  const seen: Seen[] = [];
  const classIds = new Set(race.entries.map(({ carClass }) => carClass.id));
  for (let time = 0; time < race.wonAt! + 120; time += 0.5) {
    const telemetry = telemetryAt(race, time, { CamCarIdx: 1, SessionUniqueID: 1 } as View);
    timing.step(telemetry, document);
    timeline.record(telemetry, timing);
    const classes = new Map([...classIds].map((id) => [id, timing.positionsOfClass(id)]));
    seen.push({ time, whole: timing.positions(), classes });
  }
  return { race, seen, timeline };
}

describe.each<[string, () => Weekend]>([
  ["over laps", () => weekendOf(30)],
  ["against the clock, in three classes", () => weekendOf(24, undefined, true, true)],
])("a race %s", (_, weekend) => {
  let { race, seen, timeline } = {} as ReturnType<typeof follow>;
  beforeAll(() => {
    ({ race, seen, timeline } = follow(weekend()));
  });

  test("each class has its own winner, at the end of its own last lap", () => {
    const official = standingsAt(race, race.durationS).map(({ carIdx }) => carIdx);
    for (const carClassId of seen[0]!.classes.keys()) {
      const own = seen.map(({ time, classes }) => ({ time, ...classes.get(carClassId)! }));
      const won = own.find(({ meta }) => meta.isCheckered)!;
      const classOf = (carIdx: number) => race.entries[carIdx - 1]!.carClass.id;
      const winner = official.find((carIdx) => classOf(carIdx) === carClassId)!;
      expect(won.positions[0]).toMatchObject({ carIdx: winner, isFinished: true });
      const crossedAt = race.crossings.find(
        ({ carIdx, time }) => carIdx === winner && time >= race.wonAt!,
      )!.time;
      expect(Math.abs(won.time - crossedAt)).toBeLessThan(1);

      const white = own.filter(({ meta }) => meta.sessionFlags & SESSION_FLAG_BITS.white);
      expect(new Set(white.map(({ meta }) => meta.leaderLap))).toEqual(new Set([won.meta.leaderLap]));
      const { sessionLapsTotal, leaderLap, sessionLapsRemainEx } = own.findLast(
        ({ time }) => time < race.wonAt! - 200,
      )!.meta;
      if (race.seconds === undefined)
        expect([sessionLapsTotal, sessionLapsTotal - leaderLap + 1]).toEqual([
          won.meta.leaderLap,
          sessionLapsRemainEx,
        ]);
    }
  });

  test("a replay has the very same races", () => {
    const rows = ({ positions }: LivePositionsRecord) =>
      positions.flatMap(({ carIdx, pos, gapToLeader = -1, interval = -1 }) => [
        carIdx,
        pos,
        gapToLeader,
        interval,
      ]);
    for (const { time, classes } of seen.filter((_, at) => at % 100 === 0)) {
      const { positions, classRaces } = timeline.at(RACE.num, time)!;
      for (const [carClassId, live] of classes) {
        const replayed = limitToClass(positions, carClassId, classRaces);
        const worst = Math.max(...rows(live).map((value, at) => Math.abs(value - rows(replayed)[at]!)));
        expect(worst).toBeLessThan(0.01);
        const { isCheckered, leaderLap, sessionLapsTotal, sessionFlags } = live.meta;
        expect(replayed.meta).toMatchObject({ isCheckered, leaderLap, sessionLapsTotal, sessionFlags });
      }
    }
  });
});
