// What the stage shows of the event: the screen behind the drivers, the panels around it, and the numbers on their steps.

import type { CanvasTexture } from "three";
import type { Pen } from "../../js/scene/paint";
import { canvasMap } from "./materials";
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
const GROUND = "#131b22";
const STEP_RED = "#b21129";

export function eventScreen({ title, country, track, year }: ScreenTexts): CanvasTexture {
  const { canvas } = EVENT_SCREEN;
  return canvasMap(canvas.width, canvas.height, (pen, width, height) => {
    const ground = pen.createLinearGradient(0, 0, width, height);
    ground.addColorStop(0, "#22303a");
    ground.addColorStop(1, "#0b1016");
    pen.fillStyle = ground;
    pen.fillRect(0, 0, width, height);
    pen.strokeStyle = "#3e4a53";
    pen.beginPath();
    for (let x = -700; x < width; x += 140) {
      pen.moveTo(x, 0);
      pen.lineTo(x + 800, height);
    }
    pen.stroke();
    pen.fillStyle = STEP_RED;
    pen.fillRect((width - 144) / 2, 774, 144, 4);

    const { width: across } = unstretch(pen, EVENT_SCREEN);
    pen.textAlign = "center";
    for (const [text, y, font, color] of [
      [title, 465, "160px PodiumEvent", TEXT],
      [country, 625, "88px PodiumSemi", TEXT],
      [[track, year].filter(Boolean).join(" · "), 725, "52px PodiumRegular", YEAR_TEXT],
      ["PODIUM CEREMONY", 845, "34px PodiumSemi", YEAR_TEXT],
    ] as const) {
      pen.font = `${font}, sans-serif`;
      pen.fillStyle = color;
      pen.fillText(text, across / 2, y, 0.9 * across);
    }
  });
}

export interface Branding {
  brandLogo: Logo;
  seriesLogo: Logo;
  seriesName: string;
  /** Empty where it isn't known. */
  year: string;
}

export function paintFascia(pen: Pen, { brandLogo }: Pick<Branding, "brandLogo">): void {
  fill(pen, FASCIA);
  // The screen covers its lower edge.
  drawLogo(pen, brandLogo, FASCIA, 0.3, 0.4);
  const { width, height } = unstretch(pen, FASCIA);
  write(pen, "LIVE FROM THE PODIUM", width / 2, 0.64 * height, 0.13 * height, "PodiumSemi", YEAR_TEXT, 9);
}

export function paintFront(pen: Pen, { brandLogo }: Pick<Branding, "brandLogo">): void {
  fill(pen, FRONT_LOGO);
  drawLogo(pen, brandLogo, FRONT_LOGO, 0.5, 0.72);
}

/** Logo, series and year, one below the other. */
export function paintSeriesSide(
  pen: Pen,
  { seriesLogo, seriesName, year }: Omit<Branding, "brandLogo">,
): void {
  fill(pen, SERIES_SIDE);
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
    .split(/(?<=\s)[-–—](?=\s)/);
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
    canvas: { width: 256, height: 192 },
    panel: { width: 1.9, height: 0.83 * height },
  };
  return picture(plan, (pen, { width, height: tall }) => {
    pen.fillStyle = STEP_RED;
    pen.fillRect(0, 0, width, tall);
    write(pen, String(rank), width / 2, tall / 2, 170, "PodiumSemi", TEXT);
  });
}

export function picture(plan: PanelPlan, paint: (pen: Pen, size: Size) => void): CanvasTexture {
  return canvasMap(plan.canvas.width, plan.canvas.height, (pen) => paint(pen, unstretch(pen, plan)));
}

function fill(pen: Pen, { canvas }: PanelPlan): void {
  pen.setTransform(1, 0, 0, 1, 0, 0);
  pen.fillStyle = GROUND;
  pen.fillRect(0, 0, canvas.width, canvas.height);
}

/** The largest letters in which all lines have room. */
function fitBlocks(
  pen: Pen,
  blocks: readonly string[][],
  width: number,
  height: number,
): { size: number; blocks: string[][] } {
  const widest = 0.8 * width;
  let wrapped: string[][] = [];
  for (let size = 76; size >= 28; size -= 2) {
    pen.font = `${size}px PodiumRegular, sans-serif`;
    wrapped = blocks.map((words) => wrap(pen, words, widest));
    const lines = wrapped.flat();
    const fits = lines.every((line) => line.length > 2 && pen.measureText(line).width <= widest);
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

/** Smaller where it would be wider than that, but never too small to be read. */
export function writeFitted(
  pen: Pen,
  text: string,
  { x, y, widest }: { x: number; y: number; widest: number },
  largest: number,
  face: string,
  color: string,
  spacing: number,
): void {
  const widthAt = (size: number) => {
    pen.font = `${size}px ${face}, sans-serif`;
    return pen.measureText(text).width + spacing * (text.length - 1);
  };
  let size = largest;
  while (size > 13 && widthAt(size) > widest) size--;
  write(pen, text, x, y, size, face, color, spacing);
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
