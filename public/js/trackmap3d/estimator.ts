// The simulator says how far along the lap each car is, but not where across the road. This works it out from what else is
// known: the racing line, how a driver steers compared with his other laps, what the spotter calls, and that cars beside each
// other can't be in the same place.

import { CAR_LEFT_RIGHT } from "../../../contract/telemetry";
import { clamp, mix, smoothstep, wrap } from "../scene/numbers";
import { CAR, CarSpacing, isFixed, isStanding, MARGIN } from "./spacing";
import type { TrackModel } from "./track";

/** By steering and spotter, by the racing line alone, or everybody in the middle. */
export type LateralMode = "steer" | "line" | "center";

export interface SideCar {
  idx: number;
  /** Metres, counted on from lap to lap. */
  s: number;
  /** Metres per second. */
  speed: number;
  /** As the simulator gives it; NaN when it does not. */
  steer: number;
  /** Where that was; `s` when missing. */
  steerAt?: number;
  /** The simulator says that it has left the road. */
  isOff?: boolean;
}

/** Offsets in metres, positive to the left. */
export interface LateralState {
  /** From the middle of the road. */
  lat: number;
  latV: number;
  /** Where the car is heading. */
  latTarget: number;
  /** From the line that the mode follows. */
  x: number;
  xV: number;
  /** From the racing line, by steering alone. */
  e: number;
  eV: number;
  /** What the driver steers beyond what the road asks for, smoothed, and the push sideways that comes of it. */
  steerF: number;
  accel: number;
  /** On which it has left the road. */
  offSide: number;
  /** Of a close neighbour: 1 when it runs to his left, -1 to his right. */
  side: number;
  cal: Calibration;
}

/** Each car steers differently, so how much steering makes how much of a bend is learnt while it drives alone. */
interface Calibration {
  kk: number;
  ks: number;
  ss: number;
  /** The same with the square of the speed, since cars understeer more the faster they are. */
  kkv: number;
  kkvv: number;
  ksv: number;
  understeer: number;
  /** Seconds spent in corners. */
  time: number;
  /** Steering for one unit of curvature. */
  gain: number;
  /** From 0 to 1: how well steering follows the bends. */
  fit: number;
  ready: boolean;
  base?: Baseline;
}

/** What the driver usually steers, by piece of the lap. */
interface Baseline {
  v: Float32Array;
  has: Uint8Array;
  bin: number;
  sum: number;
  time: number;
  /** Nobody was near who might have made him steer otherwise. */
  clean: boolean;
}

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

/** Seconds after which half of what was learnt is forgotten. */
const HALF_LIFE = 150;
const MIN_CORNERING = 5;
const MIN_FIT = 0.6;
const BASE_BIN = 10;
/** Two cars side by side keep twice this apart. */
export const BESIDE = 2.2;
/** Seconds from which on they do, and where they are beside him. */
const AROUND = { from: 4, beside: 1 };
/** From the edge of the road to the middle of a car that has left it, and what is left of that before a wall. */
const OFF_ROAD = { open: 2.6, walled: -0.9 };
/** How fast steering is forgotten, in shares of a second. */
const PULL = 0.8;
/** How fast drivers change their line, in the same unit. */
const REACTION = 1.9;
/** Square metres times seconds that tell a side, what the spotter's word is worth, and the seconds that both count for. */
const ENOUGH = 0.3;
const CERTAIN = 8;
const MEMORY_S = 30;
/** Drivers don't steer faster, and a full field has hundreds of pairs. */
const WEIGHED_EVERY_S = 1 / 30;
const FORGOTTEN_M = 32;
/** Metres per second. Slower cars steer for other reasons than the bend. */
const SLOW = 15;
const MAX_CARS = 64;
/** Each car makes room for the others, and they then for it. */
const SETTLING_ROUNDS = 3;
export class LateralEstimator {
  mode: LateralMode = "steer";
  /** By lower index times 64 plus the higher one. */
  private readonly pairs = new Map<number, Pair>();
  private readonly byIndex = new Array<SideCar | undefined>(MAX_CARS).fill(undefined);
  private readonly nearest = new Float64Array(MAX_CARS);
  private sinceWeighed = 0;
  private readonly latBefore = new Float64Array(MAX_CARS);
  readonly spacing: CarSpacing;

