// When a driver tries to pass, how long it takes, and who lets whom by.

import { CIRCUIT, isCorner, LAP_LENGTH_M, sectionLengthM } from "./circuit";
import type { Field, Runner } from "./field";
import { LAP_S, secondsTo, wrap } from "./lap";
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
const MOST_BOOST = 0.1;

interface PassingStraight {
  from: number;
  seconds: number;
  /** The side to which the corner at its end turns: 1 left, -1 right. */
  inside: number;
}

/** Long enough to pass a car of the same speed. */
const PASSING_STRAIGHTS = straightsOf(430);
/** Long enough to get past somebody who lets it happen. */
const LAPPING_STRAIGHTS = straightsOf(180);

export function isOnPassingStraight(lapAt: number): boolean {
  return straightAt(PASSING_STRAIGHTS, lapAt) !== undefined;
}

/** Slower classes, lapped cars and those on a slow lap make room. */
export function letsBy(ahead: Runner, runner: Runner): boolean {
  const isLapped = ahead.progress < runner.progress - LAP_S / 2;
  return ahead.cleanRate < runner.cleanRate + (isLapped ? 0.003 : -0.03);
}

export function considerBid(field: Field, runner: Runner, ahead: Runner, closestS: number): Bid | undefined {
  const gap = wrap(ahead.lapAt - runner.lapAt, LAP_S);
  if (gap > REACH_S || ahead.finished || ahead.order !== undefined) return undefined;
  if (letsBy(ahead, runner)) return passSlowerCar(field, runner, ahead, gap, closestS);

  const straight = straightAt(PASSING_STRAIGHTS, runner.lapAt);
  if (!straight || ahead.bid || wrap(runner.lapAt - straight.from, LAP_S) > runner.rate * STEP_S) {
    return undefined;
  }
  const advantageS = (runner.cleanRate - ahead.cleanRate) * LAP_S;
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
  const straight = straightAt(LAPPING_STRAIGHTS, runner.lapAt);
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
export function bidRate(runner: Runner, bid: Bid, time: number): number | undefined {
  const { target } = bid;
  const lead = wrap(runner.lapAt - target.lapAt + LAP_S / 2, LAP_S) - LAP_S / 2;
  if (lead > CLEAR_S || lead < -1.5 || target.incident) return undefined;
  target.pushed = -bid.side;
  if (time > bid.until && lead < -0.04) bid.succeeds = false;
  const attack = Math.max(runner.cleanRate, target.rate + bid.boost);
  if (bid.succeeds) {
    if (bid.isLetBy) target.yieldRate = target.cleanRate - 0.02;
    // Whoever has lost the corner has to wait until the other is through.
    else if (lead > -0.04) target.yieldRate = runner.rate - 0.04;
    return attack;
  }
  if (time < bid.until - 5) return Math.min(attack, target.rate + (-0.04 - lead) * 0.3);
  return lead < -CLEAR_S ? undefined : target.rate - 0.05;
}

function straightAt(straights: readonly PassingStraight[], lapAt: number): PassingStraight | undefined {
  for (const straight of straights) {
    if (wrap(lapAt - straight.from, LAP_S) < straight.seconds) return straight;
  }
  return undefined;
}

function straightsOf(minimumM: number): PassingStraight[] {
  const found: PassingStraight[] = [];
  const { sections } = CIRCUIT;
  let atM = 0;
  sections.forEach((section, i) => {
    const before = sections[(i - 1 + sections.length) % sections.length]!;
    // The line lies within a straight, which therefore begins at the end of the list.
    const joined = i === sections.length - 1 ? sectionLengthM(sections[0]!) : 0;
    const lengthM = sectionLengthM(section) + joined;
    if (!isCorner(section) && isCorner(before) && lengthM >= minimumM) {
      const corner = sections[(i + (joined ? 2 : 1)) % sections.length]!;
      const from = secondsTo(atM);
      const seconds = wrap(secondsTo((atM + lengthM) % LAP_LENGTH_M) - from, LAP_S);
      found.push({ from, seconds, inside: isCorner(corner) && corner.turn < 0 ? 1 : -1 });
    }
    atM += sectionLengthM(section);
  });
  return found;
}
