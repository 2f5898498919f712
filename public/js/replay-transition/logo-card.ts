// The card that covers the cut to the start of a race and the way back to live: the logo, which bands of dots eat away.

import { clamp } from "../scene/numbers";
import { createReplayBackdrop } from "./backdrop";
import {
  apart,
  canvasOf,
  clipTo,
  dotPattern,
  framesIn,
  HEIGHT,
  type Keys,
  keyed,
  penFor,
  type RenderCard,
  WIDTH,
} from "./drawing";
import { PALETTE } from "./palette";
import { LOGO_MARGIN, solidLogo } from "./solid-logo";

const CAPTION_FONT = `92px "Tarvel Title"`;
const TILT: Keys = [
  [0, -0.14],
  [8, -0.09],
  [24, -0.035],
  [50, 0],
];
const CENTRE: Keys = [
  [0, 1320],
  [12, 1130],
  [35, 1000],
  [60, 960],
];
const WIPE_REACH: Keys = [
  [61, 0],
  [66, 130],
  [71, 400],
  [76, 700],
  [82, 1080],
  [89, 1500],
];
const WIPE_DOTS: Keys = [
  [61, 0],
  [66, 2.8],
  [71, 5.6],
  [76, 7.5],
  [83, 9],
];
/** Pixels by which the dots grow from one pattern to the next. */
const DOT_STEP = 0.36;
const MOST_DOTS = 24;
/** Frames: where the card begins, comes into focus, gets its reflection on the floor, begins to leave, and is gone. */
const BEGINS = 1.5;
const IN_FOCUS = 8;
const REFLECTED = 18;
const LEAVES = 61;
const GONE = 86;
/** The room that a logo at rest may take. */
const LOGO_PLACE = { width: 920, height: 700, bottom: 754 };
const CAPTIONED_PLACE = { width: 560, height: 450, bottom: 505 };
const WIPE_BANDS = [
  [640, 0.8],
  [1370, 1],
  [2100, 0.8],
] as const;

export function createLogoTransition(
  canvas: HTMLCanvasElement,
  picture: HTMLImageElement,
  caption = "",
): RenderCard {
  const pen = penFor(canvas);
  const backdrop = createReplayBackdrop(pen);
  const logo = solidLogo(picture);
  const dots = Array.from({ length: MOST_DOTS + 1 }, (_, size) => dotPattern(12, DOT_STEP * size));
  const [mask, maskPen] = canvasOf(WIDTH, HEIGHT);
  const place = caption ? CAPTIONED_PLACE : LOGO_PLACE;
  // A square logo as wide as a wordmark would stand out of the picture.
  const size = Math.min(place.width / logo.width, place.height / logo.height);
  const restingY = place.bottom - (logo.height * size) / 2;

  function drawLogo(frame: number): void {
    const zoom = backdrop.zoom(frame);
    const width = logo.width * size * zoom;
    const height = logo.height * size * zoom;
    const margin = LOGO_MARGIN * size * zoom;
    const tilt = keyed(frame, TILT);
    const centre = keyed(frame, CENTRE);
    const bottom = restingY + (height * Math.cos(tilt)) / 2;
    const box = [-width / 2 - margin, -height - margin, width + 2 * margin, height + 2 * margin] as const;
    if (frame > REFLECTED) {
      apart(pen, () => {
        pen.translate(centre, bottom + 8);
        pen.scale(1, -0.32);
        pen.globalAlpha *= 0.09;
        pen.drawImage(logo.reflected, ...box);
      });
    }
    apart(pen, () => {
      pen.translate(centre, bottom);
      pen.rotate(tilt);
      pen.drawImage(frame < IN_FOCUS ? logo.blurred : logo.solid, ...box);
      pen.scale(zoom, zoom);
      if (caption) writeCaption(frame);
    });
  }

  function writeCaption(frame: number): void {
    pen.font = CAPTION_FONT;
    pen.letterSpacing = "1px";
    pen.textAlign = "center";
    const { width } = pen.measureText(caption);
    clipTo(pen, -width / 2 - 3, 0, (width + 6) * clamp((frame - 1) / 26), 180);
    pen.lineWidth = 1.2;
    pen.strokeStyle = PALETTE.outline;
    pen.strokeText(caption, 0, 140);
    pen.fillStyle = PALETTE.captionWriting;
    pen.fillText(caption, 0, 140);
    clipTo(pen, -width / 2 - 3, 0, (width + 6) * clamp((frame - 6) / 26), 180);
    pen.fillStyle = PALETTE.letters;
    pen.fillText(caption, 0, 140);
  }

  function wipe(frame: number): void {
    const reach = keyed(frame, WIPE_REACH);
    const size = Math.min(MOST_DOTS, Math.round(keyed(frame, WIPE_DOTS) / DOT_STEP));
    maskPen.clearRect(0, 0, WIDTH, HEIGHT);
    maskPen.globalCompositeOperation = "source-over";
    for (const [centre, reaches] of WIPE_BANDS) {
      maskPen.fillStyle = softBand(maskPen, centre, reaches * reach);
      maskPen.fillRect(0, 0, WIDTH, HEIGHT);
    }
    // The bands are of the same dots, so that one pass of them serves all three.
    maskPen.globalCompositeOperation = "destination-in";
    maskPen.fillStyle = dots[size]!;
    maskPen.fillRect(0, 0, WIDTH, HEIGHT);
    apart(pen, () => {
      pen.globalCompositeOperation = "destination-out";
      pen.drawImage(mask, 0, 0);
    });
  }

  return (ms) => {
    const frame = framesIn(ms);
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    if (frame < BEGINS || frame >= GONE) return;
    apart(pen, () => {
      pen.globalAlpha = clamp((frame - BEGINS) / 3);
      backdrop.draw(frame);
      drawLogo(frame);
    });
    if (frame >= LEAVES) wipe(frame);
  };
}

/** Slanted like the other bands, with soft edges. */
function softBand(pen: CanvasRenderingContext2D, centre: number, reach: number): CanvasGradient {
  const length = 3000;
  const shades = pen.createLinearGradient(0, 0, length / 2, length / 2);
  const stops = [
    [centre - reach - 130, "transparent"],
    [centre - reach + 100, "#000"],
    [centre + reach + 100, "#000"],
    [centre + reach + 330, "transparent"],
  ] as const;
  for (const [at, colour] of stops) shades.addColorStop(clamp(at / length), colour);
  return shades;
}
