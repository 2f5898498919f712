// Points, paths and rectangles on the plane of a venue.

import { CatmullRomCurve3, Vector3 } from "three";
import { clamp } from "../../js/scene/numbers";
import type { PlanePoint } from "./track-layout";

export type Points = readonly (readonly [number, number])[];

/** Closed; the first point is not repeated. */
export type Ring = PlanePoint[];

export interface VenueRect {
  /** Its middle. */
  x: number;
  y: number;
  w: number;
  h: number;
  angle?: number;
}

export interface VenueRoad {
  points: PlanePoint[];
  width: number;
  /** Leads into the grounds. */
  service?: true;
  closed?: true;
}

export function insidePolygon([x, y]: readonly [number, number], polygon: Points): boolean {
  let isInside = false;
  for (let i = 0, j = polygon.length - 1; i < polygon.length; j = i++) {
    const [fromX, fromY] = polygon[i]!;
    const [toX, toY] = polygon[j]!;
    if (fromY > y !== toY > y && x < ((toX - fromX) * (y - fromY)) / (toY - fromY) + fromX) {
      isInside = !isInside;
    }
  }
  return isInside;
}

export function polylineDistance(x: number, y: number, points: Points, closed = false): number {
  let least = Number.POSITIVE_INFINITY;
  let from = closed ? points.at(-1) : points[0];
  for (let i = closed ? 0 : 1; i < points.length; i++) {
    const to = points[i]!;
    const [alongX, alongY] = [to[0] - from![0], to[1] - from![1]];
    const [awayX, awayY] = [x - from![0], y - from![1]];
    const share = (awayX * alongX + awayY * alongY) / (alongX * alongX + alongY * alongY || 1);
    const nearest = clamp(share);
    const [offX, offY] = [awayX - nearest * alongX, awayY - nearest * alongY];
    const squared = offX * offX + offY * offY;
    if (squared < least) least = squared;
    from = to;
  }
  return Math.sqrt(least);
}

/** One point more than samples, unless the path is closed. */
export function smoothPath(points: Points, closed = false, samples = 100): PlanePoint[] {
  const curve = new CatmullRomCurve3(
    points.map(([x, y]) => new Vector3(x, y, 0)),
    closed,
  );
  const path = curve.getPoints(samples).map(({ x, y }): PlanePoint => [x, y]);
  if (closed) path.pop();
  return path;
}

/** From a place in the rectangle's own directions, or a road's, to the plane. */
export function placeIn(
  { x, y, angle = 0 }: Pick<VenueRect, "x" | "y" | "angle">,
  u: number,
  v: number,
): PlanePoint {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [x + u * cos - v * sin, y + u * sin + v * cos];
}

export function rectanglePoints(rect: VenueRect, pad = 0): PlanePoint[] {
  const [u, v] = [rect.w / 2 + pad, rect.h / 2 + pad];
  return [placeIn(rect, -u, -v), placeIn(rect, u, -v), placeIn(rect, u, v), placeIn(rect, -u, v)];
}

export function rectContains(x: number, y: number, rect: VenueRect, pad = 0): boolean {
  const { angle = 0 } = rect;
  const [offX, offY] = [x - rect.x, y - rect.y];
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return (
    Math.abs(offX * cos + offY * sin) < rect.w / 2 + pad &&
    Math.abs(-offX * sin + offY * cos) < rect.h / 2 + pad
  );
}

/** Its sign tells which way round the ring runs. */
export function area(ring: Points): number {
  let sum = 0;
  for (const [i, [x, y]] of ring.entries()) {
    const [nextX, nextY] = ring[(i + 1) % ring.length]!;
    sum += x * nextY - nextX * y;
  }
  return sum / 2;
}

export function meanOf(points: Points): PlanePoint {
  let [x, y] = [0, 0];
  for (const point of points) {
    x += point[0];
    y += point[1];
  }
  return [x / points.length, y / points.length];
}

export function apart(
  [x, y]: readonly [number, number],
  [otherX, otherY]: readonly [number, number],
): number {
  return Math.hypot(otherX - x, otherY - y);
}

/** From a place to the edge of the nearest road. */
export function roadClearance(roads: readonly VenueRoad[], x: number, y: number): number {
  let least = Number.POSITIVE_INFINITY;
  for (const { points, width, closed = false } of roads) {
    least = Math.min(least, polylineDistance(x, y, points, closed) - width / 2);
  }
  return least;
}
