// What the stage shows of the event: the screen behind the drivers, the panels around it, and the numbers on their steps.

import type { CanvasTexture } from "three";
import type { Pen } from "../../js/scene/paint";
import { canvasMap } from "./materials";
import {
  drawLogo,
  EVENT_SCREEN,
  FASCIA,
  FRONT_LOGO,
  MOTTO,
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

export const TEXT = "#d4d3d8";
export const YEAR_TEXT = "#8b8996";
const GROUND = "#131b22";
export const STEP_RED = "#b21129";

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

export function fasciaMap(logo: Logo): CanvasTexture {
  return panelMap(FASCIA, (pen) => {
    const { width } = ground(pen, FASCIA);
    write(pen, "LIVE FROM THE PODIUM", width / 2, 184, 22, "PodiumSemi", YEAR_TEXT);
    drawLogo(pen, logo, FASCIA, 0.33, 0.55);
  });
}

export function frontLogoMap(logo: Logo): CanvasTexture {
  return panelMap(FRONT_LOGO, (pen) => {
    ground(pen, FRONT_LOGO);
    drawLogo(pen, logo, FRONT_LOGO, 0.5, 0.8);
  });
}

export function mottoMap(): CanvasTexture {
  return panelMap(MOTTO, (pen) => {
    const { width, height } = ground(pen, MOTTO, "#151c23");
    write(pen, "SEE YOU AT THE NEXT RACE", width / 2, height / 2, 64, "PodiumSemi", TEXT);
  });
}

/** Logo, series and year, one below the other. */
export function seriesSideMap(name: string, year: string, logo: Logo): CanvasTexture {
  return panelMap(SERIES_SIDE, (pen) => {
    const { width, height } = ground(pen, SERIES_SIDE);
    const words = name.split(/\s+/).filter(Boolean);
    const widest = 0.86 * width;
    let [size, lines] = [76, [] as string[]];
    do {
      size -= 2;
      pen.font = `${size}px PodiumRegular, sans-serif`;
      lines = wrap(pen, words, widest);
    } while (size > 24 && lines.length * size * 1.3 > 0.48 * height);
    for (const [i, line] of lines.entries()) {
      const y = 0.56 * height + (i - (lines.length - 1) / 2) * size * 1.3;
      write(pen, line, width / 2, y, size, "PodiumRegular", TEXT);
    }
    write(pen, year, width / 2, 0.9 * height, 64, "PodiumRegular", YEAR_TEXT);
    drawLogo(pen, logo, SERIES_SIDE, 0.18, 0.18);
  });
}

export function stepNumber(rank: number, height: number): CanvasTexture {
  const plan: PanelPlan = {
    canvas: { width: 256, height: 192 },
    panel: { width: 1.9, height: 0.83 * height },
  };
  return panelMap(plan, (pen) => {
    const { width, height: tall } = ground(pen, plan, STEP_RED);
    write(pen, String(rank), width / 2, tall / 2, 170, "PodiumSemi", TEXT);
  });
}

function panelMap({ canvas }: PanelPlan, paint: (pen: Pen) => void): CanvasTexture {
  return canvasMap(canvas.width, canvas.height, paint);
}

/** Whatever was there before is gone. Returns the size of the panel in the pen's new units. */
export function ground(pen: Pen, plan: PanelPlan, color = GROUND): Size {
  const size = unstretch(pen, plan);
  pen.fillStyle = color;
  pen.fillRect(0, 0, size.width, size.height);
  return size;
}

/** As many words to a line as have room. */
export function wrap(pen: Pen, words: readonly string[], widest: number): string[] {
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