  constructor(readonly track: TrackModel) {
    this.spacing = new CarSpacing(track);
  }

  initCar<Car extends SideCar>(car: Car): Car & LateralState {
    const lat = this.track.racingAt(car.s);
    return Object.assign(car, {
      lat,
      latV: 0,
      latTarget: lat,
      x: 0,
      xV: 0,
      e: 0,
      eV: 0,
      steerF: 0,
      accel: 0,
      offSide: 0,
      side: 0,
      cal: {
        kk: 0,
        ks: 0,
        ss: 0,
        kkv: 0,
        kkvv: 0,
        ksv: 0,
        understeer: 0,
        time: 0,
        gain: 0,
        fit: 0,
        ready: false,
      },
    });
  }

  /** Metres from `a` forward to `b`, or backward when that is shorter. */
  gap(a: SideCar, b: SideCar): number {
    return this.spacing.gap(a, b);
  }

  readyCount(cars: readonly LateralState[]): number {
    return cars.filter(({ cal }) => cal.ready).length;
  }

  update(cars: readonly (SideCar & LateralState)[], dt: number, spotter?: SpotterReport): void {
    this.byIndex.fill(undefined);
    for (const car of cars) this.byIndex[car.idx] = car;
    this.measureDistances(cars);
    for (const car of cars) this.readSteering(car, dt);
    this.sinceWeighed += dt;
    if (this.sinceWeighed >= WEIGHED_EVERY_S) {
      this.weighSides(cars, this.sinceWeighed);
      this.sinceWeighed = 0;
    }
    for (const car of cars) car.latTarget = this.chooseTarget(car, cars, spotter);
    this.keepApart(cars);
    for (const key of this.pairs.keys()) this.forgetParted(key);
    for (const car of cars) this.move(car, dt);
    if (this.mode !== "center") this.spacing.partBodies(cars, latOf, putAside);
    for (const car of cars) {
      car.latV = dt > 0 ? (car.lat - this.latBefore[car.idx]!) / dt : 0;
    }
  }

  /** Cars that were put somewhere stand at once where they would drive. A replay may be paused there, with two in one place. */
  settle(
    put: readonly (SideCar & LateralState)[],
    cars: readonly (SideCar & LateralState)[],
    spotter?: SpotterReport,
  ): void {
    this.measureDistances(cars);
    for (let round = 0; round < SETTLING_ROUNDS; round++) {
      for (const car of put) car.latTarget = this.chooseTarget(car, cars, spotter, true);
      this.keepApart(cars);
      for (const car of put) car.lat = car.latTarget;
    }
    for (const car of put) car.x = car.lat - (this.mode === "center" ? 0 : this.track.racingAt(car.s));
  }

  private measureDistances(cars: readonly (SideCar & LateralState)[]): void {
    this.nearest.fill(Number.POSITIVE_INFINITY);
    for (let i = 0; i < cars.length; i++) {
      for (let j = i + 1; j < cars.length; j++) {
        const one = cars[i]!.idx;
        const other = cars[j]!.idx;
        const distance = this.spacing.metresApart(cars[i]!, cars[j]!, cars[i]!.lat, cars[j]!.lat);
        if (distance < this.nearest[one]!) this.nearest[one] = distance;
        if (distance < this.nearest[other]!) this.nearest[other] = distance;
      }
    }
  }

  private readSteering(car: SideCar & LateralState, dt: number): void {
    this.calibrate(car, dt, this.nearest[car.idx]!);
    if (this.mode !== "steer" || !car.cal.ready || !Number.isFinite(car.steer)) {
      car.e = car.eV = car.accel = car.steerF = 0;
      return;
    }
    const beyond = car.steer - this.expectedSteer(car, car.steerAt ?? car.s);
    car.steerF += (beyond - car.steerF) * Math.min(1, 14 * dt);
    car.accel = clamp((Math.max(car.speed, SLOW) ** 2 * car.steerF) / car.cal.gain, -25, 25);
    // Pulled back slowly: small errors would otherwise add up until the car leaves the road.
    car.eV += (car.accel - 2 * PULL * car.eV - PULL ** 2 * car.e) * dt;
    car.e = clamp(car.e + car.eV * dt, -6, 6);
  }

