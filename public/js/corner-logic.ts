// Which corner a car is in. Places on the lap are shares of it: 0 at the line, growing in the driving direction, and
// 1 is 0 again.
import { type Telemetry, TRACK_SURFACES } from "../../contract/telemetry";
import type { TrackRecord } from "../../contract/track";
import { linePathPct, runsAgainstPath, wrapLap } from "./common/track-outline";

export interface CornerZone {
  label: string;
  lapPct: number;
  /** A car this far before or after `lapPct`, or nearer, is in the corner. */
  halfSpan: number;
}

/** A zone reaches so far towards the nearer neighbour, as a share of the way there. */
const SPAN_OF_SPACING = 0.34;
// Shares of the lap.
const MIN_HALF_SPAN = 0.006;
const MAX_HALF_SPAN = 0.022;
/** Where a lap has but one corner, or two in the same place. */
const LONE_CORNER_SPACING = 0.018;

export function normalizePct(value: unknown): number | null {
  return isFiniteNumber(value) ? wrapLap(value) : null;
}

/** The inverse of `lapPctToPathPct`. */
export function pathPctToLapPct(pathPct: unknown, record: Partial<TrackRecord>): number | null {
  if (!isFiniteNumber(pathPct)) return null;
  const alongLap = runsAgainstPath(record) ? wrapLap(1 - wrapLap(pathPct)) : wrapLap(pathPct);
  return wrapLap(alongLap - linePathPct(record));
}

/** The shorter way round between two places, at most half a lap. */
export function circularDistance(a: unknown, b: unknown): number {
  if (!isFiniteNumber(a) || !isFiniteNumber(b)) return Number.POSITIVE_INFINITY;
  const apart = Math.abs(wrapLap(a) - wrapLap(b));
  return Math.min(apart, 1 - apart);
}

/** In lap order. The closer corners follow each other, the narrower their zones. */
export function buildCornerZones(
  corners: readonly ({ label?: unknown; lapPct?: unknown } | null | undefined)[],
): CornerZone[] {
  const places: { label: string; lapPct: number }[] = [];
  for (const corner of corners) {
    const lapPct = normalizePct(corner?.lapPct);
    const label = corner?.label ?? null;
    if (label !== null && lapPct !== null) places.push({ label: String(label).trim(), lapPct });
  }
  places.sort((a, b) => a.lapPct - b.lapPct);
  return places.map((place, i) => {
    const before = places.at(i - 1)!;
    const after = places[(i + 1) % places.length]!;
    const spacing = Math.min(
      forwardDistance(before.lapPct, place.lapPct) || LONE_CORNER_SPACING,
      forwardDistance(place.lapPct, after.lapPct) || LONE_CORNER_SPACING,
    );
    const halfSpan = Math.min(MAX_HALF_SPAN, Math.max(MIN_HALF_SPAN, SPAN_OF_SPACING * spacing));
    return { ...place, halfSpan };
  });
}

/** Null for a car that is in the pits, or nowhere. */
export function placeOnTrack(
  { CarIdxLapDistPct, CarIdxTrackSurface, CarIdxOnPitRoad }: Partial<Telemetry>,
  carIdx: number,
): number | null {
  const lapPct = CarIdxLapDistPct?.[carIdx] ?? -1;
  const isInWorld = CarIdxTrackSurface?.[carIdx] !== TRACK_SURFACES.NotInWorld;
  return lapPct >= 0 && isInWorld && !CarIdxOnPitRoad?.[carIdx] ? lapPct : null;
}

/** `currentLabel` is the corner shown now: its zone is wider by `hysteresis`, so that the name doesn't flicker. */
export function findActiveCorner(
  zones: readonly CornerZone[],
  lapPct: unknown,
  currentLabel: string | null = null,
  hysteresis = 0.0025,
): CornerZone | null {
  let nearest: CornerZone | null = null;
  let nearestDistance = Number.POSITIVE_INFINITY;
  for (const zone of zones) {
    const distance = circularDistance(lapPct, zone.lapPct);
    const reach = zone.halfSpan + (zone.label === currentLabel ? hysteresis : 0);
    if (distance <= reach && distance < nearestDistance) {
      nearest = zone;
      nearestDistance = distance;
    }
  }
  return nearest;
}

/** The corner a car is in, or else the last one that it passed. */
export function findIncidentCorner(zones: readonly CornerZone[], lapPct: unknown): CornerZone | null {
  if (!isFiniteNumber(lapPct)) return null;
  const active = findActiveCorner(zones, lapPct);
  if (active) return active;
  let last: CornerZone | null = null;
  for (const zone of zones) {
    if (!last || forwardDistance(zone.lapPct, lapPct) < forwardDistance(last.lapPct, lapPct)) last = zone;
  }
  return last;
}

/** Indices of the sharpest bends around a ring of samples, kept apart so that one long corner counts once. */
export function selectCurvaturePeaks(scores: readonly unknown[], count: number): number[] {
  const wanted = Math.max(0, Math.floor(count) || 0);
  const size = scores.length;
  if (wanted === 0 || size < 3) return [];
  const bends = scores.map((score) => (isFiniteNumber(score) && score > 0 ? score : 0));
  // Nearly a third of the way from one to the next, if all were spread evenly.
  const separation = Math.max(2, Math.floor(size / (wanted * 3.2)));
  const sharpestFirst = bends.map((_, i) => i).sort((a, b) => bends[b]! - bends[a]! || a - b);
  const isPeak = (i: number) => bends[i]! >= bends.at(i - 1)! && bends[i]! >= bends[(i + 1) % size]!;

  const taken: number[] = [];
  for (const i of [...sharpestFirst.filter(isPeak), ...sharpestFirst]) {
    if (taken.length === wanted) break;
    if (taken.every((other) => circularIndexDistance(i, other, size) >= separation)) taken.push(i);
  }
  return taken.sort((a, b) => a - b);
}

export function circularIndexDistance(a: number, b: number, size: number): number {
  const apart = Math.abs(a - b);
  return Math.min(apart, size - apart);
}

function forwardDistance(from: number, to: number): number {
  return wrapLap(to - from);
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}
