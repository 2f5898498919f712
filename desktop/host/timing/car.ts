// One car in one session: where it is, what it does in the pits, and whether it is still in the race.

import { NO_TIME_MARKERS } from "../../../contract/positions";
import { SESSION_STATES, type Telemetry, TRACK_SURFACES } from "../../../contract/telemetry";
import { trackSurfaceCode } from "../../../public/js/common/track-surface";
import { createLapProgress, followLap, followToStart, type LapProgress } from "./lap-progress";
import { createPassingTimes, type PassingTimes } from "./passing-times";
import {
  beginVisit,
  countStop,
  FALTERS_S,
  followVisit,
  type PitStops,
  type PitVisit,
  pitPlaceOf,
} from "./pit-visit";
import type { Entrant } from "./roster";

export interface Car extends PitStops {
  entrant: Entrant;
  progress: LapProgress;
  passed: PassingTimes;
  surface: number;
  /** When the simulator last had a place for it. */
  seenAt: number;
  /** NaN while it is in the world. Times are session seconds. */
  awaySince: number;
  /** Gone for good, as far as anyone can tell. */
  isOut: boolean;
  /** It has been on track since the start; until then it stands behind those that have. */
  hasRaced: boolean;
  isInPit: boolean;
  isOutLap: boolean;
  /** The last way through the pit lane that it drove into; whoever was towed there has none. */
  pitVisit: PitVisit | undefined;
  /** NaN unless it stands or crawls outside the pits. */
  slowSince: number;
  /** Session times from when and until when it counts as a hazard; NaN when it never was one. */
  hazardSince: number;
  hazardUntil: number;
  /** When it took the chequered flag; NaN before. */
  finishedAt: number;
  bestLapTime: number | undefined;
  lastLapTime: number | undefined;
}

export interface SessionMoment {
  now: number;
  /** Since the last frame. Longer than a moment, the host was away. */
  unseenS: number;
  sessionState: number;
  /** From the green flag to the chequered one. */
  isUnderWay: boolean;
  isRace: boolean;
  /** The session's clock when its racing began; before that NaN. */
  startedAt: number;
  trackLengthM: number;
}

/** A driver whose connection breaks may come back. Outside a race, a car that is gone is in its garage. */
const AWAY_FROM_RACE_S = 30;
/** Less than the way through any pit lane. */
const STOP_COSTS_S = 10;
const CRAWLING_M_PER_S = 40 / 3.6;
/** Whoever stops for a moment and drives on is no hazard. */
const HAZARD_AFTER_S = 2;
/** A car that limps on, now a little faster and now slower, must not open and fold the yellow bands each time. */
const HAZARD_LASTS_S = 4;
/** From a standing start every car is slow. */
const STARTING_S = 8;

