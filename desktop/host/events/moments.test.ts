import { expect, test } from "vitest";
import type { LivePositionsRecord } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_FLAG_BITS as FLAG, LONGEST_STEP_S, TRACK_SURFACES } from "../../../contract/telemetry";
import { labelOf } from "../direction/clip-texts";
import { createKeyMoments, type KeyMoments } from "./moments";
import { createRaceWatch } from "./race-watch";

/** A look at the race: each one keeps what it does not change. Cars 21 to 29 are another class. */
interface Look {
  at: number;
  session?: number;
  order?: number[];
  state?: number;
  flags?: number;
  inPits?: number[];
  offTrack?: number[];
  damaged?: number[];
  /** Where on the lap each car is that is not at its half. */
  places?: Record<number, number>;
}

const CALM = { flags: 0, inPits: [], offTrack: [], damaged: [], places: {} };
const START: Required<Look> = { at: 90, session: 2, order: [1, 2, 3, 4, 5], state: 3, ...CALM };
const GREEN: Look = { at: 91, state: 4 };
const CAUTION = { flags: FLAG.caution };

function watch(looks: Look[], moments = createKeyMoments(), session: SessionInfoRecord = {}) {
  const race = createRaceWatch();
  let now = START;
  let watchedSince = START.at;
  for (const look of looks) {
    if (look.at - now.at > LONGEST_STEP_S) watchedSince = look.at;
    now = { ...now, ...look };
    const { at, session: sessionNum, order, state, flags, inPits, offTrack, damaged, places } = now;
    const positions = order.map((carIdx, i) => ({
      carIdx,
      pos: i + 1,
      carClassId: carIdx > 20 ? 2 : 1,
      lapDistPct: places[carIdx] ?? 0.5,
      isInPit: inPits.includes(carIdx),
      isOut: false,
      isFinished: false,
    }));
    const meta = {
      mode: "RACE",
      sessionNum,
      sessionTime: at,
      watchedSince,
      sessionState: state,
      sessionFlags: flags,
      leaderLap: 7,
      isCheckered: state > 4,
      trackHazard: { hazards: [] },
    };
    const live = { positions, meta } as unknown as LivePositionsRecord;
    const telemetry = {
      SessionUniqueID: 1,
      CarIdxTrackSurface: Array.from({ length: 64 }, (_, carIdx) =>
        offTrack.includes(carIdx) ? TRACK_SURFACES.OffTrack : TRACK_SURFACES.OnTrack,
      ),
      CarIdxSessionFlags: Array.from({ length: 64 }, (_, carIdx) =>
        damaged.includes(carIdx) ? FLAG.repair : 0,
      ),
    } as never;
    const timing = { positions: () => live, positionsOfClass: () => live };
    moments.follow(race.follow(telemetry, timing)[0]!, session);
  }
  return moments;
}

const told = ({ all }: KeyMoments) =>
  all.map(({ type, sessionTime, cars }) => `${type} ${sessionTime} ${cars.map(({ carIdx }) => carIdx)}`);

/** One look a second, from the first green on. */
const seconds = (from: number, until: number, look: Partial<Look> = {}): Look[] =>
  Array.from({ length: until - from + 1 }, (_, i) => ({ ...(i === 0 ? look : {}), at: from + i }));
const RUNNING = [START, GREEN, ...seconds(92, 199)];

