// What a driver's steering tells of where he drives. Each car steers differently, so how much of it makes how much of a bend is learnt
// while he is on his own. What he steers beyond that moves him away from the racing line.

import { clamp, wrap } from "../scene/numbers";
import type { SideCar } from "./side-car";
import type { TrackModel } from "./track";

export interface SteeringState {
  /** Metres from the racing line, positive to the left, by steering alone. */
  e: number;
  eV: number;
  /** What the driver steers beyond what the road asks for, smoothed, and the push sideways that comes of it. */
  steerF: number;
  accel: number;
  cal: Calibration;
}
export type SteeredCar = SideCar & SteeringState;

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

/** Seconds after which half of what was learnt is forgotten. */
const HALF_LIFE = 150;
/** What it takes before anybody's steering counts: seconds in corners tighter than so many metres, and how well it follows them. */
const MIN_CORNERING = 5;
const CORNER_RADIUS = 300;
const MIN_FIT = 0.6;
/** Metres for each piece of the lap whose usual steering is remembered, and how much the newest lap counts there. */
const BASE_BIN = 10;
const NEWEST = 0.4;
/** Metres to the next car, from which on a driver steers for the bend alone, and from which on as on every other lap. */
const ALONE = { inBend: 8, asUsual: 25 };
/** Metres per second, to which the speeds are compared: their squares would be large numbers. */
const USUAL_SPEED = 50;
/** How fast smoothed steering follows, in shares of a second. */
const SMOOTHING = 14;
/** Metres per second in each second, and metres from the racing line. More is a fault of the estimate. */
const MOST = { push: 25, away: 6 };
/** How fast steering is forgotten, in shares of a second. */
export const PULL = 0.8;
/** Metres per second. Slower cars steer for other reasons than the bend. */
const SLOW = 15;

export function untaughtSteering(): SteeringState {
  return {
    e: 0,
    eV: 0,
    steerF: 0,
    accel: 0,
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
  };
}

/** Follows how far steering alone has taken the car from the racing line. */
export function followSteering(track: TrackModel, car: SteeredCar, dt: number): void {
  const beyond = car.steer - expectedSteer(track, car, car.steerAt ?? car.s);
  car.steerF += (beyond - car.steerF) * Math.min(1, SMOOTHING * dt);
  const push = (Math.max(car.speed, SLOW) ** 2 * car.steerF) / car.cal.gain;
  car.accel = clamp(push, -MOST.push, MOST.push);
  // Pulled back slowly: small errors would otherwise add up until the car leaves the road.
  car.eV += (car.accel - 2 * PULL * car.eV - PULL ** 2 * car.e) * dt;
  car.e = clamp(car.e + car.eV * dt, -MOST.away, MOST.away);
}

export function straighten(car: SteeringState): void {
  car.e = car.eV = car.accel = car.steerF = 0;
}

/** `nearest`: metres to the next car. */
export function calibrate(track: TrackModel, car: SteeredCar, dt: number, nearest: number): void {
  if (!Number.isFinite(car.steer) || car.speed < SLOW) return;
  const { cal } = car;
  const s = car.steerAt ?? car.s;
  learnBaseline(track, cal, s, car.steer, dt, nearest);
  if (nearest < ALONE.inBend) return;
  learnGain(cal, track.racingCurvatureAt(s), car, dt);
  cal.ready = cal.time > MIN_CORNERING && cal.fit > MIN_FIT && Math.abs(cal.gain) > 1;
}

/** What the driver steers here when he is on his own: as on other laps, or as the bend asks for. */
export function expectedSteer(track: TrackModel, { cal, speed }: SteeredCar, s: number): number {
  const byBend = track.racingCurvatureAt(s) * gainAt(cal, speed);
  if (!cal.base) return byBend;
  const { v, has } = cal.base;
  const u = wrap(s, track.length) / BASE_BIN - 0.5;
  const whole = Math.floor(u);
  const i = wrap(whole, v.length);
  const j = (i + 1) % v.length;
  return has[i] && has[j] ? v[i]! * (1 - (u - whole)) + v[j]! * (u - whole) : byBend;
}

function learnBaseline(
  track: TrackModel,
  cal: Calibration,
  s: number,
  steer: number,
  dt: number,
  nearest: number,
): void {
  const n = Math.ceil(track.length / BASE_BIN);
  cal.base ??= { v: new Float32Array(n), has: new Uint8Array(n), bin: -1, sum: 0, time: 0, clean: true };
  const { base } = cal;
  const bin = Math.floor(wrap(s, track.length) / BASE_BIN) % n;
  if (bin !== base.bin) {
    if (base.bin >= 0 && base.clean && base.time > 0) {
      const average = base.sum / base.time;
      base.v[base.bin] = base.has[base.bin] ? base.v[base.bin]! * (1 - NEWEST) + average * NEWEST : average;
      base.has[base.bin] = 1;
    }
    Object.assign(base, { bin, sum: 0, time: 0, clean: true });
  }
  if (nearest < ALONE.asUsual) base.clean = false;
  base.sum += steer * dt;
  base.time += dt;
}

/** From a moment in which the driver is on his own, and the road bends by `k`. */
function learnGain(cal: Calibration, k: number, { steer, speed }: SideCar, dt: number): void {
  const kept = 0.5 ** (dt / HALF_LIFE);
  const v2 = (speed / USUAL_SPEED) ** 2;
  cal.kk = cal.kk * kept + k * k * dt;
  cal.ks = cal.ks * kept + k * steer * dt;
  cal.ss = cal.ss * kept + steer ** 2 * dt;
  cal.kkv = cal.kkv * kept + k * k * v2 * dt;
  cal.kkvv = cal.kkvv * kept + k * k * v2 * v2 * dt;
  cal.ksv = cal.ksv * kept + k * steer * v2 * dt;
  if (Math.abs(k) > 1 / CORNER_RADIUS) cal.time += dt;
  if (!(cal.kk > 1e-9 && cal.ss > 1e-9)) return;
  cal.gain = cal.ks / cal.kk;
  cal.fit = cal.ks ** 2 / (cal.kk * cal.ss);
  const spread = cal.kk * cal.kkvv - cal.kkv ** 2;
  cal.understeer = spread > 0.01 * cal.kk * cal.kkvv ? (cal.ksv * cal.kk - cal.ks * cal.kkv) / spread : 0;
}

/** Steering for one unit of curvature at this speed. */
function gainAt({ gain, understeer, kk, kkv }: Calibration, speed: number): number {
  return gain + understeer * ((speed / USUAL_SPEED) ** 2 - (kk > 0 ? kkv / kk : 0));
}
