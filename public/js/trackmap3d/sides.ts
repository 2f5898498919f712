// On which side of each other two cars drive. The spotter of one of them may call it, their steering tells it in time, and until then
// whoever attacks goes for the inside.

import { CAR_LEFT_RIGHT } from "../../../contract/telemetry";
import { clamp, mix, smoothstep } from "../scene/numbers";
import type { SideCar } from "./side-car";
import { type CarSpacing, MARGIN } from "./spacing";
import { PULL, type SteeredCar } from "./steering";
import type { TrackModel } from "./track";

/** `side` is that of the car with the lower index. */
interface Pair {
  side: number;
  source: "" | "spotter" | "steer" | "corner";
  /** They are alongside, and can't change sides any more. */
  locked: boolean;
  /** How much better their steering fits to `low` on the left than on the right. */
  evidence: number;
  /** `low` on the left, `high` on the right, and the other way round. */
  ways: readonly [Way, Way, Way, Way];
}

/** How a car would move from its line to where it makes room, and what its steering would tell of that. */
interface Way {
  x: number;
  xV: number;
  slow: number;
  slower: number;
}

export interface SpotterReport {
  idx: number;
  call: unknown;
}

export const CLR = Object.freeze({
  off: CAR_LEFT_RIGHT.Off,
  clear: CAR_LEFT_RIGHT.Clear,
  left: CAR_LEFT_RIGHT.CarLeft,
  right: CAR_LEFT_RIGHT.CarRight,
  both: CAR_LEFT_RIGHT.CarLeftRight,
  twoLeft: CAR_LEFT_RIGHT.TwoCarsLeft,
  twoRight: CAR_LEFT_RIGHT.TwoCarsRight,
});

const CLR_NAMES: Readonly<Record<string, number>> = Object.freeze({
  lroff: CLR.off,
  lrclear: CLR.clear,
  lrcarleft: CLR.left,
  lrcarright: CLR.right,
  lrcarleftright: CLR.both,
  lr2carsleft: CLR.twoLeft,
  lr2carsright: CLR.twoRight,
});

/** Metres. Two cars side by side keep twice this apart. */
export const BESIDE = 2.2;
/** Metres from one car to the other, along the road. Between the first two, a car leaves its line to make room. */
const MAKES_ROOM = { from: 24, whole: 8 };
/** From here on they can't change sides, until they are further apart again. */
const ALONGSIDE = { from: 7, until: 12 };
const SPOTTED = 5.5;
const FORGOTTEN_M = 32;
/** How fast drivers change their line, in shares of a second. */
const REACTION = 1.9;
/** Square metres times seconds that tell a side, what the spotter's word is worth, and the seconds that both count for. */
const ENOUGH = 0.3;
const CERTAIN = 8;
const MEMORY_S = 30;
export const MAX_CARS = 64;

export class Sides {
  /** By lower index times 64 plus the higher one. */
  private readonly pairs = new Map<number, Pair>();
  private readonly byIndex = new Array<SideCar | undefined>(MAX_CARS).fill(undefined);

  constructor(
    private readonly track: TrackModel,
    private readonly spacing: CarSpacing,
  ) {}

  /**
   * Two cars side by side can't both keep to the racing line, and on which side they are tells who has to leave it where. So
   * both arrangements are driven, and compared with how the drivers steer.
   */
  weigh(cars: readonly SteeredCar[], nearest: Readonly<Float64Array>, dt: number): void {
    for (const one of cars) {
      if (nearest[one.idx]! > FORGOTTEN_M || !one.cal.ready) continue;
      for (const other of cars) if (other.idx > one.idx && other.cal.ready) this.weighPair(one, other, dt);
    }
  }

  private weighPair(one: SteeredCar, other: SteeredCar, dt: number): void {
    const gap = this.spacing.gap(one, other);
    if (Math.abs(gap) > FORGOTTEN_M) return;
    const pair = this.pairOf(one, other);
    const [left, right, otherRight, otherLeft] = pair.ways;
    const told =
      likelier(one.e, this.tryWay(left, one, gap, 1, dt), this.tryWay(right, one, gap, -1, dt)) +
      likelier(
        other.e,
        this.tryWay(otherRight, other, -gap, -1, dt),
        this.tryWay(otherLeft, other, -gap, 1, dt),
      );
    pair.evidence += (told - pair.evidence / MEMORY_S) * dt;
  }

  /** What the car's steering would show if its neighbour, so many metres ahead, had it on that side. */
  private tryWay(way: Way, car: SideCar, gap: number, side: number, dt: number): number {
    return steeringOf(way, this.besideTarget(car, gap, side) - this.track.racingAt(car.s), dt);
  }