test.each<[string, Look[], string[]]>([
  ["a pass that holds", seconds(200, 203, { order: [2, 1, 3, 4, 5] }), ["OVERTAKE 199.5 2,1"]],
  [
    "a pass that is answered at once",
    [...seconds(200, 202, { order: [2, 1, 3, 4, 5] }), ...seconds(203, 210, { order: [1, 2, 3, 4, 5] })],
    ["OVERTAKE 202.5 1,2"],
  ],
  [
    "two cars passed in one second, by two others",
    seconds(200, 203, { order: [1, 3, 4, 2, 5] }),
    ["OVERTAKE 199.5 3,2", "OVERTAKE 199.5 4,2"],
  ],
  [
    "a car that slows for the pits",
    [{ at: 200, order: [2, 1, 3, 4, 5] }, ...seconds(201, 210, { inPits: [1] })],
    [],
  ],
  [
    "a car that comes out of the pits",
    [{ at: 200, inPits: [3] }, { at: 201, inPits: [] }, ...seconds(202, 210, { order: [1, 2, 4, 3, 5] })],
    [],
  ],
  [
    "a faster class that comes through",
    [{ at: 200, order: [1, 21, 3, 4, 5] }, ...seconds(201, 210, { order: [1, 3, 21, 4, 5] })],
    [],
  ],
  [
    "an excursion that ends in the wall",
    [...seconds(200, 205, { offTrack: [3] }), ...seconds(206, 210, { offTrack: [], damaged: [3] })],
    ["INCIDENT 199.5 3"],
  ],
  [
    "two cars that collide, and a third one far away",
    [{ at: 200, offTrack: [3], places: { 3: 0.99, 4: 0.01 } }, ...seconds(201, 210, { offTrack: [3, 4, 5] })],
    ["INCIDENT 199.5 3,4", "INCIDENT 200.5 5"],
  ],
  [
    "a caution, behind which cars weave and close up, and the first half minute after it",
    [
      ...seconds(200, 209, CAUTION),
      ...seconds(210, 259, { offTrack: [5], order: [2, 1, 3, 4, 5] }),
      ...seconds(260, 269, { flags: 0 }),
      ...seconds(270, 289, { order: [1, 2, 3, 4, 5] }),
      ...seconds(290, 300, { order: [1, 2, 3, 5, 4] }),
    ],
    ["YELLOW 199.5 1", "RESTART 259.5 2", "OVERTAKE 289.5 5,4"],
  ],
  [
    "minutes that nobody saw",
    [{ at: 200, order: [2, 1, 3, 4, 5] }, ...seconds(500, 510, { order: [5, 4, 3, 1, 2], offTrack: [1] })],
    [],
  ],
  [
    "a start that is called off and given again at once",
    [
      { at: 200, state: 3 },
      { at: 201, state: 4 },
    ],
    ["START 201 1"],
  ],
  [
    "the flag, and what happens on the way home",
    [...seconds(200, 215, { state: 5 }), ...seconds(216, 220, { offTrack: [4] })],
    ["FINISH 199.5 1"],
  ],
])("moments: %s", (_, looks, expected) => {
  expect(told(watch([...RUNNING, ...looks]))).toEqual(["START 91 1", ...expected]);
});

test("a driver whose name no typeface can write goes by his number", () => {
  const Drivers = [{ CarIdx: 1, UserName: "王小明", CarNumber: "07" }];
  const { all } = watch(RUNNING, createKeyMoments(), { DriverInfo: { Drivers } });
  expect(labelOf({ ...all[0]!, type: "FINISH" }).params).toEqual({ driver: "#07" });
});

test("the next race starts a new list", () => {
  const moments = watch([...RUNNING, ...seconds(200, 210, { order: [2, 1, 3, 4, 5] })]);
  watch([{ ...START, session: 3 }, GREEN], moments);
  expect(told(moments)).toEqual(["START 91 1"]);
});

test("a recording adds only what nobody saw live", () => {
  const moments = watch([...RUNNING, ...seconds(200, 203, { order: [2, 1, 3, 4, 5] })]);
  const known = moments.all[1];
  const found = watch([
    { ...START, at: 90.5 },
    { ...GREEN, at: 91.4 },
    ...seconds(92, 149),
    ...seconds(150, 190, { offTrack: [4] }),
    ...seconds(191, 200),
    ...seconds(201, 209, { order: [2, 1, 3, 4, 5] }),
  ]);
  moments.add(found.all, { eventId: 1, sessionNum: 2 });
  expect(told(moments)).toEqual(["START 91 1", "INCIDENT 149.5 4", "OVERTAKE 199.5 2,1"]);
  expect(moments.all).toContain(known);
});

test("after a restart the newest moments are still the same ones, though the race is followed from before them", () => {
  const kept = watch([...RUNNING, ...seconds(200, 203, { order: [2, 1, 3, 4, 5] })]);
  const moments = createKeyMoments();
  moments.add(kept.all, kept.race!);
  moments.goOnFrom(watch(RUNNING).standing());
  expect(moments.all).toEqual(kept.all);
});