  calibrate(car: SideCar & LateralState, dt: number, nearest: number): void {
    if (!Number.isFinite(car.steer) || car.speed < SLOW) return;
    const { cal } = car;
    const s = car.steerAt ?? car.s;
    this.learnBaseline(cal, s, car.steer, dt, nearest);
    if (nearest < 8) return;
    learnGain(cal, this.track.racingCurvatureAt(s), car, dt);
    cal.ready = cal.time > MIN_CORNERING && cal.fit > MIN_FIT && Math.abs(cal.gain) > 1;
  }

  private learnBaseline(cal: Calibration, s: number, steer: number, dt: number, nearest: number): void {
    const n = Math.ceil(this.track.length / BASE_BIN);
    cal.base ??= { v: new Float32Array(n), has: new Uint8Array(n), bin: -1, sum: 0, time: 0, clean: true };
    const { base } = cal;
    const bin = Math.floor(wrap(s, this.track.length) / BASE_BIN) % n;
    if (bin !== base.bin) {
      if (base.bin >= 0 && base.clean && base.time > 0) {
        const average = base.sum / base.time;
        base.v[base.bin] = base.has[base.bin] ? base.v[base.bin]! * 0.6 + average * 0.4 : average;
        base.has[base.bin] = 1;
      }
      Object.assign(base, { bin, sum: 0, time: 0, clean: true });
    }
    if (nearest < 25) base.clean = false;
    base.sum += steer * dt;
    base.time += dt;
  }

  /** What the driver steers here when he is on his own: as on other laps, or as the bend asks for. */
  expectedSteer({ cal, speed }: SideCar & LateralState, s: number): number {
    const byBend = this.track.racingCurvatureAt(s) * gainAt(cal, speed);
    if (!cal.base) return byBend;
    const { v, has } = cal.base;
    const u = wrap(s, this.track.length) / BASE_BIN - 0.5;
    const whole = Math.floor(u);
    const i = wrap(whole, v.length);
    const j = (i + 1) % v.length;
    return has[i] && has[j] ? v[i]! * (1 - (u - whole)) + v[j]! * (u - whole) : byBend;
  }

  private chooseTarget(
    car: SideCar & LateralState,
    cars: readonly (SideCar & LateralState)[],
    spotter: SpotterReport | undefined,
    isPut = false,
  ): number {
    car.side = 0;
    if (this.mode === "center") return 0;
    if (car.isOff) return this.besideRoad(car);
    car.offSide = 0;
    if (isStanding(car) && !isPut) return car.lat;
    const band = this.track.halfW - MARGIN;
    const isOnStraight = Math.abs(this.track.curvatureAt(car.s)) < 1 / 400;
    let target = this.track.racingAt(car.s);
    for (const other of cars) {
      if (other === car) continue;
      const gap = this.gap(car, other);
      if (isOnStraight && gap > 8 && gap < 55) target += (other.lat - target) * slipstreamPull(gap);
      if (isStanding(other) && !isStanding(car)) {
        target = this.passBy(car, other, gap, target);
        continue;
      }
      const distance = Math.abs(gap);
      if (distance > 24) continue;

      const isLower = car.idx < other.idx;
      const side = isLower
        ? this.decideSide(car, other, distance, spotter)
        : -this.decideSide(other, car, distance, spotter);
      target = this.besideTarget(car, gap, side, target);
      if (distance < 16) car.side = side;
    }
    return clamp(target, -band, band);
  }

  /** Where it bends they leave it on the outside, and on an oval on the inside. */
  private besideRoad(car: SideCar & LateralState): number {
    const { track } = this;
    const { land, isBetweenWalls, isWalled } = track.record;
    if (car.offSide === 0) {
      const outside = -Math.sign(track.curvatureAt(car.s));
      car.offSide = (isWalled ? track.cornerSideAt(car.s) : outside) || 1;
    }
    const room = land === "streets" || isBetweenWalls ? OFF_ROAD.walled : OFF_ROAD.open;
    return car.offSide * (track.halfW + room);
  }

