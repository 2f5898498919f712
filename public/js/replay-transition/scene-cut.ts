// What covers the jump from one scene of a reel to the next: a dark panel that sweeps across the picture and on out of it. There
// are dozens of them in a reel, so it is short and says nothing.

import { clamp, easeOut, mix } from "../scene/numbers";
import { apart, HEIGHT, penFor, type RenderCard, slantedBands, WIDTH } from "./drawing";
import { PALETTE } from "./palette";

const COVERED_MS = 150;
const LEAVES_MS = 170;
const GONE_MS = 400;
/** The slant takes as much again as the picture is high. */
const WAY = WIDTH + HEIGHT;
const EDGE = 22;
/** Lighter bands give the panel some depth: where each lies, and half its width. */
const BANDS = [
  [760, 130],
  [1180, 46],
  [2150, 210],
] as const;

export function createSceneCut(canvas: HTMLCanvasElement): RenderCard {
  const pen = penFor(canvas);

  /** From one place along the upper edge to another. */
  function fillBetween(from: number, to: number, colour: string): void {
    pen.fillStyle = colour;
    pen.fill(slantedBands([(from + to) / 2], (to - from) / 2));
  }

  return (ms) => {
    pen.clearRect(0, 0, WIDTH, HEIGHT);
    if (ms <= 0 || ms >= GONE_MS) return;
    const front = mix(0, WAY + EDGE, easeOut(ms / COVERED_MS));
    const left = clamp((ms - LEAVES_MS) / (GONE_MS - LEAVES_MS));
    // At full speed from the start: whoever waits for the next scene sees it that much sooner.
    const tail = mix(-EDGE, WAY, left * (2 - left));
    apart(pen, () => {
      pen.clip(slantedBands([(front + tail) / 2], (front - tail) / 2));
      pen.fillStyle = PALETTE.lapGround;
      pen.fillRect(0, 0, WIDTH, HEIGHT);
      for (const [at, reach] of BANDS) fillBetween(at - reach, at + reach, PALETTE.backdrop[1]);
    });
    fillBetween(front - EDGE, front, PALETTE.accent);
    fillBetween(tail, tail + EDGE, PALETTE.accent);
  };
}
