// The card that covers the cut to a replay of a driver: his car and his name. His number is on the car, as the host
// has painted it. The card leaves in slanted bands of dots under which the new picture shows.

import { clamp, easeOut, mix } from "../scene/numbers";
import { createReplayBackdrop } from "./backdrop";
import {
  apart,
  clipTo,
  dotPattern,
  framesIn,
  HEIGHT,
  penFor,
  type RenderCard,
  slantedBands,
  WIDTH,
} from "./drawing";
import { PALETTE } from "./palette";

const SURNAME_FACE = `"Tarvel Name"`;
const FIRST_NAME_FACE = `"Tarvel Script"`;

/** In seconds since the card began. What begins before it can be seen in its first picture. */
interface Part {
  from: number;
  takes: number;
}
const CAR_SHOWS: Part = { from: -0.035, takes: 0.16 };
const SLITS_OPEN: Part = { from: -0.045, takes: 0.275 };
/** Between names and the picture's edges. */
const MARGIN = 70;
/** Car and names come large, and shrink to their places. */
const CAR_SETTLES: Part = { from: 0, takes: 0.82 };
const NAMES_SETTLE: Part = { from: 0.02, takes: 0.72 };
/** The surname is written in red, and then in white over that. */
const SURNAME_IN_RED: Part = { from: 0.035, takes: 0.62 };
const SURNAME: Part = { from: 0.28, takes: 0.55 };
const FIRST_NAME: Part = { from: 0.2, takes: 0.52 };
const LEAVES: Part = { from: 1.12, takes: 0.22 };
const GONE = LEAVES.from + LEAVES.takes;

const partDone = (time: number, { from, takes }: Part) => clamp((time - from) / takes);

const SLITS = [-260, 340, 940, 1540, 2140].flatMap((centre) => [centre, centre + HEIGHT]);
const WIPE = [150, 740, 1330, 1920, 2510];

export function createDriverTransition(
  canvas: HTMLCanvasElement,
  car: HTMLImageElement,
  { firstName = "", surname = "" }: { firstName?: string; surname?: string },
): RenderCard {
  const pen = penFor(canvas);
  const backdrop = createReplayBackdrop(pen);
  const dots = dotPattern(12, 5.5);
  const capitals = surname
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toUpperCase();

  function drawCar(time: number): void {
    const settled = easeOut(partDone(time, CAR_SETTLES));
    const width = 0.9 * mix(1770, 1260, settled);
    const height = (width * car.naturalHeight) / car.naturalWidth;
    apart(pen, () => {
      const opened = partDone(time, SLITS_OPEN);
      if (opened < 1) pen.clip(slantedBands(SLITS, 325 * easeOut(opened)));
      pen.globalAlpha = partDone(time, CAR_SHOWS);
      pen.drawImage(car, mix(1090, 1010, settled) - width / 2, 410 - height / 2, width, height);
    });
  }

  function drawNames(time: number): void {
    const settled = easeOut(partDone(time, NAMES_SETTLE));
    const size = mix(242, 138, settled);
    pen.font = `${size}px ${SURNAME_FACE}`;
    const ink = inkOf(pen, capitals);
    const scale = Math.min(1, 1160 / Math.max(1, ink.width));
    const x = mix(MARGIN, (WIDTH - ink.width * scale) / 2, settled);
    const y = mix(855, 810, settled);
    apart(pen, () => {
      pen.translate(x, y);
      pen.scale(scale, scale);
      clipTo(pen, -5, -270, (ink.width + 10) * partDone(time, SURNAME_IN_RED), 300);
      pen.fillStyle = PALETTE.accent;
      pen.fillText(capitals, ink.left, 0);
      pen.strokeStyle = PALETTE.outline;
      pen.lineWidth = 1.5;
      pen.strokeText(capitals, ink.left, 0);
      clipTo(pen, -5, -270, (ink.width + 10) * partDone(time, SURNAME), 300);
      pen.fillStyle = PALETTE.letters;
      pen.fillText(capitals, ink.left, 0);
    });
    if (time <= FIRST_NAME.from) return;
    apart(pen, () => {
      pen.translate(x - 25, y - 0.91 * size);
      pen.rotate((-3 * Math.PI) / 180);
      pen.font = `${mix(198, 165, settled)}px ${FIRST_NAME_FACE}`;
      const { width } = inkOf(pen, firstName);
      // A long one above a short surname would run out of the picture.
      const fitting = Math.min(1, (WIDTH - MARGIN - x) / Math.max(1, width));
      pen.scale(fitting, fitting);
      // Down to where the tails of "Gregory" end, and as far to the left as that of "jorge".
      clipTo(pen, -50, -230, (width + 70) * partDone(time, FIRST_NAME), 320);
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
      pen.globalAlpha = clamp((gone - 0.25) / 0.7);
      pen.fillStyle = "#fff";
      pen.fillRect(0, 0, WIDTH, HEIGHT);
    });
  }

  return (ms) => {
    const time = ms / 1000;
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    if (time <= 0 || time >= GONE) return;
    const frame = framesIn(ms);
    apart(pen, () => {
      pen.globalAlpha = clamp((frame - 1.5) / 3);
      backdrop.draw(frame);
    });
    drawCar(time);
    drawNames(time);
    if (time >= LEAVES.from) wipe(partDone(time, LEAVES));
  };
}

function inkOf(pen: CanvasRenderingContext2D, text: string): { left: number; width: number } {
  const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = pen.measureText(text);
  return { left, width: left + right };
}
