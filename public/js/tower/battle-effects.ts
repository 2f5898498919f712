// The tower's two canvas drawings: the dust in the gaps of a battle, and the arrow of a car that changed place. Both
// are drawn for any moment, whatever was drawn before.

import { lastingPen } from "../common/lasting-pen";
import { clamp, smoothstep } from "../scene/numbers";
import type { ArrowDirection } from "./position-arrow-logic";

/** The dust is drawn in an area of this size, stretched over its box. */
const AREA = Object.freeze({ width: 208, height: 56 });
/** Pixels of the open gap box. */
const BOX_HEIGHT = 67;

interface DotsCanvas extends HTMLCanvasElement {
  _battleSize?: { width: number; height: number; ratio: number };
}

/** Draws the dust at a progress from 0 to below 1; any other progress clears the canvas. */
export function drawBattleDots(
  canvas: HTMLCanvasElement,
  progress: number,
  leftColor: string,
  rightColor: string,
): void {
  const context = lastingPen(canvas);
  const size = progress >= 0 && progress < 1 ? sizeOf(canvas) : null;
  if (!size) {
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, canvas.width, canvas.height);
    return;
  }
  context.setTransform(
    (size.ratio * size.width) / AREA.width,
    0,
    0,
    (size.ratio * size.height) / AREA.height,
    0,
    0,
  );
  context.clearRect(0, 0, AREA.width, AREA.height);
  drawBattleDotCloud(context, { x: 0, y: 0, ...AREA, phase: progress, left: leftColor, right: rightColor });
}

function sizeOf(canvas: DotsCanvas): DotsCanvas["_battleSize"] | null {
  if (canvas._battleSize) return canvas._battleSize;
  const width = canvas.parentElement?.offsetWidth ?? 0;
  // A collapsed tower has no width yet: measured now, the dust would stay one pixel wide.
  if (width < 1) return null;
  const ratio = clamp(window.devicePixelRatio || 1, 1, 2);
  canvas._battleSize = { width, height: BOX_HEIGHT, ratio };
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(BOX_HEIGHT * ratio);
  return canvas._battleSize;
}

interface DotCloud {
  x: number;
  y: number;
  width: number;
  height: number;
  /** From 0 to below 1. */
  phase: number;
  left: string;
  right: string;
}

/** Draws into an empty area: the colours are laid over whatever stands in it. */
export function drawBattleDotCloud(context: CanvasRenderingContext2D, cloud: DotCloud): void {
  const { x, y, width, height, phase, left, right } = cloud;
  if (height < 1 || !(phase >= 0 && phase < 1)) return;
  const layers = layersAt(phase, left === right ? 0 : 1, width, height);
  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  context.clip();
  context.drawImage(layers.glow.canvas, x, y, layers.width, layers.height);
  context.filter = "blur(0.22px)";
  context.drawImage(layers.dots.canvas, x, y, layers.width, layers.height);
  context.filter = "none";
  context.globalCompositeOperation = "source-atop";
  context.fillStyle = left;
  context.fillRect(x, y, width / 2, height);
  context.fillStyle = right;
  context.fillRect(x + width / 2, y, width / 2, height);
  context.restore();
}

interface CloudLayers {
  width: number;
  height: number;
  /** What they show now. */
  phase: number;
  glow: CanvasRenderingContext2D;
  dots: CanvasRenderingContext2D;
}
/** Pixels to a unit. */
const CLOUD_SCALE = 3;
/** A little over a millisecond of the entry: no two frames are that close, but the boxes of one frame are. */
const SAME_PHASE = 0.002;

// One for cars of the same colour and one for cars of two: a battle may have boxes of both kinds.
const cloudLayers: (CloudLayers | undefined)[] = [];

/**
 * The cloud without its colours. It is some thousand small squares, too many to draw for every box in every frame
 * where no graphics card helps; the boxes of a battle burst together, so the first one draws it for all.
 */
