// Drawings show as much of a river as lies beside the circuit. It has to come from somewhere, and lead somewhere.

import { insidePolygon, polylineDistance, smoothPath, type VenueRoad } from "./plane-shapes";
import type { SceneryShape } from "./terrain-layers";
import { MAP_BOUNDS, type PlanePoint } from "./track-layout";
import type { Draw } from "./venue";

const STEP = 70;
/** From the middle of the circuit's road. */
const CLEARANCE = 60;
const MOST_STEPS = 60;
/** How much wider an end may be than this share of its river's whole outline. */
const LONGEST_END = 0.12;
const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS;

/** From each open end to the edge of the map. */
export function riverCourses(
  water: readonly SceneryShape[],
  circuit: readonly PlanePoint[],
  draw: Draw,
): VenueRoad[] {
  const lap = circuit.filter((_, i) => i % 8 === 0);
  const rings = water.flatMap((shape) => shape.rings);
  return rings.flatMap((ring) =>
    openEnds(ring)
      .filter(({ at }) => !rings.some((other) => other !== ring && insidePolygon(at, other)))
      .map((end) => ({ points: courseFrom(end, lap, draw), width: end.width })),
  );
}

interface End {
  at: PlanePoint;
  heading: number;
  width: number;
}

/** Where the outline of something long turns back within one short side. */
function openEnds(ring: readonly PlanePoint[]): End[] {
  const sides = ring.map(([x, y], i) => {
    const [nextX, nextY] = ring[(i + 1) % ring.length]!;
    return { heading: Math.atan2(nextY - y, nextX - x), length: Math.hypot(nextX - x, nextY - y) };
  });
  const around = sides.reduce((sum, { length }) => sum + length, 0);
  return sides.flatMap(({ heading, length }, i): End[] => {
    const [before, after] = [sides.at(i - 1)!, sides[(i + 1) % sides.length]!];
    const turns = [heading - before.heading, after.heading - heading].map((turn) =>
      Math.atan2(Math.sin(turn), Math.cos(turn)),
    );
    const back = Math.abs(turns[0]! + turns[1]!);
    if (length > LONGEST_END * around || back < 2.6 || back > 3.7 || turns[0]! * turns[1]! < 0) return [];
    if (Math.min(Math.abs(turns[0]!), Math.abs(turns[1]!)) < 0.5) return [];
    const [[fromX, fromY], [toX, toY]] = [ring[i]!, ring[(i + 1) % ring.length]!];
    // The width across the river, which the plane shows at a slant.
    const width = length * Math.abs(Math.sin(heading - before.heading));
    return [{ at: [(fromX + toX) / 2, (fromY + toY) / 2], heading: before.heading, width }];
  });
}

function courseFrom({ at, heading }: End, lap: readonly PlanePoint[], draw: Draw): PlanePoint[] {
  const course: PlanePoint[] = [[at[0] - 4 * Math.cos(heading), at[1] - 4 * Math.sin(heading)], at];
  let [x, y] = at;
  let way = heading;
  for (let step = 0; step < MOST_STEPS; step++) {
    if (x < LEFT - STEP || x > RIGHT + STEP || y < TOP - STEP || y > BOTTOM + STEP) break;
    const wished = heading + 0.9 * Math.sin(step / 2.3 + at[0]) + 0.3 * (draw() - 0.5);
    way += 0.6 * Math.atan2(Math.sin(wished - way), Math.cos(wished - way));
    const free = [0, 0.35, -0.35, 0.7, -0.7, 1.1, -1.1, 1.6, -1.6, 2.2, -2.2].find(
      (aside) =>
        polylineDistance(x + STEP * Math.cos(way + aside), y + STEP * Math.sin(way + aside), lap, true) >
        CLEARANCE,
    );
    way += free ?? 0;
    x += STEP * Math.cos(way);
    y += STEP * Math.sin(way);
    course.push([x, y]);
  }
  return smoothPath(course, false, 8 * course.length);
}
