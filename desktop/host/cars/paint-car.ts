// Paints a car in its driver's colours from the layers of one view: plain arithmetic in linear light.

import type { CarDesign } from "../../../public/js/common/car-picture";
import { DIGITS, distanceToDigit } from "./digits";
import type { CarLayers, NumberPanel } from "./layers";
import type { Pixels } from "./png";

const SHADOW_STRENGTH = 0.8;
/** The light that they throw back. Numbers are ink on a plate, and lettering is of either. */
const PLATE = 0.86;
const INK = 0.012;
/** Dark lettering reads better on paint that throws back this much. */
const BRIGHT = 0.3;
const STICKER_DULLNESS = 0.6;
/** Of a digit, in pixels of its picture: how far the next one stands, and how wide the edge of a bare one is. */
const ADVANCE = 86;
const EDGE = 9;
/** Of the panel that a number stands on. */
const NUMBER_HEIGHT = 0.8;
const NUMBER_WIDTH = 0.87;
/** So far its top leans ahead of its foot, measured in heights of the panel. */
const NUMBER_LEAN = 0.13;

export function paintCar(layers: CarLayers, pattern: Pixels, design: CarDesign): Pixels {
  const { width, height } = layers.meta;
  const car: PaintedCar = {
    ...layers,
    pattern,
    number: design.number,
    colors: design.colors.map(paintColor) as [Rgb, Rgb, Rgb],
    data: new Uint8Array(width * height * 4),
  };
  for (let row = 0; row < height; row++) paintRow(car, row);
  return { width, height, channels: 4, data: car.data };
}

interface PaintedCar extends CarLayers {
  pattern: Pixels;
  number: string;
  colors: readonly [Rgb, Rgb, Rgb];
  data: Uint8Array;
}

/** Of the pixel that is being painted. Objects for every one of them would take longer than the paint. */
const color: Rgb = new Float64Array(3);
const seen: Rgb = new Float64Array(3);

/** Row by row, since an engine makes a short function fast long before it does so with a long loop. */
function paintRow(car: PaintedCar, row: number): void {
  const { meta, base, paint, shadow, data } = car;
  const hue = paint.channels === 3 ? 1 : 0;
  for (let pixel = row * meta.width; pixel < (row + 1) * meta.width; pixel++) {
    const at = pixel * 4;
    const opacity = base.data[at + 3]! / 255;
    const ground = shadow ? (shadow.data[pixel]! / 255) * SHADOW_STRENGTH * (1 - opacity) : 0;
    data[at + 3] = Math.round((opacity + ground) * 255);
    if (!opacity) continue;

    const lit = pixel * paint.channels;
    const isPainted = paint.data[lit]! > 0;
    // What is stuck onto the paint is less glossy: a reflection across a number would make it hard to read.
    const mirrored = meta.baseScale * (isPainted ? 1 - STICKER_DULLNESS * mixPaint(car, pixel) : 1);
    // The layers hold light already weakened by the car's own transparency.
    for (let k = 0; k < 3; k++) {
      const painted = isPainted ? LIGHT[paint.data[lit + k * hue]!]! * meta.paintScale * color[k]! : 0;
      seen[k] = (painted + LIGHT[base.data[at + k]!]! * mirrored) / opacity;
    }
    // Brought down together, or a bright colour would turn into another on its way to white.
    const brightest = Math.max(seen[0]!, seen[1]!, seen[2]!);
    const dimmed = brightest > SHOULDER ? softened(brightest) / brightest : 1;
    for (let k = 0; k < 3; k++) {
      // The shadow under the car's edge is black.
      data[at + k] = (screenValue(seen[k]! * dimmed) * opacity) / (opacity + ground);
    }
  }
}

/** Puts the paint at this pixel into `color`, with all that is written on it. Answers how much of it is covered. */
function mixPaint(car: PaintedCar, pixel: number): number {
  const { pattern, marks, meta, colors } = car;
  const [first, second, third] = colors;
  const share2 = pattern.data[pixel * 2]! / 255;
  const share3 = pattern.data[pixel * 2 + 1]! / 255;
  for (let k = 0; k < 3; k++) {
    color[k] = first[k]! * (1 - share2 - share3) + second[k]! * share2 + third[k]! * share3;
  }
  const onSide = marks.data[pixel * 3]! / 255;
  const onTop = marks.data[pixel * 3 + 1]! / 255;
  const letters = marks.data[pixel * 3 + 2]! / 255;
  if (letters) cover(letters, isBright(color) ? INK : PLATE);
  let covered = letters;
  const [sidePanel, topPanel] = meta.panels;
  if (onSide && sidePanel) covered += writeNumber(car, sidePanel, onSide, pixel);
  if (onTop && topPanel) covered += writeNumber(car, topPanel, onTop, pixel);
  return Math.min(1, covered);
}

