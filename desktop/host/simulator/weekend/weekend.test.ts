import { expect, test } from "vitest";
import { telemetryAt } from "./moment";
import { TIMETABLE } from "./session";
import { standingsAt } from "./timesheet";
import { weekendOf } from "./weekend";

const weekend = weekendOf(30);
const view = { CamCarIdx: 1 } as Parameters<typeof telemetryAt>[2];

test.each(TIMETABLE)("$name: cars move smoothly and never backwards", ({ num }) => {
  const session = weekend.session(num);
  const stepS = 1 / 16;
  let before = telemetryAt(session, 0, view);
  for (let time = stepS; time < session.durationS; time += stepS) {
    const now = telemetryAt(session, time, view);
    for (const { carIdx } of session.entries) {
      const [from, to] = [before.CarIdxLapDistPct[carIdx]!, now.CarIdxLapDistPct[carIdx]!];
      if (from < 0 || to < 0) continue;
      const metres = (((to - from + 1.5) % 1) - 0.5) * 4980;
      // 84 metres a second is the top speed; passing in the wake adds a tenth.
      if (metres < -1e-6 || metres > 93 * stepS) {
        throw new Error(`Car ${carIdx} moved ${metres.toFixed(2)} m at ${time.toFixed(2)} s.`);
      }
    }
    before = now;
  }
});

test("official lap times are the times between two crossings of the line", () => {
  const race = weekend.session(2);
  const crossedAt: number[] = [];
  let checked = 0;
  let before = telemetryAt(race, 200, view);
  for (let time = 200.02; time < 900; time += 0.02) {
    const now = telemetryAt(race, time, view);
    for (const { carIdx } of race.entries) {
      if (now.CarIdxLastLapTime[carIdx] !== before.CarIdxLastLapTime[carIdx] && crossedAt[carIdx]) checked++;
      if (now.CarIdxLapDistPct[carIdx]! < before.CarIdxLapDistPct[carIdx]! - 0.5) {
        const lapS = time - crossedAt[carIdx]!;
        const official = telemetryAt(race, time + 1, view).CarIdxLastLapTime[carIdx]!;
        if (crossedAt[carIdx]) expect(Math.abs(official - lapS)).toBeLessThan(0.021);
        crossedAt[carIdx] = time;
      }
    }
    before = now;
  }
  expect(checked).toBeGreaterThan(150);
});

test("the winner drives all laps and the rest finish the one they are on", () => {
  const race = weekend.session(2);
  const result = standingsAt(race, race.durationS);
  expect(result[0]!.lapsComplete).toBe(32);
  expect(result.every(({ lapsComplete }) => lapsComplete <= 32)).toBe(true);
});
