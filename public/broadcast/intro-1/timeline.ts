// The opening's clock and camera.

import { type CameraKey, type Homography, sampleCamera as sampleKeys, WIDTH } from "../intro/plane";

export { clamp, mix, smoothstep as smooth } from "../../js/scene/numbers";
export { type CameraKey, FPS, HEIGHT, projectPoint, WIDTH } from "../intro/plane";

export const DURATION = 4.4373;
export const FRAME_COUNT = 266;

/** Bounds of the logo on the plane. It stands in the middle of the frame, however the camera moves. */
export const OPENING_LOGO_RECT = Object.freeze([479, 222, 334, 89] as const);
const [, LOGO_TOP, LOGO_WIDTH, LOGO_HEIGHT] = OPENING_LOGO_RECT;
const LOGO_MIDDLE = LOGO_TOP + LOGO_HEIGHT / 2;

/** The path begins with a shake of the hand, which nobody is to see. */
const STILL_UNTIL = 0.3;

// When the title's letters come, title.ts says.

/** The tubes of red light come: the upper ones fall into the picture, the lower ones rise. */
export const TUBES = Object.freeze({ upper: [1.12, 1.48], lower: [1.2, 1.55] } as const);
/** In the dive, ribbons from the sky take the upper tubes' place. */
export const RIBBONS = Object.freeze({ from: 3.7, alone: 3.74 });
/** The light that the dive ends in runs across the picture. Once it covers all of it, nothing else is drawn. */
export const WIPE = Object.freeze({ starts: 4.245, seconds: 0.11, covers: 4.36 });

export const CUES = Object.freeze([
  { t: 0, label: "Logo" },
  { t: 0.8, label: "Entrada das letras" },
  { t: 2.1, label: "Título completo" },
  { t: 3.83, label: "Mergulho" },
  { t: 4.2, label: "Rasante" },
  { t: 4.4, label: "Passagem para o globo" },
]);

const PHASES = [
  { until: 0.64, label: "Logo · aproximação" },
  { until: 1.18, label: "Recuo da câmera" },
  { until: 3.45, label: "Título · letras" },
  { until: 4.25, label: "Mergulho" },
];

export function phaseAt(t: number): string {
  return PHASES.find(({ until }) => t < until)?.label ?? "Passagem para o globo";
}

export function openingLogoPlacement(
  width: number,
  height: number,
): { center: [x: number, y: number]; size: [width: number, height: number] } {
  const scale = Math.min(LOGO_WIDTH / width, LOGO_HEIGHT / height);
  return { center: [WIDTH / 2, LOGO_MIDDLE], size: [width * scale, height * scale] };
}

/** Where on the plane the frame's middle column lies at this height. */
export function centeredLogoX(h: Homography, y = LOGO_MIDDLE): number {
  const middle = WIDTH / 2;
  return (middle * (h[7]! * y + h[8]!) - h[1]! * y - h[2]!) / (h[0]! - middle * h[6]!);
}

export function sampleCamera(keys: readonly CameraKey[], t: number, out: number[] = []): number[] {
  return sampleKeys(keys, t < STILL_UNTIL ? keys[0]!.t : t, out);
}
