// What the cards share: what each of them is, their size, how values run between moments, and the slant of 45 degrees.

import { mix } from "../scene/numbers";

/** Clears the canvas and draws the whole card as it is that many milliseconds after its beginning. */
export type RenderCard = (ms: number) => void;

export const WIDTH = 1920;
export const HEIGHT = 1080;
const FRAMES_PER_MS = 60 / 1000;

/** The motions are laid out in frames, as television counts them. */
export const framesIn = (ms: number) => ms * FRAMES_PER_MS;

export type Keys = readonly (readonly [at: number, value: number])[];

/** Straight from one key to the next, and still before the first and after the last. */
export function keyed(at: number, keys: Keys): number {
  const next = keys.findIndex(([keyAt]) => keyAt > at);
  if (next === -1) return keys.at(-1)![1];
  if (next === 0) return keys[0]![1];
  const [fromAt, from] = keys[next - 1]!;
  const [toAt, to] = keys[next]!;
  return mix(from, to, (at - fromAt) / (toAt - fromAt));
}

export function canvasOf(width: number, height: number): [HTMLCanvasElement, CanvasRenderingContext2D] {
  const canvas = document.createElement("canvas");
  return [canvas, penFor(canvas, width, height)];
}

export function penFor(canvas: HTMLCanvasElement, width = WIDTH, height = HEIGHT): CanvasRenderingContext2D {
  canvas.width = width;
  canvas.height = height;
  const pen = canvas.getContext("2d");
  if (!pen || pen.isContextLost()) throw new Error("This browser gives no canvas to draw on");
  return pen;
}

/** A tile of this size with one dot in the middle, repeated over the whole picture. */
export function dotPattern(size: number, radius: number, colour = "#fff"): CanvasPattern {
  const [tile, pen] = canvasOf(size, size);
  pen.fillStyle = colour;
  pen.arc(size / 2, size / 2, radius, 0, 2 * Math.PI);
  pen.fill();
  return pen.createPattern(tile, "repeat")!;
}

/** Bands that lean to the left, each as wide as twice its reach. The centres count along the upper edge. */
export function slantedBands(centres: readonly number[], reach: number): Path2D {
  const bands = new Path2D();
  for (const centre of centres) {
    bands.moveTo(centre - reach, 0);
    bands.lineTo(centre + reach, 0);
    bands.lineTo(centre + reach - HEIGHT, HEIGHT);
    bands.lineTo(centre - reach - HEIGHT, HEIGHT);
    bands.closePath();
  }
  return bands;
}

/** Draws, and leaves the pen as it was. */
export function apart(pen: CanvasRenderingContext2D, draw: () => void): void {
  pen.save();
  draw();
  pen.restore();
}

/** What follows shows only inside the rectangle. */
export function clipTo(
  pen: CanvasRenderingContext2D,
  left: number,
  top: number,
  width: number,
  height: number,
): void {
  pen.beginPath();
  pen.rect(left, top, width, height);
  pen.clip();
}
