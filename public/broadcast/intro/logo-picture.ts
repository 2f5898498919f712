// Logos as they come: with borders of any width, on a filled ground or none, for light grounds or dark ones.

import { canvas, type Surface } from "./typography";

/** Of the whole picture's longer side. Drawings are as sharp at any size. */
const TEXELS = 1024;
/** Fainter than this is the dust that programs leave around a drawing. */
const LEAST_INK = 10;

/** With empty borders, a logo would stand smaller than it may. */
export function cutToInk(image: HTMLImageElement): Surface {
  const scale = TEXELS / Math.max(1, image.naturalWidth, image.naturalHeight);
  const [wide, high] = [image.naturalWidth, image.naturalHeight].map((length) => Math.ceil(length * scale));
  const whole = canvas(Math.max(1, wide!), Math.max(1, high!));
  const { width, height } = whole.canvas;
  whole.drawImage(image, 0, 0, width, height);
  const { data } = whole.getImageData(0, 0, width, height);
  let [left, top, right, bottom] = [width, height, 0, 0];
  for (let pixel = 0; pixel < width * height; pixel++) {
    if (data[pixel * 4 + 3]! < LEAST_INK) continue;
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    left = Math.min(left, x);
    right = Math.max(right, x + 1);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y + 1);
  }
  if (right <= left) return whole;
  const cut = canvas(right - left, bottom - top);
  cut.drawImage(whole.canvas, -left, -top);
  return cut;
}
