// Turns a measured centre line into the shape of a circuit. What it cannot say stands in circuits.tsv.
import { readFileSync } from "node:fs";
import { type HeadedPoint, type Point, pointsEvery, smoothed } from "./curves";
import { type Bend, isBend, isOval } from "./description";
import { type CircuitShape, type Placed, POINTS, pointAt } from "./shape";

/** A corner, or with a name alone any place that people have a name for. */
export interface Mark {
  /** Metres from the start line to its middle. */
  atM: number;
  number?: number;
  name?: string;
}

const MEASURED_M = 8;
/** Wider curves are as good as straight, and so is what hardly turns. */
const WIDEST_BEND_M = 450;
const LEAST_TURN_DEG = 9;
/** The direction of the road is taken over this distance, since measured points tremble. */
const STEADY_M = 12;
/** Degrees from the front straight, which may bend itself. */
const OVAL_CORNERS = [
  [35, 90],
  [90, 170],
  [190, 270],
  [270, 325],
] as const;
/** Corners that are marked where the road hardly turns. */
const KINK_M = 40;

/** The line holds one lap from the start line on, a point every few metres. */
export function shapeOfLine(measured: readonly Point[], marks: readonly Mark[]): CircuitShape {
  const curve = smoothed(closed(steadied(measured)), 2);
  const lapM = distances(curve).at(-1)!;
  const even = pointsEvery(lapM / POINTS, curve).slice(0, POINTS);
  const line = even.map(({ x, y }, i): HeadedPoint => {
    const [before, after] = [even.at(i - 1)!, even[(i + 1) % POINTS]!];
    return { x, y, heading: Math.atan2(after.y - before.y, after.x - before.x) };
  });
  const lap = { lapM, line, turned: turnedAlong(line) };
  const bends = bendsOf(lap);
  const goesRound = isOval({ sections: bends });
  const isCounted = marks.some(({ number }) => number);
  const corners = goesRound && !isCounted ? ovalCorners(lap) : cornersOf(lap, bends, marks);
  const shape = { lapM, line, sections: named(withStraights(corners, lapM), marks) };
  return goesRound ? withFrontStraightBelow(shape) : shape;
}

interface Lap {
  lapM: number;
  line: HeadedPoint[];
  /** Degrees from the start line on, positive to the right, for every point and for the line once more. */
  turned: number[];
}

/**
 * In metres to the east and south, from the start line on. The source is the id of a measured line, "423 reversed",
 * "523 from 700", where the lap begins so many metres later, or "239 past 560-860 1780-1990", where it takes the direct way
 * between these metres.
 */
export function readLine(source: string): Point[] {
  const [id, way, ...stretches] = source.split(" ");
  const measured = readFileSync(`workshop/tracks/outlines/${id}.tsv`, "utf8")
    .trim()
    .split("\n")
    .slice(1)
    .map((row) => row.split("\t").map(Number))
    .map(([east, north]): Point => ({ x: east!, y: -north! }));
  if (way === "reversed") return [measured[0]!, ...measured.slice(1).reverse()];
  const alongM = distances(measured);
  if (way === "from") {
    const start = alongM.findIndex((atM) => atM >= Number(stretches[0]));
    return [...measured.slice(start), ...measured.slice(0, start)];
  }
  return stretches.reduceRight((line, stretch) => {
    const [leaving, joining] = stretch
      .split("-")
      .map((metres) => alongM.findIndex((atM) => atM > Number(metres)));
    const [before, after] = [line.slice(0, leaving), line.slice(joining)];
    return [...before, ...linkBetween(before, after), ...after];
  }, measured);
}

