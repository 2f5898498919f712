// When a driver tries to pass, how long it takes, and who lets whom by.

import type { Bid, Field, Runner } from "./field";
import { wrap } from "./lap";
import { straightAt } from "./straights";
import { STEP_S } from "./trace";

/** Seconds between two cars of which one is clearly in front. */
const CLEAR_S = 0.28;
const REACH_S = 0.8;
/** So little behind, a car has its nose beside the other. */
const ALONGSIDE_S = 0.04;
const GIVEN_UP_S = 1.5;
const FALLING_BACK_S = 5;
const MOST_BOOST = 0.1;
/** How likely a fight for a place succeeds: against an equal car, and so much more for each second a lap that the attacker is faster. */
const CHANCE = Object.freeze({ equal: 0.16, perSecond: 0.3, least: 0.04, most: 0.85 });
/** So many more get alongside, and have to fall back again. */
const FAILS = 0.06;
const ON_THE_INSIDE = 0.68;
/** A place is fought for until a moment after the corner at the end of the straight. */
const CORNER_S = 3;
/** Whoever is let by needs about so long, and has so long for it. */
const LET_BY_IN_S = 8;
const LET_BY_WITHIN_S = 20;
/** By so much of the usual speed a car of another class has to be faster; whoever laps somebody may even be a little slower. */
const FASTER_CLASS = 0.03;
const LAPPING = -0.003;
/** Whoever is a second off his distance to another car corrects his rate by so much. */
export const CORRECTION = 0.3;
/** How much whoever lets others by lifts, whoever has lost the corner, and whoever falls back. */
const LIFTS = 0.02;
const LOSES_CORNER = 0.04;
const FALLS_BACK = 0.05;

export function isOnPassingStraight({ lap, straights }: Field, lapAt: number): boolean {
  return straightAt(lap, straights.passing, lapAt) !== undefined;
}

/** Slower classes, lapped cars and those on a slow lap make room. */
export function letsBy({ lap }: Field, ahead: Runner, runner: Runner): boolean {
  const isLapped = ahead.progress < runner.progress - lap.seconds / 2;
  return ahead.cleanRate < runner.cleanRate - (isLapped ? LAPPING : FASTER_CLASS);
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
  const chance = Math.min(CHANCE.most, Math.max(CHANCE.least, CHANCE.equal + CHANCE.perSecond * advantageS));
  const draw = field.random();
  if (draw > chance + FAILS) return undefined;
  return {
    target: ahead,
    isLetBy: false,
    side: field.random() < ON_THE_INSIDE ? straight.inside : -straight.inside,
    boost: Math.min(MOST_BOOST, (gap + CLEAR_S) / (straight.seconds - 1)),
    until: field.time + straight.seconds + CORNER_S,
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
    boost: Math.min(MOST_BOOST, (gap + CLEAR_S) / LET_BY_IN_S),
    until: field.time + LET_BY_WITHIN_S,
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
    if (bid.isLetBy) target.yieldRate = target.cleanRate - LIFTS;
    // Whoever has lost the corner has to wait until the other is through.
    else if (lead > -ALONGSIDE_S) target.yieldRate = runner.rate - LOSES_CORNER;
    return attack;
  }
  // He gets alongside, and then has to fall back again.
  if (time < bid.until - FALLING_BACK_S) {
    return Math.min(attack, target.rate + (-ALONGSIDE_S - lead) * CORRECTION);
  }
  return lead < -CLEAR_S ? undefined : target.rate - FALLS_BACK;
}
