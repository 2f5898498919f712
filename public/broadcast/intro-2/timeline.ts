// The globe's clock: when each part of the world has its board, and how things on the globe follow from the time.

import { clamp, mix, smoothstep as smooth } from "../../js/scene/numbers";
import type { CameraKey } from "../intro/plane";
import type { Span } from "../intro/span";

export { FPS, HEIGHT, interval, WIDTH } from "../intro/plane";
export { clamp, mix, smooth };

export const DURATION = 12.7363;
export const FRAME_COUNT = 765;

/** In degrees, north and east. */
export type Coordinates = readonly [latitude: number, longitude: number];
type Vector = [x: number, y: number, z: number];
/** Selected is the venue of tonight. */
export type Place = [label: string, latitude: number, longitude: number, selected?: boolean];

export interface CalendarRegion {
  id: string;
  /** Where the demo's lines meet. */
  hub: Coordinates;
  /**
   * Seconds between which its board may be seen. How long it stays beside the globe is up to its way there and on, which
   * `workshop/intro/globe-path.ts` writes.
   */
  enter: number;
  exit: number;
  rollIn: Span;
  pinsOut: Span;
  places: Place[];
}

/** Where the globe is, and how it is turned, at one moment. */
export interface GlobeKey {
  t: number;
  center: readonly [x: number, y: number];
  radius: readonly [x: number, y: number];
  rotation: readonly [x: number, y: number, z: number, w: number];
  /** One over the eye's distance in globe radii. */
  perspective: number;
}

/** The way of a board through the picture: each key lays its face, in its own pixels, into the frame. */
export interface PlacardRecord {
  id: string;
  size: readonly [width: number, height: number];
  keys: readonly CameraKey[];
}

/** What the globe and the hall around it do. How they turn, `globe-pose.ts` says. */
export const GLOBE = Object.freeze({
  /** The season's venues, and lines from them to their boards. */
  pinsCome: [1.9, 2.3],
  linesUntil: 10.5,
  /** Tonight's. */
  pinLands: [9.4, 9.8],
  /** All of it ends in light. */
  fadesFrom: 12.47,
} as const);

/** When the name of the place is written, over the globe at rest. An edge of light leaves it behind. It stays until all is light. */
export const TITLE = Object.freeze({
  written: [9.67, 10.25],
  globeDims: [9.67, 10.1],
  lightReturns: [10.75, 11.75],
} as const satisfies Record<string, Span>);

/** The place that the globe's path ends on. Tonight's venue is turned to where it would be. */
export const LANDING: Coordinates = [45.619, 9.281];

/** The places are those of the demo; a season brings its own. */
export const REGIONS: readonly CalendarRegion[] = [
  {
    id: "middle-east",
    hub: [26, 68],
    enter: 1.87,
    exit: 4.75,
    rollIn: [2.12, 2.52],
    pinsOut: [4.65, 4.85],
    places: [
      ["BAHRAIN", 26.03, 50.51],
      ["RED SEA", 21.63, 39.1],
      ["AZERBAIJAN", 40.37, 49.85],
      ["QATAR", 25.49, 51.45],
      ["ABU DHABI", 24.47, 54.61],
    ],
  },
  {
    id: "europe",
    hub: [51, 1],
    enter: 3.22,
    exit: 5.9,
    rollIn: [3.38, 3.92],
    pinsOut: [5.7, 5.95],
    places: [
      ["MONACO", 43.73, 7.42],
      ["BARCELONA", 41.57, 2.26],
      ["AUSTRIA", 47.22, 14.76],
      ["GREAT BRITAIN", 52.07, -1.02],
      ["BELGIUM", 50.44, 5.97],
      ["HUNGARY", 47.58, 19.25],
      ["NETHERLANDS", 52.39, 4.54],
      ["ITALY", ...LANDING],
      ["MADRID", 40.46, -3.62],
    ],
  },
  {
    id: "americas",
    hub: [20, -61],
    enter: 4.23,
    exit: 6.9,
    rollIn: [4.35, 4.83],
    pinsOut: [6.7, 6.95],
    places: [
      ["MIAMI", 25.96, -80.24],
      ["CANADA", 45.5, -73.52],
      ["TEXAS", 30.13, -97.64],
      ["MEXICO", 19.4, -99.09],
      ["BRAZIL", -23.7, -46.7],
      ["LAS VEGAS", 36.11, -115.17],
    ],
  },
  {
    id: "asia",
    hub: [12, 125],
    enter: 6.87,
    exit: 9.42,
    rollIn: [6.9, 7.32],
    pinsOut: [10.25, 10.5],
    places: [
      ["AUSTRALIA", -37.85, 144.97],
      ["CHINA", 31.34, 121.22],
      ["JAPAN", 34.84, 136.54],
      ["MALAYSIA", 2.76, 101.74],
      ["SINGAPORE", 1.29, 103.86],
    ],
  },
];
const LAST_REGION = REGIONS.length - 1;
/** The globe carries the other boards out of sight. The last one rolls up, on its way out of the picture. */
const LAST_ROLLS_UP: Span = [8.68, 9.04];

