// Gives a flat logo depth: its shape fourteen times behind one another, a bright rim, and light across its face. Made once
// for each card, since it takes far longer than a frame.

import { isLostOnDark, lightEdge } from "../common/logo-on-dark";
import { clamp } from "../scene/numbers";
import { canvasOf } from "./drawing";
import { PALETTE } from "./palette";

interface SolidLogo {
  /** Of the logo itself, without its margin. */
  width: number;
  height: number;
  solid: HTMLCanvasElement;
  /** For the first moments, in which it flies in. */
  blurred: HTMLCanvasElement;
  /** As the floor shows it. */
  reflected: HTMLCanvasElement;
}

/** Room around the logo for depth and shadow. */
export const LOGO_MARGIN = 36;
/** Operators bring logos of any size. Small ones would be as thick as a brick, and large ones need more memory than there is. */
const LONGER_SIDE = { least: 920, most: 1840 };
const DEPTH = 14;

export function solidLogo(picture: HTMLImageElement): SolidLogo {
  const { naturalWidth, naturalHeight } = picture;
  const longer = Math.max(naturalWidth, naturalHeight);
  const scale = clamp(longer, LONGER_SIDE.least, LONGER_SIDE.most) / longer;
  const width = Math.max(1, Math.round(naturalWidth * scale));
  const height = Math.max(1, Math.round(naturalHeight * scale));
  const [flat, flatPen] = canvasOf(width, height);
  flatPen.drawImage(picture, 0, 0, width, height);
  const withMargin = () => canvasOf(width + 2 * LOGO_MARGIN, height + 2 * LOGO_MARGIN);

  function shapeIn(fill: string | CanvasGradient): HTMLCanvasElement {
    const [canvas, pen] = canvasOf(width, height);
    pen.drawImage(flat, 0, 0);
    pen.globalCompositeOperation = "source-in";
    pen.fillStyle = fill;
    pen.fillRect(0, 0, width, height);
    return canvas;
  }

  function through(filter: string, drawn: HTMLCanvasElement, at: number): HTMLCanvasElement {
    const [canvas, pen] = withMargin();
    pen.filter = filter;
    pen.drawImage(drawn, at, at);
    return canvas;
  }

  const [solid, pen] = withMargin();
  const body = shapeIn(PALETTE.logoBody);
  pen.shadowBlur = 16;
  pen.shadowOffsetY = 8;
  pen.shadowColor = PALETTE.logoShadow;
  pen.drawImage(body, 48, 44);
  pen.shadowColor = "transparent";
  for (let layer = DEPTH; layer > 0; layer--) {
    pen.drawImage(body, LOGO_MARGIN + 0.72 * layer, LOGO_MARGIN + 0.45 * layer);
  }
  pen.drawImage(shapeIn(PALETTE.logoRim), LOGO_MARGIN - 1, LOGO_MARGIN - 1);
  if (isLostOnDark(flat)) pen.filter = lightEdge("3px");
  pen.drawImage(flat, LOGO_MARGIN, LOGO_MARGIN);
  pen.filter = "none";
  const sheen = pen.createLinearGradient(0, 0, width, 0.4 * height);
  for (const [at, colour] of PALETTE.logoSheen) sheen.addColorStop(at, colour);
  pen.drawImage(shapeIn(sheen), LOGO_MARGIN, LOGO_MARGIN);

  return {
    width,
    height,
    solid,
    blurred: through("blur(3px)", solid, 0),
    reflected: through("blur(2px)", flat, LOGO_MARGIN),
  };
}
