// The card between two laps of a highlights reel: dots sweep across the picture in the shape of an arrow, the number of the lap
// flashes up and finds its place between two pairs of bars, and dots eat it all away.

import { clamp, mix } from "../scene/numbers";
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

/** Of the whole card; hosts may let it run slower or faster. */
export const LAP_TIMELINE_MS = 4000;
// In frames, as all moments here.
const FIRST_FRAME = 11;
const BARS_COME = 40;
const BANDS_GONE = 96;
/** Everything begins to drift to the right, ever faster, and the dots then eat it away. */
const DRIFTS = 180;
const LEAVES = 184;
const END_FRAME = 212;

const ROW_HEIGHT = HEIGHT / 9;
// Where the dots of each row begin and end, from the top row down. The middle rows are ahead.
const HEADS = rowKeys(
  [10, 15, 25, 35, 45, 55, 65, 75, 95],
  [
    [-300, -200, 9, 282, 980, 2030, 2750, 3400, 4200],
    [-250, -130, 154, 610, 1512, 2450, 3100, 3800, 4400],
    [-200, 28, 231, 699, 1630, 2560, 3200, 3850, 4450],
    [-100, 45, 605, 2070, 3400, 4150, 4600, 5000, 5400],
    [-60, 100, 1100, 2450, 3700, 4400, 4800, 5200, 5500],
    [-100, 47, 606, 2070, 3400, 4150, 4600, 5000, 5400],
    [-200, 17, 231, 700, 1630, 2560, 3200, 3850, 4450],
    [-250, -100, 91, 384, 973, 2010, 2750, 3400, 4200],
    [-300, -200, 0, 194, 702, 1632, 2410, 3050, 4000],
  ],
);
const TAILS = rowKeys(
  [10, 25, 35, 45, 55, 63, 70, 75, 85, 95],
  [
    [-1600, -1300, -950, -680, -100, 350, 900, 1328, 1713, 2200],
    [-1600, -1200, -820, -450, 323, 720, 1360, 1594, 1902, 2300],
    [-1600, -1100, -750, -350, 560, 1060, 1430, 1615, 2100, 2500],
    [-1600, -850, -350, 707, 1290, 1690, 2030, 2350, 2800, 3200],
    [-1500, -650, -180, 1050, 1550, 1900, 2200, 2500, 2900, 3300],
    [-1600, -850, -350, 710, 1290, 1690, 2030, 2350, 2800, 3200],
    [-1600, -1100, -750, -350, 560, 1060, 1430, 1628, 2100, 2500],
    [-1600, -1200, -920, -600, -100, 400, 1100, 1449, 1846, 2300],
    [-1600, -1300, -1000, -750, -280, 100, 700, 1193, 1638, 2200],
  ],
);
/** When each row begins to leave, and when its dots begin to grow into one another. */
const ROWS_LEAVE = [8, 6, 3, 2, 0, 2, 3, 6, 8].map((delay) => LEAVES + delay);
const DOTS_GROW = [204, 200, 197, 199, 196, 199, 197, 200, 204];

const LARGE_DRIFT: Keys = [
  [25, -520],
  [55, 0],
  [80, 960],
  [108, 1220],
];
const LARGE_TOPS = [-650, -150, 350, -150, 350];
const SMALL_DOTS: Keys = [
  [108, 0],
  [115, 2],
  [125, 7],
];
/** How far the bars have opened, and then the figures grown, to the layout that stands. */
const SETTLING: Keys = [
  [115, 0],
  [120, 0.55],
  [125, 1],
];
const figuresSettling = (from: number): Keys => [[from, 0], [115, 0.02], ...SETTLING.slice(1)];
const NUMBER_SETTLING = figuresSettling(105);
const WORD_SETTLING = figuresSettling(108);

type Box = readonly [left: number, top: number, width: number, height: number];

