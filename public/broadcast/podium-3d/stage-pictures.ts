// What the stage shows of the event. Only steps, flags and people speak in colour, so all of this is dark and violet, and no text is
// brighter than the family's.

import type { CanvasTexture } from "three";
import type { Pen } from "../../js/scene/paint";
import { canvasMap, seeded } from "./materials";
import {
  drawLogo,
  EVENT_SCREEN,
  FASCIA,
  FRONT_LOGO,
  type PanelPlan,
  SERIES_SIDE,
  type Size,
  unstretch,
} from "./panels";

export type Logo = CanvasImageSource & Size;

export interface ScreenTexts {
  title: string;
  country: string;
  track: string;
  year: string;
}

const TEXT = "#d4d3d8";
const YEAR_TEXT = "#8b8996";
const GROUND = "#12101c";
const STEP_RED = "#930a14";

/** All words stand above the drivers' heads: in the close shots nothing but quiet light is behind a face. */
export function eventScreen({ title, country, track, year }: ScreenTexts): CanvasTexture {
  return picture(EVENT_SCREEN, (pen, { width, height }) => {
    const ground = pen.createLinearGradient(0, 0, width, height);
    ground.addColorStop(0, "#262245");
    ground.addColorStop(0.5, "#171430");
    ground.addColorStop(1, "#0c0a1c");
    pen.fillStyle = ground;
    pen.fillRect(0, 0, width, height);
    // Lifts the winner off the screen.
    const halo = pen.createRadialGradient(
      width / 2,
      0.72 * height,
      0,
      width / 2,
      0.72 * height,
      0.95 * height,
    );
    halo.addColorStop(0, "rgba(104, 98, 186, 0.4)");
    halo.addColorStop(1, "rgba(104, 98, 186, 0)");
    pen.fillStyle = halo;
    pen.fillRect(0, 0, width, height);
    slants(pen, width, height, "rgba(150, 140, 235, 0.1)");
    slants(pen, width, 0.62 * height, "rgba(8, 6, 20, 0.22)");
    // Out of focus, these are what tells a face from a wall of one colour.
    pen.save();
    pen.translate(0, 0.48 * height);
    slants(pen, width, 0.52 * height, "rgba(176, 160, 255, 0.13)");
    slants(pen, width, 0.21 * height, "rgba(8, 6, 20, 0.2)");
    pen.restore();
    lights(pen, width, height);
    // No wider than the closest shot of the screen.
    const fitted = (text: string, y: number, size: number, face: string, color: string, spacing = 0) => {
      pen.font = `${size}px ${face}, sans-serif`;
      const share = Math.min(1, (0.6 * width) / (pen.measureText(text).width + spacing * text.length));
      write(pen, text, width / 2, y, size * share, face, color, spacing * share);
    };
    fitted(title, 385, 134, "PodiumEvent", "#b4b2bd");
    const place = [country, track, year].filter(Boolean).join("   ");
    fitted(place, 469, 42, "PodiumSemi", "#8d8aa0", 8);
    // The wall is made of modules, and their joints can be seen.
    pen.fillStyle = "rgba(0, 0, 0, 0.35)";
    for (let x = 0; x <= width; x += width / 26) pen.fillRect(x, 0, 1.5, height);
    for (let y = 0; y <= height; y += height / 10) pen.fillRect(0, y, width, 1.5);
  });
}

/** Sparks behind the drivers. The lens makes discs of light out of them, and a close shot gets its depth. */
function lights(pen: Pen, width: number, height: number): void {
  const draw = seeded(29);
  for (let i = 0; i < 260; i++) {
    const [x, y, size] = [width * draw(), height * (0.5 + 0.5 * draw()), 3 + 5 * draw() ** 2];
    const isWarm = draw() < 0.3;
    pen.fillStyle = `rgba(${isWarm ? "255, 214, 170" : "196, 190, 255"}, ${0.25 + 0.7 * draw()})`;
    pen.beginPath();
    for (const [across, down] of [
      [0, -1],
      [1, 0],
      [0, 1],
      [-1, 0],
    ] as const) {
      pen.lineTo(x + across * size, y + down * size);
    }
    pen.fill();
  }
}

export interface Branding {
  brandLogo: Logo;
  seriesLogo: Logo;
  seriesName: string;
  /** Empty where it isn't known. */
  year: string;
}

export function paintFascia(pen: Pen, { brandLogo }: Pick<Branding, "brandLogo">): void {
  quietGround(pen, FASCIA);
  // The screen covers its lower edge.
  drawLogo(pen, brandLogo, FASCIA, 0.3, 0.4);
  const { width, height } = unstretch(pen, FASCIA);
  write(pen, "LIVE FROM THE PODIUM", width / 2, 0.64 * height, 0.13 * height, "PodiumSemi", YEAR_TEXT, 9);
}

export function paintFront(pen: Pen, { brandLogo }: Pick<Branding, "brandLogo">): void {
  quietGround(pen, FRONT_LOGO);
  drawLogo(pen, brandLogo, FRONT_LOGO, 0.5, 0.72);
}