  /** Around a car that stands on the road, so many metres ahead. */
  private passBy(car: SideCar & LateralState, standing: LateralState, gap: number, target: number): number {
    const seconds = gap / Math.max(car.speed, SLOW);
    if (gap < -CAR.length || seconds > AROUND.from) return target;
    const band = this.track.halfW - MARGIN;
    const aside = 1.25 * CAR.width;
    const hasRoom = (side: number) => side * standing.lat + aside <= band;
    const wished = Math.sign(car.lat - standing.lat) || 1;
    const side = hasRoom(wished) ? wished : -wished;
    const beside = standing.lat + side * aside;
    if (side * (target - beside) >= 0) return target;
    return mix(target, beside, smoothstep(AROUND.from, AROUND.beside, seconds));
  }

  /** In a crowd each car has made room for one other only, and would be driven through by the next. */
  private keepApart(cars: readonly (SideCar & LateralState)[]): void {
    if (this.mode === "center") return;
    for (let i = 0; i < cars.length; i++) {
      const one = cars[i]!;
      if (this.nearest[one.idx]! > CAR.length) continue;
      for (let j = i + 1; j < cars.length; j++) {
        const other = cars[j]!;
        if (this.nearest[other.idx]! <= CAR.length) this.makeRoom(one, other);
      }
    }
  }

  private makeRoom(one: SideCar & LateralState, other: SideCar & LateralState): void {
    const distance = this.spacing.metresApart(one, other, one.lat, other.lat);
    if (distance > CAR.length) return;
    const band = this.track.halfW - MARGIN;
    const closeness = smoothstep(CAR.length, CAR.length - 2, distance);
    const wanted = one.latTarget - other.latTarget;
    const side = Math.sign(wanted) || Math.sign(one.lat - other.lat) || 1;
    const missing = Math.max(0, CAR.width - Math.abs(wanted));
    const step = (side * missing * closeness) / 2;
    if (!isFixed(one, other)) one.latTarget = clamp(one.latTarget + step, -band, band);
    if (!isFixed(other, one)) other.latTarget = clamp(other.latTarget - step, -band, band);
  }

  /**
   * Two cars side by side can't both keep to the racing line, and on which side they are tells who has to leave it where. So
   * both arrangements are driven, and compared with how the drivers steer.
   */
  private weighSides(cars: readonly (SideCar & LateralState)[], dt: number): void {
    if (this.mode !== "steer") return;
    for (const one of cars) {
      if (this.nearest[one.idx]! > FORGOTTEN_M || !one.cal.ready) continue;
      for (const other of cars) if (other.idx > one.idx && other.cal.ready) this.weighPair(one, other, dt);
    }
  }

