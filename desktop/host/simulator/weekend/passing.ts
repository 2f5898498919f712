// When a driver tries to pass, how long it takes, and who lets whom by.

import { isCorner, sectionLengthM } from "./circuit";
import type { Field, Runner } from "./field";
import { type Lap, wrap } from "./lap";
import { STEP_S } from "./trace";

/** An attempt to pass. */
export interface Bid {
  target: Runner;
  /** The target is slower by far or a lap down, and does not fight. */
  isLetBy: boolean;
  /** The side of the road: 1 left, -1 right. */
  side: number;
  /** How much faster than the target, as a share of the usual speed. */
  boost: number;
  until: number;
  succeeds: boolean;
}

/** Seconds between two cars of which one is clearly in front. */
const CLEAR_S = 0.28;
const REACH_S = 0.8;
/** So little behind, a car has its nose beside the other. */
const ALONGSIDE_S = 0.04;
const GIVEN_UP_S = 1.5;
const FALLING_BACK_S = 5;
const MOST_BOOST = 0.1;

interface PassingStraight {
  from: number;
  seconds: number;
  /** The side to which the corner at its end turns: 1 left, -1 right. */
  inside: number;
}

export interface Straights {
  /** Long enough to pass a car of the same speed. */
  passing: readonly PassingStraight[];
  /** Long enough to get past somebody who lets it happen. */
  lapping: readonly PassingStraight[];
}

export function isOnPassingStraight({ lap, straights }: Field, lapAt: number): boolean {
  return straightAt(lap, straights.passing, lapAt) !== undefined;
}

/** Slower classes, lapped cars and those on a slow lap make room. */
export function letsBy({ lap }: Field, ahead: Runner, runner: Runner): boolean {
  const isLapped = ahead.progress < runner.progress - lap.seconds / 2;
  return ahead.cleanRate < runner.cleanRate + (isLapped ? 0.003 : -0.03);
}

export function considerBid(field: Field, runner: Runner, ahead: Runner, closestS: number): Bid | undefined {
  const { lap, straights } = field;
  const gap = wrap(ahead.lapAt - runner.lapAt, lap.seconds);
  if (gap > REACH_S || ahead.finished || ahead.order !== undefined) return undefined;
  if (letsBy(field, ahead, runner)) return passSlowerCar(field, runner, ahead, gap, closestS);

  const straight = straightAt(lap, straights.passing, runner.lapAt);
  if (!straight || ahead.bid || wrap(runner.lapAt - straight.from, lap.seconds) > runner.rate * STEP_S) {
    return undefined;
  }
  const advantageS = (runner.cleanRate - ahead.cleanRate) * lap.seconds;
  const chance = Math.min(0.85, Math.max(0.04, 0.16 + 0.3 * advantageS));
  const draw = field.random();
  // Now and then a car gets alongside and has to fall back again.
  if (draw > chance + 0.06) return undefined;
  return {
    target: ahead,
    isLetBy: false,
    side: field.random() < 0.68 ? straight.inside : -straight.inside,
    boost: Math.min(MOST_BOOST, (gap + CLEAR_S) / (straight.seconds - 1)),
    until: field.time + straight.seconds + 3,
    succeeds: draw <= chance,
  };
}

function passSlowerCar(
  field: Field,
  runner: Runner,
  ahead: Runner,
  gap: number,
  closestS: number,
): Bid | undefined {
  const straight = straightAt(field.lap, field.straights.lapping, runner.lapAt);
  // Between two slower cars there is no place to wait for the next straight.
  if (!straight && gap > closestS) return undefined;
  return {
    target: ahead,
    isLetBy: true,
    side: straight?.inside ?? 1,
    boost: Math.min(MOST_BOOST, (gap + CLEAR_S) / 8),
    until: field.time + 20,
    succeeds: true,
  };
}

/** The speed for this moment of the attempt; undefined when it is over, well or badly. */
export function bidRate({ lap, time }: Field, runner: Runner, bid: Bid): number | undefined {
  const { target } = bid;
  const lead = wrap(runner.lapAt - target.lapAt + lap.seconds / 2, lap.seconds) - lap.seconds / 2;
  if (lead > CLEAR_S || lead < -GIVEN_UP_S || target.incident) return undefined;
  target.pushed = -bid.side;
  const isAlongside = lead >= -ALONGSIDE_S;
  if (time > bid.until && !isAlongside) bid.succeeds = false;
  const attack = Math.max(runner.cleanRate, target.rate + bid.boost);
  if (bid.succeeds) {
    if (bid.isLetBy) target.yieldRate = target.cleanRate - 0.02;
    // Whoever has lost the corner has to wait until the other is through.
    else if (lead > -ALONGSIDE_S) target.yieldRate = runner.rate - 0.04;
    return attack;
  }
  // He gets alongside, and then has to fall back again.
  if (time < bid.until - FALLING_BACK_S) {
    return Math.min(attack, target.rate + (-ALONGSIDE_S - lead) * 0.3);
  }
  return lead < -CLEAR_S ? undefined : target.rate - 0.05;
}

function straightAt(
  lap: Lap,
  straights: readonly PassingStraight[],
  lapAt: number,
): PassingStraight | undefined {
  for (const straight of straights) {
    if (wrap(lapAt - straight.from, lap.seconds) < straight.seconds) return straight;
  }
  return undefined;
}

export function straightsOf(lap: Lap): Straights {
  const { secondsTo, lengthM: lapM, circuit } = lap;
  const { sections } = circuit;
  const found: (PassingStraight & { lengthM: number })[] = [];
  let atM = 0;
  sections.forEach((section, i) => {
    const first = sections[0]!;
    const before = sections[(i - 1 + sections.length) % sections.length]!;
    // The line lies within a straight, which therefore begins at the end of the list.
    const joined = i === sections.length - 1 && !isCorner(first) ? sectionLengthM(first) : 0;
    const lengthM = sectionLengthM(section) + joined;
    if (!isCorner(section) && isCorner(before)) {
      const corner = sections[(i + (joined ? 2 : 1)) % sections.length]!;
      const from = secondsTo(atM);
      const seconds = wrap(secondsTo((atM + lengthM) % lapM) - from, lap.seconds);
      found.push({ from, seconds, inside: isCorner(corner) && corner.turn < 0 ? 1 : -1, lengthM });
    }
    atM += sectionLengthM(section);
  });
  // On the shortest ovals no straight is long, and they race there all the same.
  const longestM = Math.max(...found.map(({ lengthM }) => lengthM));
  const atLeast = (metres: number) =>
    found.filter(({ lengthM }) => lengthM >= Math.min(metres, 0.8 * longestM));
  return { passing: atLeast(430), lapping: atLeast(180) };
}
