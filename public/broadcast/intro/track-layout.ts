// Lays any circuit onto the film's plane, as large as the camera's path allows.

import { clamp, mix, wrap } from "../../js/scene/numbers";
import { NUMBERS_READ } from "../intro-3/timeline";
import { type Homography, projectPoint } from "./plane";

export type PlanePoint = [x: number, y: number];
export type PlaneBounds = [left: number, top: number, right: number, bottom: number];

export interface FittedCircuit {
  /** Closed; the first one is not repeated. */
  points: PlanePoint[];
  /** The share of the lap at each point. */
  arc: number[];
  bounds: PlaneBounds;
  /** With some ground around it. */
  parkBounds: PlaneBounds;
  /** From the drawing's own units to the plane. */
  transform(point: readonly number[]): PlanePoint;
  enlargement: number;
}

/** A plaque that stands beside the track for a while. */
export interface CircuitLabel {
  name: string;
  text?: string;
  /** Where in the lap. */
  at?: number;
  /** Seconds of the circuit's part. */
  start: number;
  end: number;
  color: string;
  width: number;
  height: number;
  riseHeight: number;
  /** Its foot, from left to right. */
  base: [PlanePoint, PlanePoint];
}

export const PLANE_CENTER = Object.freeze([810, 403] as const);
export const MAP_BOUNDS = Object.freeze([-1050, -1300, 2800, 1550] as const);
export const PARK_MARGIN = 48;
export const MAX_ENLARGEMENT = 1.8;

/** Moments at which the camera comes closest to losing the circuit, and where in the frame it has to stay then. */
export const FRAMING_POSES: readonly { t: number; h: Homography; frame: PlaneBounds }[] = Object.freeze([
  {
    t: 3.2,
    h: [0.9096756, 0.2098349, -1.266358, -0.03138284, 0.8822419, 129.6297, 0.0000344123, 0.0000992787, 1],
    frame: [120, 105, 1484, 640],
  },
  {
    t: 6.5,
    h: [1.029688, 0.1076089, -68.5422, -0.02670386, 1.010618, 31.16137, 0.0000217744, 0.0000013232, 1],
    frame: [120, 105, 1484, 640],
  },
  {
    t: 7.7,
    h: [1.007176, 0.02301497, -14.71037, -0.005578764, 1.003214, 6.053904, 0.0000046881, -2.48e-8, 1],
    frame: [120, 105, 1484, 640],
  },
  {
    t: 17.5,
    h: [0.6957989, -0.6671872, 408.7339, 0.152565, 0.798845, -103.8588, -0.0001379605, 0.0000589857, 1],
    frame: [80, 100, 1524, 675],
  },
  {
    t: NUMBERS_READ,
    h: [0.643437, -0.7315258, 487.6912, 0.1701761, 0.7599251, -106.483, -0.0001561079, 0.0000820906, 1],
    frame: [80, 100, 1524, 675],
  },
  {
    t: 20.3,
    h: [0.4848537, -0.9408577, 701.4283, 0.1949573, 0.5993983, -89.30196, -0.0002154401, 0.000119203, 1],
    frame: [80, 100, 1524, 675],
  },
]);

/** Seen at a slant, a circuit is lower than it is wide. */
export const SLANT = { shift: 0.24, squash: 0.56 };
const ROOM = { width: 990, height: 345 };

export function fitCircuit(source: readonly (readonly number[])[]): FittedCircuit {
  if (source.length < 8) throw new Error("O traçado precisa de pelo menos 8 pontos.");
  const [left, top, right, bottom] = boundsOf(source);
  if (right - left < 0.000001 && bottom - top < 0.000001) throw new Error("O traçado não tem extensão.");
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2];
  const slanted = ([x = 0, y = 0]: readonly number[]): PlanePoint => [
    x - middleX + SLANT.shift * (y - middleY),
    SLANT.squash * (y - middleY),
  ];
  const box = boundsOf(source.map(slanted));
  const width = Math.max(1, box[2] - box[0]);
  const height = Math.max(1, box[3] - box[1]);
  const baseScale = Math.min(ROOM.width / width, ROOM.height / height);
  const transformAt =
    (scale: number) =>
    (point: readonly number[]): PlanePoint => {
      const [x, y] = slanted(point);
      return [
        PLANE_CENTER[0] + (x - (box[0] + box[2]) / 2) * scale,
        PLANE_CENTER[1] + (y - (box[1] + box[3]) / 2) * scale,
      ];
    };
  const enlargement = frameEnlargement(source.map(transformAt(baseScale)));
  const transform = transformAt(baseScale * enlargement);
  const points = source.map(transform);
  const bounds = boundsOf(points);
  const parkBounds = bounds.map((edge, i) => edge + (i < 2 ? -PARK_MARGIN : PARK_MARGIN)) as PlaneBounds;
  return { points, arc: arcOf(points), bounds, parkBounds, transform, enlargement };
}

