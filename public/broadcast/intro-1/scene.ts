// The title that the film opens with.

import type { WebGLRenderer } from "three";
import { splitTitleByMeasure } from "../../js/intro/title-layout";
import type { IntroScenePart } from "../intro/composition";
import { createFlatPicture } from "../intro/flat-picture";
import type { IntroModel } from "../intro/model";
import { LIGHT, PALETTE } from "../intro/palette";
import { canvas, containImage, fittedText, type Surface } from "../intro/typography";
import { DURATION, HEIGHT, OPENING_LOGO_RECT, openingLogoPlacement, WIDTH } from "./timeline";

export interface OpeningContent {
  model: IntroModel;
  logos: readonly HTMLImageElement[];
}

export function createIntroScene(
  _: HTMLCanvasElement,
  { renderer, content }: { renderer: WebGLRenderer; content: OpeningContent },
): Promise<IntroScenePart> {
  return createFlatPicture(renderer, paintTitle(content), {
    duration: DURATION,
    enter: { from: 0, seconds: 0.7 },
    leave: { to: LIGHT, at: 4 },
    approach: 0.05,
  });
}

function paintTitle({ model: { series, event }, logos }: OpeningContent): Surface {
  const surface = canvas(WIDTH, HEIGHT);
  paintStage(surface);
  for (const logo of logos) {
    const { center, size } = openingLogoPlacement(logo.naturalWidth, logo.naturalHeight);
    const [, top, , height] = OPENING_LOGO_RECT;
    containImage(surface, logo, center[0] - size[0] / 2, top, size[0], height);
  }
  const place = { x: WIDTH / 2, width: 1200, align: "center" } as const;
  fittedText(surface, series.name.toUpperCase(), { ...place, y: 372, size: 32, color: PALETTE.quietText });
  const lines = splitTitleByMeasure(event.title.toUpperCase());
  for (const [i, text] of lines.entries()) {
    const y = (lines.length === 1 ? 540 : 490) + 108 * i;
    fittedText(surface, text, { ...place, y, size: 112, family: "IntroBlack" });
  }
  surface.fillStyle = PALETTE.accent;
  surface.fillRect(WIDTH / 2 - 40, 648, 80, 6);
  fittedText(surface, String(event.year), { ...place, y: 708, size: 36, color: PALETTE.quietText });
  return surface;
}

/** Near-black, with light from the upper left. */
function paintStage(surface: Surface): void {
  const light = surface.createRadialGradient(
    WIDTH * 0.35,
    HEIGHT * 0.25,
    0,
    WIDTH / 2,
    HEIGHT / 2,
    WIDTH * 0.7,
  );
  light.addColorStop(0, PALETTE.stageLit);
  light.addColorStop(1, PALETTE.stage);
  surface.fillStyle = light;
  surface.fillRect(0, 0, WIDTH, HEIGHT);
}
