// Draws a described circuit onto a known outline: lengths, radii and angles move until the lap lies on it. What comes
// out is a description again, which anybody can read and correct.
import { leastSquares } from "./least-change";
import { type HeadedPoint, type Point, pointsEvery } from "./track-curves";
import { isBend, type Section } from "./track-description";
import { drawnLap, missedToClose, withValues } from "./track-shape";

export interface RoughLap {
  lapM: number;
  headingDeg: number;
  sections: readonly Section[];
}

export interface FittedLap {
  headingDeg: number;
  sections: Section[];
  /** How far it lies beside the outline, as root mean square. */
  offM: number;
}

/** Places of the lap that are compared with the outline. */
const PLACES = 360;
const OUTLINE_POINTS = 2400;
/** Outlines cut corners, so the same share of both laps is not quite the same place. This much of a lap it may lie away. */
const SLIDE = 0.015;
/** Along the road a place may lie anywhere, so this counts only enough to tell one direction from the other. */
const ALONG_WEIGHT = 0.03;
/** What moving a section by all that it may give is worth, in metres beside the outline at one place. */
const DESCRIBED_WEIGHT = 1.5;
const CLOSURE_WEIGHT = 5;
/** Measured outlines have few points, and make of many a corner a single one. */
const SHORTEST_BEND_M = 18;

/** The outline is one lap in metres, to the east and south. It may begin anywhere and run either way. */
export function fitLap(described: RoughLap, outline: readonly Point[]): FittedLap {
  let fitted = fitOnce(described, outline);
  // A lap that lies closer finds its places on the outline better, and can come closer still.
  for (let round = 0; round < 5; round++) {
    const again = fitOnce({ ...fitted, lapM: described.lapM }, outline);
    if (again.offM > fitted.offM * 0.97) break;
    fitted = again;
  }
  return fitted;
}

function fitOnce({ lapM, headingDeg, sections }: RoughLap, outline: readonly Point[]): FittedLap {
  const heading = (headingDeg * Math.PI) / 180;
  const start = laidOver(evenly(drawnLap(sections, heading).line, PLACES), outline);
  const known = start.outline;
  const lapOf = (values: readonly number[]) =>
    withValues(sections, values).map((section) => {
      if (!isBend(section)) return { ...section, straightM: Math.max(0, section.straightM) };
      const tightestM = (SHORTEST_BEND_M * 180) / Math.PI / Math.max(1, Math.abs(section.turn));
      return { ...section, radiusM: Math.max(tightestM, section.radiusM) };
    });

  const missedBy = ([x, y, turned, scale, ...values]: readonly number[]): number[] => {
    const lap = lapOf(values);
    const { line, end } = drawnLap(lap, heading + turned!);
    const away = Array.from({ length: PLACES }, (_, i) => {
      const place = line[Math.floor((i * line.length) / PLACES)]!;
      return awayFrom(known, i / PLACES, { x: place.x * scale! + x!, y: place.y * scale! + y! });
    });
    return [...away.flat(), ...missedToClose(lap, end, lapM).map((part) => part * CLOSURE_WEIGHT)];
  };
  const values = leastSquares(
    [
      { value: start.x, give: 1000 },
      { value: start.y, give: 1000 },
      { value: start.turn, give: 3 },
      { value: start.scale, give: 0.1 },
      ...sections.flatMap((section, i) =>
        isBend(section)
          ? [
              { value: section.turn, give: 10 + Math.abs(section.turn) / 4 },
              { value: section.radiusM, give: section.radiusM / 2 },
            ]
          : // No outline tells where on its straight the lap begins.
            [{ value: section.straightM, give: i === 0 ? 0.2 : 20 + section.straightM / 4 }],
      ),
    ],
    missedBy,
    DESCRIBED_WEIGHT,
  );
  const beside = missedBy(values).filter((_, i) => i < 2 * PLACES && i % 2 === 0);
  return {
    headingDeg: ((heading + values[2]!) * 180) / Math.PI,
    sections: lapOf(values.slice(4)),
    offM: Math.sqrt(beside.reduce((sum, part) => sum + part * part, 0) / PLACES),
  };
}

/** The outline from where the lap begins and in its direction, and how the lap must be moved to lie over it. */
function laidOver(lap: readonly Point[], outline: readonly Point[]) {
  let best = { fit: 0, shift: 0, turn: 0, scale: 1, x: 0, y: 0, isReversed: false };
  const middle = middleOf(lap);
  const spread = lap.reduce((sum, { x, y }) => sum + (x - middle.x) ** 2 + (y - middle.y) ** 2, 0);
  for (const isReversed of [false, true]) {
    const known = evenly(isReversed ? outline.toReversed() : outline, lap.length);
    const to = middleOf(known);
    for (let shift = 0; shift < known.length; shift++) {
      let along = 0;
      let across = 0;
      for (const [i, point] of lap.entries()) {
        const other = known[(i + shift) % known.length]!;
        const [x, y] = [point.x - middle.x, point.y - middle.y];
        along += x * (other.x - to.x) + y * (other.y - to.y);
        across += x * (other.y - to.y) - y * (other.x - to.x);
      }
      const fit = Math.hypot(along, across);
      if (fit <= best.fit) continue;
      const [turn, scale] = [Math.atan2(across, along), fit / spread];
      const [cos, sin] = [Math.cos(turn) * scale, Math.sin(turn) * scale];
      best = {
        ...{ fit, shift, turn, scale, isReversed },
        x: to.x - middle.x * cos + middle.y * sin,
        y: to.y - middle.x * sin - middle.y * cos,
      };
    }
  }
  const points = evenly(best.isReversed ? outline.toReversed() : outline, OUTLINE_POINTS);
  const from = Math.round((best.shift / lap.length) * OUTLINE_POINTS);
  return { ...best, outline: [...points.slice(from), ...points.slice(0, from)] };
}

/** Metres beside the road, and a little of those along it. */
function awayFrom(known: readonly HeadedPoint[], share: number, { x, y }: Point): [number, number] {
  const expected = Math.round(share * known.length);
  const reach = Math.round(SLIDE * known.length);
  let nearest = known[0]!;
  let nearestSquare = Number.POSITIVE_INFINITY;
  for (let i = expected - reach; i <= expected + reach; i++) {
    const point = known[(i + known.length) % known.length]!;
    const square = (point.x - x) ** 2 + (point.y - y) ** 2;
    if (square < nearestSquare) [nearest, nearestSquare] = [point, square];
  }
  const [cos, sin] = [Math.cos(nearest.heading), Math.sin(nearest.heading)];
  const middle = known[expected % known.length]!;
  return [
    (y - nearest.y) * cos - (x - nearest.x) * sin,
    ((x - middle.x) * cos + (y - middle.y) * sin) * ALONG_WEIGHT,
  ];
}

/** A closed line as points at equal steps. */
function evenly(line: readonly Point[], count: number): HeadedPoint[] {
  const round = [...line, line[0]!];
  const totalM = round
    .slice(1)
    .reduce((sum, { x, y }, i) => sum + Math.hypot(x - round[i]!.x, y - round[i]!.y), 0);
  return pointsEvery(totalM / count, round).slice(0, count);
}

function middleOf(points: readonly Point[]): Point {
  const mean = (axis: "x" | "y") => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: mean("x"), y: mean("y") };
}
