// What lies around the measured circuits, as it stands in landmarks.tsv: water, bridges and roads, stands and grounds.
import { readFileSync } from "node:fs";
import { bandAround, movedPoint, type Point, pointsEvery } from "./curves";
import type { Surrounding } from "./description";
import { isSameGround, placeOf } from "./other-roads";
import type { CircuitShape } from "./shape";

interface Landmark {
  circuit: string;
  group: Surrounding["group"];
  widthM?: number;
  /** Metres to the east and south of the start line. */
  places: Point[];
  along?: Stretch;
}

/** It follows the lap, on the road itself or beside it. */
interface Stretch {
  fromM: number;
  toM: number;
  /** 1 to the right. */
  side: -1 | 0 | 1;
}

const GROUPS: Record<string, Surrounding["group"]> = {
  water: "water",
  bridge: "bridge",
  road: "pavement",
  "unused track": "unused track",
  building: "building",
  stand: "stand",
};

/** From the road's edge to the lowest seats, behind wall and fence. */
const STAND_AWAY_M = 13;
const LEAST_AWAY_M = 9;
/** Long stands are built in blocks. */
const BLOCK_M = 96;
const STEP_M = 6;
const END_M = 1;
/** The direction of the road is taken over so many steps, since measured points tremble. */
const STEADY = 3;

export function readLandmarks(): Landmark[] {
  return readFileSync("workshop/tracks/landmarks.tsv", "utf8")
    .split("\n")
    .filter((row) => row && !row.startsWith("#"))
    .map((row) => {
      const [circuit, name, kind, width, places] = row.split("\t");
      const group = GROUPS[kind!];
      if (!group)
        throw new Error(`Landmark "${name}" of circuit ${circuit} is a "${kind}", which nobody draws.`);
      return {
        circuit: circuit!,
        group,
        widthM: Number(width) || undefined,
        ...(places!.includes("..")
          ? { places: [], along: stretchOf(places!) }
          : { places: places!.split(" ").map(placed) }),
      };
    });
}

function placed(place: string): Point {
  const [east, north] = place.split(",").map(Number);
  return { x: east!, y: -north! };
}

/** "-600..450 right" */
function stretchOf(text: string): Stretch {
  const [, from, to, side] = /^(-?\d+)\.\.(-?\d+)(?: (left|right))?$/.exec(text) ?? [];
  if (!to) throw new Error(`"${text}" is no stretch of a lap, such as "-600..450 right".`);
  return { fromM: Number(from), toM: Number(to), side: side === "left" ? -1 : side === "right" ? 1 : 0 };
}

/** `lines` holds those of all layouts at the same place, by id. */
export function landmarksAround(
  { shape, line, roadM }: { shape: CircuitShape; line: readonly Point[]; roadM: number },
  lines: ReadonlyMap<string, readonly Point[]>,
  landmarks: readonly Landmark[],
): Surrounding[] {
  return landmarks.flatMap(({ circuit, group, widthM, places, along }): Surrounding[] => {
    const other = lines.get(circuit);
    if (!other || (other !== line && !isSameGround(line, other))) return [];
    const bands = along ? bandsAlong(other, along, { group, widthM, roadM }) : [places];
    const isOnRoad = (point: Point) =>
      line.some(({ x, y }) => Math.hypot(x - point.x, y - point.y) < roadM / 2 + LEAST_AWAY_M);
    // Where the lap comes back, there is no room for them.
    const free =
      group === "stand" ? bands.filter((band) => !bandAround(band, widthM!).flat().some(isOnRoad)) : bands;
    return free.map((band) => ({
      group,
      widthM,
      places: band.map((place) => placeOf(shape, line[0]!, place)),
    }));
  });
}

/** The middle of each. */
function bandsAlong(
  line: readonly Point[],
  { fromM, toM, side }: Stretch,
  { group, widthM = 0, roadM }: Pick<Landmark, "group" | "widthM"> & { roadM: number },
): Point[][] {
  const road = pointsEvery(STEP_M, [...line, line[0]!]);
  // The last point may lie on the first one, and a band would fold there.
  const [first, last] = [road[0]!, road.at(-1)!];
  if (Math.hypot(last.x - first.x, last.y - first.y) < STEP_M / 2) road.pop();
  const awayM = side * (roadM / 2 + (group === "stand" ? STAND_AWAY_M : 0) + widthM / 2);
  const placeAt = (i: number, aheadM = 0) => {
    const at = (step: number) => road[(step + 2 * road.length) % road.length]!;
    const [before, after] = [at(i - STEADY), at(i + STEADY)];
    return movedPoint(
      { ...at(i), heading: Math.atan2(after.y - before.y, after.x - before.x) },
      awayM,
      aheadM,
    );
  };
  const [from, to] = [fromM, toM].map((metres) => Math.round(metres / STEP_M)) as [number, number];
  const steps = group === "stand" ? BLOCK_M / STEP_M : to - from;
  const blocks = Math.max(1, Math.round((to - from) / steps));
  const edge = (block: number) => Math.round(from + (block * (to - from)) / blocks);
  return Array.from({ length: blocks }, (_, block) => {
    const [first, last] = [edge(block), edge(block + 1)];
    const between = Array.from({ length: last - first - 1 }, (_, i) => placeAt(first + 1 + i));
    // Both ends lie square to the road, so that no gap opens towards the next block in a bend.
    return [placeAt(first), placeAt(first, END_M), ...between, placeAt(last, -END_M), placeAt(last)];
  });
}
