// Logos that are drawn onto something dark, such as a stage or a board.

import { isLostOnDark } from "../js/common/logo-on-dark";
import { createCanvas } from "../js/scene/paint";

/** Pixels on the longer side. No graphic shows a logo larger. */
const LARGEST = 640;
const GROUND = "#eceae4";
/** Around the logo, as a share of its shorter side. */
const MARGIN = 0.14;

/** On a plate, as sponsors have it: seen from afar, an edge around dark letters is but a haze. */
export function withLightGround(logo: ImageBitmap): ImageBitmap | HTMLCanvasElement {
  if (!isLostOnDark(logo)) return logo;
  const scale = Math.min(1, LARGEST / Math.max(logo.width, logo.height));
  const [width, height] = [Math.ceil(logo.width * scale), Math.ceil(logo.height * scale)];
  const margin = Math.ceil(MARGIN * Math.min(width, height));
  const canvas = createCanvas(width + 2 * margin, height + 2 * margin);
  const pen = canvas.getContext("2d")!;
  pen.fillStyle = GROUND;
  pen.beginPath();
  pen.roundRect(0, 0, canvas.width, canvas.height, margin / 2);
  pen.fill();
  pen.drawImage(logo, margin, margin, width, height);
  return canvas;
}
