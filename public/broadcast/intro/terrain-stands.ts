// The grandstands of the film: which of a circuit's buildings they are, and the rows of people that tell them from a house.

import type { TrackRecord } from "../../../contract/track";
import { measureOutline } from "../../js/common/track-outline";
import { type StandSides, standSides } from "../../js/trackmap3d/stand-sides";
import { apart, meanOf, rectanglePoints, type VenueRect } from "./plane-shapes";
import type { Block, Seat } from "./terrain-bodies";
import type { PlanePoint } from "./track-layout";

/** Both in the same direction and with as many places. People sit in front and look away from the back. */
export interface LongSides {
  front: readonly PlanePoint[];
  back: readonly PlanePoint[];
}

/** All in the units of the drawings. Undefined for a house. */
export type FindStand = (outline: readonly PlanePoint[]) => LongSides | undefined;

/** Of a lap that nobody measured. */
const USUAL_LAP_M = 4500;
const ROAD_STEPS = 600;

/** A stand is known by its metres and its square corners, and the film's plane has neither. */
export function standFinder(
  { path, lengthM = USUAL_LAP_M }: TrackRecord,
  { unusedRoads, pitMarks }: { unusedRoads: readonly PlanePoint[][]; pitMarks: readonly PlanePoint[] },
): FindStand | undefined {
  const outline = measureOutline(path);
  if (!outline) return undefined;
  const scale = lengthM / outline.length;
  const inMetres = (places: readonly PlanePoint[]) =>
    places.map(([x, y]) => ({ x: scale * x, z: scale * y }));
  const drawn = (side: StandSides["front"]) => side.map(({ x, z }): PlanePoint => [x / scale, z / scale]);
  const lap = Array.from({ length: ROAD_STEPS }, (_, i): PlanePoint => {
    const { x, y } = outline.pointAt(i / ROAD_STEPS);
    return [x, y];
  });
  const lookout = {
    lap: inMetres(lap),
    unusedRoads: unusedRoads.map(inMetres),
    pitMarks: inMetres(pitMarks),
  };
  return (building) => {
    const sides = standSides(inMetres(building), lookout);
    return sides && { front: drawn(sides.front), back: drawn(sides.back) };
  };
}

/** One whose long side lies along the road. */
export function madeUpStand(rect: VenueRect, distance: (x: number, y: number) => number): LongSides {
  const corners = rectanglePoints(rect, 0.5);
  const sides = [corners.slice(0, 2), corners.slice(2).reverse()] as const;
  const [one, other] = sides.map((side) => distance(...meanOf(side)));
  return one! < other! ? { front: sides[0], back: sides[1] } : { front: sides[1], back: sides[0] };
}

/** They rise away from the road. */
export function rowsOf(
  { front, back }: LongSides,
  height: number,
): Pick<Block, "outline" | "to" | "seats" | "roof"> {
  const depth = front.reduce((sum, place, i) => sum + apart(place, back[i]!), 0) / front.length;
  const along = [0];
  for (const [i, place] of front.slice(1).entries()) along.push(along[i]! + apart(front[i]!, place));
  const seats = (share: number) => along.map((place): Seat => [place, share, depth]);
  const tops = (top: number) => along.map(() => top);
  const last = 2 * front.length - 1;
  return {
    outline: [...front, ...[...back].reverse()],
    seats: [...seats(0), ...seats(1).reverse()],
    to: [...tops(0.35 * height), ...tops(Math.max(height, 0.3 * depth))],
    roof: along.slice(1).flatMap((_, i) => [i, i + 1, last - i - 1, i, last - i - 1, last - i]),
  };
}