export function createCar(entrant: Entrant, trackLengthM: number): Car {
  return {
    entrant,
    progress: createLapProgress(),
    passed: createPassingTimes(trackLengthM),
    surface: TRACK_SURFACES.NotInWorld,
    seenAt: Number.NaN,
    awaySince: Number.NaN,
    isOut: false,
    hasRaced: false,
    isInPit: false,
    isOutLap: false,
    hasHalted: false,
    pitStops: 0,
    pitVisit: undefined,
    tyresFittedAtLap: 0,
    slowSince: Number.NaN,
    hazardSince: Number.NaN,
    hazardUntil: Number.NaN,
    finishedAt: Number.NaN,
    bestLapTime: undefined,
    lastLapTime: undefined,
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

/** For a host that was started in the middle of a race: cars that are gone have laps all the same. */
export function takeUpResult(car: Car, lapsComplete: number): void {
  if (car.progress.lapDistPct >= 0 || lapsComplete <= 0) return;
  car.progress.laps = car.progress.wholeLaps = lapsComplete;
  car.hasRaced = true;
}

export function followCar(car: Car, frame: Telemetry, moment: SessionMoment): void {
  const wasOnRoad = !isAway(car) && !car.isInPit;
  // What changed since the frame before did so somewhere between the two.
  const changedAt = (Math.max(car.progress.at, moment.now - 1) + moment.now) / 2;
  const lapDistPct = followPlace(car, frame, moment);

  const isBeforeRace = moment.isRace && Number.isNaN(moment.startedAt);
  if (isBeforeRace) {
    followToStart(car.progress, moment.now, lapDistPct);
    car.isOutLap = false;
  } else {
    const { crossedLineAt } = car.progress;
    if (!isFinished(car)) followRacingLap(car, frame, moment, lapDistPct);
    const hasCrossedLine = car.progress.crossedLineAt !== crossedLineAt;
    if (car.isInPit) car.isOutLap = true;
    else if (hasCrossedLine) car.isOutLap = false;
    followPits(car, moment, wasOnRoad, changedAt);
  }

  followAbsence(car, moment);
  followHazard(car, moment, changedAt);
  followLapTimes(car, frame);
}

/** Tells how far round the lap it is, or -1. */
function followPlace(car: Car, frame: Telemetry, moment: SessionMoment): number {
  const { carIdx } = car.entrant;
  const seen = placeIn(frame, carIdx);
  if (seen) car.seenAt = moment.now;
  const { surface, lapDistPct } = seen ?? placeWhileFaltering(car, moment) ?? NOWHERE;
  car.surface = surface;
  const isInPitLane = surface === TRACK_SURFACES.InPitStall || Boolean(frame.CarIdxOnPitRoad?.[carIdx]);
  car.isInPit = isInPitLane && !isAway(car);
  return lapDistPct;
}

interface Place {
  surface: number;
  lapDistPct: number;
}
const NOWHERE: Place = { surface: TRACK_SURFACES.NotInWorld, lapDistPct: -1 };

function placeIn(frame: Telemetry, carIdx: number): Place | undefined {
  const lapDistPct = frame.CarIdxLapDistPct?.[carIdx] ?? -1;
  const surface = trackSurfaceCode(frame.CarIdxTrackSurface?.[carIdx]) ?? TRACK_SURFACES.OnTrack;
  return lapDistPct < 0 || surface === TRACK_SURFACES.NotInWorld ? undefined : { surface, lapDistPct };
}

/**
 * Connections falter, and a car is gone for some frames in the middle of a straight. Taken at its word it would lose places and
 * win them back a moment later, so it drives on as it did.
 */
function placeWhileFaltering(car: Car, { now, isRace }: SessionMoment): Place | undefined {
  const { surface, progress, isInPit, seenAt } = car;
  const isFaltering = isRace && !isAway(car) && !isInPit && !isFinished(car) && now - seenAt <= FALTERS_S;
  if (!isFaltering) return undefined;
  return { surface, lapDistPct: (progress.lapDistPct + progress.lapsPerS * (now - progress.at)) % 1 };
}

/** Where it stood at the frame before. */
type FormerPlace = Readonly<Pick<LapProgress, "laps" | "lapDistPct" | "at" | "crossedLineAt">>;

function followRacingLap(car: Car, frame: Telemetry, moment: SessionMoment, lapDistPct: number): void {
  const { progress } = car;
  const { carIdx, classLapTime } = car.entrant;
  const { now } = moment;
  const { laps, lapDistPct: formerPct, at, crossedLineAt } = progress;
  const former: FormerPlace = { laps, lapDistPct: formerPct, at, crossedLineAt };
  const isFaltering = car.seenAt < now && lapDistPct >= 0;
  const lapsCompleted = isFaltering ? undefined : frame.CarIdxLapCompleted?.[carIdx];
  followLap(progress, now, {
    lapsCompleted: lapsCompleted ?? progress.wholeLaps,
    lapsStarted: frame.CarIdxLap?.[carIdx] ?? 0,
    lapDistPct,
    isInPit: car.isInPit,
    lapTime: classLapTime,
    crossedUnseenAt: crossingBefore(car, frame, now),
  });
  car.hasRaced ||= progress.wholeLaps > 0 || (lapDistPct >= 0 && !car.isInPit);
  doubtStops(car, former, moment);
  recordWay(car, former, moment);
}

/** A car that nobody has seen for a while may have stopped. */
function doubtStops(car: Car, former: FormerPlace, { unseenS }: SessionMoment): void {
  const { progress, entrant } = car;
  const lapTime = car.lastLapTime ?? car.bestLapTime ?? entrant.classLapTime;
  const lostS = unseenS - (progress.laps - former.laps) * lapTime;
  // Whoever stands in the pits by now is about to be counted, and whoever stood there was.
  const hasPassedPits = lostS > STOP_COSTS_S && !isAway(car) && !car.isInPit && !car.hasHalted;
  const isFirstSight = former.lapDistPct < 0;
  if (isFirstSight ? progress.wholeLaps > 0 : hasPassedPits) car.pitStops = car.tyresFittedAtLap = Number.NaN;
}

/** Gaps to this car are measured by it. */
function recordWay(car: Car, former: FormerPlace, { trackLengthM }: SessionMoment): void {
  const { laps, at, wholeLaps: line, crossedLineAt } = car.progress;
  // Unseen for that long, a car has not driven evenly: a gap to it would be seconds off.
  if (at - former.at > AWAY_FROM_RACE_S) {
    car.passed = createPassingTimes(trackLengthM);
    return;
  }
  const isFirstSight = former.lapDistPct < 0;
  const hasMoved = laps > former.laps && !isFirstSight;
  if (!hasMoved) return;
  const isAcrossLine = crossedLineAt !== former.crossedLineAt && line > former.laps && line < laps;
  if (isAcrossLine) {
    car.passed.record(former.laps, former.at, line, crossedLineAt);
    car.passed.record(line, crossedLineAt, laps, at);
  } else {
    car.passed.record(former.laps, former.at, laps, at);
  }
}

/** The official lap time tells it exactly, and until that comes, the simulator's reckoning of the way since the line. */
function crossingBefore({ entrant, progress, lastLapTime }: Car, frame: Telemetry, now: number): number {
  const lapTime = lapTimeOf(frame.CarIdxLastLapTime?.[entrant.carIdx]);
  const official = progress.crossedLineAt + (lapTime ?? Number.NaN);
  if (lapTime !== lastLapTime && official > progress.at && official <= now) return official;
  const sinceLine = frame.CarIdxEstTime?.[entrant.carIdx] ?? 0;
  return Math.max(progress.at, now - Math.max(0, sinceLine));
}

function followAbsence(car: Car, { now, isRace, sessionState }: SessionMoment): void {
  // While drivers still get into their cars, an empty place on the grid says nothing.
  const isExpected = !isRace || sessionState > SESSION_STATES.getincar;
  if (!isAway(car) || !isExpected) car.awaySince = Number.NaN;
  else if (Number.isNaN(car.awaySince)) car.awaySince = now;
  car.isOut = !isFinished(car) && now - car.awaySince >= (isRace ? AWAY_FROM_RACE_S : 0);
}

function followPits(car: Car, moment: SessionMoment, wasOnRoad: boolean, changedAt: number): void {
  const place = pitPlaceOf(car, metresPerS(car, moment));
  if (wasOnRoad && car.isInPit) car.pitVisit = beginVisit(car.entrant.carIdx, changedAt);
  else if (car.pitVisit) followVisit(car.pitVisit, place, changedAt);
  // Whoever starts from the pits has not stopped there.
  const isRacing = moment.isRace && car.hasRaced;
  if (!isFinished(car)) countStop(car, place, placeOnTrack(car), isRacing);
}

function metresPerS({ progress }: Car, { trackLengthM }: SessionMoment): number {
  return Math.abs(progress.lapsPerS) * trackLengthM;
}

function followHazard(car: Car, moment: SessionMoment, changedAt: number): void {
  const { now, startedAt, isUnderWay } = moment;
  const isRacing = isUnderWay && now - startedAt > STARTING_S && !isFinished(car);
  // Whoever is stranded beside the road has marshals around the car.
  const isAtRoad = car.surface === TRACK_SURFACES.OnTrack || car.surface === TRACK_SURFACES.OffTrack;
  const isCrawling = metresPerS(car, moment) < CRAWLING_M_PER_S;
  const isSlow = isRacing && isAtRoad && !car.isInPit && isCrawling;
  if (!isSlow) car.slowSince = Number.NaN;
  else if (Number.isNaN(car.slowSince)) car.slowSince = changedAt;
  if (!(now - car.slowSince >= HAZARD_AFTER_S)) return;
  if (!(now <= car.hazardUntil)) car.hazardSince = car.slowSince;
  car.hazardUntil = now + HAZARD_LASTS_S;
}

/** A car that left keeps its times, though the simulator may drop them. */
function followLapTimes(car: Car, frame: Telemetry): void {
  // Right after a change of session the lists still hold the times of the one before.
  if (car.progress.wholeLaps <= 0) return;
  const best = lapTimeOf(frame.CarIdxBestLapTime?.[car.entrant.carIdx]);
  const last = lapTimeOf(frame.CarIdxLastLapTime?.[car.entrant.carIdx]);
  car.bestLapTime = best ?? car.bestLapTime;
  // An out lap has no time, and the one before it is no longer the last.
  if (last !== undefined || !isAway(car)) car.lastLapTime = last;
}

function lapTimeOf(seconds: number | undefined): number | undefined {
  return seconds !== undefined && seconds > 0 && !NO_TIME_MARKERS.includes(seconds) ? seconds : undefined;
}
