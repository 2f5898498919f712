// What is known of one car in one session. `car-steps.ts` follows it from frame to frame.

import { TRACK_SURFACES } from "../../../contract/telemetry";
import type { HazardTimes } from "./hazards";
import { createLapProgress, type LapProgress } from "./lap-progress";
import type { LapTimes } from "./lap-times";
import { createPassingTimes, type PassingTimes } from "./passing-times";
import type { PitStops, PitVisit } from "./pit-visit";
import type { Presence } from "./presence";
import type { Entrant } from "./roster";

export interface Car extends Presence, PitStops, HazardTimes, LapTimes {
  entrant: Entrant;
  progress: LapProgress;
  passed: PassingTimes;
  /** It has been on track since the start; until then it stands behind those that have. */
  hasRaced: boolean;
  isOutLap: boolean;
  /** The last way through the pit lane that it drove into; whoever was towed there has none. */
  pitVisit: PitVisit | undefined;
  /** In its stall, in session seconds; NaN anywhere else. */
  standsSince: number;
  /** When it took the chequered flag, in session seconds; NaN before. */
  finishedAt: number;
}

export interface SessionMoment {
  now: number;
  /** Since the last frame. Longer than a moment, the host was away. */
  unseenS: number;
  /** When the last hole between two frames ended. */
  watchedSince: number;
  sessionState: number;
  /** From the green flag until the time is up, or in a race until everybody is home. */
  isUnderWay: boolean;
  isRace: boolean;
  /** The session's clock when its racing began; before that NaN. */
  startedAt: number;
  trackLengthM: number;
}

export function createCar(entrant: Entrant, trackLengthM: number): Car {
  return {
    entrant,
    progress: createLapProgress(),
    passed: createPassingTimes(trackLengthM),
    surface: TRACK_SURFACES.NotInWorld,
    estTime: 0,
    seenAt: Number.NaN,
    awaySince: Number.NaN,
    isOut: false,
    hasRaced: false,
    isInPit: false,
    isOutLap: false,
    hasHalted: false,
    standsSince: Number.NaN,
    pitStops: 0,
    pitVisit: undefined,
    tyresFittedAtLap: 0,
    slowSince: Number.NaN,
    hazardSince: Number.NaN,
    hazardUntil: Number.NaN,
    isSudden: false,
    finishedAt: Number.NaN,
    bestLapTime: undefined,
    lastLapTime: undefined,
    bestLapBy: undefined,
  };
}

export function isFinished(car: Car): boolean {
  return !Number.isNaN(car.finishedAt);
}

export function isAway(car: Car): boolean {
  return car.surface === TRACK_SURFACES.NotInWorld;
}

/** Where the car is, even when a tow has brought it to a place that it gets no credit for. */
export function placeOnTrack({ progress }: Car): number {
  return progress.wholeLaps + progress.lapDistPct;
}

export function metresPerS({ progress }: Car, { trackLengthM }: SessionMoment): number {
  return Math.abs(progress.lapsPerS) * trackLengthM;
}
