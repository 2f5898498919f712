// Where the spectators stand, whom they cheer for, and which of them hold flags.

import type { PodiumDriver } from "../podium-sequence/ceremony";
import { crowdFlagCountries, FLAG_TOTALS, PODIUM_DRIVERS } from "./event-data";
import { type Point, seeded } from "./materials";

type Random = () => number;

/** No two people stand closer, in metres. */
const SPACING = 0.48;
/** Metres before its middle: no spectator stands nearer. */
const STAGE_FRONT = 4.95;
/**
 * 106 rows by 73 columns make 7738 candidates, of which the ground and the spacing reject some.
 */
const ROWS = 106;
const COLUMNS = 73;

/**
 * The borders of the stage, the lane and the area behind are exclusive: z = 4.95 before the stage
 * is allowed, 4.94 is not.
 */
export function crowdGroundAllowed(x: number, z: number): boolean {
  const isOutside = x < -23.7 || x > 24.6 || z < -10.4 || z > 60.5;
  const isStage = x > -12 && x < 10.7 && z < STAGE_FRONT;
  const isLane = x > -12.6 && x < -10.4 && z < 9.4;
  const isBehindStage = z < -7.6 && Math.abs(x) < 13.4;
  return !(isOutside || isStage || isLane || isBehindStage);
}

/** In no order: the first hundred stand as far apart as all of them do. */
export function crowdLayout(count: number, random: Random): Point[] {
  const kept: Point[] = [];
  // Buckets of the places kept so far, so that a candidate is compared with its surroundings and
  // not with thousands.
  const cells = new Map<string, Point[]>();
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < COLUMNS; column++) {
      // Both draws come before the check, so a rejected candidate doesn't shift the jitter of the
      // next. Neighbours in a row can come as near as 0.66 - 0.23 = 0.43, below the spacing, which
      // is why the check is needed.
      const x = -23.55 + 0.66 * column + 0.2 * (row % 2) + 0.23 * (random() - 0.5);
      const z = -10.25 + 0.67 * row + 0.24 * (random() - 0.5);
      if (!crowdGroundAllowed(x, z) || isCrowded(cells, x, z)) continue;
      const place: Point = [x, 0, z];
      kept.push(place);
      const cell = cellOf(x, z).join();
      cells.set(cell, [...(cells.get(cell) ?? []), place]);
    }
  }
  if (kept.length < count) throw new Error(`The ground holds ${kept.length} people, not ${count}.`);
  // Shuffled before it is cut; the other way round, a small crowd would fill only the first rows.
  return shuffle(kept, random).slice(0, count);
}

function isCrowded(cells: ReadonlyMap<string, readonly Point[]>, x: number, z: number): boolean {
  const [column, row] = cellOf(x, z);
  // A cell is as wide as the spacing, so anyone too close stands in the same cell or one of the
  // eight around it.
  for (let i = column - 1; i <= column + 1; i++) {
    for (let j = row - 1; j <= row + 1; j++) {
      const near = cells.get(`${i},${j}`);
      if (near?.some(([otherX, , otherZ]) => Math.hypot(otherX - x, otherZ - z) < SPACING)) return true;
    }
  }
  return false;
}

function cellOf(x: number, z: number): [number, number] {
  return [Math.floor(x / SPACING), Math.floor(z / SPACING)];
}

export interface SupporterLayout {
  /** For each place the rank of the driver whose colours are worn there, 0 for none. */
  ranks: Uint8Array;
  /** Indices of those right before the stage. */
  front: ReadonlySet<number>;
  /**
   * `total` includes `front`; the difference is spread over the other places.
   */
  groups: { rank: number; total: number; front: number }[];
}

/** By rank, of all spectators. */
const SUPPORTERS: Readonly<Record<number, number>> = { 1: 0.3, 2: 0.1, 3: 0.1 };

