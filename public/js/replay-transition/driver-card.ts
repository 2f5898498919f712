// The card that covers the cut to a replay of a driver: his car and his name. His number is on the car, as the host
// has painted it. The card leaves in slanted bands of dots under which the new picture shows.

import { easeOut, mix } from "../scene/numbers";
import { createReplayBackdrop } from "./backdrop";
import {
  apart,
  clipTo,
  dotPattern,
  framesIn,
  HEIGHT,
  penFor,
  type RenderCard,
  share,
  slantedBands,
  WIDTH,
} from "./drawing";
import { PALETTE } from "./palette";

const SURNAME_FACE = `"Tarvel Name"`;
const FIRST_NAME_FACE = `"Tarvel Script"`;

const SLITS = [-260, 340, 940, 1540, 2140].flatMap((centre) => [centre, centre + HEIGHT]);
const WIPE = [150, 740, 1330, 1920, 2510];

export function createDriverTransition(
  canvas: HTMLCanvasElement,
  car: HTMLImageElement,
  { firstName, surname }: { firstName: string; surname: string },
): RenderCard {
  const pen = penFor(canvas);
  const backdrop = createReplayBackdrop(pen);
  const dots = dotPattern(12, 5.5);
  const capitals = surname
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toUpperCase();

  function drawCar(time: number): void {
    const settled = easeOut(time / 0.82);
    const width = 0.9 * mix(1770, 1260, settled);
    const height = (width * car.naturalHeight) / car.naturalWidth;
    apart(pen, () => {
      if (time < 0.23) pen.clip(slantedBands(SLITS, 325 * easeOut((time + 0.045) / 0.275)));
      pen.globalAlpha = share((time + 0.035) / 0.16);
      pen.drawImage(car, mix(1090, 1010, settled) - width / 2, 410 - height / 2, width, height);
    });
  }

  function drawNames(time: number): void {
    const settled = easeOut((time - 0.02) / 0.72);
    const size = mix(242, 138, settled);
    pen.font = `${size}px ${SURNAME_FACE}`;
    const ink = inkOf(pen, capitals);
    const scale = Math.min(1, 1160 / Math.max(1, ink.width));
    const x = mix(70, (WIDTH - ink.width * scale) / 2, settled);
    const y = mix(855, 810, settled);
    apart(pen, () => {
      pen.translate(x, y);
      pen.scale(scale, scale);
      clipTo(pen, -5, -270, (ink.width + 10) * share((time - 0.035) / 0.62), 300);
      pen.fillStyle = PALETTE.accent;
      pen.fillText(capitals, ink.left, 0);
      pen.strokeStyle = PALETTE.outline;
      pen.lineWidth = 1.5;
      pen.strokeText(capitals, ink.left, 0);
      clipTo(pen, -5, -270, (ink.width + 10) * share((time - 0.28) / 0.55), 300);
      pen.fillStyle = PALETTE.letters;
      pen.fillText(capitals, ink.left, 0);
    });
    if (time <= 0.2) return;
    apart(pen, () => {
      pen.translate(x - 25, y - 0.91 * size);
      pen.rotate((-3 * Math.PI) / 180);
      pen.font = `${mix(198, 165, settled)}px ${FIRST_NAME_FACE}`;
      clipTo(pen, -20, -230, (inkOf(pen, firstName).width + 40) * share((time - 0.2) / 0.52), 280);
      pen.shadowBlur = 10;
      pen.shadowOffsetY = 3;
      pen.shadowColor = PALETTE.outline;
      // It lies across the car, which may be of any colour.
      pen.fillStyle = PALETTE.letters;
      pen.fillText(firstName, 0, 0);
    });
  }

  /** Dots punch holes first, and then the bands clear. */
  function wipe(gone: number): void {
    apart(pen, () => {
      pen.globalCompositeOperation = "destination-out";
      pen.clip(slantedBands(WIPE, 400 * easeOut(gone)));
      pen.fillStyle = dots;
      pen.fillRect(0, 0, WIDTH, HEIGHT);
      pen.globalAlpha = share((gone - 0.25) / 0.7);
      pen.fillStyle = "#fff";
      pen.fillRect(0, 0, WIDTH, HEIGHT);
    });
  }

  return (ms) => {
    const time = ms / 1000;
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    if (time <= 0 || time >= 1.34) return;
    const frame = framesIn(ms);
    apart(pen, () => {
      pen.globalAlpha = share((frame - 1.5) / 3);
      backdrop.draw(frame);
    });
    drawCar(time);
    drawNames(time);
    if (time >= 1.12) wipe(share((time - 1.12) / 0.22));
  };
}

function inkOf(pen: CanvasRenderingContext2D, text: string): { left: number; width: number } {
  const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = pen.measureText(text);
  return { left, width: left + right };
}
