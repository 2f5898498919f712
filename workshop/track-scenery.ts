// Draws what lies around a circuit, in the units of its outline.
import { SCENERY_LAYERS, type SceneryLayer } from "../contract/track";
import { type CircuitDescription, isBend, type SceneryGroup, type Surrounding } from "./track-description";
import { type Disc, placeLabels } from "./track-labels";
import { type CircuitShape, type PlacedSection, pointAt } from "./track-shape";

export interface Point {
  x: number;
  y: number;
}

/** Where the drawing shows a place given in metres, and how many units a metre has. */
export interface DrawingFrame {
  unitsPerM: number;
  toDrawing(point: Point): Point;
}

const COLORS: Record<SceneryGroup | "track" | "unused" | "pit" | "label", string> = {
  water: "#24506e",
  pavement: "#35333f",
  glossy: "#4b5f8c",
  building: "#6d6a7a",
  bridge: "#a9a7b2",
  track: "#5b5966",
  unused: "#403e4a",
  pit: "#d4d3d8",
  label: "#d4d3d8",
};
const KERB_M = 1.9;
const PIT_MARK = { lengthM: 4, widthM: 2.4, everyM: 8 };
const START_LINE = { rows: 2, columns: 12, rowM: 2.5 };
const GROUND_NUMBER_M = 8.5;
const GROUND_NAME_M = 5.2;

