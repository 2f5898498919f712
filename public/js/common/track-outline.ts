// A circuit's outline as distances and points. Browsers measure paths too, but slowly, and Node not at all.
import svgpath from "svgpath";
import type { TrackRecord } from "../../../contract/track";

export interface OutlinePoint {
  x: number;
  y: number;
}

interface TrackOutline {
  /** In the units of the drawing. */
  length: number;
  /** Takes a share of the path, not of the lap: `lapPctToPathPct` turns one into the other. */
  pointAt(pathPct: number): OutlinePoint;
}

/** Undefined for anything but one outline. */
export function measureOutline(path: unknown): TrackOutline | undefined {
  const points = typeof path === "string" ? readPoints(path) : undefined;
  if (!points) return undefined;
  const distances = [0];
  for (let i = 1; i < points.length; i++) {
    const from = points[i - 1]!;
    const to = points[i]!;
    distances.push(distances[i - 1]! + Math.hypot(to.x - from.x, to.y - from.y));
  }
  const length = distances.at(-1)!;
  if (!(length > 0 && Number.isFinite(length))) return undefined;

  return {
    length,
    pointAt(pathPct) {
      const distance = Math.min(1, Math.max(0, pathPct)) * length;
      let low = 0;
      let high = points.length - 1;
      while (high - low > 1) {
        const middle = (low + high) >> 1;
        if (distances[middle]! <= distance) low = middle;
        else high = middle;
      }
      const from = points[low]!;
      const to = points[high]!;
      const share = (distance - distances[low]!) / (distances[high]! - distances[low]! || 1);
      return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
    },
  };
}

/** The share of the path at which the lap begins. */
export function linePathPct({ baseline, offset }: Partial<TrackRecord>): number {
  return finite(baseline ?? finite(offset) / 100);
}

export function runsAgainstPath({ clockwise, reversed }: Partial<TrackRecord>): boolean {
  return Boolean(clockwise ?? reversed);
}

/** Any number of laps to the share within one, from 0 to below 1. */
export function wrapLap(value: number): number {
  return finite(((value % 1) + 1) % 1);
}

function finite(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) ? value : 0;
}

/** Straight ones, for each curve of an outline that somebody drew by hand. */
const CURVE_PIECES = 24;

function readPoints(path: string): OutlinePoint[] | undefined {
  const { segments, err } = svgpath(path).abs().unshort().unarc();
  const points: OutlinePoint[] = [];
  for (const [command, ...numbers] of err ? [] : segments) {
    const last = points.at(-1);
    if (command === "Z") return [...points, points[0]!];
    if (command === "M" && last) return undefined;
    const bends: OutlinePoint[] = last ? [last] : [];
    if (command === "H") bends.push({ x: numbers[0]!, y: last!.y });
    else if (command === "V") bends.push({ x: last!.x, y: numbers[0]! });
    else for (let i = 0; i < numbers.length; i += 2) bends.push({ x: numbers[i]!, y: numbers[i + 1]! });
    const pieces = bends.length > 2 ? CURVE_PIECES : 1;
    for (let piece = 1; piece <= pieces; piece++) points.push(pointOn(bends, piece / pieces));
  }
  return points.length > 1 ? points : undefined;
}

/** On the line or curve from the first point to the last one, which the others pull aside. */
function pointOn(bends: readonly OutlinePoint[], share: number): OutlinePoint {
  if (bends.length === 1) return bends[0]!;
  const between = (from: number, to: number) => from * (1 - share) + to * share;
  const nearer = bends.slice(1).map(({ x, y }, i) => {
    return { x: between(bends[i]!.x, x), y: between(bends[i]!.y, y) };
  });
  return pointOn(nearer, share);
}
