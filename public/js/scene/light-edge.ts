// Logos that are drawn onto something dark, such as a stage or a cap.

import { isLostOnDark, lightEdge } from "../common/logo-on-dark";
import { createCanvas } from "./paint";

/** Pixels on the longer side. No graphic shows a logo larger. */
const LARGEST = 640;
/** Of the longer side. Thinner, it is lost on a stage that is filmed from afar. */
const EDGE = 0.006;

export function withLightEdge(logo: ImageBitmap): ImageBitmap | HTMLCanvasElement {
  if (!isLostOnDark(logo)) return logo;
  const longer = Math.max(logo.width, logo.height);
  const scale = Math.min(1, LARGEST / longer);
  const edge = EDGE * longer * scale;
  // The edge fades out beyond its width.
  const margin = Math.ceil(2 * edge);
  const [width, height] = [Math.ceil(logo.width * scale), Math.ceil(logo.height * scale)];
  const canvas = createCanvas(width + 2 * margin, height + 2 * margin);
  const pen = canvas.getContext("2d")!;
  pen.filter = lightEdge(`${edge}px`);
  pen.drawImage(logo, margin, margin, width, height);
  return canvas;
}
