// The circuit's clock: what of it is to be seen at which moment.

import { clamp, mix, smoothstep as smooth } from "../../js/scene/numbers";
import { FPS, interval } from "../intro/plane";
import type { Span } from "../intro/span";

export { type CameraKey, FPS, HEIGHT, interval, sampleCamera, WIDTH } from "../intro/plane";
export { clamp, mix, smooth };

export const DURATION = 21.7963;
export const FRAME_COUNT = 1308;

/** Each from 0 to 1. */
export interface LayerState {
  /** How much of the lap is drawn. */
  draw: number;
  sectors: number;
  aero: number;
  detection: number;
  /** How far the circuit stands up as glass. */
  lift: number;
  fadeIn: number;
  exit: number;
}

/** The circuit's name as the camera arrives, and after it the event's partners. */
export const NAME_LEAVES: Span = [0.46, 0.56];
export const PARTNERS = Object.freeze({ come: [0.65, 0.9], leave: [2.6, 2.84] } as const);
export const START_LINE_COMES: Span = [1.8, 2];

/** Each stands from its first moment to its last one. When the figures below the circuit come, `graphics.ts` says. */
export const PLAQUES = Object.freeze({
  sectors: [3.1, 7.7],
  zone: [8.14, 13.02],
  detection: [13.35, 16.78],
} as const satisfies Record<string, Span>);
/** On the road, a little after its plaque. */
export const DETECTION_POINT: Span = [13.4, 16.8];
/** The corners' numbers come one after the other; their shadows, and those of the venue that was made by hand, take longer. */
const NUMBERS_FROM = 17.04;
export const numberComes = (i: number): number => NUMBERS_FROM + 0.025 * i;
export const numberComesSlowly = (i: number): number => NUMBERS_FROM + 0.057 * i;
/** When all of them stand, and are looked at. */
export const NUMBERS_READ = 18.5;

/** The camera leaves: past the circuit's name on a wall, and faster than its lens can follow. */
export const EXIT = Object.freeze({ wall: [21.2, 21.34], blur: [21.4, 21.72] } as const);

export const EXIT_FADE = Object.freeze(
  [
    [1290, 0],
    [1292, 0.005],
    [1294, 0.102],
    [1296, 0.272],
    [1298, 0.417],
    [1300, 0.763],
    [1302, 0.763],
    [1304, 0.937],
    [1306, 1],
  ].map(([frame, v]) => Object.freeze({ t: frame! / FPS, v: v! })),
);

export const CUES = Object.freeze([
  { t: 0.6, label: "Chegada" },
  { t: 2.3, label: "Traçado" },
  { t: 4.5, label: "Setores / dimensões" },
  { t: 9.5, label: "Active Aero" },
  { t: 12.5, label: "Fim das zonas" },
  { t: 15, label: "Detecção" },
  { t: 18.5, label: "Circuito elevado" },
  { t: 21.4, label: "Saída" },
]);

const PHASES = [
  { until: 1.7, label: "Chegada" },
  { until: 3.1, label: "Traçado · desenho progressivo" },
  { until: 7.8, label: "Setores" },
  { until: 13.1, label: "Active Aero · zonas" },
  { until: 16.9, label: "Overtake detection · ponto de detecção" },
  { until: 20.3, label: "Circuito elevado · onze curvas" },
];

export function phaseAt(t: number): string {
  return PHASES.find(({ until }) => t < until)?.label ?? "Saída";
}

/** 1 between the two moments, with a ramp inside of each. */
export function gate(from: number, until: number, t: number, ramp = 0.24): number {
  return smooth(from, from + ramp, t) * (1 - smooth(until - ramp, until, t));
}

export function layerState(time: number, out = {} as LayerState): LayerState {
  const t = clamp(time, 0, DURATION);
  const [before, after, share] = interval(EXIT_FADE, t);
  out.draw = smooth(1.73, 2.96, t);
  out.sectors = gate(3.15, 7.77, t, 0.35);
  out.aero = gate(8.4, 13.04, t, 0.42);
  out.detection = gate(13.55, 16.8, t, 0.27);
  out.lift = smooth(16.95, 17.48, t) * (1 - smooth(20.12, 20.49, t));
  out.fadeIn = 1 - smooth(0, 0.55, t);
  out.exit = mix(EXIT_FADE[before]!.v, EXIT_FADE[after]!.v, share);
  return out;
}
