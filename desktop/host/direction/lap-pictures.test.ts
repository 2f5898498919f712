import { expect, test } from "vitest";
import type { LivePositionsRecord, Position } from "../../../contract/positions";
import { type Directing, NOTHING_ON_AIR, type Sight } from "./decision";
import { directLaps } from "./lap-pictures";

const LAP_S = 100;

/** Car 1 is on camera. Nobody else is on a lap that counts. */
function pictureNext(car: Partial<Position>, other: Partial<Position>, lastedS = 15) {
  const positions = [car, other].map((given, i) => ({
    ...{ carIdx: i + 1, isInPit: false, isOutLap: false, estTime: given.lapDistPct! * LAP_S },
    ...given,
  }));
  const live = { positions, meta: { mode: "QUALIFY" } } as unknown as LivePositionsRecord;
  const state: Directing = { ...NOTHING_ON_AIR, shot: { carIdx: 1, group: "TV1", since: 0 } };
  const sight = { now: lastedS, live, cameras: [{ GroupNum: 1, GroupName: "TV1" }], mix: {}, flyers: [] };
  return directLaps(state, sight as unknown as Sight)?.carIdx;
}

test.each<[string, Parameters<typeof pictureNext>, number | undefined]>([
  [
    "whoever has just ended his lap, while others come out",
    [{ lapDistPct: 0.03 }, { lapDistPct: 0.3, isOutLap: true }],
    undefined,
  ],
  ["one whose time has been seen", [{ lapDistPct: 0.07 }, { lapDistPct: 0.3, isOutLap: true }], 2],
  ["one who has stopped behind the line", [{ lapDistPct: 0.03 }, { lapDistPct: 0.3 }, 30], 2],
])("in qualifying the next picture after %s", (_, looks, expected) => {
  expect(pictureNext(...looks)).toBe(expected);
});
