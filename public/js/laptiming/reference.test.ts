import { expect, test } from "vitest";
import type { SectorData, SectorTimes } from "../../../contract/positions";
import { createLapBests, recordLap, recordSector } from "./bests";
import {
  bestSessionSectors,
  findBestLapCarIdx,
  type LapReferenceContext,
  referenceDelta,
  referenceLeaderLapTime,
  referenceTime,
} from "./reference";

const lapsOf = (...laps: [number, number][]) => new Map(laps);

test.each<[string, LapReferenceContext, number, number | null]>([
  [
    "the host names it",
    { serverBestLap: { time: 91.2, carIdx: 4 }, personalBestLap: lapsOf([7, 90.8]) },
    4,
    91.2,
  ],
  [
    "equal times: who was entered first",
    { personalBestLap: lapsOf([7, 90.8], [3, 90.8]), telemetryBestLapTimes: [-1, 90.8] },
    7,
    90.8,
  ],
  ["nobody has driven", { serverBestLap: { time: null, carIdx: -1 }, telemetryBestLapTimes: [-1] }, -1, null],
])("reference lap: %s", (_, context, carIdx, lapTime) => {
  expect([findBestLapCarIdx(context), referenceLeaderLapTime(context)]).toEqual([carIdx, lapTime]);
});

test("splits are taken against the sectors of that very lap", () => {
  const sectors: SectorTimes = [30.1, 31.2, 29.5];
  const serverOf = (bestLap: number) =>
    ({
      cars: { 7: { sectors, bestLap, bestLapSectors: sectors, excluded: false } },
    }) as unknown as SectorData;
  const context = { personalBestLap: lapsOf([7, 90.8]), serverSectorData: serverOf(90.8005) };
  expect(referenceTime(0, context)).toBe(30.1);
  expect(referenceTime(1, context)).toBeCloseTo(61.3, 6);
  expect(referenceTime(2, context)).toBe(90.8);
  const split = (first: number | null) =>
    referenceDelta({ ...context, carIdx: 3, upToSector: 1, carState: { sectors: [first, 31, null] } });
  expect(split(30.4)).toBeCloseTo(0.1, 6);
  expect(split(null)).toBeNull();
  expect(bestSessionSectors({ ...context, serverSectorData: serverOf(90.802) })).toEqual([null, null, null]);
});

test("bests keep their first holder, and the sectors of the best measured lap", () => {
  const bests = createLapBests();
  recordSector(bests, 4, 0, 30);
  recordSector(bests, 5, 0, 30);
  recordLap(bests, 4, 91, [30, 31, 30]);
  recordLap(bests, 5, 90.5, []);
  recordLap(bests, 5, 91.5, [30.5, 31, 30], "Nowak");
  recordLap(bests, 5, 92.5, [31, 31.5, 30], "Other");
  expect(bests).toMatchObject({
    overallBestHolder: [4, -1, -1],
    overallBestLap: 90.5,
    overallBestLapCarIdx: 5,
    overallBestLapDriver: "Nowak",
    bestLapSectorsLapTime: 90.5,
    bestLapSectors: [null, null, null],
    lapResultReferenceTime: 90.5,
  });
});