function layersAt(phase: number, slot: 0 | 1, width: number, height: number): CloudLayers {
  let layers = cloudLayers[slot];
  if (layers?.width !== width || layers.height !== height) {
    layers = cloudLayers[slot] = createCloudLayers(width, height);
  }
  if (Math.abs(layers.phase - phase) < SAME_PHASE) return layers;
  layers.phase = phase;
  for (const layer of [layers.glow, layers.dots]) {
    layer.setTransform(CLOUD_SCALE, 0, 0, CLOUD_SCALE, 0, 0);
    layer.clearRect(0, 0, layers.width, layers.height);
  }
  for (const side of [0, 1] as const) {
    const half: CloudHalf = { side, width, height, phase, isStrong: side === 0 && slot === 1 };
    for (const layer of [layers.glow, layers.dots]) {
      layer.save();
      layer.beginPath();
      layer.rect((side * width) / 2, 0, width / 2, height);
      layer.clip();
    }
    drawGlow(layers.glow, half);
    drawDots(layers.dots, half);
    layers.glow.restore();
    layers.dots.restore();
  }
  return layers;
}

function createCloudLayers(width: number, height: number): CloudLayers {
  const layer = () => {
    const canvas = document.createElement("canvas");
    canvas.width = Math.ceil(width * CLOUD_SCALE);
    canvas.height = Math.ceil(height * CLOUD_SCALE);
    return lastingPen(canvas);
  };
  return { width, height, phase: -1, glow: layer(), dots: layer() };
}

/**
 * One car's half of the box. `u` below runs from its outer edge to the middle, `v` up and down from the middle line. How dense, bright and
 * large things are at which phase was chosen by eye.
 */
interface CloudHalf {
  side: 0 | 1;
  width: number;
  height: number;
  phase: number;
  /** Glows more and keeps its dots fainter, so that two colours read as two clouds. */
  isStrong: boolean;
}

/** The glow is laid in square tiles, each a hair wider than its place: between two of them nothing shines through. */
const GLOW_TILE = 3;
const GLOW_OVERLAP = 0.1;
/** From dot to dot. */
const DOT_COLUMN = 3.25;
const DOT_ROW = 3.65;
/** On each side of the middle line. */
const DOT_ROWS = 10;
/** Where the dust is thinner nobody would see it, but it would take as long to draw. */
const THINNEST_GLOW = 0.012;
const THINNEST_DOTS = 0.016;

function drawGlow(layer: CanvasRenderingContext2D, half: CloudHalf): void {
  const { side, width, height, phase, isStrong } = half;
  const densityAt = envelopeFor(phase);
  const appear = smoothstep(0, 0.075, phase);
  const field = 1 - smoothstep(0.04, 0.22, phase);
  const halfWidth = width / 2;
  const strength = (isStrong ? 0.58 : 0.4) * (1 - phase) + 0.035;
  for (let u = 0; u < halfWidth; u += GLOW_TILE) {
    const x = side === 0 ? u : width - u - GLOW_TILE;
    for (let v = -height / 2; v < height / 2; v += GLOW_TILE) {
      const density = densityAt(u, v);
      if (density < THINNEST_GLOW) continue;
      const base =
        field * 0.58 * (1 - (0.45 * u) / halfWidth) * smoothstep(0, 7, height / 2 + 2 - Math.abs(v));
      layer.globalAlpha = appear * clamp(base + density * strength);
      layer.fillRect(x, height / 2 + v, GLOW_TILE + GLOW_OVERLAP, GLOW_TILE + GLOW_OVERLAP);
    }
  }
}

