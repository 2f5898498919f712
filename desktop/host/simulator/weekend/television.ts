// Where the cameras look while nobody commands them: at a fight, at the front, at somebody's fast lap.

import { newestUntil } from "../../newest-until";
import { PLAYER_CAR_IDX } from "./entries";
import { PLACE } from "./field";
import { wrap } from "./lap";
import { randomFrom } from "./random";
import { isLone, isRace, type SessionRecord } from "./session";
import { standingsAt } from "./timesheet";
import { progressAt, stepAt } from "./trace";

export const CAMERA_GROUPS = Object.freeze([
  "Nose",
  "Gearbox",
  "Roll Bar",
  "Cockpit",
  "Chase",
  "Far Chase",
  "Rear Chase",
  "Chopper",
  "Blimp",
  "Pit Lane",
  "TV1",
  "TV2",
  "TV3",
  "Scenic",
  "Gyro",
  "Pit Lane 2",
  "TV Static",
  "TV Mixed",
]);

export interface Shot {
  from: number;
  carIdx: number;
  /** From 1, as in the session document. */
  group: number;
}

/** Mostly trackside, now and then on board. */
const GROUPS_ON_AIR = ["TV1", "TV2", "TV1", "TV3", "Chopper", "TV2", "Roll Bar", "Chase"].map(
  (name) => CAMERA_GROUPS.indexOf(name) + 1,
);

/** A picture lasts so long, or up to so much longer. */
const SHOT_S = 8;
const LONGER_S = 17;
/** It shows who will be of interest a moment after the cut. */
const LOOKS_AHEAD_S = 4;
/** One of so many, and mostly one of the first of them. */
const CANDIDATES = 5;
/** Whoever leads is as interesting as somebody so far behind another car. Beyond the longest gap it makes no difference. */
const LEADER_GAP_S = 1.5;
const LONGEST_GAP_S = 3;
/** A place further back counts as so much more of a gap. */
const PLACE_S = 0.12;

interface Direction {
  shots: Shot[];
  /** When the next one begins. */
  nextAt: number;
  random: () => number;
}

const directions = new WeakMap<SessionRecord, Direction>();

export function shotAt(session: SessionRecord, time: number): Shot {
  const direction = directions.get(session) ?? {
    shots: [],
    nextAt: 0,
    random: randomFrom(session.num + 61),
  };
  directions.set(session, direction);
  const { shots } = direction;
  // All at once would hold up the session's first picture.
  while (shots.length === 0 || direction.nextAt <= Math.min(time, session.durationS)) cut(session, direction);
  return shots[newestUntil(shots, time, ({ from }) => from)] ?? shots[0]!;
}

function cut(session: SessionRecord, direction: Direction): void {
  const { shots, nextAt: from, random } = direction;
  const last = shots.at(-1)?.carIdx;
  const cars = interestingCars(session, from + LOOKS_AHEAD_S).filter((carIdx) => carIdx !== last);
  // The best story comes up most often, but not every time.
  const carIdx = cars[Math.floor(random() ** 2 * Math.min(CANDIDATES, cars.length))] ?? last ?? 1;
  shots.push({ from, carIdx, group: GROUPS_ON_AIR[Math.floor(random() * GROUPS_ON_AIR.length)]! });
  direction.nextAt += SHOT_S + random() * LONGER_S;
}

function interestingCars(session: SessionRecord, time: number): number[] {
  if (isLone(session)) return [PLAYER_CAR_IDX];
  const driving = standingsAt(session, time).flatMap(({ carIdx, position }) => {
    const trace = session.traces[carIdx]!;
    if (trace.place[stepAt(trace, time)] !== PLACE.track) return [];
    return [{ carIdx, position, progress: progressAt(trace, time) }];
  });
  if (!isRace(session)) {
    const sinceLine = (progress: number) => wrap(progress, session.lap.seconds);
    driving.sort((one, other) => sinceLine(other.progress) - sinceLine(one.progress));
    return driving.map(({ carIdx }) => carIdx);
  }
  driving.sort((one, other) => other.progress - one.progress);
  const score = driving.map(({ carIdx, progress }, i) => {
    const gapS = i === 0 ? LEADER_GAP_S : driving[i - 1]!.progress - progress;
    return { carIdx, value: Math.min(gapS, LONGEST_GAP_S) + i * PLACE_S };
  });
  return score.sort((one, other) => one.value - other.value).map(({ carIdx }) => carIdx);
}