/** How much larger a circuit may be without leaving the frame in any of the poses. */
export function frameEnlargement(points: readonly PlanePoint[]): number {
  const fits = (factor: number) =>
    FRAMING_POSES.every(({ h, frame: [left, top, right, bottom] }) =>
      points.every((point) => {
        const [x, y] = projectPoint(
          h,
          mix(PLANE_CENTER[0], point[0], factor),
          mix(PLANE_CENTER[1], point[1], factor),
        );
        return x >= left && x <= right && y >= top && y <= bottom;
      }),
    );
  if (!fits(1)) return 1;
  if (fits(MAX_ENLARGEMENT)) return MAX_ENLARGEMENT;
  let [low, high] = [1, MAX_ENLARGEMENT];
  for (let step = 0; step < 14; step++) {
    const middle = (low + high) / 2;
    if (fits(middle)) low = middle;
    else high = middle;
  }
  return low;
}

/** Any number of laps counts as its share of the last one. */
export function pointAlong(
  { points, arc }: Pick<FittedCircuit, "points" | "arc">,
  fraction: number,
): PlanePoint {
  const share = wrap(fraction, 1);
  // A lap that was measured elsewhere may begin a little later.
  if (share <= arc[0]!) return [...points[0]!];
  const next = arc.findIndex((at) => at >= share);
  const isClosing = next < 0;
  const [from, to] = isClosing ? [points.at(-1)!, points[0]!] : [points[next - 1]!, points[next]!];
  const [begin, end] = isClosing ? [arc.at(-1)!, 1] : [arc[next - 1]!, arc[next]!];
  const along = (share - begin) / (end - begin || 1);
  return [mix(from[0], to[0], along), mix(from[1], to[1], along)];
}

/** A zone may run across the line. */
export function zoneContains(fraction: number, { start, end }: { start: number; end: number }): boolean {
  return start < end ? start <= fraction && fraction < end : fraction >= start || fraction < end;
}

const LABEL_GAP = 28;
const LABEL_ROOM = { left: 65, right: 1539 };
const SAME_ROW = 120;

/** Moves plaques aside that would cover one that stands there already. The first ones in the list stay. */
export function spaceCircuitLabels(labels: readonly CircuitLabel[]): void {
  for (const [i, label] of labels.entries()) {
    const { width, start, end } = label;
    const [x, y] = label.base[0];
    const rivals = labels
      .slice(0, i)
      .filter((other) => start < other.end && end > other.start && Math.abs(other.base[0][1] - y) < SAME_ROW)
      .map(({ base }) => ({ left: base[0][0], right: base[1][0] }));
    const free = [x, ...rivals.flatMap(({ left, right }) => [left - width - LABEL_GAP, right + LABEL_GAP])]
      .filter((left) => clamp(left, LABEL_ROOM.left, LABEL_ROOM.right - width) === left)
      .sort((one, other) => Math.abs(one - x) - Math.abs(other - x))
      .find((place) =>
        rivals.every(({ left, right }) => place + width + LABEL_GAP <= left || place >= right + LABEL_GAP),
      );
    if (free !== undefined) {
      label.base = [
        [free, y],
        [free + width, y],
      ];
    }
  }
}

export function boundsOf(points: readonly (readonly number[])[], pad = 0): PlaneBounds {
  const bounds: PlaneBounds = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x = 0, y = 0] of points) {
    bounds[0] = Math.min(bounds[0], x - pad);
    bounds[1] = Math.min(bounds[1], y - pad);
    bounds[2] = Math.max(bounds[2], x + pad);
    bounds[3] = Math.max(bounds[3], y + pad);
  }
  return bounds;
}

function arcOf(points: readonly PlanePoint[]): number[] {
  let length = 0;
  const lengths = points.map(([x, y], i) => {
    const before = points[i - 1];
    if (before) length += Math.hypot(x - before[0], y - before[1]);
    return length;
  });
  const [first, last] = [points[0]!, points.at(-1)!];
  const whole = length + Math.hypot(first[0] - last[0], first[1] - last[1]);
  return lengths.map((each) => each / whole);
}
