// Figures of the recorded timeline: a two-hour race with 64 cars, recorded in full, then asked for its moments.

import { performance } from "node:perf_hooks";
import { pathToFileURL } from "node:url";
import { type LivePositions, type Position, SECTOR_MODEL, type SectorTimes } from "../contract/positions";
import { MAX_CARS, type Telemetry } from "../contract/telemetry";
import { createTimeline } from "../desktop/host/replay/timeline";

export interface Figure {
  name: string;
  value: number;
  limit: number;
  unit: string;
}

const RACE_S = 7200;
const FRAMES_A_SECOND = 16;

export function benchReplay(): Figure[] {
  const timeline = createTimeline();
  const before = residentMegabytes();
  const started = performance.now();
  for (let frame = 0; frame < RACE_S * FRAMES_A_SECOND; frame++) {
    const time = frame / FRAMES_A_SECOND;
    // The host makes the order anew for every third frame.
    if (frame % 3 === 0) timeline.record(telemetryAt(time), positionsAt(time));
  }
  const recordingMs = performance.now() - started;
  const taken = residentMegabytes() - before;

  const lookups = Array.from({ length: 500 }, () => {
    const time = Math.random() * (RACE_S - 1);
    const asked = performance.now();
    timeline.at(0, time);
    return performance.now() - asked;
  }).sort((one, other) => one - other);
  const glide = Array.from({ length: 500 }, (_, frame) => {
    const asked = performance.now();
    timeline.at(0, 3600 + frame / 10);
    return performance.now() - asked;
  }).sort((one, other) => one - other);

  return [
    { name: "replay: two hours of 64 cars, packed", value: timeline.bytes / 2 ** 20, limit: 120, unit: "MB" },
    { name: "replay: the same, as the process grows", value: taken, limit: 120, unit: "MB" },
    { name: "replay: any moment, 99th percentile", value: lookups[495] ?? 0, limit: 5, unit: "ms" },
    { name: "replay: the next moment, 99th percentile", value: glide[495] ?? 0, limit: 5, unit: "ms" },
    { name: "replay: recording, share of a core", value: recordingMs / RACE_S / 10, limit: 2, unit: "%" },
  ];
}

function residentMegabytes(): number {
  globalThis.gc?.();
  return process.memoryUsage().rss / 2 ** 20;
}

const cars = Array.from({ length: MAX_CARS }, (_, carIdx) => carIdx);
const lapSeconds = (carIdx: number) => 90 + carIdx * 0.08;

/** Cars slow down for corners and never drive two laps alike, or the recording would pack better than a real one. */
function lapsDriven(carIdx: number, time: number): number {
  const even = time / lapSeconds(carIdx) + 1 - carIdx * 0.002;
  return (
    even + 0.006 * Math.sin(even * 44) + 0.002 * Math.sin(time * 0.7 + carIdx) + noise(carIdx, time) * 2e-5
  );
}

function noise(carIdx: number, time: number): number {
  const wave = Math.sin(carIdx * 127.1 + time * 311.7) * 43758.5453;
  return wave - Math.floor(wave) - 0.5;
}

export function telemetryAt(time: number): Telemetry {
  const laps = cars.map((carIdx) => lapsDriven(carIdx, time));
  const lapTime = (carIdx: number) => lapSeconds(carIdx) + noise(carIdx, Math.floor(laps[carIdx] ?? 0));
  const values: Partial<Telemetry> = {
    SessionNum: 0,
    SessionTime: time,
    SessionTimeRemain: RACE_S - time,
    SessionTimeTotal: RACE_S,
    SessionTimeOfDay: 50_000 + time,
    SessionState: 4,
    SessionFlags: 0x10000000,
    LapCurrentLapTime: time % 90,
    LapDeltaToBestLap: noise(1, time),
    CarIdxLap: laps.map((driven) => Math.floor(driven) + 1),
    CarIdxLapCompleted: laps.map((driven) => Math.floor(driven)),
    CarIdxLapDistPct: laps.map((driven) => driven - Math.floor(driven)),
    CarIdxTrackSurface: cars.map(() => 3),
    CarIdxOnPitRoad: cars.map(() => false),
    CarIdxPosition: cars.map((carIdx) => carIdx + 1),
    CarIdxClassPosition: cars.map((carIdx) => carIdx + 1),
    CarIdxClass: cars.map(() => 1),
    CarIdxLastLapTime: cars.map(lapTime),
    CarIdxBestLapTime: cars.map(lapSeconds),
    CarIdxEstTime: cars.map((carIdx) => ((laps[carIdx] ?? 0) % 1) * lapSeconds(carIdx)),
    CarIdxF2Time: cars.map((carIdx) => carIdx * 1.2 + noise(carIdx, time) * 0.05),
    CarIdxTireCompound: cars.map(() => 1),
    CarIdxSessionFlags: cars.map(() => 0),
    CarIdxSteer: cars.map((carIdx) => Math.sin((laps[carIdx] ?? 0) * 60) + noise(carIdx, time) * 0.05),
  };
  return values as Telemetry;
}

export function positionsAt(time: number): LivePositions {
  const order = cars
    .map((carIdx) => ({ carIdx, driven: lapsDriven(carIdx, time) }))
    .sort((one, other) => other.driven - one.driven);
  const leader = order[0]?.driven ?? 0;
  const positions = order.map(({ carIdx, driven }, place): Position => {
    const gap = (ahead: number) => (ahead - driven) * lapSeconds(carIdx) + noise(carIdx, time) * 0.02;
    return {
      carIdx,
      carClassId: 1,
      pos: place + 1,
      raceDistance: driven,
      gapToLeader: gap(leader),
      interval: gap(order[place - 1]?.driven ?? driven),
      lapsBehind: Math.floor(leader - driven),
      lapsComplete: Math.floor(driven),
      bestLapTime: lapSeconds(carIdx),
      lastLapTime: lapSeconds(carIdx) + noise(carIdx, Math.floor(driven)),
      tyre: 1,
      tyreCompound: "Medium",
      tyreAge: Math.floor(driven) % 25,
      pitStops: Math.floor(driven / 25),
      pitStatus: null,
      isInPit: false,
      isOutLap: false,
      isFinished: false,
      isOut: false,
      penaltyFlag: null,
      lapDistPct: driven % 1,
      estTime: (driven % 1) * lapSeconds(carIdx),
    };
  });
  const sectors = (carIdx: number): SectorTimes => [30 + noise(carIdx, Math.floor(time / 60)), 30, 30];
  return {
    positions,
    meta: {
      mode: "RACE",
      sessionNum: 0,
      sessionTime: time,
      leaderLap: Math.floor(leader) + 1,
      showGaps: true,
      trackHazard: { active: false, explicitYellow: false, hazards: [] },
    } as unknown as LivePositions["meta"],
    sectorData: {
      model: SECTOR_MODEL,
      overallBest: sectors(0),
      overallBestHolder: [0, 0, 0],
      overallBestLap: 90,
      overallBestLapCarIdx: 0,
      overallBestLapSectors: sectors(0),
      cars: Object.fromEntries(
        cars.map((carIdx) => [
          carIdx,
          { sectors: sectors(carIdx), bestLap: 90, bestLapSectors: sectors(carIdx), excluded: false },
        ]),
      ),
    },
  };
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) console.table(benchReplay());
