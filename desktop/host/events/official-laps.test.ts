import { expect, test } from "vitest";
import { followLaps, type LapBooks } from "./official-laps";
import type { RaceView } from "./race-watch";

const LAP_S = 90;

test.each<[string, { second?: number; isGone?: boolean }, number[]]>([
  ["whoever drives the very same time again", { second: LAP_S }, [1, 2]],
  ["a lap that is refused", {}, [1]],
  ["whoever has left at the line keeps his old time", { second: LAP_S, isGone: true }, [1]],
])("which laps have a time: %s", (_, { second, isGone = false }, expected) => {
  const books: LapBooks = new Map();
  for (let sessionTime = 1; sessionTime < 2.9 * LAP_S; sessionTime += 0.5) {
    const lapsComplete = Math.floor(sessionTime / LAP_S);
    // It comes a second after the line.
    const lastLapTime = [undefined, LAP_S, second][Math.floor((sessionTime - 1) / LAP_S)];
    const lapDistPct = isGone && lapsComplete === 2 ? -1 : (sessionTime / LAP_S) % 1;
    const live = {
      meta: { mode: "RACE", sessionTime },
      positions: [{ carIdx: 3, lapsComplete, lastLapTime, lapDistPct }],
    };
    followLaps(books, { live, isAfterHole: false } as unknown as RaceView);
  }
  expect(books.get(3)!.laps).toEqual(expected.map((lap) => ({ lap, time: LAP_S })));
});
