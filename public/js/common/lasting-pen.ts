// A graphics driver that restarts, as happens beside a heavy game, takes along whatever was painted with the graphics card. Browsers
// show such a canvas white for a moment, and then it is empty, and its pen no longer knows how large a pixel is.

/** What it paints lies in main memory, and stays. Only pictures as large as the screen, painted anew each time, are too much for that. */
export function lastingPen(canvas: HTMLCanvasElement): CanvasRenderingContext2D;
export function lastingPen(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D;
export function lastingPen(canvas: HTMLCanvasElement | OffscreenCanvas): unknown {
  return canvas.getContext("2d", { willReadFrequently: true });
}
