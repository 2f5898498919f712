import { expect, test } from "vitest";
import { nextTenthMs } from "./card-content";
import { createCardSession } from "./card-session";
import { hearLiveFrame, STOPPED_CLOCK, sessionTimeAt } from "./clock";
import { formatTimer } from "./lap-time-texts";
import { createCarTimingState } from "./timing";

test("clocks show every tenth once, however unevenly the frames come", () => {
  const session = createCardSession();
  const lapStarts = [3.017, 3.051, 3.084];
  for (const [carIdx, lapStart] of lapStarts.entries())
    session.laps.carState.set(carIdx, { ...createCarTimingState(), lapStart });
  const cars = [...lapStarts.keys()];
  const shown = cars.map(() => new Set<string>());
  const steps: string[] = [];
  // Between 0 and 1, always the same ones.
  let seed = 7;
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647;

  const arrivals = Array.from({ length: 480 }, (_, frame) => 5 + frame / 16);
  let clock = STOPPED_CLOCK;
  let drawAt = 0;
  let frameAt = 0;
  for (let wallMs = 0; arrivals.length > 0; wallMs++) {
    if (wallMs >= frameAt) {
      clock = hearLiveFrame(clock, arrivals.shift()!, wallMs);
      frameAt = ((arrivals[0] ?? 0) - 5) * 1000 + random() * 60;
    }
    if (wallMs < drawAt) continue;
    const time = sessionTimeAt(clock, wallMs);
    for (const [carIdx, lapStart] of lapStarts.entries()) {
      const text = formatTimer(time - lapStart);
      const last = [...shown[carIdx]!].at(-1);
      if (text === last) continue;
      const stepS = Number(text) - Number(last ?? text);
      if (last && Math.abs(stepS - 0.1) > 0.01) steps.push(`${last} to ${text}`);
      shown[carIdx]!.add(text);
    }
    // A timer is never early, and often a little late.
    drawAt =
      wallMs +
      Math.ceil(Math.min(...cars.map((carIdx) => nextTenthMs(session, carIdx, time)))) +
      random() * 8;
  }
  expect(steps).toEqual([]);
  expect(shown.map(({ size }) => size > 290)).toEqual([true, true, true]);
});
