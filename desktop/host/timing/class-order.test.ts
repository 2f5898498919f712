// The races of two classes that drive together, against a whole race of which everything is known.

import { beforeAll, expect, test } from "vitest";
import type { LivePositions } from "../../../contract/positions";
import { SESSION_FLAG_BITS } from "../../../contract/telemetry";
import { createTimeline } from "../replay/timeline";
import { readSessionText } from "../simulator/session-text";
import { sessionDocument } from "../simulator/weekend/document";
import { telemetryAt, type View } from "../simulator/weekend/moment";
import { RACE } from "../simulator/weekend/session";
import { standingsAt } from "../simulator/weekend/timesheet";
import { weekendOf } from "../simulator/weekend/weekend";
import { limitToClass } from "./class-order";
import { createTiming } from "./timing";

const weekend = weekendOf(30);
const race = weekend.session(RACE.num);
const document = readSessionText(sessionDocument(weekend, race, 0, 1))!;
const [PROTOTYPES, TOURING] = [9101, 9102];

const timeline = createTimeline();
const seen: { time: number; whole: LivePositions; touring: LivePositions }[] = [];

beforeAll(() => {
  const timing = createTiming();
  for (let time = 0; time < race.durationS; time += 0.5) {
    const telemetry = telemetryAt(race, time, { CamCarIdx: 1, SessionUniqueID: 1 } as View);
    timing.step(telemetry, document);
    timeline.record(telemetry, timing);
    seen.push({ time, whole: timing.positions(), touring: timing.positionsOfClass(TOURING) });
  }
});

test("each class ends with its own winner, on a last lap of its own", () => {
  const winnerOf = (carClassId: number) =>
    standingsAt(race, race.durationS).find(
      ({ carIdx }) =>
        seen.at(-1)!.whole.positions.find((car) => car.carIdx === carIdx)?.carClassId === carClassId,
    )!;
  const [prototype, touring] = [PROTOTYPES, TOURING].map(winnerOf);
  const won = seen.find((moment) => moment.touring.meta.isCheckered)!;
  const wonByAnybody = seen.find(({ whole }) => whole.meta.isCheckered)!;
  expect(won.time).toBeGreaterThan(wonByAnybody.time + 10);
  expect(won.touring.positions[0]).toMatchObject({ carIdx: touring!.carIdx, isFinished: true });
  expect(wonByAnybody.whole.positions[0]).toMatchObject({ carIdx: prototype!.carIdx });

  const isWhite = ({ meta }: LivePositions) => (meta.sessionFlags & SESSION_FLAG_BITS.white) !== 0;
  const lastLaps = seen
    .filter((moment) => isWhite(moment.touring))
    .map((moment) => moment.touring.meta.leaderLap);
  expect(new Set(lastLaps)).toEqual(new Set([won.touring.meta.leaderLap]));
  const { sessionLapsTotal, leaderLap, sessionLapsRemainEx } = seen.at(-200)!.touring.meta;
  expect([sessionLapsTotal, sessionLapsTotal - leaderLap + 1]).toEqual([
    won.touring.meta.leaderLap,
    sessionLapsRemainEx,
  ]);
});

test("a replay has the very same race of a class", () => {
  for (const { time, touring } of seen.filter((_, at) => at % 50 === 0)) {
    const { positions, classRaces } = timeline.at(RACE.num, time)!;
    const replayed = limitToClass(positions, TOURING, classRaces);
    const rows = ({ positions }: LivePositions) =>
      positions.map(({ carIdx, pos, gapToLeader = -1, interval = -1 }) => [
        carIdx,
        pos,
        gapToLeader,
        interval,
      ]);
    rows(touring).forEach((row, at) => {
      for (const [column, value] of row.entries()) expect(rows(replayed)[at]![column]).toBeCloseTo(value, 2);
    });
    const { isCheckered, leaderLap, sessionLapsTotal, sessionFlags } = touring.meta;
    expect(replayed.meta).toMatchObject({ isCheckered, leaderLap, sessionLapsTotal, sessionFlags });
  }
});