function drawDots(layer: CanvasRenderingContext2D, half: CloudHalf): void {
  const { side, width, height, phase, isStrong } = half;
  const densityAt = envelopeFor(phase);
  const appear = smoothstep(0, 0.075, phase) * (0.22 + 0.78 * smoothstep(0, 0.25, phase));
  const drift = (8 * DOT_COLUMN * phase) % DOT_COLUMN;
  const columns = Math.ceil(width / 2 / DOT_COLUMN) + 1;
  const streakLength = isStrong ? 6.7 : 3.7;
  for (let column = -1; column <= columns; column++) {
    const u = DOT_COLUMN * column - drift;
    const x = side === 0 ? u : width - u;
    for (let row = -DOT_ROWS; row <= DOT_ROWS; row++) {
      const v = DOT_ROW * row + 0.35;
      const density = densityAt(u, v);
      if (density < THINNEST_DOTS) continue;
      const y = height / 2 + v;
      const twinkle = 0.87 + 0.13 * Math.sin(1.41 * column + 0.71 * row);
      const opacity = appear * density * twinkle;
      layer.globalAlpha = opacity * (isStrong ? 0.25 : 0.1);
      layer.fillRect(side === 0 ? x : x - streakLength, y - 0.38, streakLength, 0.76);

      const dotWidth = 1.25 + 0.7 * density;
      const dotHeight = 1.45 + 0.6 * density;
      layer.globalAlpha = opacity * (isStrong ? 0.34 : 0.88);
      layer.beginPath();
      layer.roundRect(x - dotWidth / 2, y - dotHeight / 2, dotWidth, dotHeight, 0.42);
      layer.fill();
    }
  }
}

/** How dense the dust is: a core that narrows and leaves by the outer edge, with a tail towards the middle. */
function envelopeFor(phase: number): (u: number, v: number) => number {
  const front = 54 - 72 * phase - 95 * smoothstep(0.7, 1, phase);
  const spreadAcross = 57 - 29 * phase;
  const spreadUp = 34 - 19 * phase;
  const tailHeight = Math.max(6, 0.56 * spreadUp);
  const fade = 1 - smoothstep(0.76, 1, phase);
  return (u, v) => {
    const behind = u - front;
    const core = Math.exp(-1.4 * (behind / spreadAcross) ** 2 - 0.7 * (v / spreadUp) ** 4);
    const tail = behind > 0 ? 0.34 * Math.exp(-behind / 46) * Math.exp(-3.8 * (v / tailHeight) ** 2) : 0;
    return clamp(core + tail) * fade;
  };
}

interface ArrowLook {
  path: string;
  /** From the top down. */
  stops: readonly [offset: number, color: string][];
  glow: string;
}
const ARROW_LOOKS: Readonly<Record<ArrowDirection, ArrowLook>> = Object.freeze({
  up: {
    path: "M-0.6 -4.6 Q0 -4.95 0.6 -4.6 L6.5 2.25 Q7.45 3.8 5.75 4.05 L-5.75 4.05 Q-7.45 3.8 -6.5 2.25 Z",
    stops: [
      [0, "#a6f5c0"],
      [0.55, "#3fd07c"],
      [1, "#1f9d58"],
    ],
    glow: "#3fd07c99",
  },
  down: {
    path: "M-5.9 -4.5 Q-7.7 -4.35 -6.7 -2.9 L-0.7 4.3 Q0 5 0.7 4.3 L6.7 -2.9 Q7.7 -4.35 5.9 -4.5 Z",
    stops: [
      [0, "#b3211f"],
      [0.35, "#dd3b34"],
      [0.7, "#f2635a"],
      [1, "#ffa79c"],
    ],
    glow: "#dd3b3499",
  },
});

/** Centred near (x, y), about 15 units wide and 9 high: pointing up for "up", down for everything else. */
export function drawPositionChangeIcon(
  context: CanvasRenderingContext2D,
  x: number,
  y: number,
  direction: string,
  opacity = 1,
): void {
  const look = ARROW_LOOKS[direction === "up" ? "up" : "down"];
  const gradient = context.createLinearGradient(0, -4.5, 0, 4.5);
  for (const [offset, color] of look.stops) gradient.addColorStop(offset, color);
  context.save();
  context.translate(x, y + 0.55);
  context.globalAlpha = opacity;
  context.filter = "saturate(1.1)";
  context.shadowColor = look.glow;
  context.shadowBlur = 2.3;
  context.fillStyle = gradient;
  context.fill(new Path2D(look.path));
  context.restore();
}