export function drawScenery(
  circuit: CircuitDescription,
  shape: CircuitShape,
  frame: DrawingFrame,
): Record<SceneryLayer, string> {
  const halfM = circuit.widthM / 2;
  const bends = shape.sections.filter((section) => isBend(section));
  const corners = bends.filter((bend) => bend.number !== undefined);
  const ring = (points: readonly Point[]) =>
    `M${points
      .map((point) => {
        const { x, y } = frame.toDrawing(point);
        return `${x.toFixed(2)} ${y.toFixed(2)}`;
      })
      .join("L")}Z`;
  const filled = (color: string, ...rings: (readonly Point[])[]) =>
    `<path fill="${color}" fill-rule="evenodd" d="${rings.map(ring).join("")}"/>`;

  function surrounding({ group, widthM, places }: Surrounding): string {
    const color = group === "unused track" ? COLORS.unused : COLORS[group];
    const points = places.map((place) => pointAt(shape, place));
    if (widthM === undefined) return filled(color, smoothed([...points, points[0]!]).slice(1));
    const middle = group === "building" || group === "bridge" ? points : smoothed(points);
    return filled(color, ...bandAround(middle, widthM));
  }
  const around = (group: Surrounding["group"]) =>
    circuit.around.filter((item) => item.group === group).map(surrounding);

  /** Along the lap, `fromM` to `toM` metres from the centre line on the side where `side` is positive to the right. */
  const beside = (
    startM: number,
    endM: number,
    side: number,
    nearM: number,
    farM: (share: number) => number,
  ) => {
    const steps = Math.max(4, Math.ceil((endM - startM) / 8));
    const shares = Array.from({ length: steps + 1 }, (_, i) => i / steps);
    const edge = (awayM: (share: number) => number) =>
      shares.map((share) => pointAt(shape, [startM + (endM - startM) * share, side * awayM(share)]));
    return [...edge(() => nearM), ...edge(farM).reverse()];
  };

  const runOff = corners.map((bend) => {
    const outside = -Math.sign(bend.turn);
    const before = straightBefore(shape, bend);
    const widestM = Math.min(34, 12 + before * 0.04);
    const endM = bend.toM + Math.min(70, straightAfter(shape, bend) * 0.6);
    const bulge = (share: number) => halfM + widestM * Math.sin(Math.PI * share ** 0.8) ** 0.7;
    return { area: beside(bend.fromM - 15, endM, outside, halfM - 1, bulge), outside, bend, endM };
  });
  const paint = runOff.map(({ outside, bend, endM }) =>
    beside(
      (bend.fromM + bend.toM) / 2,
      bend.toM + (endM - bend.toM) * 0.5,
      outside,
      halfM + KERB_M,
      () => halfM + KERB_M + 3,
    ),
  );

  const pitLane = smoothed(circuit.pitLane.map((place) => pointAt(shape, place)));
  const unused = around("unused track");
  const group = (id: string, parts: readonly string[]) =>
    parts.length > 0 ? `<g id="${id}">${parts.join("")}</g>` : "";

  const layers: Record<SceneryLayer, string[]> = {
    background: [
      group("water", around("water")),
      group("pavement", [...around("pavement"), ...runOff.map(({ area }) => filled(COLORS.pavement, area))]),
      group("glossy", [...around("glossy"), ...paint.map((area) => filled(COLORS.glossy, area))]),
      group("building", around("building")),
      group("bridge", around("bridge")),
    ],
    inactive: [group("inactive", unused)],
    pitroad: [
      group(
        "pitroad",
        pitMarks(pitLane).map((mark) => filled(COLORS.pit, mark)),
      ),
    ],
    active: [
      group("track", [
        filled(
          COLORS.track,
          ...[-halfM, halfM].map((awayM) =>
            shape.line.filter((_, i) => i % 3 === 0).map((point) => besideLine(point, awayM)),
          ),
        ),
      ]),
      group("kerb", kerbs()),
    ],
    "start-finish": [group("start-finish", startLine())],
    turns: turns(),
  };
  return Object.fromEntries(
    SCENERY_LAYERS.map((layer) => [
      layer,
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1920 1080">\n${layers[layer].filter(Boolean).join("\n")}\n</svg>\n`,
    ]),
  ) as Record<SceneryLayer, string>;

  function kerbs(): string[] {
    const strips = corners.flatMap((bend) => {
      const inside = Math.sign(bend.turn);
      const lengthM = bend.toM - bend.fromM;
      return [
        [bend.fromM + lengthM * 0.2, bend.toM - lengthM * 0.2, inside],
        [bend.toM - lengthM * 0.15, bend.toM + 25, -inside],
      ] as const;
    });
    return strips.flatMap(([fromM, toM, side]) => {
      const steps = Math.max(3, Math.ceil((toM - fromM) / 4));
      const points = Array.from({ length: steps + 1 }, (_, i) =>
        pointAt(shape, [fromM + ((toM - fromM) * i) / steps, side * (halfM + KERB_M / 2)]),
      );
      const d = ring(points).slice(0, -1);
      const width = (KERB_M * frame.unitsPerM).toFixed(2);
      const dash = (3 * frame.unitsPerM).toFixed(2);
      return [
        `<path fill="none" stroke="#d4d3d8" stroke-width="${width}" d="${d}"/>`,
        `<path fill="none" stroke="#b3261e" stroke-width="${width}" stroke-dasharray="${dash}" d="${d}"/>`,
      ];
    });
  }

  function startLine(): string[] {
    const { rows, columns, rowM } = START_LINE;
    const cellM = circuit.widthM / columns;
    const cells = Array.from({ length: rows * columns }, (_, i) => {
      const row = Math.floor(i / columns);
      const column = i % columns;
      const corner = (across: number, along: number) =>
        pointAt(shape, [0, (column + across) * cellM - halfM, (row + along - rows / 2) * rowM]);
      const color = (row + column) % 2 ? "#15141b" : "#f4f4f4";
      return filled(color, [corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)]);
    });
    return cells;
  }

  /** Written as large as they lie on the ground, close to the track; from there they turn with the viewer. */
  function turns(): string[] {
    const taken: Disc[] = [
      ...shape.line.filter((_, i) => i % 2 === 0).map(({ x, y }) => ({ x, y, radiusM: halfM + KERB_M })),
      ...alongEvery(pitLane, 5).map(({ x, y }) => ({ x, y, radiusM: 6 })),
      ...circuit.around.flatMap(({ group, widthM, places }) =>
        widthM && (group === "building" || group === "bridge")
          ? alongEvery(
              places.map((place) => pointAt(shape, place)),
              5,
            ).map(({ x, y }) => ({ x, y, radiusM: widthM / 2 }))
          : [],
      ),
    ];
    const turning = (heightM: number) => ({
      heightM,
      widthOf: (text: string) => heightM * (0.2 + 0.42 * text.length),
    });
    const { numbers, names, straights } = placeLabels(shape, taken, {
      number: turning(GROUND_NUMBER_M),
      name: turning(GROUND_NAME_M),
      gapM: 2,
    });
    return [...numbers, ...new Set(names.filter(({ text }) => text)), ...straights].map((label) => {
      const { x, y } = frame.toDrawing({ x: label.x - label.widthM / 2, y: label.y + 0.36 * label.heightM });
      const size = 0.72 * label.heightM * frame.unitsPerM;
      const place = `matrix(1 0 0 1 ${x.toFixed(2)} ${y.toFixed(2)})`;
      return `<text transform="${place}" fill="${COLORS.label}" font-family="sans-serif" font-weight="700" font-size="${size.toFixed(2)}">${escaped(label.text)}</text>`;
    });
  }
}