  /** Where a car makes room for a neighbour so many metres ahead, who has it on that side. */
  besideTarget(car: SideCar, gap: number, side: number, from = this.track.racingAt(car.s)): number {
    const band = this.track.halfW - MARGIN;
    const room = band - BESIDE;
    const middle = clamp(this.track.racingAt(car.s + gap / 2), -room, room);
    return clamp(
      mix(from, middle + BESIDE * side, smoothstep(MAKES_ROOM.from, MAKES_ROOM.whole, Math.abs(gap))),
      -band,
      band,
    );
  }

  /** Where `car` runs beside `other`: 1 to his left, -1 to his right. Once decided, it stays until there is better evidence. */
  sideOf(car: SteeredCar, other: SteeredCar, distance: number, spotter?: SpotterReport): number {
    const isLower = car.idx < other.idx;
    return isLower
      ? this.sideOfLower(car, other, distance, spotter)
      : -this.sideOfLower(other, car, distance, spotter);
  }

  private sideOfLower(low: SteeredCar, high: SteeredCar, distance: number, spotter?: SpotterReport): number {
    const pair = this.pairOf(low, high);
    if (distance < ALONGSIDE.from) pair.locked = true;
    else if (distance > ALONGSIDE.until) pair.locked = false;

    const called = this.spotterSide(low, high, spotter);
    if (called !== 0) {
      pair.side = called;
      pair.evidence = called * CERTAIN;
      pair.source = "spotter";
    } else if (!pair.locked) {
      const isDoubted = pair.source === "steer" && Math.sign(pair.evidence) !== pair.side;
      // Nobody sees a car change sides and believes it, so that takes twice as much.
      if (Math.abs(pair.evidence) > (isDoubted ? 2 : 1) * ENOUGH) {
        pair.side = Math.sign(pair.evidence);
        pair.source = "steer";
      }
    }
    if (pair.side === 0) {
      // Whoever attacks goes for the inside.
      const lowAttacks = this.spacing.gap(low, high) > 0;
      const inside = this.track.cornerSideAt((lowAttacks ? low : high).s) || 1;
      pair.side = lowAttacks ? inside : -inside;
      pair.source = "corner";
    }
    return pair.side;
  }

  private pairOf({ idx: low }: SideCar, { idx: high }: SideCar): Pair {
    const key = low * MAX_CARS + high;
    let pair = this.pairs.get(key);
    if (!pair) {
      const way = (): Way => ({ x: 0, xV: 0, slow: 0, slower: 0 });
      pair = { side: 0, source: "", locked: false, evidence: 0, ways: [way(), way(), way(), way()] };
      this.pairs.set(key, pair);
    }
    return pair;
  }

  /** The side of `low` as the spotter of one of the two sees it; 0 when he says nothing of use. */
  spotterSide(low: SteeredCar, high: SteeredCar, spotter?: SpotterReport): number {
    if (!spotter) return 0;
    if (spotter.idx !== low.idx && spotter.idx !== high.idx) return 0;
    if (Math.abs(this.spacing.gap(low, high)) > SPOTTED) return 0;
    const call = spotterCall(spotter.call);
    if (call !== CLR.left && call !== CLR.right) return 0;
    const own = spotter.idx === low.idx ? low : high;
    const isMirrored = own.cal.ready && own.cal.gain < 0;
    const otherIsLeft = (call === CLR.left) !== isMirrored;
    return (own === low) === otherIsLeft ? -1 : 1;
  }

  forgetParted(cars: readonly SideCar[]): void {
    this.byIndex.fill(undefined);
    for (const car of cars) this.byIndex[car.idx] = car;
    for (const key of this.pairs.keys()) {
      const low = this.byIndex[Math.floor(key / MAX_CARS)];
      const high = this.byIndex[key % MAX_CARS];
      if (!low || !high || Math.abs(this.spacing.gap(low, high)) > FORGOTTEN_M) this.pairs.delete(key);
    }
  }
}

/** Drives towards `target`, beside the racing line, and gives what steering alone would show of that. */
function steeringOf(way: Way, target: number, dt: number): number {
  way.xV += (REACTION ** 2 * (target - way.x) - 2 * REACTION * way.xV) * dt;
  way.x += way.xV * dt;
  way.slow += (way.x - way.slow) * PULL * dt;
  const quick = way.x - way.slow;
  way.slower += (quick - way.slower) * PULL * dt;
  return quick - way.slower;
}

/** Above zero when `seen` lies nearer to the first. */
function likelier(seen: number, first: number, second: number): number {
  return (first - second) * (2 * seen - first - second);
}

export function spotterCall(value: unknown): number {
  return typeof value === "number" ? value : (CLR_NAMES[String(value ?? "").toLowerCase()] ?? CLR.off);
}
