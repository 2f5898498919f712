// Paints a car in its driver's colours from the layers of one view: plain arithmetic in linear light.

import type { CarDesign } from "../../../public/js/car-picture";
import type { CarLayers, NumberPanel } from "./layers";
import type { Pixels } from "./png";

const PAINT_STRENGTH = 1.25;
const SHADOW_STRENGTH = 0.8;
/** Where the digits stand in their picture, ten cells side by side. */
const DIGIT = { width: 160, top: 46, height: 226 };
const DIGIT_SAMPLES = [-0.33, 0, 0.33];

export function paintCar(layers: CarLayers, design: CarDesign): Pixels {
  const { meta, base, paint, marks, shadow } = layers;
  const { width, height } = meta;
  const [first, second, third] = design.colors.map(paintColor) as [Rgb, Rgb, Rgb];
  const data = new Uint8Array(width * height * 4);
  const light: Rgb = [0, 0, 0];
  const strength = meta.paintScale * PAINT_STRENGTH;

  for (let pixel = 0; pixel < width * height; pixel++) {
    const at = pixel * 4;
    const at3 = pixel * 3;
    const car = base.data[at + 3]! / 255;
    const ground = shadow ? (shadow.data[pixel]! / 255) * SHADOW_STRENGTH * (1 - car) : 0;
    data[at + 3] = Math.round((car + ground) * 255);
    if (!car) continue;

    const light1 = LIGHT[paint.data[at3]!]! * strength;
    const light2 = LIGHT[paint.data[at3 + 1]!]! * strength;
    const light3 = LIGHT[paint.data[at3 + 2]!]! * strength;
    const fallen = light1 + light2 + light3;
    for (let k = 0; k < 3; k++) light[k] = light1 * first[k]! + light2 * second[k]! + light3 * third[k]!;

    const letters = marks.data[at3 + 2]! / 255;
    if (letters && fallen) {
      const brightness = (0.21 * light[0] + 0.72 * light[1] + 0.07 * light[2]) / fallen;
      cover(light, letters, fallen * (brightness > 0.3 ? 0.015 : 0.85));
    }
    for (let which = 0; which < 2; which++) {
      const share = marks.data[at3 + which]! / 255;
      const panel = meta.panels[which];
      if (!share || !panel) continue;
      const x = pixel % width;
      const ink = inkAt(layers, design.number, panel, x, (pixel - x) / width);
      cover(light, share, fallen * mix(0.86, 0.012, ink));
    }

    // The layers hold light already weakened by the car's own transparency. The shadow under its edge is black.
    for (let k = 0; k < 3; k++) {
      const seen = (light[k]! + LIGHT[base.data[at + k]!]! * meta.baseScale) / car;
      data[at + k] = (screenValue(seen) * car) / (car + ground);
    }
  }
  return { width, height, channels: 4, data };
}

type Rgb = [number, number, number];

function cover(light: Rgb, share: number, grey: number): void {
  for (let k = 0; k < 3; k++) light[k] = mix(light[k]!, grey, share);
}

function mix(from: number, to: number, share: number): number {
  return from + (to - from) * share;
}

/** Real paint is never quite black or white, and would look like a hole or a lamp if it were. */
function paintColor(hex: string): Rgb {
  return [0, 2, 4].map((at) => {
    const value = Number.parseInt(hex.slice(at, at + 2), 16) / 255;
    return 0.006 + 0.9 * (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
  }) as Rgb;
}

/** Several samples a pixel: the digits are small, and their edges would be ragged. */
function inkAt(layers: CarLayers, number: string, panel: NumberPanel, x: number, y: number): number {
  if (!number) return 0;
  const { width, height } = layers.meta;
  let ink = 0;
  for (const dx of DIGIT_SAMPLES) {
    for (const dy of DIGIT_SAMPLES) {
      ink += digitInk(layers.digits, number, panel, ((x + dx) / width) * 2 - 1, ((y + dy) / height) * 2 - 1);
    }
  }
  return ink / DIGIT_SAMPLES.length ** 2;
}

function digitInk(digits: Pixels, number: string, panel: NumberPanel, x: number, y: number): number {
  const u = cubic(panel.u, x, y);
  const v = cubic(panel.v, x, y);
  const digitHeight = 0.8;
  const digitWidth = Math.min((digitHeight * 0.66) / panel.aspect, 0.9 / number.length);
  const slant = (0.13 / panel.aspect) * (0.5 - v);
  const across = (u - 0.5 - slant) / digitWidth + number.length / 2;
  const down = (v - 0.5) / digitHeight + 0.5;
  if (across < 0 || across >= number.length || down < 0 || down > 1) return 0;

  const place = Math.floor(across);
  const px = Math.min(DIGIT.width - 2, (across - place) * DIGIT.width);
  const py = DIGIT.top + down * DIGIT.height;
  const column = Math.floor(px);
  const row = Math.floor(py);
  const cell = Number(number[place]) * DIGIT.width + column;
  const inkOf = (dx: number, dy: number) => digits.data[(row + dy) * digits.width + cell + dx]! / 255;
  return mix(
    mix(inkOf(0, 0), inkOf(1, 0), px - column),
    mix(inkOf(0, 1), inkOf(1, 1), px - column),
    py - row,
  );
}

function cubic(c: readonly number[], x: number, y: number): number {
  return (
    c[0]! +
    c[1]! * x +
    c[2]! * y +
    c[3]! * x * x +
    c[4]! * x * y +
    c[5]! * y * y +
    c[6]! * x ** 3 +
    c[7]! * x * x * y +
    c[8]! * x * y * y +
    c[9]! * y ** 3
  );
}

/** The layers keep light by its 2.2nd root, which keeps dark tones apart. */
const LIGHT = Float32Array.from({ length: 256 }, (_, value) => (value / 255) ** 2.2);

// From a table, since powers for three million values would take most of the time; it is finer in the dark.
const STEPS = 4096;
const BRIGHTEST = 4;
const DARK = 1 / 16;
const BRIGHT_VALUES = Uint8Array.from({ length: STEPS + 1 }, (_, i) =>
  exactScreenValue((i / STEPS) * BRIGHTEST),
);
const DARK_VALUES = Uint8Array.from({ length: STEPS + 1 }, (_, i) => exactScreenValue((i / STEPS) * DARK));

function screenValue(light: number): number {
  if (light < DARK) return DARK_VALUES[((light / DARK) * STEPS) | 0]!;
  return BRIGHT_VALUES[(Math.min(light / BRIGHTEST, 1) * STEPS) | 0]!;
}

/** Straight up to 0.7, then a soft shoulder: highlights roll off while the driver's colours keep their value. */
function exactScreenValue(light: number): number {
  const soft = light <= 0.7 ? light : 1 - 0.3 * Math.exp(-(light - 0.7) / 0.3);
  return Math.round(255 * (soft <= 0.0031308 ? 12.92 * soft : 1.055 * soft ** (1 / 2.4) - 0.055));
}
