// Stands in the circuit's place when nobody has drawn that circuit yet.

import type { WebGLRenderer } from "three";
import { DURATION, HEIGHT, WIDTH } from "../intro-3/timeline";
import type { IntroScenePart } from "./composition";
import { createFlatPicture } from "./flat-picture";
import type { IntroModel } from "./model";
import { LIGHT, PALETTE } from "./palette";
import { drawTrackStat } from "./track-info-typography";
import { canvas, fittedText, type Surface } from "./typography";

export async function createCircuitSummary(
  _: HTMLCanvasElement,
  { renderer, model }: { renderer: WebGLRenderer; model: IntroModel },
): Promise<IntroScenePart & { data: null }> {
  const part = await createFlatPicture(renderer, paintCard(model), {
    duration: DURATION,
    enter: { from: LIGHT, seconds: 0.55 },
    leave: { to: 0, at: 21.15 },
  });
  return { ...part, data: null };
}

function paintCard({ series, event, track }: IntroModel): Surface {
  const surface = canvas(WIDTH, HEIGHT);
  surface.fillStyle = PALETTE.stage;
  surface.fillRect(0, 0, WIDTH, HEIGHT);
  surface.strokeStyle = PALETTE.stageLit;
  surface.lineWidth = 32;
  surface.beginPath();
  for (let x = -900; x < 2400; x += 230) {
    surface.moveTo(x, HEIGHT);
    surface.lineTo(x + HEIGHT, 0);
  }
  surface.stroke();

  const line = (
    text: string,
    y: number,
    width: number,
    size: number,
    family: "IntroRegular" | "IntroBlack",
  ) => fittedText(surface, text.toUpperCase(), { x: WIDTH / 2, y, width, size, family, align: "center" });
  line(series.name, 252, 1200, 30, "IntroRegular");
  line(track.name, 412, 1300, 85, "IntroBlack");
  line(`Round ${event.round ?? "--"}  ·  ${track.country}`, 487, 1200, 32, "IntroRegular");
  for (const [i, stat] of track.stats.entries()) {
    drawTrackStat(surface, stat, {
      ...{ x: [300, 800, 1300][i]!, width: 450, align: "center" },
      ...{ labelY: 685, labelSize: 21, valueY: 744, valueSize: 36 },
    });
  }
  return surface;
}