/** Kept as plain numbers: the painting then takes half the time. */
type Rgb = Float64Array;

function cover(share: number, grey: number): void {
  for (let k = 0; k < 3; k++) color[k] = mix(color[k]!, grey, share);
}

function mix(from: number, to: number, share: number): number {
  return from + (to - from) * share;
}

/** As the eye weighs red, green and blue. */
function isBright(paint: Rgb): boolean {
  return 0.21 * paint[0]! + 0.72 * paint[1]! + 0.07 * paint[2]! > BRIGHT;
}

/** Real paint is never quite black or white, and would look like a hole or a lamp if it were. */
function paintColor(hex: string): Rgb {
  return Float64Array.from([0, 2, 4], (at) => {
    const value = Number.parseInt(hex.slice(at, at + 2), 16) / 255;
    return 0.006 + 0.9 * lightOf(value);
  });
}

// Several samples a pixel: the digits are small, and their edges would be ragged.
const SAMPLES = [-0.25, 0.25].flatMap((dx) => [-0.25, 0.25].map((dy) => [dx, dy] as const));

/** Answers how much of the paint it covers. */
function writeNumber(car: PaintedCar, panel: NumberPanel, share: number, pixel: number): number {
  const { width, height } = car.meta;
  const column = pixel % width;
  const row = (pixel - column) / width;
  let ink = 0;
  let edge = 0;
  for (const [dx, dy] of SAMPLES) {
    const x = ((column + dx) / width) * 2 - 1;
    const y = ((row + dy) / height) * 2 - 1;
    const distance = distanceToNumber(car, panel, cubic(panel.u, x, y), cubic(panel.v, x, y));
    ink += clamp01(distance + 0.5) / SAMPLES.length;
    edge += clamp01(distance + EDGE + 0.5) / SAMPLES.length;
  }
  if (!panel.bare) {
    cover(share, mix(PLATE, INK, ink));
    return share;
  }
  const isDark = isBright(car.colors[0]);
  cover(share * edge, isDark ? PLATE : INK);
  cover(share * ink, isDark ? INK : PLATE);
  return share * edge;
}

/** As for one digit; `u` and `v` run over the panel from 0 to 1. */
function distanceToNumber({ digits, number }: PaintedCar, panel: NumberPanel, u: number, v: number): number {
  if (!number) return -DIGITS.reach;
  const pixelsDown = DIGITS.capHeight / NUMBER_HEIGHT;
  const advance = Math.min(ADVANCE / pixelsDown / panel.aspect, NUMBER_WIDTH / number.length);
  const lean = (NUMBER_LEAN / panel.aspect) * (0.5 - v);
  const across = (u - 0.5 - lean) / advance + number.length / 2;
  // The edge of the outer digits stands out of their place.
  const place = Math.max(0, Math.min(number.length - 1, Math.floor(across)));
  const x = (DIGITS.width - ADVANCE) / 2 + (across - place) * ADVANCE;
  const y = DIGITS.top + DIGITS.capHeight / 2 + (v - 0.5) * pixelsDown;
  return distanceToDigit(digits, Number(number[place]), x, y);
}

function cubic(c: readonly number[], x: number, y: number): number {
  const bend = c[3]! * x * x + c[4]! * x * y + c[5]! * y * y;
  return (
    c[0]! + c[1]! * x + c[2]! * y + bend + c[6]! * x ** 3 + x * y * (c[7]! * x + c[8]! * y) + c[9]! * y ** 3
  );
}

function clamp01(value: number): number {
  return Math.max(0, Math.min(1, value));
}

/** The layers keep light by its 2.2nd root, which keeps dark tones apart. */
const LIGHT = Float32Array.from({ length: 256 }, (_, value) => (value / 255) ** 2.2);

/** From here on light is softened, so that highlights roll off while the driver's colours keep their value. */
const SHOULDER = 0.7;

function softened(light: number): number {
  const left = 1 - SHOULDER;
  return 1 - left * Math.exp((SHOULDER - light) / left);
}

// From tables, since powers for three million values would take most of the time; one is finer, for the dark.
const STEPS = 4096;
const DARK = 1 / 16;
const SCREEN_VALUES = Uint8Array.from({ length: STEPS + 1 }, (_, i) => exactScreenValue(i / STEPS));
const DARK_VALUES = Uint8Array.from({ length: STEPS + 1 }, (_, i) => exactScreenValue((i / STEPS) * DARK));

function screenValue(light: number): number {
  return light < DARK ? DARK_VALUES[((light / DARK) * STEPS) | 0]! : SCREEN_VALUES[(light * STEPS) | 0]!;
}

// Both ways as sRGB has it, the standard of screens.

function lightOf(value: number): number {
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}

function exactScreenValue(light: number): number {
  return Math.round(255 * (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055));
}