/** The road that leaves one stretch and joins the other in their own directions. */
function linkBetween(before: readonly Point[], after: readonly Point[]): Point[] {
  const [from, to] = [before.at(-1)!, after[0]!];
  const lengthM = Math.hypot(to.x - from.x, to.y - from.y);
  const ahead = (a: Point, b: Point) => {
    const apartM = Math.hypot(b.x - a.x, b.y - a.y);
    return { x: ((b.x - a.x) / apartM) * lengthM, y: ((b.y - a.y) / apartM) * lengthM };
  };
  const [leaving, joining] = [ahead(before.at(-3)!, from), ahead(to, after[2]!)];
  const steps = Math.round(lengthM / MEASURED_M);
  return Array.from({ length: steps - 1 }, (_, i) => {
    const t = (i + 1) / steps;
    const blend = (axis: "x" | "y") =>
      (1 + 2 * t) * (1 - t) ** 2 * from[axis] +
      t * t * (3 - 2 * t) * to[axis] +
      t * (1 - t) * ((1 - t) * leaving[axis] - t * joining[axis]);
    return { x: blend("x"), y: blend("y") };
  });
}

/** Takes the trembling of single points away, and leaves the tightest hairpin as it is. */
function steadied(points: readonly Point[], times = 4): readonly Point[] {
  if (times === 0) return points;
  const at = (i: number) => points[(i + points.length) % points.length]!;
  const mean = (i: number, axis: "x" | "y") =>
    (10 * at(i)[axis] + 4 * (at(i - 1)[axis] + at(i + 1)[axis]) - at(i - 2)[axis] - at(i + 2)[axis]) / 16;
  return steadied(
    points.map((_, i) => ({ x: mean(i, "x"), y: mean(i, "y") })),
    times - 1,
  );
}

function turnedAlong(line: readonly HeadedPoint[]): number[] {
  const turned = [0];
  for (const [i, { heading }] of line.entries()) {
    const turn = line[(i + 1) % line.length]!.heading - heading;
    turned.push(turned[i]! + (Math.atan2(Math.sin(turn), Math.cos(turn)) * 180) / Math.PI);
  }
  return turned;
}

function bendBetween({ lapM, line, turned }: Lap, fromM: number, toM: number): Placed<Bend> {
  const turnedAt = (atM: number) => turned[Math.round((atM / lapM) * line.length)]!;
  const turn = turnedAt(toM) - turnedAt(fromM) || 0.1;
  return { turn, radiusM: (((toM - fromM) / Math.abs(turn)) * 180) / Math.PI, fromM, toM };
}

/** Every stretch that clearly goes round to one side. One that the start line lies in is cut there. */
function bendsOf(lap: Lap): Placed<Bend>[] {
  const { lapM, line } = lap;
  const stepM = lapM / line.length;
  const reach = Math.max(1, Math.round(STEADY_M / 2 / stepM));
  const sides = line.map((_, i) => {
    const turn = line[(i + reach) % line.length]!.heading - line.at(i - reach)!.heading;
    const radiusM = (2 * reach * stepM) / Math.atan2(Math.sin(turn), Math.cos(turn));
    return Math.abs(radiusM) < WIDEST_BEND_M ? Math.sign(radiusM) : 0;
  });
  const edges = [0, ...sides.flatMap((side, i) => (i && side !== sides[i - 1] ? [i] : [])), line.length];
  return edges
    .slice(1)
    .flatMap((to, i) => (sides[edges[i]!] ? [bendBetween(lap, edges[i]! * stepM, to * stepM)] : []))
    .filter(({ turn }) => Math.abs(turn) > LEAST_TURN_DEG);
}

/** Two to each end, however its front straight bends. */
function ovalCorners(lap: Lap): Placed<Bend>[] {
  const { lapM, line, turned } = lap;
  const side = Math.sign(turned.at(-1)!);
  // The far straight is the one that runs straight.
  const front = side * turned[Math.round(line.length / 2)]! - 180;
  const whereTurned = (deg: number) => {
    const i = turned.findIndex((each) => side * each - front >= deg);
    return i < 0 ? lapM : (i / line.length) * lapM;
  };
  return OVAL_CORNERS.map(([from, to], i) => ({
    ...bendBetween(lap, whereTurned(from), whereTurned(to)),
    number: i + 1,
  }));
}