function straightBefore({ sections }: CircuitShape, bend: PlacedSection): number {
  const before = sections.at(sections.indexOf(bend) - 1)!;
  return isBend(before) ? 0 : before.toM - before.fromM;
}

function straightAfter({ sections }: CircuitShape, bend: PlacedSection): number {
  const after = sections[(sections.indexOf(bend) + 1) % sections.length]!;
  return isBend(after) ? 0 : after.toM - after.fromM;
}

function besideLine({ x, y, heading }: { x: number; y: number; heading: number }, rightM: number): Point {
  return { x: x - Math.sin(heading) * rightM, y: y + Math.cos(heading) * rightM };
}

/** A curve through the points, or round them when the last is the first. */
function smoothed(points: readonly Point[]): Point[] {
  if (points.length < 3) return [...points];
  const isRound = points[0]!.x === points.at(-1)!.x && points[0]!.y === points.at(-1)!.y;
  const count = points.length - 1;
  const at = (i: number) =>
    isRound ? points[((i % count) + count) % count]! : points[Math.min(count, Math.max(0, i))]!;
  return points.slice(1).flatMap((to, i) => {
    const from = points[i]!;
    const steps = Math.max(2, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / 12));
    const part = Array.from({ length: steps }, (_, step) => {
      const t = step / steps;
      const blend = (axis: "x" | "y") => {
        const [a, b, c, d] = [at(i - 1)[axis], from[axis], to[axis], at(i + 2)[axis]];
        return b + 0.5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
      };
      return { x: blend("x"), y: blend("y") };
    });
    return i === count - 1 ? [...part, to] : part;
  });
}

function bandAround(middle: readonly Point[], widthM: number): Point[][] {
  const isRound = middle[0]!.x === middle.at(-1)!.x && middle[0]!.y === middle.at(-1)!.y;
  const side = (sign: number) =>
    middle.map((point, i) => {
      const before = middle[i - 1] ?? (isRound ? middle.at(-2)! : point);
      const after = middle[i + 1] ?? (isRound ? middle[1]! : point);
      const heading = Math.atan2(after.y - before.y, after.x - before.x);
      return besideLine({ ...point, heading }, (sign * widthM) / 2);
    });
  return isRound ? [side(1), side(-1)] : [[...side(1), ...side(-1).reverse()]];
}

function alongEvery(points: readonly Point[], everyM: number): (Point & { heading: number })[] {
  const found: (Point & { heading: number })[] = [];
  let nextM = 0;
  let doneM = 0;
  points.slice(1).forEach((to, i) => {
    const from = points[i]!;
    const lengthM = Math.hypot(to.x - from.x, to.y - from.y);
    for (; nextM <= doneM + lengthM; nextM += everyM) {
      const share = (nextM - doneM) / lengthM;
      found.push({
        x: from.x + (to.x - from.x) * share,
        y: from.y + (to.y - from.y) * share,
        heading: Math.atan2(to.y - from.y, to.x - from.x),
      });
    }
    doneM += lengthM;
  });
  return found;
}

function pitMarks(pitLane: readonly Point[]): Point[][] {
  const { lengthM, widthM, everyM } = PIT_MARK;
  return alongEvery(pitLane, everyM).map((middle) => {
    const end = (sign: number) => ({
      x: middle.x + (Math.cos(middle.heading) * sign * lengthM) / 2,
      y: middle.y + (Math.sin(middle.heading) * sign * lengthM) / 2,
      heading: middle.heading,
    });
    return [
      besideLine(end(-1), -widthM / 2),
      besideLine(end(1), -widthM / 2),
      besideLine(end(1), widthM / 2),
      besideLine(end(-1), widthM / 2),
    ];
  });
}

function escaped(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
