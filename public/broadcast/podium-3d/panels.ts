// The pictures on the stage, in metres and in pixels. Whoever paints them anew later finds them by these sizes and names.

import type { Pen } from "../../js/scene/paint";

export interface Size {
  width: number;
  height: number;
}

export interface PanelPlan {
  canvas: Size;
  /** Metres. */
  panel: Size;
}

const plan = (canvas: [number, number], panel: [number, number]): PanelPlan => ({
  canvas: { width: canvas[0], height: canvas[1] },
  panel: { width: panel[0], height: panel[1] },
});

export const EVENT_SCREEN = { ...plan([2048, 1024], [13.6, 5.25]), name: "race-event-screen" };
export const FASCIA = plan([2048, 256], [18.2, 0.79]);
/** The canvas of both is the same size. They are told apart by how high they hang. */
export const FRONT_LOGO = { ...plan([1024, 128], [6, 0.55]), y: 1.78 };
export const MOTTO = { ...plan([1024, 128], [4.9, 0.31]), y: 0.8 };
export const SERIES_SIDE = { ...plan([512, 1686], [1.7, 5.6]), prefix: "series-side-" };
export const PLAQUE = plan([512, 128], [0.29, 0.065]);

/**
 * Most canvases don't have their panel's proportions, and letters would come out three times too wide. After this, one unit is as long
 * across as it is down. Returns the size in these units; the height is still that of the canvas.
 */
export function unstretch(pen: Pen, { canvas, panel }: PanelPlan): Size {
  const width = (canvas.height * panel.width) / panel.height;
  pen.setTransform(canvas.width / width, 0, 0, 1, 0, 0);
  return { width, height: canvas.height };
}

/** In its own proportions, centred across, whatever the pen's units are. `centre` and `share` are parts of the panel's height. */
export function drawLogo(
  pen: Pen,
  image: CanvasImageSource & Size,
  { canvas, panel }: PanelPlan,
  centre: number,
  share: number,
): void {
  const aspect = image.width / image.height;
  const metres = Math.min(panel.height * share, (0.88 * panel.width) / aspect);
  const width = ((metres * aspect) / panel.width) * canvas.width;
  const height = (metres / panel.height) * canvas.height;
  pen.save();
  pen.resetTransform();
  pen.drawImage(image, (canvas.width - width) / 2, centre * canvas.height - height / 2, width, height);
  pen.restore();
}
