// The circuit as a ring of points at equal steps of the lap, with its corners and sectors. A sample's share of the lap
// is its index divided by their number, so that a car's place compares directly with corners.
import type { TrackRecord } from "../../contract/track";
import { linePathPct, measureOutline, runsAgainstPath, wrapLap } from "./common/track-outline";
import { normalizeCornerNumberLabels } from "./corner-labels";
import { pathPctToLapPct, selectCurvaturePeaks } from "./corner-logic";
import { SECTOR_BOUNDS } from "./sector-bounds-core";

export interface TrackGeometry {
  points: TrackPoint[];
  corners: TrackCorner[];
  sectors: TrackSector[];
  viewBox: { x: number; y: number; width: number; height: number };
  source: TrackRecord;
}

interface TrackPoint {
  /** Around the circuit's middle, 7.2 units along its longer side. */
  x: number;
  y: number;
  /** In the units of the drawing. */
  sourceX: number;
  sourceY: number;
}

interface TrackCorner {
  index: number;
  lapPct: number;
  label: string;
  name: string;
  /** Found from the circuit's shape, since its record names no corners. */
  inferred?: true;
}

interface TrackSector {
  index: number;
  lapPct: number;
  label: string;
}

interface SamplingOptions {
  samples?: number;
  /** How many corners to find from the shape when the record has none. */
  turnCount?: number;
}

const LONGER_SIDE = 7.2;
const MAX_INFERRED_CORNERS = 40;
/** Points of a ring. */
const SAMPLES = { fewest: 180, usual: 480, most: 900 };
/** A corner's bend is measured over the lap's 80th part: over single points, the outline's own unevenness would count. */
const BEND_STEPS = 160;

/** Null when the record holds no outline that can be measured. */
export function sampleTrackGeometry(
  record: TrackRecord | null,
  { samples, turnCount }: SamplingOptions = {},
): TrackGeometry | null {
  const outline = record && measureOutline(record.path);
  if (!outline) return null;
  const count = Math.min(SAMPLES.most, Math.max(SAMPLES.fewest, Math.floor(samples || SAMPLES.usual)));
  const points = normalizePoints(
    Array.from({ length: count }, (_, i) => {
      const { x, y } = outline.pointAt(lapPctToPathPct(i / count, record));
      return { sourceX: x, sourceY: y };
    }),
  );
  const marked = markedCorners(record, points);
  return Object.freeze({
    points,
    corners: marked.length > 0 ? marked : inferredCorners(points, turnCount),
    sectors: [0, ...SECTOR_BOUNDS].map((lapPct, i) => ({
      index: Math.round(lapPct * count) % count,
      lapPct,
      label: `S${i + 1}`,
    })),
    viewBox: readViewBox(record.viewBox),
    source: record,
  });
}

/** Null for an id that no circuit has, and when the host has no record of it. */
export async function loadTrackGeometry(
  trackId: unknown,
  options?: SamplingOptions,
): Promise<TrackGeometry | null> {
  const id = Math.floor(Number(trackId));
  if (!(id > 0)) return null;
  const response = await fetch(`/api/trackmap/${id}`);
  return response.ok ? sampleTrackGeometry((await response.json()) as TrackRecord | null, options) : null;
}

/** Every map places cars with this one: the line's offset first, the direction second. */
export function lapPctToPathPct(lapPct: number, record: Partial<TrackRecord>): number {
  const alongLap = wrapLap(lapPct + linePathPct(record));
  return runsAgainstPath(record) ? wrapLap(1 - alongLap) : alongLap;
}

function normalizePoints(places: readonly Pick<TrackPoint, "sourceX" | "sourceY">[]): TrackPoint[] {
  const across = extent(places.map(({ sourceX }) => sourceX));
  const down = extent(places.map(({ sourceY }) => sourceY));
  const longerSide = Math.max(1, across.size, down.size);
  return places.map(({ sourceX, sourceY }) => ({
    x: ((sourceX - across.middle) / longerSide) * LONGER_SIDE,
    y: ((sourceY - down.middle) / longerSide) * LONGER_SIDE,
    sourceX,
    sourceY,
  }));
}

function extent(values: readonly number[]): { middle: number; size: number } {
  const from = Math.min(...values);
  const to = Math.max(...values);
  return { middle: (from + to) / 2, size: to - from };
}

function markedCorners(
  { cornerNumbers, cornerNames }: TrackRecord,
  points: readonly TrackPoint[],
): TrackCorner[] {
  return normalizeCornerNumberLabels(cornerNumbers).flatMap(({ x, y, label }, i) => {
    if (!Number.isFinite(x) || !Number.isFinite(y)) return [];
    const index = nearestPoint(points, x, y);
    const name = String(cornerNames?.[i]?.label ?? "");
    return [{ index, lapPct: index / points.length, label: String(label || i + 1), name }];
  });
}

function nearestPoint(points: readonly TrackPoint[], x: number, y: number): number {
  let nearest = 0;
  let nearestSquare = Number.POSITIVE_INFINITY;
  for (const [i, { sourceX, sourceY }] of points.entries()) {
    const square = (sourceX - x) ** 2 + (sourceY - y) ** 2;
    if (square < nearestSquare) {
      nearest = i;
      nearestSquare = square;
    }
  }
  return nearest;
}

function inferredCorners(points: readonly TrackPoint[], turnCount = 0): TrackCorner[] {
  const step = Math.max(2, Math.floor(points.length / BEND_STEPS));
  const bends = points.map((point, i) => {
    const before = points.at(i - step)!;
    const after = points[(i + step) % points.length]!;
    return turnedAngle(point.x - before.x, point.y - before.y, after.x - point.x, after.y - point.y);
  });
  const count = Math.min(MAX_INFERRED_CORNERS, turnCount);
  return selectCurvaturePeaks(bends, count).map((index, i) => ({
    index,
    lapPct: index / points.length,
    label: String(i + 1),
    name: "",
    inferred: true,
  }));
}

function turnedAngle(fromX: number, fromY: number, toX: number, toY: number): number {
  const lengths = (Math.hypot(fromX, fromY) || 1) * (Math.hypot(toX, toY) || 1);
  return Math.acos(Math.min(1, Math.max(-1, (fromX * toX + fromY * toY) / lengths)));
}

function readViewBox(text: unknown): TrackGeometry["viewBox"] {
  const numbers = String(text ?? "")
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const [x = 0, y = 0, width = 0, height = 0] = numbers;
  const isUsable = numbers.length === 4 && numbers.every(Number.isFinite) && width > 0 && height > 0;
  return isUsable ? { x, y, width, height } : { x: 0, y: 0, width: 1920, height: 1080 };
}

export const introTrackGeometryInternals = Object.freeze({
  lapPctToPathPct,
  normalizeCornerNumberLabels,
  normalizePoints,
  pathPctToLapPct,
});
