// Where a lap crosses itself, one of its two roads lies on a bridge, and climbs up to it over some distance.

import { smoothstep, wrap } from "../scene/numbers";
import type { CentreLine } from "./centre-line";

export interface Overpass {
  /** Metres along the lap to the crossing: on the bridge, and below it. */
  overM: number;
  underM: number;
  /** By so much the lower road runs along the upper one, for each metre to its left. */
  slant: number;
  /** Metres along the upper road for each metre across the lower one. */
  stretch: number;
}

interface RoadWithOverpass extends CentreLine {
  length: number;
  /** Metres above the ground. */
  height: Float64Array;
  overpass?: Overpass;
}

/** Metres. Cars and fences pass below, and the bridge is a metre thick. */
export const BRIDGE_M = 6.4;
/** From the road's edge to that of the bridge. */
export const BRIDGE_EDGE_M = 2.4;
/** The road is level for so long before and after the crossing, and then takes so long to come down. */
const LEVEL_M = 25;
const RAMP_M = 260;
/** The two roads are one lap, so its next metres are no crossing. */
const OTHER_ROAD_M = 120;
/** From the road's edge to the parapet, and to the walls below. */
const ROOM = { over: BRIDGE_EDGE_M - 0.9, under: 2.9, overM: 20, underM: 14, widening: 0.018 };

const BESIDE_ROAD_M = 40;

/** `share` of the lap is that of the bridge. */
export function findOverpass(share: number | undefined, line: CentreLine): Overpass | undefined {
  if (!share) return undefined;
  const { n, step, cx, cz, tx, tz, nx, nz } = line;
  const over = Math.round(share * n) % n;
  const away = (i: number) => Math.hypot(cx[i]! - cx[over]!, cz[i]! - cz[over]!);
  let under = -1;
  for (let i = 0; i < n; i++) {
    if (lapApart(i * step, over * step, n * step) < OTHER_ROAD_M) continue;
    if (under < 0 || away(i) < away(under)) under = i;
  }
  const along = tx[under]! * tx[over]! + tz[under]! * tz[over]!;
  const aside = tx[under]! * nx[over]! + tz[under]! * nz[over]!;
  const [x, z] = [cx[under]! - cx[over]!, cz[under]! - cz[over]!];
  const left = x * nx[over]! + z * nz[over]!;
  return {
    overM: over * step + x * tx[over]! + z * tz[over]! - (left * along) / aside,
    underM: under * step - left / aside,
    slant: along / aside,
    stretch: 1 / Math.abs(aside),
  };
}

/** The road's height above the ground, by sample. */
export function heightsOf(overpass: Overpass | undefined, { n, step }: CentreLine): Float64Array {
  const heights = new Float64Array(n);
  if (!overpass) return heights;
  return heights.map((_, i) => {
    const away = lapApart(i * step, overpass.overM, n * step);
    return BRIDGE_M * smoothstep(LEVEL_M + RAMP_M, LEVEL_M, away);
  });
}

/** How far beside the road the bridge's parapets and walls stand; further than anything else away from it. */
export function roomAtOverpass(
  { overpass, length }: Pick<RoadWithOverpass, "overpass" | "length">,
  s: number,
): number {
  if (!overpass) return Number.POSITIVE_INFINITY;
  const { overM, underM } = overpass;
  const beyond = (at: number, reach: number) =>
    Math.max(0, lapApart(s, at, length) - reach) ** 2 * ROOM.widening;
  return Math.min(ROOM.over + beyond(overM, ROOM.overM), ROOM.under + beyond(underM, ROOM.underM));
}

/** Beside a road that climbs to the bridge, the ground is as high as the road. */
export function groundHeight(
  { overpass, n, cx, cz, height }: RoadWithOverpass,
  { x, z }: { x: number; z: number },
): number {
  if (!overpass) return 0;
  let nearest = BESIDE_ROAD_M;
  let found = 0;
  for (let i = 0; i < n; i++) {
    const away = Math.hypot(cx[i]! - x, cz[i]! - z);
    if (away < nearest) [nearest, found] = [away, height[i]!];
  }
  return found;
}

function lapApart(one: number, other: number, length: number): number {
  const ahead = wrap(one - other, length);
  return Math.min(ahead, length - ahead);
}