  private weighPair(one: SideCar & LateralState, other: SideCar & LateralState, dt: number): void {
    const gap = this.gap(one, other);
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

  private besideTarget(car: SideCar, gap: number, side: number, from = this.track.racingAt(car.s)): number {
    const band = this.track.halfW - MARGIN;
    const room = band - BESIDE;
    const middle = clamp(this.track.racingAt(car.s + gap / 2), -room, room);
    return clamp(mix(from, middle + BESIDE * side, smoothstep(24, 8, Math.abs(gap))), -band, band);
  }

  /** Of `low`, the car with the lower index. Once decided, it stays until there is better evidence. */
  private decideSide(
    low: SideCar & LateralState,
    high: SideCar & LateralState,
    distance: number,
    spotter: SpotterReport | undefined,
  ): number {
    const pair = this.pairOf(low, high);
    if (distance < 7) pair.locked = true;
    else if (distance > 8) pair.locked = false;

    const called = this.spotterSide(low, high, spotter);
    if (called !== 0) {
      pair.side = called;
      pair.evidence = called * CERTAIN;
      pair.source = "spotter";
    } else if (!pair.locked) {
      const isDoubted = pair.source === "steer" && Math.sign(pair.evidence) !== pair.side;
      if (Math.abs(pair.evidence) > (isDoubted ? 2 : 1) * ENOUGH) {
        pair.side = Math.sign(pair.evidence);
        pair.source = "steer";
      }
    }
    if (pair.side === 0) {
      // Whoever attacks goes for the inside.
      const lowAttacks = this.gap(low, high) > 0;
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
  spotterSide(low: SideCar & LateralState, high: SideCar & LateralState, spotter?: SpotterReport): number {
    if (!spotter || this.mode !== "steer") return 0;
    if (spotter.idx !== low.idx && spotter.idx !== high.idx) return 0;
    if (Math.abs(this.gap(low, high)) > 5.5) return 0;
    const call = spotterCall(spotter.call);
    if (call !== CLR.left && call !== CLR.right) return 0;
    const own = spotter.idx === low.idx ? low : high;
    const isMirrored = own.cal.ready && own.cal.gain < 0;
    const otherIsLeft = (call === CLR.left) !== isMirrored;
    return (own === low) === otherIsLeft ? -1 : 1;
  }

  private forgetParted(key: number): void {
    const low = this.byIndex[Math.floor(key / MAX_CARS)];
    const high = this.byIndex[key % MAX_CARS];
    if (!low || !high || Math.abs(this.gap(low, high)) > FORGOTTEN_M) this.pairs.delete(key);
  }

  private move(car: SideCar & LateralState, dt: number): void {
    const band = this.track.halfW - MARGIN;
    const pull = this.mode === "steer" ? 1.1 : 1.9;
    const line = this.mode === "center" ? 0 : this.track.racingAt(car.s);
    const wanted = car.latTarget - line - car.x;
    car.xV = clamp(car.xV + (car.accel + pull ** 2 * wanted - 2 * pull * car.xV) * dt, -6, 6);
    car.x += car.xV * dt;
    // Nobody is back on the road at once.
    const edge = car.isOff ? Number.POSITIVE_INFINITY : Math.max(band, Math.abs(car.lat));
    const lat = clamp(line + car.x, -edge, edge);
    if (lat !== line + car.x) {
      car.x = lat - line;
      car.xV = 0;
    }
    this.latBefore[car.idx] = car.lat;
    car.lat = lat;
  }
}

const latOf = ({ lat }: LateralState) => lat;

function putAside(car: LateralState, lat: number): void {
  car.x += lat - car.lat;
  car.lat = lat;
}

/** From a moment in which the driver is on his own, and the road bends by `k`. */
function learnGain(cal: Calibration, k: number, { steer, speed }: SideCar, dt: number): void {
  const kept = 0.5 ** (dt / HALF_LIFE);
  const v2 = (speed / 50) ** 2;
  cal.kk = cal.kk * kept + k * k * dt;
  cal.ks = cal.ks * kept + k * steer * dt;
  cal.ss = cal.ss * kept + steer ** 2 * dt;
  cal.kkv = cal.kkv * kept + k * k * v2 * dt;
  cal.kkvv = cal.kkvv * kept + k * k * v2 * v2 * dt;
  cal.ksv = cal.ksv * kept + k * steer * v2 * dt;
  if (Math.abs(k) > 1 / 300) cal.time += dt;
  if (!(cal.kk > 1e-9 && cal.ss > 1e-9)) return;
  cal.gain = cal.ks / cal.kk;
  cal.fit = cal.ks ** 2 / (cal.kk * cal.ss);
  const spread = cal.kk * cal.kkvv - cal.kkv ** 2;
  cal.understeer = spread > 0.01 * cal.kk * cal.kkvv ? (cal.ksv * cal.kk - cal.ks * cal.kkv) / spread : 0;
}

/** Steering for one unit of curvature at this speed. */
function gainAt({ gain, understeer, kk, kkv }: Calibration, speed: number): number {
  return gain + understeer * ((speed / 50) ** 2 - (kk > 0 ? kkv / kk : 0));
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

/** How much a car follows the line of the one ahead: most at 16 to 25 m, and less again where it begins to pull out. */
export function slipstreamPull(gap: number): number {
  return smoothstep(55, 25, gap) * (1 - smoothstep(16, 9, gap)) * 0.7;
}

export function spotterCall(value: unknown): number {
  return typeof value === "number" ? value : (CLR_NAMES[String(value ?? "").toLowerCase()] ?? CLR.off);
}
