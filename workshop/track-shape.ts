// Turns a circuit's description into its centre line. Nobody knows all lengths and angles of a circuit exactly, so the
// described ones are corrected, as little as possible, until the lap closes at its official length.
import { isBend, type Place, type Section } from "./track-description";

/** Metres, x to the right and y down as on a drawing; the heading in radians turns from x towards y. */
export interface LinePoint {
  x: number;
  y: number;
  heading: number;
}

export type PlacedSection = Section & { fromM: number; toM: number };

export interface CircuitShape {
  lapM: number;
  /** As corrected, in lap order. */
  sections: PlacedSection[];
  /** At equal steps of the lap, from the start line on; the last point is followed by the first. */
  line: LinePoint[];
}

const POINTS = 3000;
/** Steering takes time: a corner begins and ends over this distance. */
const EASE_M = 30;
/** What a closed lap may still miss; it is spread over the whole lap, where nobody sees it. */
const TOLERANCE_M = 0.3;
/** A larger change than this, in terms of what a value may give, means that the description is wrong somewhere. */
const MOST_GIVEN = 4;

export function shapeCircuit(
  sections: readonly Section[],
  lapM: number,
  startHeadingDeg: number,
): CircuitShape {
  const described = sections.flatMap((section, i) =>
    isBend(section)
      ? [
          { of: `turn of section ${i + 1}`, value: section.turn, give: 3 + Math.abs(section.turn) * 0.05 },
          { of: `radius of section ${i + 1}`, value: section.radiusM, give: section.radiusM * 0.08 },
        ]
      : [{ of: `length of section ${i + 1}`, value: section.straightM, give: 8 + section.straightM * 0.05 }],
  );
  const fullTurns = Math.round(turnOf(sections) / 360) * 360;
  const missedBy = (values: readonly number[]) => {
    const tried = withValues(sections, values);
    const { end } = draw(tried, 0);
    return [end.x, end.y, (turnOf(tried) - fullTurns) * 10, lengthOf(tried) - lapM];
  };

  // The smallest change, weighted by how far each value may give, that closes the lap; found anew around each guess.
  let change = described.map(() => 0);
  let values = described.map(({ value }) => value);
  let missed = missedBy(values);
  for (let round = 0; Math.max(...missed.map(Math.abs)) > TOLERANCE_M; round++) {
    if (round === 20) throw new Error("The lap does not close, however its corners are changed.");
    const slopes = values.map((value, i) => {
      const nudged = missedBy(values.with(i, value + 0.01));
      return nudged.map((part, k) => (part - missed[k]!) / 0.01);
    });
    const wanted = missed.map((part, k) =>
      slopes.reduce((sum, slope, i) => sum + slope[k]! * change[i]!, -part),
    );
    const gram = missed.map((_, a) =>
      missed.map((_, b) => slopes.reduce((sum, s, i) => sum + s[a]! * s[b]! * described[i]!.give ** 2, 0)),
    );
    const pull = solve(gram, wanted);
    change = slopes.map(
      (slope, i) => described[i]!.give ** 2 * slope.reduce((sum, s, k) => sum + s * pull[k]!, 0),
    );
    values = described.map(({ value }, i) => value + change[i]!);
    missed = missedBy(values);
  }
  for (const [i, { of, value, give }] of described.entries()) {
    if (Math.abs(change[i]!) < MOST_GIVEN * give) continue;
    throw new Error(
      `The lap does not close unless the ${of} is ${values[i]!.toFixed()} rather than ${value}.`,
    );
  }
  const solved = withValues(sections, values);
  const { line, end } = draw(solved, startHeadingDeg);
  let toM = 0;
  return {
    lapM,
    sections: solved.map((section) => ({ ...section, fromM: toM, toM: (toM += lengthOf([section])) })),
    line: line.map(({ x, y, heading }, i) => ({
      x: x - (end.x * i) / POINTS,
      y: y - (end.y * i) / POINTS,
      heading,
    })),
  };
}

/** The lap goes round, so that places before the line have negative metres. */
export function pointAt({ line, lapM }: CircuitShape, [atM, rightM, aheadM = 0]: Place): LinePoint {
  const steps = (((atM / lapM) % 1) + 1) * line.length;
  const from = line[Math.floor(steps) % line.length]!;
  const to = line[(Math.floor(steps) + 1) % line.length]!;
  const share = steps % 1;
  const turn = Math.atan2(Math.sin(to.heading - from.heading), Math.cos(to.heading - from.heading));
  const heading = from.heading + turn * share;
  return {
    x: from.x + (to.x - from.x) * share - Math.sin(heading) * rightM + Math.cos(heading) * aheadM,
    y: from.y + (to.y - from.y) * share + Math.cos(heading) * rightM + Math.sin(heading) * aheadM,
    heading,
  };
}

function withValues(sections: readonly Section[], values: readonly number[]): Section[] {
  let i = 0;
  return sections.map((section) =>
    isBend(section)
      ? { ...section, turn: values[i++]!, radiusM: values[i++]! }
      : { ...section, straightM: values[i++]! },
  );
}

function turnOf(sections: readonly Section[]): number {
  return sections.reduce((sum, section) => sum + (isBend(section) ? section.turn : 0), 0);
}

function lengthOf(sections: readonly Section[]): number {
  return sections.reduce(
    (sum, section) =>
      sum +
      (isBend(section) ? (Math.abs(section.turn) * Math.PI * section.radiusM) / 180 : section.straightM),
    0,
  );
}

function draw(sections: readonly Section[], startHeadingDeg: number): { line: LinePoint[]; end: LinePoint } {
  const stepM = lengthOf(sections) / POINTS;
  const fullTurn = turnOf(sections);
  const turned: number[] = [];
  let fromM = 0;
  let before = 0;
  for (const section of sections) {
    const lengthM = lengthOf([section]);
    const turn = isBend(section) ? section.turn : 0;
    while (turned.length < POINTS && turned.length * stepM < fromM + lengthM) {
      turned.push(before + (turn * (turned.length * stepM - fromM)) / lengthM);
    }
    fromM += lengthM;
    before += turn;
  }
  const turnedAt = (i: number) => {
    const lap = Math.floor(i / POINTS);
    return turned[i - lap * POINTS]! + lap * fullTurn;
  };
  const reach = Math.round(EASE_M / 2 / stepM);
  const line: LinePoint[] = [];
  let x = 0;
  let y = 0;
  let window = 0;
  for (let i = -reach; i <= reach; i++) window += turnedAt(i);
  for (let i = 0; i < POINTS; i++) {
    const heading = ((startHeadingDeg + window / (2 * reach + 1)) * Math.PI) / 180;
    line.push({ x, y, heading });
    x += stepM * Math.cos(heading);
    y += stepM * Math.sin(heading);
    window += turnedAt(i + reach + 1) - turnedAt(i - reach);
  }
  return { line, end: { x, y, heading: line[0]!.heading } };
}

function solve(matrix: readonly (readonly number[])[], right: readonly number[]): number[] {
  const rows = matrix.map((row, i) => [...row, right[i]!]);
  for (let i = 0; i < rows.length; i++) {
    const best = rows.slice(i).reduce((a, b) => (Math.abs(b[i]!) > Math.abs(a[i]!) ? b : a));
    rows.splice(rows.indexOf(best), 1);
    rows.splice(i, 0, best);
    for (const row of rows) {
      if (row === best) continue;
      const factor = row[i]! / best[i]!;
      row.forEach((value, k) => {
        row[k] = value - factor * best[k]!;
      });
    }
  }
  return rows.map((row, i) => row.at(-1)! / row[i]!);
}
