// Logos come in every colour, and our graphics are dark: what is as dark as its ground gets a light edge, and nothing else does.

import { clamp } from "./numbers";
import { createCanvas, type Pen } from "./paint";

/** Pixels on the longer side. No graphic shows a logo larger. */
const LARGEST = 640;
/** Of the longer side. Thinner, it is lost on a stage that is filmed from afar. */
const EDGE = 0.012;
const EDGE_COLOR = "#d4d3d8";
/** From 0 to 255: as dark as our panels, and light enough to stand out from them. */
const [DARK, LIGHT] = [60, 105];

export function withLightEdge(logo: ImageBitmap): HTMLCanvasElement {
  const { width, height } = logo;
  const scale = Math.min(1, LARGEST / Math.max(width, height));
  const [across, down] = [width * scale, height * scale];
  const edge = Math.ceil(EDGE * Math.max(across, down));
  const paint = (draw: (pen: Pen) => void) => {
    const canvas = createCanvas(Math.ceil(across) + 2 * edge, Math.ceil(down) + 2 * edge);
    draw(canvas.getContext("2d")!);
    return canvas;
  };
  const dark = paint((pen) => {
    pen.drawImage(logo, edge, edge, across, down);
    const picture = pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height);
    keepDark(picture.data);
    pen.putImageData(picture, 0, 0);
    pen.globalCompositeOperation = "source-in";
    pen.fillStyle = EDGE_COLOR;
    pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height);
  });
  return paint((pen) => {
    for (let angle = 0; angle < 2 * Math.PI; angle += Math.PI / 8) {
      pen.drawImage(dark, edge * Math.cos(angle), edge * Math.sin(angle));
    }
    pen.drawImage(logo, edge, edge, across, down);
  });
}

/** Makes everything else transparent. */
export function keepDark(pixels: Uint8ClampedArray): void {
  for (let at = 0; at < pixels.length; at += 4) {
    const luma = 0.21 * pixels[at]! + 0.72 * pixels[at + 1]! + 0.07 * pixels[at + 2]!;
    pixels[at + 3]! *= clamp((LIGHT - luma) / (LIGHT - DARK));
  }
}
