// Finds the grandstands among a circuit's buildings, and which of their long sides faces the road. The drawings name neither.
// The opening film and the 3D map both ask here, so that no stand is a house in one of them.

import { mix } from "../scene/numbers";
import type { GroundPoint } from "./track";
import { apart } from "./venue";

/** Seen from the road from left to right; each place has its counterpart on the other side. */
export interface StandSides {
  front: GroundPoint[];
  back: GroundPoint[];
  /** Metres between them. */
  depth: number;
}

type Ring = readonly GroundPoint[];

/** In metres. */
export interface Lookout {
  /** The middle of the road, all the way round. */
  lap: Ring;
  /** The edges of roads that today's lap leaves out. */
  unusedRoads: readonly Ring[];
  pitMarks: Ring;
}

/** Metres. Whatever is shorter, or nearly as deep as it is long, is a house. */
const SHORTEST = 40;
const LONGER_THAN_DEEP = 1.3;
const DEPTH = { least: 9, most: 50 };
const FURTHEST_FROM_ROAD = 75;
/** Cosine. */
const STRAIGHT_AHEAD = 0.7;
/** Metres. Marks in the pit lane lie 8 apart, so that a line across the lane passes one of them within this. */
const NEAR_PIT_MARK = 4.5;

/** Sharper corners than this, as a cosine, are those of a stand, and others only follow the road. */
const SHARP = 0.6;
const FOLDED = -0.9;

/** Undefined for a house. */
export function standSides(corners: Ring, { lap, unusedRoads, pitMarks }: Lookout): StandSides | undefined {
  const sides = longSides(corners);
  if (!sides) return undefined;
  const length = (lengthOf(sides[0]) + lengthOf(sides[1])) / 2;
  const depth = sides[0].reduce((sum, place, i) => sum + apart(place, sides[1][i]!), 0) / sides[0].length;
  if (length < SHORTEST || depth < DEPTH.least || depth > Math.min(DEPTH.most, length / LONGER_THAN_DEEP))
    return undefined;

  const middles = sides.map(middleOf);
  // Behind the pit lane stand garages, also where a short oval's other side is nearer.
  const isBehindPits = middles.some((middle) => {
    const road = nearestPlace([lap], middle);
    return pitMarks.some((mark) => apart(mark, placeOnLine(mark, middle, road)) < NEAR_PIT_MARK);
  });
  if (isBehindPits) return undefined;
  // Where a lap turns off into the infield of an oval, the rest of the row still looks at the oval.
  const near = sideFacing([lap], middles, depth) ?? sideFacing(unusedRoads, middles, depth);
  if (near === undefined) return undefined;
  const [front, back] = [sides[near], sides[1 - near]] as [GroundPoint[], GroundPoint[]];
  const [first, last, behind] = [front[0]!, front.at(-1)!, back[0]!];
  const isFromLeft =
    (last.z - first.z) * (behind.x - first.x) - (last.x - first.x) * (behind.z - first.z) > 0;
  return isFromLeft
    ? { front, back, depth }
    : { front: [...front].reverse(), back: [...back].reverse(), depth };
}

/** Undefined where nobody would sit. */
function sideFacing(roads: readonly Ring[], middles: Ring, depth: number): 0 | 1 | undefined {
  if (roads.length === 0) return undefined;
  const places = middles.map((middle) => nearestPlace(roads, middle));
  const away = middles.map((middle, i) => apart(middle, places[i]!));
  const near = away[0]! < away[1]! ? 0 : 1;
  const [middle, road, behindMiddle] = [middles[near]!, places[near]!, middles[1 - near]!];
  const ahead =
    (road.x - middle.x) * (middle.x - behindMiddle.x) + (road.z - middle.z) * (middle.z - behindMiddle.z);
  // People look at the road, and not at one that only passes the short side.
  const isSeen = away[near]! <= FURTHEST_FROM_ROAD && ahead >= STRAIGHT_AHEAD * away[near]! * depth;
  return isSeen ? near : undefined;
}

/** Both in the same direction and with as many places, or undefined for whatever has not four corners. */
function longSides(outline: Ring): [GroundPoint[], GroundPoint[]] | undefined {
  // In the tightest bends, the inner side may run back on itself for a step.
  const ring = outline.filter((_, i) => straightness(outline, i) > FOLDED);
  const sharp = ring.flatMap((_, i) => (straightness(ring, i) < SHARP ? [i] : []));
  if (sharp.length !== 4) return undefined;
  const sides = sharp.map((from, i) => {
    const steps = (sharp[(i + 1) % 4]! - from + ring.length) % ring.length;
    return Array.from({ length: steps + 1 }, (_, step) => ring[(from + step) % ring.length]!);
  });
  const first = lengthOf(sides[0]!) + lengthOf(sides[2]!) > lengthOf(sides[1]!) + lengthOf(sides[3]!) ? 0 : 1;
  const [one, other] = [sides[first]!, sides[first + 2]!];
  const count = Math.max(one.length, other.length);
  return [evenly(one, count), evenly(other, count).reverse()];
}

/** Cosine of the angle by which the outline turns at this corner. */
function straightness(ring: Ring, i: number): number {
  const [before, corner, after] = [ring.at(i - 1)!, ring[i]!, ring[(i + 1) % ring.length]!];
  const along = (corner.x - before.x) * (after.x - corner.x) + (corner.z - before.z) * (after.z - corner.z);
  return along / (apart(before, corner) * apart(corner, after) || 1);
}

function lengthOf(side: Ring): number {
  return side.slice(1).reduce((sum, place, i) => sum + apart(side[i]!, place), 0);
}

function evenly(side: Ring, count: number): GroundPoint[] {
  const step = lengthOf(side) / (count - 1);
  return Array.from({ length: count }, (_, i) => {
    let left = i * step;
    for (const [j, to] of side.slice(1).entries()) {
      const from = side[j]!;
      const length = apart(from, to);
      if (left <= length || j === side.length - 2) {
        const share = Math.min(1, left / (length || 1));
        return { x: mix(from.x, to.x, share), z: mix(from.z, to.z, share) };
      }
      left -= length;
    }
    return side[0]!;
  });
}

function middleOf(side: Ring): GroundPoint {
  const [one, other] = [side[Math.floor((side.length - 1) / 2)]!, side[Math.ceil((side.length - 1) / 2)]!];
  return { x: (one.x + other.x) / 2, z: (one.z + other.z) / 2 };
}

function nearestPlace(roads: readonly Ring[], from: GroundPoint): GroundPoint {
  let nearest = roads[0]![0]!;
  for (const road of roads) {
    for (const [i, end] of road.entries()) {
      const place = placeOnLine(from, road.at(i - 1)!, end);
      if (apart(place, from) < apart(nearest, from)) nearest = place;
    }
  }
  return nearest;
}

/** The nearest one to `point`. */
function placeOnLine(point: GroundPoint, from: GroundPoint, to: GroundPoint): GroundPoint {
  const [x, z] = [to.x - from.x, to.z - from.z];
  const share = ((point.x - from.x) * x + (point.z - from.z) * z) / (x * x + z * z || 1);
  const along = Math.max(0, Math.min(1, share));
  return { x: from.x + x * along, z: from.z + z * along };
}
