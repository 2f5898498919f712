// The moments of a race that are worth seeing again: highlight reels are cut from them, and the director shows them again.

import type { ClipEventType } from "../../../contract/highlights";
import type { LivePositions, Position } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_STATES } from "../../../contract/telemetry";
import type { Follower } from "../replay/race-file";
import { isUnderCaution } from "../timing/caution";
import { driversOf } from "./drivers";
import { GRAVITY, type Incident } from "./news";
import type { RaceEvent } from "./race-events";
import type { RaceView } from "./race-watch";

export interface KeyMoment {
  /** Stays the same as long as the moment is remembered. */
  readonly id: string;
  readonly type: ClipEventType;
  readonly sessionNum: number;
  /** Session seconds; of an incident, when it began. */
  readonly sessionTime: number;
  /** The one that the leader was driving, from 1. */
  readonly lap: number;
  /**
   * First the car that it is about: whoever overtook, had the incident, led at the start, or won. Then the one that was
   * overtaken, or whoever else had a part in the incident. With the places that they then had.
   */
  readonly cars: readonly MomentCar[];
  /** Of an incident: the gravest thing that happened in it. */
  readonly incident?: Incident;
}

export interface MomentCar {
  readonly carIdx: number;
  readonly carNum: string;
  readonly name: string;
  readonly place: number;
  readonly placeInClass: number;
}

export interface Race {
  /** The simulator's own number for it. */
  readonly eventId: number;
  readonly sessionNum: number;
}

export interface KeyMoments {
  /** Those of the race that runs, or ran last, by time. The list is another one after each change. */
  readonly all: readonly KeyMoment[];
  /** Another object for each race. */
  readonly race: Race | undefined;
  /** From the green flag until the first cars are home. */
  readonly isRaceOn: boolean;
  /** Takes the next moment of the race, as whoever sees the whole field is told of it. */
  follow(view: RaceView, session: SessionInfoRecord): void;
  /** Adds what a recording of this race has shown. A moment that is known already stays as it is. */
  add(found: readonly KeyMoment[], race: Race): void;
  clear(): void;
}

/** Until then a pass may be undone. */
const PASS_HOLDS_S = 3;
/** So long after the pits a car is still slow, and nobody fights with it. */
const OUT_OF_PITS_S = 3;
/** After a green flag everybody passes everybody. */
const SETTLES_IN_S = 30;
const SAME_CAR_AGAIN_S = 10;
const SAME_ACCIDENT_S = 5;
const SAME_ACCIDENT_LAP_SHARE = 0.03;
/** The race is told once the first cars are home. */
const TOLD_AFTER_FLAG_S = 10;
/** Between two looks further apart anything may have happened. */
const LONGEST_STEP_S = 3;
/** A recording is looked at less often than the race was. */
const SAME_MOMENT_S = 3;

interface OpenIncident {
  moment: KeyMoment;
  lapDistPct: number;
}

/** What the next moments depend on. */
interface Desk {
  lastAt: number;
  greenAt: number;
  flagAt: number;
  /** By car. */
  leftPitsAt: Map<number, number>;
  /** Passes that may still be undone. */
  passes: KeyMoment[];
  /** Those that somebody may still become a part of. */
  incidents: OpenIncident[];
}

const newDesk = (greenAt: number): Desk => ({
  lastAt: Number.NaN,
  greenAt,
  flagAt: Number.POSITIVE_INFINITY,
  leftPitsAt: new Map(),
  passes: [],
  incidents: [],
});