/** As television shows an oval. */
function withFrontStraightBelow(shape: CircuitShape): CircuitShape {
  // The straight itself may bend.
  const corners = shape.sections.filter(isBend).filter(({ number }) => number);
  const middleOf = ({ fromM, toM }: Placed<Bend>) => pointAt(shape, [(fromM + toM) / 2, 0]);
  const [from, to] = [middleOf(corners.at(-1)!), middleOf(corners[0]!)];
  const aslant = Math.atan2(to.y - from.y, to.x - from.x);
  const [cos, sin] = [Math.cos(aslant), Math.sin(aslant)];
  const line = shape.line.map(({ x, y, heading }) => ({
    x: x * cos + y * sin,
    y: y * cos - x * sin,
    heading: heading - aslant,
  }));
  return { ...shape, line, aslant };
}

/** A bend that goes on for so long after its numbered corner is the next one too, such as an oval's banking, which has no number. */
const FAR_FROM_MIDDLE_M = 200;

/** All bends, with the numbers and names of those that are marked. */
function cornersOf(lap: Lap, bends: readonly Placed<Bend>[], marks: readonly Mark[]): Placed<Bend>[] {
  const corners = marks.filter(({ number }) => number !== undefined);
  const isWithin = ({ fromM, toM }: Placed<Bend>, { atM }: Mark) => fromM <= atM && atM <= toM;
  const kinks = corners
    .filter((corner) => !bends.some((bend) => isWithin(bend, corner)))
    .map(({ atM }) => {
      const before = bends.findLast(({ toM }) => toM < atM)?.toM ?? 0;
      const after = bends.find(({ fromM }) => fromM > atM)?.fromM ?? lap.lapM;
      return bendBetween(lap, Math.max(before, atM - KINK_M / 2), Math.min(after, atM + KINK_M / 2));
    });
  // Where corners follow each other without a straight, each reaches halfway to the next.
  const numbered = [...bends, ...kinks].flatMap((bend) => {
    const within = corners.filter((corner) => isWithin(bend, corner));
    if (within.length === 0) return [bend];
    const [only] = within;
    const endM = 2 * only!.atM - bend.fromM;
    if (within.length === 1 && bend.toM - endM > 2 * FAR_FROM_MIDDLE_M) {
      const { number, name } = only!;
      return [{ ...bendBetween(lap, bend.fromM, endM), number, name }, bendBetween(lap, endM, bend.toM)];
    }
    return within.map(({ atM, number, name }, i) => {
      const fromM = i ? (within[i - 1]!.atM + atM) / 2 : bend.fromM;
      const toM = i < within.length - 1 ? (atM + within[i + 1]!.atM) / 2 : bend.toM;
      return { ...bendBetween(lap, fromM, toM), number, name };
    });
  });
  return numbered.sort((a, b) => a.fromM - b.fromM);
}

/** Also what has a name and no number. */
function named(sections: CircuitShape["sections"], marks: readonly Mark[]): CircuitShape["sections"] {
  const places = marks.filter(({ number }) => number === undefined);
  return sections.map((section) => {
    const place = places.find(({ atM }) => section.fromM <= atM && atM < section.toM);
    return place && !section.name ? { ...section, name: place.name } : section;
  });
}

function withStraights(bends: readonly Placed<Bend>[], lapM: number): CircuitShape["sections"] {
  const straight = (fromM: number, toM: number) =>
    toM - fromM > 1 ? [{ straightM: toM - fromM, fromM, toM }] : [];
  return [
    ...bends.flatMap((bend, i) => [...straight(bends[i - 1]?.toM ?? 0, bend.fromM), bend]),
    ...straight(bends.at(-1)?.toM ?? 0, lapM),
  ];
}

function closed(points: readonly Point[]): Point[] {
  return [...points, points[0]!];
}

function distances(points: readonly Point[]): number[] {
  const alongM = [0];
  for (const [i, { x, y }] of points.slice(1).entries()) {
    alongM.push(alongM[i]! + Math.hypot(x - points[i]!.x, y - points[i]!.y));
  }
  return alongM;
}