export function crowdSupporterLayout(
  positions: readonly Point[],
  drivers: readonly Pick<PodiumDriver, "rank" | "color">[],
  random: Random,
): SupporterLayout {
  const groups = drivers.flatMap(({ rank, color }) => {
    const share = SUPPORTERS[rank];
    // Ranks without a share and drivers without a colour form no group, and their places stay 0.
    if (!share || !color) return [];
    const total = Math.round(positions.length * share);
    return [{ rank, total, front: Math.round(0.8 * total) }];
  });
  const inFront = groups.reduce((sum, group) => sum + group.front, 0);
  // Leaves out those who stand beside the stage, further back than its front edge.
  const audience = [...positions.keys()].filter((i) => positions[i]![2] >= STAGE_FRONT);
  const block = nearest(audience, positions, 4).slice(0, inFront);
  // Must be taken before the loop below, which empties `block`.
  const front = new Set(block);
  // Sorted by distance until here: unshuffled, the first group would take all the nearest places.
  shuffle(block, random);
  const rest = shuffle(
    [...positions.keys()].filter((i) => !front.has(i)),
    random,
  );
  const ranks = new Uint8Array(positions.length);
  for (const group of groups) {
    // `splice` removes what it hands out, so no place gets two ranks.
    for (const i of block.splice(0, group.front)) ranks[i] = group.rank;
    for (const i of rest.splice(0, group.total - group.front)) ranks[i] = group.rank;
  }
  return { ranks, front, groups };
}

/** The same indices, those first that stand nearest to a place in the middle. */
export function nearest(indices: readonly number[], positions: readonly Point[], z: number): number[] {
  const away = (i: number) => positions[i]![0] ** 2 + (positions[i]![2] - z) ** 2;
  // Sorts a copy, and settles equal distances by index, so the order is the same every time.
  return [...indices].sort((a, b) => away(a) - away(b) || a - b);
}

export interface CrowdFlagSlot {
  country: string;
  x: number;
  /** Of its middle. */
  y: number;
  z: number;
  width: number;
  height: number;
  yaw: number;
}

/** The winner's fly in the front row. Each of the `extras` brings one, further back. */
export function crowdFlagLayout(
  positions: readonly Point[],
  drivers: readonly PodiumDriver[] = PODIUM_DRIVERS,
  extras: readonly PodiumDriver[] = [],
): CrowdFlagSlot[] {
  // Copied, as sorting in place would reorder the caller's list, or the shared default.
  const byRank = [...drivers].sort((one, other) => one.rank - other.rank);
  const countries = crowdFlagCountries(byRank);
  // `splice` also shortens `countries` to the front flags. The fixed seed keeps the mixture the
  // same on each call.
  const mixed = shuffle(countries.splice(FRONT_FLAGS), seeded(529));
  const ofDrivers = [...countries, ...mixed].map((country, k) => {
    const row = Math.floor(k / 8);
    // Eight to a row, 5 apart. Flag 8 opens the second row at x = -17.5 + 1.1 = -16.4 and z = 21,
    // so it isn't straight behind flag 0.
    return { country, x: -17.5 + 5 * (k % 8) + (row > 0 ? 1.1 : 0), z: 10 + 11 * row };
  });
  const ofOthers = extras.map(({ country = "" }, k) => {
    // Seven to a row, starting at z = 32, behind the drivers' two rows at 10 and 21.
    const row = Math.floor(k / 7);
    return { country, x: -18 + 5.7 * (k % 7) + 1.1 * (row % 2), z: 32 + 8 * row };
  });
  return [...ofDrivers, ...ofOthers].map(({ country, x, z }, n) => {
    const away = (place: Point) => (place[0] - x) ** 2 + (place[2] - z) ** 2;
    // Needs at least one spectator: without a starting value, `reduce` throws on an empty list.
    const holder = positions.reduce((best, place) => (away(place) < away(best) ? place : best));
    return {
      country,
      x: holder[0],
      y: 3.45 + 0.16 * (n % 3),
      z: holder[2],
      width: 1.52 + 0.08 * (n % 4),
      height: 0.93 + 0.05 * (n % 3),
      yaw: 0.16 * Math.sin(2.4 * n),
    };
  });
}

const FRONT_FLAGS = FLAG_TOTALS[1]! - 2;

/**
 * Swaps from the end down, in place, with one draw for each item but the first. It returns the
 * same array, so callers may ignore the result.
 */
function shuffle<Item>(items: Item[], random: Random): Item[] {
  for (let i = items.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [items[i], items[j]] = [items[j]!, items[i]!];
  }
  return items;
}