export function createKeyMoments(): KeyMoments & Follower {
  let all: readonly KeyMoment[] = [];
  let race: Race | undefined;
  let isRaceOn = false;
  let desk = newDesk(Number.NEGATIVE_INFINITY);

  function turnTo(next: Race): void {
    if (race?.eventId === next.eventId && race.sessionNum === next.sessionNum) return;
    race = next;
    all = [];
  }

  function tell(moment: KeyMoment): void {
    // Somebody may have wound a recording back.
    if (all.some((known) => isSame(known, moment))) return;
    const at = all.findLastIndex((other) => !isLater(other, moment)) + 1;
    all = [...all.slice(0, at), moment, ...all.slice(at)];
  }

  /** Several cars in one accident, and one car that has trouble for long, make a single moment. */
  function tellIncident(mishap: Mishap, about: Telling): void {
    const { carIdx, lapDistPct, incident, at } = mishap;
    desk.incidents = desk.incidents.filter(({ moment }) => at - moment.sessionTime <= SAME_CAR_AGAIN_S);
    const open = desk.incidents.find((known) => isPartOf(known, mishap));
    if (!open) {
      const moment = { ...about("INCIDENT", [carIdx], at), incident };
      desk.incidents.push({ moment, lapDistPct });
      tell(moment);
      return;
    }
    const former = open.moment;
    const car = former.cars.find((one) => one.carIdx === carIdx) ?? about("INCIDENT", [carIdx]).cars[0];
    open.moment = withCar(former, car, incident);
    if (open.moment === former) return;
    all = all.map((other) => (other === former ? open.moment : other));
  }

  /** Answers when that happened which is new: halfway since the last look, as far as anybody knows. */
  function takeTime({ events, live }: RaceView): number {
    const { sessionTime: now, isCheckered } = live.meta;
    const hasSeenAll = now >= desk.lastAt && now - desk.lastAt <= LONGEST_STEP_S;
    if (events.some(({ kind }) => kind === "sessionStart")) desk = newDesk(now);
    else if (!hasSeenAll) desk = newDesk(desk.greenAt <= now ? desk.greenAt : Number.NEGATIVE_INFINITY);
    const happenedAt = hasSeenAll ? (desk.lastAt + now) / 2 : now;
    desk.lastAt = now;
    if (isCheckered && desk.flagAt === Number.POSITIVE_INFINITY) {
      // Whoever comes later than the flag has missed the race.
      const hasSeenFlag = events.some(({ kind }) => kind === "chequeredFlag");
      desk.flagAt = hasSeenFlag ? now : Number.NEGATIVE_INFINITY;
    }
    return happenedAt;
  }

  /** Those that have held for long enough. */
  function tellPasses(live: LivePositions): void {
    desk.passes = desk.passes.filter((pass) => {
      if (!stillHolds(pass, live)) return false;
      if (live.meta.sessionTime - pass.sessionTime < PASS_HOLDS_S) return true;
      tell(pass);
      return false;
    });
  }

  function takeEvent(event: RaceEvent, live: LivePositions, happenedAt: number, about: Telling): void {
    const { sessionTime: now, sessionFlags } = live.meta;
    const leader = live.positions.slice(0, 1).map(({ carIdx }) => carIdx);
    switch (event.kind) {
      case "sessionStart":
        tell(about("START", leader));
        break;
      case "restart":
        desk.greenAt = now;
        tell(about("RESTART", leader));
        break;
      case "caution":
        tell(about("YELLOW", leader));
        break;
      case "chequeredFlag":
        tell(about("FINISH", [event.carIdx]));
        break;
      case "overtake": {
        const hasSettled = now - desk.greenAt >= SETTLES_IN_S && !isUnderCaution(sessionFlags);
        const isFight = now - (desk.leftPitsAt.get(event.passedCarIdx) ?? 0) >= OUT_OF_PITS_S;
        if (hasSettled && isFight && isWithinClass(event, live)) {
          desk.passes.push(about("OVERTAKE", [event.carIdx, event.passedCarIdx]));
        }
        break;
      }
      case "pitOut":
        desk.leftPitsAt.set(event.carIdx, now);
        break;
      case "offTrack":
      case "spin":
      case "crash": {
        if (event.kind !== "crash" && isUnderCaution(sessionFlags)) break;
        const at = event.kind === "spin" ? event.since : happenedAt;
        tellIncident({ ...event, incident: event.kind, at }, about);
      }
    }
  }

  return {
    get all() {
      return all;
    },
    get race() {
      return race;
    },
    get isRaceOn() {
      return isRaceOn;
    },

    follow(view, session) {
      const { events, live, telemetry } = view;
      const { mode, sessionNum, sessionState, sessionTime: now } = live.meta;
      isRaceOn = mode === "RACE" && sessionState >= SESSION_STATES.racing;
      if (!isRaceOn) return;
      turnTo({ eventId: telemetry.SessionUniqueID, sessionNum });
      const happenedAt = takeTime(view);
      isRaceOn = now <= desk.flagAt + TOLD_AFTER_FLAG_S;
      if (!isRaceOn) return;
      const about: Telling = (type, cars, at = happenedAt) => ({
        id: [sessionNum, at.toFixed(2), type, ...cars].join("-"),
        type,
        sessionNum,
        sessionTime: at,
        lap: Math.max(1, live.meta.leaderLap),
        cars: cars.flatMap((carIdx) => carOf(carIdx, live, session) ?? []),
      });
      tellPasses(live);
      for (const event of events) takeEvent(event, live, happenedAt, about);
    },

    add(found, itsRace) {
      turnTo(itsRace);
      for (const moment of found) tell(moment);
    },
    clear() {
      all = [];
      race = undefined;
    },
    standing: () => ({ all, race, isRaceOn, desk }),
    goOnFrom(standing) {
      ({ all, race, isRaceOn, desk } = standing as {
        all: typeof all;
        race: typeof race;
        isRaceOn: typeof isRaceOn;
        desk: typeof desk;
      });
    },
  };
}

