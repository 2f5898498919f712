// Water, bridges and roads around the measured circuits, as they stand in landmarks.tsv.
import { readFileSync } from "node:fs";
import type { Point } from "./curves";
import type { Surrounding } from "./description";
import { isSameGround, placeOf } from "./other-roads";
import type { CircuitShape } from "./shape";

interface Landmark {
  circuit: string;
  group: Surrounding["group"];
  widthM?: number;
  /** Metres to the east and south of the start line. */
  places: Point[];
}

const GROUPS: Record<string, Surrounding["group"]> = {
  water: "water",
  bridge: "bridge",
  road: "pavement",
  "unused track": "unused track",
  building: "building",
};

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
        places: places!.split(" ").map(placed),
      };
    });
}

function placed(place: string): Point {
  const [east, north] = place.split(",").map(Number);
  return { x: east!, y: -north! };
}

/** `lines` holds those of all layouts at the same place, by id. */
export function landmarksAround(
  shape: CircuitShape,
  line: readonly Point[],
  lines: ReadonlyMap<string, readonly Point[]>,
  landmarks: readonly Landmark[],
): Surrounding[] {
  return landmarks
    .filter(({ circuit }) => {
      const other = lines.get(circuit);
      return other && (other === line || isSameGround(line, other));
    })
    .map(({ group, widthM, places }) => ({
      group,
      widthM,
      places: places.map((place) => placeOf(shape, line[0]!, place)),
    }));
}
