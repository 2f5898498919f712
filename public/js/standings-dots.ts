// Dots close over the picture from its rim to the middle, hide a change, and run outward again in a ring that opens on the
// scene behind. Their surface is the dark of the panels, since a whole red picture would be a flash.

import { COLOURS } from "./common/look";
import { clamp } from "./scene/numbers";
import { DOTS_IMPACT_MS } from "./standings-timeline";

export { DOTS_IMPACT_MS };

/** The opening reaches the corners. */
export const DOTS_OPEN_MS = 600;

const COUNT = 2000;
/** Of their distance: three neighbours close the gap between them at 0.58. */
const FULL_RADIUS = 0.62;
/** The opening at the end of its time, as fractions of 88 hundredths of the picture's width. */
const OPENED = { a: 0.96, b: 0.8 };
const RING_UNIT = 0.88;
/** How far a dot is on its way to the opened ellipse while it grows or shrinks. */
const RIM = 0.25;
/** The furthest dots of all, in a picture of 4:3. */
const CORNERS = 0.82;
/** The opening's edge stays under closed dots. */
const OVERLAP = 0.05;
/** Dots are red while they are small. */
const SHADES: readonly [upTo: number, color: string][] = [
  [0.62, COLOURS.live],
  [0.76, "#9c0d12"],
  [0.88, "#530d18"],
  [1, ""],
];

/** The two radii of the opening, so long after the start of the dots. */
export function dotsRing(elapsedMs: number): { a: number; b: number } {
  const reach = Math.min(1, opening(elapsedMs));
  return { a: OPENED.a * reach, b: OPENED.b * reach };
}

/** 1 when it has its full size, and further for the dots that still follow it. */
function opening(elapsedMs: number): number {
  return Math.max(0, (elapsedMs - DOTS_IMPACT_MS) / DOTS_OPEN_MS) ** 0.85;
}

interface Dot {
  x: number;
  y: number;
  /** How far from the middle, in the shape of the opening. */
  reach: number;
}

export class StandingsDots {
  private readonly pen: CanvasRenderingContext2D;
  private dots: Dot[] = [];
  private radius = 0;
  private dark: CanvasGradient | string = "";
  private isClear = true;

  constructor(private readonly canvas: HTMLCanvasElement) {
    this.pen = canvas.getContext("2d")!;
  }

  /** Nothing before their time, and after it. Answers whether they are in the picture. */
  draw(elapsedMs: number): boolean {
    const { canvas, pen } = this;
    const isOver = elapsedMs < 0 || opening(elapsedMs) > CORNERS + OVERLAP + RIM;
    if (isOver && this.isClear) return false;
    this.isClear = isOver;
    // Browsers show a canvas white that has lost the graphics card.
    canvas.hidden = isOver || pen.isContextLost();
    if (isOver) return false;
    this.layOut();
    pen.clearRect(0, 0, canvas.width, canvas.height);
    let from = 0;
    for (const [upTo, color] of SHADES) {
      pen.beginPath();
      for (const { x, y, reach } of this.dots) {
        const size = sizeAt(reach, elapsedMs);
        if (size <= from || size > upTo) continue;
        pen.moveTo(x + this.radius * size, y);
        pen.arc(x, y, this.radius * size, 0, 2 * Math.PI);
      }
      pen.fillStyle = color || this.dark;
      pen.fill();
      from = upTo;
    }
    return true;
  }

  dispose(): void {
    this.draw(-1);
  }

  private layOut(): void {
    const { canvas, pen } = this;
    const { clientWidth: width, clientHeight: height } = canvas;
    if (canvas.width === width && canvas.height === height && this.dots.length > 0) return;
    Object.assign(canvas, { width, height });
    const distance = Math.sqrt((width * height) / COUNT / (Math.sqrt(3) / 2));
    const rowHeight = (distance * Math.sqrt(3)) / 2;
    this.radius = distance * FULL_RADIUS;
    this.dots = [];
    for (let row = 0; row * rowHeight < height + distance; row++) {
      for (let x = row % 2 ? distance / 2 : 0; x < width + distance; x += distance) {
        const y = row * rowHeight;
        const across = (x / width - 0.5) / RING_UNIT / OPENED.a;
        const down = (y - height / 2) / width / RING_UNIT / OPENED.b;
        this.dots.push({ x, y, reach: Math.hypot(across, down) });
      }
    }
    const style = getComputedStyle(canvas);
    this.dark = pen.createLinearGradient(0, 0, 0, height);
    this.dark.addColorStop(0, style.getPropertyValue("--panel-top"));
    this.dark.addColorStop(1, style.getPropertyValue("--panel-bottom"));
  }
}

/** From 0 to 1, when it closes the gaps to its neighbours. */
function sizeAt(reach: number, elapsedMs: number): number {
  if (elapsedMs >= DOTS_IMPACT_MS) {
    return clamp((reach - opening(elapsedMs) + OVERLAP + RIM) / RIM);
  }
  const passed = (elapsedMs / DOTS_IMPACT_MS) ** 1.5;
  const rim = CORNERS - passed * (CORNERS + RIM);
  return clamp((reach - rim) / RIM);
}