/** The moment that is now. */
type Telling = (type: ClipEventType, cars: number[], at?: number) => KeyMoment;

interface Mishap {
  carIdx: number;
  lapDistPct: number;
  incident: Incident;
  at: number;
}

function isPartOf({ moment, lapDistPct }: OpenIncident, mishap: Mishap): boolean {
  if (moment.cars.some(({ carIdx }) => carIdx === mishap.carIdx)) return true;
  const apart = Math.abs(mishap.lapDistPct - lapDistPct);
  const isNear = Math.min(apart, 1 - apart) <= SAME_ACCIDENT_LAP_SHARE;
  return isNear && mishap.at - moment.sessionTime <= SAME_ACCIDENT_S;
}

/** It is about whoever fared worst, and not about whoever only ran wide there a moment before. */
function withCar(moment: KeyMoment, car: MomentCar | undefined, incident: Incident): KeyMoment {
  const isWorst = !moment.incident || GRAVITY[incident] > GRAVITY[moment.incident];
  const others = moment.cars.filter((other) => other !== car);
  const cars = car ? [car] : [];
  if (isWorst) return { ...moment, incident, cars: [...cars, ...others] };
  const isKnown = car !== undefined && moment.cars.includes(car);
  return isKnown ? moment : { ...moment, cars: [...others, ...cars] };
}

function carOf(carIdx: number, live: LivePositions, session: SessionInfoRecord): MomentCar | undefined {
  const position = placed(carIdx, live);
  if (!position) return undefined;
  const driver = driversOf(session).get(carIdx);
  const ahead = live.positions.filter(
    ({ carClassId, pos }) => carClassId === position.carClassId && pos < position.pos,
  );
  return {
    carIdx,
    carNum: driver?.carNumber ?? "",
    name: driver?.name ?? "",
    place: position.pos,
    placeInClass: ahead.length + 1,
  };
}

function placed(carIdx: number | undefined, live: LivePositions): Position | undefined {
  return live.positions.find((position) => position.carIdx === carIdx);
}

function isWithinClass(
  { carIdx, passedCarIdx }: Extract<RaceEvent, { kind: "overtake" }>,
  live: LivePositions,
): boolean {
  return placed(carIdx, live)?.carClassId === placed(passedCarIdx, live)?.carClassId;
}

/** Whoever slows down to drive into the pits was not overtaken. */
function stillHolds({ cars: [ahead, behind] }: KeyMoment, live: LivePositions): boolean {
  const first = placed(ahead?.carIdx, live);
  const second = placed(behind?.carIdx, live);
  return first !== undefined && second !== undefined && first.pos < second.pos && !second.isInPit;
}

function isLater(one: KeyMoment, other: KeyMoment): boolean {
  if (one.sessionNum !== other.sessionNum) return one.sessionNum > other.sessionNum;
  return one.sessionTime > other.sessionTime;
}

function isSame(known: KeyMoment, moment: KeyMoment): boolean {
  if (known.type !== moment.type || known.sessionNum !== moment.sessionNum) return false;
  if (Math.abs(known.sessionTime - moment.sessionTime) > SAME_MOMENT_S) return false;
  const [one = [], other = []] = [known, moment].map(({ cars }) => cars.map(({ carIdx }) => carIdx));
  if (moment.type === "OVERTAKE") return String(one) === String(other);
  return moment.type !== "INCIDENT" || one.some((carIdx) => other.includes(carIdx));
}
