// Textures that are painted when they are needed, instead of being loaded.

import { CanvasTexture, RepeatWrapping, SRGBColorSpace } from "three";
import { lastingPen } from "../common/lasting-pen";

export type Pen = CanvasRenderingContext2D;

/** A square one; `repeats` lays it side by side in both directions. */
export function canvasTexture(
  size: number,
  paint: (pen: Pen, size: number) => void,
  repeats = true,
): CanvasTexture {
  const canvas = createCanvas(size, size);
  paint(lastingPen(canvas), size);
  return textureOf(canvas, repeats);
}

export function textureOf(canvas: HTMLCanvasElement, repeats = false): CanvasTexture {
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  texture.anisotropy = 8;
  if (repeats) texture.wrapS = texture.wrapT = RepeatWrapping;
  return texture;
}

/** Also where there is no page: scenes may be built in a worker, whose canvases are painted in the same way. */
export function createCanvas(width: number, height: number): HTMLCanvasElement {
  if (typeof document === "undefined") {
    return new OffscreenCanvas(width, height) as unknown as HTMLCanvasElement;
  }
  return Object.assign(document.createElement("canvas"), { width, height });
}

/** Grey specks over a colour, as on tarmac and grass. */
export function grain(
  pen: Pen,
  size: number,
  base: string,
  amplitude: number,
  count: number,
  draw: () => number,
  alphaScale = 1,
): void {
  pen.fillStyle = base;
  pen.fillRect(0, 0, size, size);
  for (let i = 0; i < count; i++) {
    const grey = 128 + Math.round((draw() - 0.5) * amplitude);
    const side = draw() * 2.2 + 0.4;
    pen.fillStyle = `rgba(${grey}, ${grey}, ${grey}, ${0.05 * alphaScale})`;
    pen.fillRect(draw() * size, draw() * size, side, side);
  }
}