export function createLapTransition(canvas: HTMLCanvasElement, lap: number | string): RenderCard {
  const pen = penFor(canvas);
  const [scratch, scratchPen] = canvasOf(WIDTH, HEIGHT);
  const bandDots = dotPattern(15, 6.9, PALETTE.lapBands);
  const frontDots = Array.from({ length: 17 }, (_, size) => dotPattern(15, 6.9 + 0.25 * size));
  const number = String(lap);

  function drawLattice(
    [left, top]: readonly [number, number],
    [columns, rows]: readonly [number, number],
    step: number,
    radius: number,
    opacity: number,
  ): void {
    if (radius <= 0 || opacity <= 0) return;
    pen.beginPath();
    for (let row = 0; row < rows; row++) {
      const y = top + row * step;
      for (let column = 0; column < columns; column++) {
        const x = left + (column - row) * step;
        if (x < -10 || x > WIDTH + 10 || y < -10 || y > HEIGHT + 10) continue;
        pen.moveTo(x + radius, y);
        pen.arc(x, y, radius, 0, 2 * Math.PI);
      }
    }
    pen.globalAlpha = opacity;
    pen.fillStyle = PALETTE.lapDots;
    pen.fill();
    pen.globalAlpha = 1;
  }

  function drawGround(frame: number, shift: number): void {
    pen.fillStyle = PALETTE.lapGround;
    pen.fillRect(0, 0, WIDTH, HEIGHT);
    const fade = 1 - clamp((frame - 102) / 12);
    const drift = keyed(frame, LARGE_DRIFT);
    for (const [at, top] of LARGE_TOPS.entries()) {
      drawLattice([310 + 700 * (at - 1) + drift, top], [15, 34], 22, 5, 0.6 * fade);
    }
    const radius = keyed(frame, SMALL_DOTS);
    drawLattice([431 + shift, 537], [8, 14], 30, radius, 0.68);
    drawLattice([851 + shift, 537], [8, 14], 30, radius, 0.68);
    drawLattice([1231 + shift, 247], [12, 10], 30, radius, 0.68);
  }

  /** Rows are painted one by one, but copied all at once: that takes a tenth of the time. */
  function paintRows(paint: (row: number, top: number) => void): void {
    scratchPen.clearRect(0, 0, WIDTH, HEIGHT);
    for (let row = 0; row < 9; row++) {
      const top = row * ROW_HEIGHT;
      apart(scratchPen, () => {
        clipTo(scratchPen, 0, top, WIDTH, ROW_HEIGHT);
        paint(row, top);
      });
    }
  }

  /** Keeps what is painted of the row only as far as these shades cover it. */
  function fadeRow(
    top: number,
    from: number,
    to: number,
    stops: readonly (readonly [number, string])[],
  ): void {
    const shades = scratchPen.createLinearGradient(from, 0, to, 0);
    for (const [at, colour] of stops) shades.addColorStop(at, colour);
    scratchPen.globalCompositeOperation = "destination-in";
    scratchPen.fillStyle = shades;
    scratchPen.fillRect(0, top, WIDTH, ROW_HEIGHT);
  }

  /** The ground shows only where a row's dots have passed. */
  function drawBands(frame: number): void {
    paintRows((row, top) => {
      const head = keyed(frame, HEADS[row]!);
      const tail = keyed(frame, TAILS[row]!);
      const passed = clamp(keyed(frame - 4, HEADS[row]!), 0, WIDTH);
      pen.clearRect(passed, top, WIDTH - passed, ROW_HEIGHT);
      const from = Math.max(0, tail - 200);
      const width = Math.min(WIDTH, head + 100) - from;
      if (width <= 0) return;
      scratchPen.fillStyle = bandDots;
      scratchPen.fillRect(from, top, width, ROW_HEIGHT);
      const length = Math.max(1, head - tail + 300);
      fadeRow(top, tail - 200, Math.max(tail + 1, head + 100), [
        [0, "transparent"],
        [Math.min(0.4, 200 / length), "#000"],
        [Math.max(0.6, 1 - 200 / length), "#000"],
        [1, "transparent"],
      ]);
    });
    pen.drawImage(scratch, 0, 0);
  }

  function drawBars(frame: number, shift: number): void {
    pen.globalAlpha = clamp((frame - BARS_COME) / 10);
    pen.fillStyle = PALETTE.lapBars;
    if (frame < 72) {
      pen.fillRect(0, 480, WIDTH, 56);
      pen.fillRect(0, 543, WIDTH, 55);
    } else {
      const opened = keyed(frame, SETTLING);
      const top = mix(455, 406, opened);
      const bottom = mix(536, 530, opened);
      const cut = bottom - top;
      const left = mix(577, 367, opened) + shift;
      const right = mix(1493, 1780, opened) + shift;
      const end = 1940 + shift;
      fillShape([-20, top], [left, top], [left - cut, bottom], [-20, bottom]);
      fillShape([-20, 550], [left - cut - 14, 550], [left - 2 * cut - 14, 550 + cut], [-20, 550 + cut]);
      fillShape([right, top - 2], [end, top - 2], [end, bottom], [right - cut, bottom]);
      fillShape([right - cut - 16, 550], [end, 550], [end, 550 + cut], [right - 2 * cut - 16, 550 + cut]);
    }
    pen.globalAlpha = 1;
  }

  function fillShape(...corners: readonly (readonly [number, number])[]): void {
    pen.beginPath();
    for (const [x, y] of corners) pen.lineTo(x, y);
    pen.fill();
  }

  /** Stretched until its ink fills the box. */
  function stretch(text: string, face: string, [left, top, width, height]: Box, colour: string): void {
    apart(pen, () => {
      pen.font = `100px "${face}"`;
      const ink = pen.measureText(text);
      const inkWidth = ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight;
      const inkHeight = ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent;
      if (inkWidth <= 0 || inkHeight <= 0) return;
      pen.translate(left, top);
      pen.scale(width / inkWidth, height / inkHeight);
      pen.fillStyle = colour;
      pen.fillText(text, ink.actualBoundingBoxLeft, ink.actualBoundingBoxAscent);
    });
  }

  function drawNumber(frame: number, shift: number): void {
    const box = numberBox(frame);
    if (!box) return;
    const [left, top, width, height] = box;
    const times = number.length <= 1 ? 1 : 0.84 * number.length;
    const wide = [left - (width * (times - 1)) / 2 + shift, top, width * times, height] as const;
    stretch(number, "Replay Number", wide, frame < 69 ? PALETTE.lapFlash : PALETTE.letters);
  }

  function drawWord(frame: number, shift: number): void {
    // Twice it is only there for a blink, before it stays.
    const isFlash = frame === 99 || frame === 100;
    if (!isFlash && frame !== 103 && frame !== 104 && frame < 108) return;
    const grown = keyed(frame, WORD_SETTLING);
    const box = [
      mix(737, 612, grown) + shift,
      mix(377, 281, grown),
      mix(456, 712, grown),
      mix(163, 254, grown),
    ] as const;
    stretch("LAP", "Replay LAP", box, isFlash ? PALETTE.lapFlash : PALETTE.letters);
  }

  function wipeRows(frame: number): void {
    paintRows((row, top) => {
      const front = 12 * Math.max(0, frame - ROWS_LEAVE[row]!) ** 2 - 200;
      if (front <= 0) return;
      const size = Math.round(clamp((frame - DOTS_GROW[row]!) / 6) * 16);
      scratchPen.fillStyle = frontDots[size]!;
      scratchPen.fillRect(0, top, Math.min(WIDTH, front), ROW_HEIGHT);
      fadeRow(top, front - 420, front, [
        [0, "#000"],
        [1, "transparent"],
      ]);
    });
    apart(pen, () => {
      pen.globalCompositeOperation = "destination-out";
      pen.drawImage(scratch, 0, 0);
    });
  }

  return (ms) => {
    // A moment that lies exactly on a frame must not fall into the one before.
    const frame = Math.floor(framesIn(ms) + 0.0001);
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    if (frame < FIRST_FRAME || frame >= END_FRAME) return;
    const shift = Math.max(0, frame - DRIFTS) ** 2 * 1.1;
    drawGround(frame, shift);
    if (frame < BANDS_GONE) drawBands(frame);
    if (frame >= BARS_COME) drawBars(frame, shift);
    drawNumber(frame, shift);
    drawWord(frame, shift);
    if (frame > LEAVES) wipeRows(frame);
  };
}

/** It flashes up in the middle of the picture, ever smaller, before it finds its place below the word. */
function numberBox(frame: number): Box | undefined {
  if (frame < 64 || (frame >= 69 && frame < 78)) return undefined;
  if (frame < 69) return [70, -860, 1390, 1950];
  if (frame < 83) return [372, -460, 1202, 1685];
  if (frame < 95) return [655, 186, 631, 884];
  if (frame < 105) return [871, 494, 188, 263];
  const grown = keyed(frame, NUMBER_SETTLING);
  return [mix(897, 862, grown), 551, mix(120, 188, grown), mix(168, 264, grown)];
}

function rowKeys(frames: readonly number[], rows: readonly (readonly number[])[]): Keys[] {
  return rows.map((values) => frames.map((frame, at) => [frame, values[at]!] as const));
}