/** On a globe of radius 1, whose north is up and whose meridian of Greenwich faces the viewer. */
export function geographic(latitude: number, longitude: number): Vector {
  const phi = (latitude * Math.PI) / 180;
  const lambda = (longitude * Math.PI) / 180;
  return [Math.sin(lambda) * Math.cos(phi), Math.sin(phi), Math.cos(lambda) * Math.cos(phi)];
}

export interface PlacardAnimation {
  visible: boolean;
  /** 1 while the board is still drawn in, 0 when all of it is out. */
  slide: number;
  fade: number;
  /** How strong the line to it is. */
  line: number;
  reveal: number;
}

/** Writes into `out`, so that nothing is made anew for each picture. */
export function placardAnimation(
  region: number,
  t: number,
  out: Partial<PlacardAnimation> = {},
): PlacardAnimation {
  const { enter, exit, rollIn } = REGIONS[region]!;
  const isLast = region === LAST_REGION;
  return Object.assign(out, {
    visible: enter <= t && t <= exit,
    slide: (1 - through(rollIn, t)) ** 2.1 + (isLast ? through(LAST_ROLLS_UP, t) : 0),
    fade: isLast ? 1 - smooth(9.075, 9.2, t) : 1,
    line: isLast ? 1 - smooth(9.2, 9.4, t) : 1,
    reveal: smooth(enter, enter + 0.04, t),
  });
}

function through([start, end]: Span, t: number): number {
  return clamp((t - start) / (end - start));
}

/** How strong the lines of a region are. They come a little before its board. */
export function regionFade({ enter, pinsOut }: CalendarRegion, t: number): number {
  return smooth(enter - 0.45, enter - 0.1, t) * (1 - smooth(...pinsOut, t));
}

/** For whoever works on the film. */
export const CUES = Object.freeze([
  { t: 0, label: "Entrada no salão" },
  { t: 0.8, label: "Globo digital" },
  { t: 1.65, label: "Materialização" },
  { t: 2.7, label: "Calendário" },
  { t: 4, label: "Europa" },
  { t: 5, label: "Américas" },
  { t: 8, label: "Ásia e Oceania" },
  { t: 11, label: "País e circuito" },
  { t: 12.55, label: "Luz" },
]);

const PHASES: readonly [until: number, label: string][] = [
  [0.16, "Entrada no salão"],
  [1.2, "Globo digital"],
  [2.05, "Materialização"],
  [3.5, "Calendário · Oriente Médio"],
  [4.6, "Calendário · Europa"],
  [6.6, "Calendário · Américas"],
  [9.3, "Calendário · Ásia e Oceania"],
  [12.25, "País e circuito"],
];

export function phaseAt(t: number): string {
  return PHASES.find(([until]) => t < until)?.[1] ?? "Luz · passagem para a próxima cena";
}
