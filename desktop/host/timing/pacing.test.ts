import { expect, test } from "vitest";
import type { SessionInfoRecord } from "../../../contract/session-info";
import {
  MAX_CARS,
  SESSION_FLAG_BITS,
  SESSION_STATES,
  type Telemetry,
  TRACK_SURFACES,
} from "../../../contract/telemetry";
import { createTiming } from "./timing";

const OVAL_M = 2400;
const PACE_M_PER_S = 30;
const [CAUTION_AT, LANES_AT, GREEN_AT, ENDS_AT] = [30, 90, 200, 215];
const CARS = 12;

type MetresBehind = (place: number, time: number) => number;

/** In one line, and then two in each row, of which now one and now the other is a little ahead. */
const inTwoLanes: MetresBehind = (place, time) => {
  const row = Math.floor(place / 2) * 12 + (place % 2) * 3 * Math.sin(time / 3 + place);
  return mix(place * 12, row, (time - LANES_AT) / 10);
};
/** The first four stay on the inside, and everybody else goes to the outside. */
const inUnevenLanes: MetresBehind = (place, time) =>
  mix(place * 12, (place < 4 ? place : place - 4) * 12 + 1, (time - LANES_AT) / 10);
/** One car leaves its place between two moments, and is behind all others then. */
const fallingBack =
  (which: number, from: number, until: number): MetresBehind =>
  (place, time) => {
    const lostM = place === which ? mix(0, 170, (time - from) / (until - from)) : 0;
    return inTwoLanes(place, time) + lostM;
  };

function mix(from: number, to: number, share: number): number {
  return from + (to - from) * Math.max(0, Math.min(1, share));
}

function frameAt(time: number, metresBehind: MetresBehind, stopping?: number): Telemetry {
  const laps = Array.from(
    { length: CARS },
    (_, place) => 3 + (time * PACE_M_PER_S - metresBehind(place, time)) / OVAL_M,
  );
  const list = <Value>(none: Value, read: (laps: number, carIdx: number) => Value) =>
    Array.from({ length: MAX_CARS }, (_, carIdx) => (carIdx < CARS ? read(laps[carIdx]!, carIdx) : none));
  const isCaution = time >= CAUTION_AT && time < GREEN_AT;
  return {
    SessionNum: 0,
    SessionUniqueID: 1,
    SessionTime: time,
    SessionState: SESSION_STATES.racing,
    SessionFlags: isCaution ? SESSION_FLAG_BITS.caution : SESSION_FLAG_BITS.green,
    SessionLapsTotal: 99,
    CarIdxLap: list(-1, (each) => Math.floor(each) + 1),
    CarIdxLapCompleted: list(-1, Math.floor),
    CarIdxLapDistPct: list(-1, (each) => each % 1),
    CarIdxTrackSurface: list<number>(-1, () => TRACK_SURFACES.OnTrack),
    CarIdxOnPitRoad: list(false, (_, carIdx) => carIdx === stopping && time > 110 && time < 130),
    CarIdxPosition: list(0, () => 0),
  } as unknown as Telemetry;
}

const DOCUMENT: SessionInfoRecord = {
  WeekendInfo: { TrackLength: "2.40 km" },
  SessionInfo: { Sessions: [{ SessionNum: 0, SessionType: "Race" }] },
  DriverInfo: {
    Drivers: Array.from({ length: CARS }, (_, CarIdx) => ({
      CarIdx,
      UserName: `Driver ${"ABCDEFGHIJKL"[CarIdx]}xx`,
      CarNumber: String(CarIdx + 1),
      CarClassID: 1,
      CarClassEstLapTime: 45,
    })),
  },
};

const LINE_UP = "0 1 2 3 4 5 6 7 8 9 10 11";

test.each<[string, MetresBehind, orders: string[], stopping?: number]>([
  ["two lanes, side by side", inTwoLanes, [LINE_UP]],
  ["two lanes, one much longer than the other", inUnevenLanes, [LINE_UP]],
  ["one is sent to the tail of the line", fallingBack(2, 50, 80), [LINE_UP, "0 1 3 4 5 6 7 8 9 10 11 2"]],
  ["one falls back out of his lane", fallingBack(2, 110, 140), [LINE_UP, "0 1 3 4 5 6 7 8 9 10 11 2"]],
  ["the leader stops in the pits", fallingBack(0, 110, 116), [LINE_UP, "1 2 3 4 5 6 7 8 9 10 11 0"], 0],
])("behind the pace car: %s", (_, metresBehind, orders, stopping) => {
  const timing = createTiming();
  const told: string[] = [];
  for (let time = 0; time < GREEN_AT; time += 1 / 16) {
    timing.step(frameAt(time, metresBehind, stopping), DOCUMENT);
    const { positions } = timing.positions();
    const order = positions.map(({ carIdx }) => carIdx);
    const gaps = positions.flatMap(({ gapToLeader, isInPit }) => (isInPit ? [] : (gapToLeader ?? [])));
    // The tower has tenths, and nobody is to see a smaller one below a larger one.
    expect(gaps.find((gap, at) => gap < gaps[at - 1]! - 0.05)).toBeUndefined();
    if (told.at(-1) !== order.join(" ")) told.push(order.join(" "));
  }
  expect([told[0], told.at(-1)]).toEqual([orders[0], orders.at(-1)]);
  // A place is lost once, and never won back for a moment.
  expect(told.length).toBeLessThan(orders.length === 1 ? 2 : CARS + 1);
});

test("after the green flag a place is won by whoever leaves the car beside him behind", () => {
  const timing = createTiming();
  const passes: MetresBehind = (place, time) =>
    inTwoLanes(place, time) - (place === 1 ? mix(0, 16, (time - GREEN_AT) / 5) : 0);
  const ledBySecond: number[] = [];
  for (let time = 0; time < ENDS_AT; time += 1 / 16) {
    timing.step(frameAt(time, passes), DOCUMENT);
    if (timing.positions().positions[0]!.carIdx === 1) ledBySecond.push(time);
  }
  expect(ledBySecond[0]).toBeGreaterThan(GREEN_AT + 1);
  expect(ledBySecond.length / 16).toBeGreaterThan(ENDS_AT - GREEN_AT - 6);
});