/** Logo, series and year, one below the other. */
export function paintSeriesSide(
  pen: Pen,
  { seriesLogo, seriesName, year }: Omit<Branding, "brandLogo">,
): void {
  quietGround(pen, SERIES_SIDE);
  drawLogo(pen, seriesLogo, SERIES_SIDE, 0.17, 0.17);
  const { width, height } = unstretch(pen, SERIES_SIDE);
  const { size, blocks } = fitBlocks(pen, seriesBlocks(seriesName), width, height);
  const [line, gap] = [1.18 * size, 1.1 * size];
  let y = 0.57 * height - heightOf(blocks, size) / 2 + line / 2;
  for (const [i, lines] of blocks.entries()) {
    if (i > 0) {
      pen.fillStyle = STEP_RED;
      pen.fillRect(width / 2 - 46, y - line / 2 + gap / 2 - 3, 92, 6);
      y += gap;
    }
    for (const text of lines) {
      write(
        pen,
        text,
        width / 2,
        y,
        size,
        i === 0 ? "PodiumSemi" : "PodiumRegular",
        i === 0 ? TEXT : YEAR_TEXT,
      );
      y += line;
    }
  }
  write(pen, year, width / 2, 0.9 * height, 60, "PodiumRegular", YEAR_TEXT, 6);
}

/** "GT3 World Cup - Round of Spa" has two; a short word never stands alone. */
export function seriesBlocks(name: string): string[][] {
  const blocks = name
    .trim()
    .toUpperCase()
    .split(/\s+[-–—]\s+/);
  return blocks
    .map((block) =>
      block
        .split(/\s+/)
        .filter(Boolean)
        .reduce<string[]>((words, word) => {
          if (word.length <= 2 && words.length > 0) words.push(`${words.pop()} ${word}`);
          else words.push(word);
          return words;
        }, []),
    )
    .filter((words) => words.length > 0);
}

export function stepNumber(rank: number, height: number): CanvasTexture {
  const plan: PanelPlan = {
    canvas: { width: 512, height: 384 },
    panel: { width: 1.9, height: 0.83 * height },
  };
  return picture(plan, (pen, { width, height: tall }) => {
    pen.fillStyle = STEP_RED;
    pen.fillRect(0, 0, width, tall);
    slants(pen, width, tall, "rgba(255, 255, 255, 0.05)");
    write(pen, String(rank), width / 2, 0.53 * tall, 0.82 * tall, "PodiumEvent", "#f4f1ee");
  });
}

export function picture(plan: PanelPlan, paint: (pen: Pen, size: Size) => void): CanvasTexture {
  return canvasMap(plan.canvas.width, plan.canvas.height, (pen) => paint(pen, unstretch(pen, plan)));
}

function quietGround(pen: Pen, plan: PanelPlan): void {
  const { width, height } = unstretch(pen, plan);
  pen.fillStyle = GROUND;
  pen.fillRect(0, 0, width, height);
  slants(pen, width, Math.min(height, width), "rgba(120, 110, 190, 0.06)");
  pen.setTransform(1, 0, 0, 1, 0, 0);
}

/** The largest letters at which all lines have room. Long words are condensed, since "CHAMPIONSHIP" would make all others small. */
function fitBlocks(
  pen: Pen,
  blocks: readonly string[][],
  width: number,
  height: number,
): { size: number; blocks: string[][] } {
  let wrapped: string[][] = [];
  for (let size = 76; size >= 28; size -= 2) {
    pen.font = `${size}px PodiumSemi, sans-serif`;
    wrapped = blocks.map((words) => wrap(pen, words, 0.84 * width));
    const lines = wrapped.flat();
    const fits = lines.every((line) => line.length > 2 && pen.measureText(line).width <= 1.1 * width);
    if (fits && heightOf(wrapped, size) <= 0.42 * height) return { size, blocks: wrapped };
  }
  return { size: 26, blocks: wrapped };
}

function heightOf(blocks: readonly string[][], size: number): number {
  return blocks.flat().length * 1.18 * size + Math.max(0, blocks.length - 1) * 1.1 * size;
}

function wrap(pen: Pen, words: readonly string[], widest: number): string[] {
  const lines: string[] = [];
  for (const word of words) {
    const joined = lines.length > 0 ? `${lines.at(-1)} ${word}` : word;
    if (lines.length > 0 && pen.measureText(joined).width <= widest) lines[lines.length - 1] = joined;
    else lines.push(word);
  }
  return lines;
}

/** Centred on its point, and never wider than its ground. */
export function write(
  pen: Pen,
  text: string,
  x: number,
  y: number,
  size: number,
  face: string,
  color: string,
  spacing = 0,
): void {
  pen.font = `${size}px ${face}, sans-serif`;
  pen.letterSpacing = `${spacing}px`;
  pen.fillStyle = color;
  pen.textAlign = "center";
  pen.textBaseline = "middle";
  pen.fillText(text, x + spacing / 2, y, 1.84 * x);
  pen.letterSpacing = "0px";
}

/** The family's slant of 45 degrees, as broad quiet bands. */
function slants(pen: Pen, width: number, height: number, color: string): void {
  pen.fillStyle = color;
  for (let x = -height; x < width; x += height * 0.85) {
    pen.beginPath();
    pen.moveTo(x, height);
    pen.lineTo(x + 0.3 * height, height);
    pen.lineTo(x + 1.3 * height, 0);
    pen.lineTo(x + height, 0);
    pen.fill();
  }
}
