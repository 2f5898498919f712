// Where cars leave the road and come to rest: on the outside of every bend that is sharp enough.

import { apart } from "./plane-shapes";
import type { PlanePoint } from "./track-layout";
import type { TerrainLayout, VenueCircuit } from "./venue";

interface RunOff {
  patch: PlanePoint[];
  /** Beside the road. */
  edge: PlanePoint[];
  /** Of the corners' numbers every third one has another colour. */
  isThird: boolean;
}

/** Radians. */
const SHARP = 0.28;
const REACH = 10;

export function runOffsOf(
  { points, turns = [] }: VenueCircuit,
  { contains, distance }: Pick<TerrainLayout, "contains" | "distance">,
): RunOff[] {
  const at = (i: number) => points.at(i % points.length)!;
  return turns.flatMap((turn, number): RunOff[] => {
    const away = points.map((point) => apart(point, turn));
    const middle = away.indexOf(Math.min(...away));
    const bend = bendBetween(at(middle - 8), at(middle), at(middle + 8));
    if (Math.abs(bend) < SHARP) return [];
    const side = bend > 0 ? -1 : 1;
    const widest = 8 + 2 * (number % 3);
    const beside = (distanceAt: (share: number) => number) =>
      Array.from({ length: 2 * REACH + 1 }, (_, k): PlanePoint => {
        const i = middle + k - REACH;
        const [[fromX, fromY], [x, y], [toX, toY]] = [at(i - 2), at(i), at(i + 2)];
        const length = Math.hypot(toX - fromX, toY - fromY) || 1;
        const aside = (side * distanceAt(k / (2 * REACH))) / length;
        return [x - (toY - fromY) * aside, y + (toX - fromX) * aside];
      });
    const edge = beside(() => 7);
    const outer = beside((share) => 7.5 + widest * Math.sin(Math.PI * share));
    if (outer.some(([x, y]) => !contains(x, y) || distance(x, y) < 6)) return [];
    return [{ edge, patch: [...edge, ...outer.reverse()], isThird: number % 3 === 0 }];
  });
}

function bendBetween(from: PlanePoint, here: PlanePoint, to: PlanePoint): number {
  const [inX, inY] = [here[0] - from[0], here[1] - from[1]];
  const [outX, outY] = [to[0] - here[0], to[1] - here[1]];
  return Math.atan2(inX * outY - inY * outX, inX * outX + inY * outY);
}
