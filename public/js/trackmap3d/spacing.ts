// How much room cars need beside each other, and how they get it: neither is ever in the other's place.

import { clamp, smoothstep, wrap } from "../scene/numbers";
import type { SideCar } from "./side-car";
import type { TrackModel } from "./track";

/** Metres from the edge of the road to the middle of a car. */
export const MARGIN = 1.15;
/** Metres of road that a car takes up, and how large it is itself. */
const ROOM_LENGTH = 7.5;
const BODY = { length: 5.4, width: 2.1 };
/** Metres. Closer cars may be in each other's way. */
const NEAR = 16;
/** Metres per second. Whoever is slower stands, and the others drive around him. */
const STANDING = 2;
/** In a bunch, whoever makes room for one car may be pushed into the next. */
const PARTING_ROUNDS = 6;
/** Metres that nobody sees. */
const TOUCHING = 0.01;

export const isStanding = ({ speed }: SideCar) => speed < STANDING;

/** Whoever drives by makes room, and not the one who stands there. */
export const isFixed = (car: SideCar, other: SideCar) => isStanding(car) && !isStanding(other);

interface PlacedCar extends SideCar {
  /** Metres from the middle of the road, and from the line that the car follows. */
  lat: number;
  x: number;
}

export class CarSpacing {
  /** Two places in the list of cars, and the metres that they need between them, for each pair. */
  private readonly neighbours: number[] = [];

  constructor(private readonly track: TrackModel) {}

  /** Metres from `a` forward to `b`, or backward when that is shorter. */
  gap(a: SideCar, b: SideCar): number {
    const ahead = wrap(b.s - a.s, this.track.length);
    return ahead > this.track.length / 2 ? ahead - this.track.length : ahead;
  }

  /** On the inside of a hairpin, a metre of the lap is much less than one. */
  metresApart(one: PlacedCar, other: PlacedCar): number {
    const gap = this.gap(one, other);
    const distance = Math.abs(gap);
    if (distance > NEAR) return distance;
    const bend = this.track.curvatureAt(one.s + gap / 2);
    return distance * clamp(1 - Math.max(bend * one.lat, bend * other.lat), 0.5, 1);
  }

  /** However quickly one comes up beside another, neither is ever in the other's place. */
  partBodies(cars: readonly PlacedCar[]): void {
    this.findNeighbours(cars);
    let isParted = false;
    for (let round = 0; round < PARTING_ROUNDS && !isParted; round++) isParted = this.partNeighbours(cars);
  }

  /** Pairs that are close enough along the road to be in each other's way. */
  private findNeighbours(cars: readonly PlacedCar[]): void {
    this.neighbours.length = 0;
    for (let i = 0; i < cars.length; i++) {
      for (let j = i + 1; j < cars.length; j++) {
        const room = this.roomBeside(cars[i]!, cars[j]!);
        if (room > 0) this.neighbours.push(i, j, room);
      }
    }
  }

  /** False when any two had to make room. */
  private partNeighbours(cars: readonly PlacedCar[]): boolean {
    const { neighbours } = this;
    let isParted = true;
    for (let i = 0; i < neighbours.length; i += 3) {
      const [one, other] = [cars[neighbours[i]!]!, cars[neighbours[i + 1]!]!];
      const apart = one.lat - other.lat;
      const missing = neighbours[i + 2]! - Math.abs(apart);
      if (missing <= TOUCHING) continue;
      isParted = false;
      const side = Math.sign(apart) || 1;
      // At the edge of the road all the room must come from the other one.
      const rest = side * missing - this.shift(one, (side * missing) / 2, other);
      this.shift(one, rest + this.shift(other, -rest, one), other);
    }
    return isParted;
  }

  /** Gives how much of the way it could go: only on the road, and not at all if it stands while `other` drives. */
  private shift(car: PlacedCar, by: number, other: PlacedCar): number {
    if (isFixed(car, other)) return 0;
    const from = car.lat;
    const edge = Math.max(this.track.halfW - MARGIN, Math.abs(from));
    putAside(car, clamp(from + by, -edge, edge));
    return car.lat - from;
  }

  /** That two cars need between their middles. In a tight bend they stand at an angle to each other, and need more. */
  private roomBeside(one: PlacedCar, other: PlacedCar): number {
    const distance = this.metresApart(one, other);
    if (distance > ROOM_LENGTH) return 0;
    const gap = this.gap(one, other);
    const bend = this.track.curvatureAt(one.s + gap / 2);
    const [cos, sin] = [Math.cos(gap * bend), Math.abs(Math.sin(gap * bend))];
    const acrossOther = (BODY.width * (1 + cos) + BODY.length * sin) / 2;
    const inner = 1 - Math.max(bend * one.lat, bend * other.lat);
    const bentAway = bend === 0 ? 0 : ((1 - cos) * inner) / Math.abs(bend);
    return Math.max(BODY.width, acrossOther - bentAway) * smoothstep(ROOM_LENGTH, BODY.length, distance);
  }
}

export function putAside(car: PlacedCar, lat: number): void {
  car.x += lat - car.lat;
  car.lat = lat;
}
