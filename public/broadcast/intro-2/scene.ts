// Where in the world the circuit lies.

import type { WebGLRenderer } from "three";
import type { IntroScenePart } from "../intro/composition";
import { createFlatPicture } from "../intro/flat-picture";
import { coordinate, type IntroModel } from "../intro/model";
import { LIGHT, PALETTE } from "../intro/palette";
import { canvas, containImage, fittedText, type Surface } from "../intro/typography";
import { DURATION, HEIGHT, WIDTH } from "./timeline";

export interface GlobeContent {
  model: IntroModel;
  flag: HTMLImageElement | null;
}

export function createIntroScene(
  _: HTMLCanvasElement,
  { renderer, content }: { renderer: WebGLRenderer; content: GlobeContent },
): Promise<IntroScenePart> {
  return createFlatPicture(renderer, paintPlace(content), {
    duration: DURATION,
    enter: { from: LIGHT, seconds: 0.55 },
    leave: { to: LIGHT, at: 12.2 },
    approach: 0.06,
  });
}

function paintPlace({ model: { track, event }, flag }: GlobeContent): Surface {
  const surface = canvas(WIDTH, HEIGHT);
  const hall = surface.createLinearGradient(0, 0, 0, HEIGHT);
  hall.addColorStop(0, PALETTE.light);
  hall.addColorStop(1, "#c9c8d0");
  surface.fillStyle = hall;
  surface.fillRect(0, 0, WIDTH, HEIGHT);

  if (flag) containImage(surface, flag, WIDTH / 2 - 60, 210, 120, 90);
  const place = { x: WIDTH / 2, align: "center", color: PALETTE.ink } as const;
  const country = track.country.toUpperCase();
  fittedText(surface, country, { ...place, y: 470, width: 1440, size: 170, family: "IntroBlack" });
  const location = (track.locationName || track.shortName).toUpperCase();
  fittedText(surface, location, { ...place, y: 550, width: 1200, size: 52, family: "IntroWide" });
  const coordinates = [coordinate(track.latitude), coordinate(track.longitude, false)].filter(Boolean);
  const round = event.round ? `ROUND ${event.round}` : "";
  const facts = [round, ...coordinates].filter(Boolean).join("   ·   ");
  fittedText(surface, facts, { ...place, y: 640, width: 1200, size: 30 });
  return surface;
}
