// A circuit's outline as distances and points. Browsers measure paths too, but slowly, and Node not at all.
import type { TrackRecord } from "../../contract/track";

export interface OutlinePoint {
  x: number;
  y: number;
}

export interface TrackOutline {
  /** In the units of the drawing. */
  length: number;
  /** Takes a share of the path, not of the lap: `lapPctToPathPct` turns one into the other. */
  pointAt(pathPct: number): OutlinePoint;
}

/** Undefined for anything but one outline of straight segments, which is all that our records hold. */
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

const COORDINATES: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, Z: 0 };

function readPoints(path: string): OutlinePoint[] | undefined {
  const points: OutlinePoint[] = [];
  let x = 0;
  let y = 0;
  for (const [, letter = "", rest = ""] of path.matchAll(/([a-z])([^a-df-z]*)/gi)) {
    const command = letter.toUpperCase();
    const numbers = (rest.match(/[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? []).map(Number);
    const taken = COORDINATES[command];
    const isFirst = points.length === 0;
    if (taken === undefined || isFirst !== (command === "M")) return undefined;
    if (command === "Z") {
      points.push(points[0]!);
      return points;
    }
    if (numbers.length === 0 || numbers.length % taken > 0) return undefined;
    const isRelative = letter !== command;
    for (let i = 0; i < numbers.length; i += taken) {
      const fromX = isRelative ? x : 0;
      const fromY = isRelative ? y : 0;
      if (command !== "V") x = fromX + numbers[i]!;
      if (command !== "H") y = fromY + numbers[i + taken - 1]!;
      points.push({ x, y });
    }
  }
  return points.length > 1 ? points : undefined;
}
