// Stands in the circuit's place when nobody has drawn that circuit yet.

import type { WebGLRenderer } from "three";
import { splitTitleByMeasure } from "../../js/intro/title-layout";
import { DURATION, HEIGHT, WIDTH } from "../intro-3/timeline";
import type { IntroScenePart } from "./composition";
import { createFlatPicture } from "./flat-picture";
import { type IntroModel, roundText } from "./model";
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
    leavesAt: 21.15,
  });
  return { ...part, data: null };
}

/** Pixels for each unit of the frame: letters this large are looked at for long. */
const FINE = 1.2;
/** A longer one stands on two lines. */
const NAME = { size: 85, width: 1300 };

function paintCard({ series, event, track }: IntroModel): Surface {
  const surface = canvas(Math.round(WIDTH * FINE), Math.round(HEIGHT * FINE));
  surface.scale(FINE, FINE);
  paintHall(surface, track.shortName.toUpperCase());

  const line = (
    text: string,
    y: number,
    width: number,
    size: number,
    family: "IntroRegular" | "IntroBlack",
  ) => fittedText(surface, text.toUpperCase(), { x: WIDTH / 2, y, width, size, family, align: "center" });
  const name = track.name.toUpperCase();
  surface.font = `${NAME.size}px IntroBlack`;
  const widthOf = (text: string) => surface.measureText(text).width;
  const names = widthOf(name) > NAME.width ? splitTitleByMeasure(name, widthOf) : [name];
  // Two lines push their neighbours apart.
  const aside = (names.length - 1) * 28;
  line(series.name, 252 - aside, 1200, 30, "IntroRegular");
  for (const [row, text] of names.entries()) {
    line(text, 412 - 2 * aside + row * 92, NAME.width, NAME.size, "IntroBlack");
  }
  const place = track.country === track.shortName ? "" : track.country;
  line([roundText(event), place].filter(Boolean).join("  ·  "), 487 + aside, 1200, 32, "IntroRegular");
  for (const [i, stat] of track.stats.entries()) {
    drawTrackStat(surface, stat, {
      ...{ x: [300, 800, 1300][i]!, width: 450, align: "center" },
      ...{ labelY: 685, labelSize: 21, valueY: 744, valueSize: 36 },
    });
  }
  return surface;
}

/** The film's hall with its lights down: sunlight still falls in from the upper left, in bands. */
function paintHall(surface: Surface, name: string): void {
  surface.fillStyle = PALETTE.stage;
  surface.fillRect(0, 0, WIDTH, HEIGHT);
  const light = surface.createRadialGradient(330, 60, 0, 520, 260, 1250);
  for (const [stop, colour] of [
    [0, "#3b364c"],
    [0.4, PALETTE.stageLit],
    [1, "rgba(9, 7, 21, 0)"],
  ] as const) {
    light.addColorStop(stop, colour);
  }
  surface.fillStyle = light;
  surface.fillRect(0, 0, WIDTH, HEIGHT);

  const letters = { x: WIDTH / 2, y: 572, width: 1540, size: 520, align: "center" } as const;
  fittedText(surface, name, { ...letters, family: "IntroBlack", color: "rgba(9, 7, 21, 0.4)" });

  const bands = surface.createLinearGradient(0, 0, WIDTH, HEIGHT);
  bands.addColorStop(0, "rgba(214, 208, 240, 0.17)");
  bands.addColorStop(0.55, "rgba(190, 182, 226, 0.06)");
  bands.addColorStop(1, "rgba(190, 182, 226, 0.015)");
  surface.strokeStyle = bands;
  surface.lineWidth = 32;
  surface.beginPath();
  for (let x = -900; x < 2400; x += 230) {
    surface.moveTo(x, HEIGHT);
    surface.lineTo(x + HEIGHT, 0);
  }
  surface.stroke();

  // The figures stand on a floor of their own, which reflects a little.
  const floor = surface.createLinearGradient(0, 590, 0, HEIGHT);
  floor.addColorStop(0, "rgba(9, 7, 21, 0.82)");
  floor.addColorStop(1, "rgba(9, 7, 21, 0.35)");
  surface.fillStyle = floor;
  surface.fillRect(0, 590, WIDTH, HEIGHT);
  const edge = surface.createLinearGradient(0, 0, WIDTH, 0);
  edge.addColorStop(0, "rgba(255, 255, 255, 0)");
  edge.addColorStop(0.35, "rgba(255, 255, 255, 0.5)");
  edge.addColorStop(1, "rgba(255, 255, 255, 0)");
  surface.fillStyle = edge;
  surface.fillRect(0, 589, WIDTH, 1.5);
  surface.fillStyle = PALETTE.accent;
  surface.beginPath();
  for (const [x, y] of [
    [WIDTH / 2 - 45, 592],
    [WIDTH / 2 - 37, 584],
    [WIDTH / 2 + 45, 584],
    [WIDTH / 2 + 37, 592],
  ] as const) {
    surface.lineTo(x, y);
  }
  surface.fill();
}
