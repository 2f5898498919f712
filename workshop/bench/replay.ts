// What remembering a race costs: two hours with 64 cars, recorded frame by frame, then asked for its moments.

import { performance } from "node:perf_hooks";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { createPresentations } from "../../desktop/host/replay/presentations";
import { createTimeline } from "../../desktop/host/replay/timeline";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { weekendMoment } from "../../desktop/host/simulator/simulated-weekend";
import { VALUES_OF_NOW } from "../../desktop/host/simulator/tape";
import { telemetryAt, type View } from "../../desktop/host/simulator/weekend/moment";
import { weekendOf } from "../../desktop/host/simulator/weekend/weekend";
import { createTiming } from "../../desktop/host/timing/timing";
import type { Figure } from "./measuring";
import { CARS, RACE } from "./process-talk";

/** The simulated race is over after this time, so two hours are made of several. */
export const HEAT_S = 3600 * 0.9;
export const RECORDED_S = 7200;
/** Every third frame of the simulator; the recording takes no more. */
export const FRAMES_A_SECOND = 16 / 3;

export function benchReplay(): Figure[] {
  const timeline = createTimeline();
  const presentations = createPresentations();
  const memoryBefore = megabytesInUse();
  let recordingMs = 0;
  for (let heat = 0; heat * HEAT_S < RECORDED_S; heat++) {
    const frames = raceFrames(Math.min(HEAT_S, RECORDED_S - heat * HEAT_S));
    for (const { telemetry, timing } of frames) {
      const begun = performance.now();
      timeline.record({ ...telemetry, SessionNum: heat }, timing);
      // The page with the largest state of all sends it with every frame.
      const state = { cars: Object.entries(timing.lapClocks()), positions: timing.positions().sectorData };
      const { SessionTime: sessionTime } = telemetry;
      presentations.keep({ overlay: "laptiming", sessionNum: heat, sessionTime, state });
      recordingMs += performance.now() - begun;
    }
  }
  const memory = megabytesInUse() - memoryBefore;
  const anyMoment = () => timeline.at(Math.round(Math.random()), Math.random() * HEAT_S);
  let playing = 1000;
  const nextMoment = () => timeline.at(0, (playing += 0.1));
  return [
    { name: "two hours of 64 cars", value: timeline.bytes / 2 ** 20, limit: 30, unit: "MB" },
    { name: "what their graphics showed", value: presentations.bytes / 2 ** 20, limit: 10, unit: "MB" },
    { name: "memory in use for both", value: memory, limit: 70, unit: "MB" },
    { name: "recording them, of one core", value: recordingMs / RECORDED_S / 10, limit: 2, unit: "%" },
    { name: "any moment of them", value: typicalMs(anyMoment), limit: 5, unit: "ms" },
    { name: "the next moment of a replay", value: typicalMs(nextMoment), limit: 5, unit: "ms" },
  ].map((figure) => ({ ...figure, name: `replay: ${figure.name}` }));
}

export function* raceFrames(seconds: number) {
  const session = weekendOf(CARS).session(RACE);
  const { telemetry: start, sessionText } = weekendMoment(RACE, 0, CARS);
  const document = readSessionText(sessionText) ?? {};
  const keys = ["SessionUniqueID", ...VALUES_OF_NOW] as const;
  const view = Object.fromEntries(keys.map((key) => [key, start[key]])) as unknown as View;
  const timing = createTiming();
  for (let frame = 0; frame < seconds * FRAMES_A_SECOND; frame++) {
    const telemetry = telemetryAt(session, frame / FRAMES_A_SECOND, view);
    timing.step(telemetry, document);
    yield { telemetry, timing };
  }
}

/** The median: on a busy machine the slowest tell only of the others. */
function typicalMs(work: () => void): number {
  const times = Array.from({ length: 301 }, () => {
    const begun = performance.now();
    work();
    return performance.now() - begun;
  });
  return times.sort((one, other) => one - other)[150] ?? 0;
}

function megabytesInUse(): number {
  setFlagsFromString("--expose-gc");
  runInNewContext("gc")();
  const { heapUsed, external } = process.memoryUsage();
  return (heapUsed + external) / 2 ** 20;
}
