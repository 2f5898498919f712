// Circuits whose centre line somebody measured. circuits.tsv adds what no line tells.
import { readFileSync } from "node:fs";
import type { TrackRecord } from "../../contract/track";
import { sampleTrackGeometry } from "../../public/js/track-geometry";
import { alongside } from "./beside-the-track";
import { readCatalog } from "./catalog";
import type { Point } from "./curves";
import { type Bend, isBend, isOval, type Place, type Surrounding } from "./description";
import { landmarksAround, readLandmarks } from "./landmarks";
import { type Mark, readLine, shapeOfLine } from "./line";
import { otherRoads } from "./other-roads";
import type { Circuit, CircuitShape } from "./shape";

/** A pit lane is as long as the straight that it runs beside, between these. It takes so much of it to leave the track. */
const PIT_LANE_M = { shortest: 90, longest: 420, slip: 70 };
/** From the edge of the track to the middle of the lane. */
const PIT_WALL_M = 11;

export function measuredCircuits(): Circuit[] {
  const rows = readFileSync("workshop/tracks/circuits.tsv", "utf8")
    .split("\n")
    .filter((row) => row && !row.startsWith("#"))
    .map((row) => row.split("\t"));
  const circuits: { facts: string[]; marks: Mark[] }[] = [];
  for (const row of rows) {
    const [id, atM, number, name] = row;
    if (id) circuits.push({ facts: row, marks: [] });
    else circuits.at(-1)!.marks.push({ atM: Number(atM), number: Number(number) || undefined, name });
  }
  const catalog = new Map(readCatalog().map((track) => [track.id, track]));
  const lines = circuits.map(({ facts: [id, , , , , , source] }) => ({
    id: id!,
    place: catalog.get(Number(id))?.name,
    line: readLine(source || id!),
  }));
  const landmarks = readLandmarks();
  return circuits.map(({ facts, marks }, i) => {
    const { place, line } = lines[i]!;
    const there = new Map(
      lines.filter((other) => other.place === place).map((other) => [other.id, other.line]),
    );
    const { corners = 0 } = catalog.get(Number(facts[0])) ?? {};
    const isCounted = marks.some(({ number }) => number);
    const shape = shapeOfLine(line, isCounted ? marks : [...marks, ...countedMarks(line, corners)]);
    const around = landmarksAround({ shape, line, roadM: Number(facts[3]) }, there, landmarks);
    return measuredCircuit(facts, shape, around, [
      line,
      ...[...there.values()].filter((other) => other !== line),
    ]);
  });
}

/** Nobody has marked its corners. So they are where the corner card would find them. Ovals count theirs by themselves. */
function countedMarks(line: readonly Point[], turnCount: number): Mark[] {
  const shape = shapeOfLine(line, []);
  if (isOval(shape)) return [];
  const path = `M${line.map(({ x, y }) => `${x} ${y}`).join("L")}Z`;
  const { corners } = sampleTrackGeometry({ path } as TrackRecord, { turnCount })!;
  return corners.map(({ lapPct }, i) => ({ atM: lapPct * shape.lapM, number: i + 1 }));
}

function measuredCircuit(
  [id, alsoIds, name, width, pits, kind]: string[],
  shape: CircuitShape,
  landmarks: readonly Surrounding[],
  [line, ...otherLines]: [Point[], ...Point[][]],
): Circuit {
  const widthM = Number(width);
  return {
    id: Number(id),
    alsoIds: alsoIds!.split(" ").filter(Boolean).map(Number),
    name: name!,
    widthM,
    isOnOval: kind === "oval",
    isStreet: kind === "street",
    pitLane: pitLane(shape, (pits === "left" ? -1 : 1) * (widthM / 2 + PIT_WALL_M)),
    around: [...otherRoads(shape, widthM, line, otherLines), ...landmarks],
    shape,
    measured: line,
  };
}

/** Beside the straight that the start line lies on, from its last corner to its first. */
function pitLane({ lapM, sections }: CircuitShape, rightM: number): Place[] {
  // The front straight of an oval may bend as much as other circuits' corners do.
  const isCorner = isOval({ sections })
    ? ({ number }: Bend) => number !== undefined
    : ({ turn }: Bend) => Math.abs(turn) > 30;
  const corners = sections.filter(isBend).filter(isCorner);
  const within = (straightM: number) =>
    Math.min(PIT_LANE_M.longest, Math.max(PIT_LANE_M.shortest, straightM), lapM / 4);
  const fromM = -within(lapM - corners.at(-1)!.toM);
  const toM = within(corners[0]!.fromM);
  const slipM = Math.min(PIT_LANE_M.slip, (toM - fromM) / 4);
  const besideM = rightM - Math.sign(rightM) * PIT_WALL_M;
  return [[fromM, besideM], ...alongside(fromM + slipM, toM - slipM, rightM), [toM, besideM]];
}
