// Sets what is written on the cars: the words that Blender prints on them, and the digits that the host paints later.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname } from "node:path";
import { chromium } from "playwright-core";
import { DIGITS } from "../../desktop/host/cars/digits";
import { writePng } from "../../desktop/host/cars/png";
import { findBrowser } from "../setup.mjs";

// Nobody's trade marks: words that every paddock knows.
const WORDS: Record<string, string> = {
  tarvel: `<i style="font-stretch: 125%">TARVEL</i>`,
  timing: `<span style="font-stretch: 110%">LIVE TIMING</span>`,
  slipstream: `<i style="font-stretch: 100%; letter-spacing: -2px">SLIPSTREAM</i>`,
  hairpin: `<span style="font-stretch: 125%; font-weight: 700">hairpin</span>`,
  kerb: `<span class="plate" style="font-stretch: 90%">KERB</span>`,
  stickers: `<div class="stickers">
    <span class="plate">PIT WALL</span><i style="font-stretch: 118%">box box</i>
    <span style="font-stretch: 125%">KERB</span><span class="plate" style="border-radius: 40px">hairpin</span>
    <i style="font-stretch: 100%">SLIPSTREAM</i></div>`,
};

const face = (style: string) =>
  `url(data:font/woff2;base64,${readFileSync(
    createRequire(import.meta.url).resolve(
      `@fontsource-variable/mona-sans/files/mona-sans-latin-wdth-${style}.woff2`,
    ),
  ).toString("base64")})`;
const LOOK = `<style>
  @font-face { font-family: Car; src: ${face("normal")}; font-stretch: 75% 125%; font-weight: 200 900; }
  @font-face { font-family: Car; src: ${face("italic")}; font-stretch: 75% 125%; font-weight: 200 900; font-style: italic; }
  body { margin: 0; background: #000; color: #fff; font: 900 92px / 1 Car; }
  .word { display: table; margin-bottom: 12px; padding: 4px 8px; white-space: nowrap; }
    .word .plate { display: inline-block; padding: 4px 18px; background: #fff; color: #000; }
  .stickers { display: grid; gap: 14px; justify-items: start; font-size: 52px; }
</style>`;

export async function setLettering(workshopFolder: string, digitsFile: string): Promise<void> {
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
  try {
    const page = await browser.newPage({ viewport: { width: 1024, height: 1024 } });
    await page.setContent(
      LOOK +
        Object.entries(WORDS)
          .map(([name, word]) => `<div class="word" id="${name}">${word}</div>`)
          .join(""),
    );
    await page.evaluate(() => document.fonts.ready);
    const places = await page.locator(".word").evaluateAll((words) =>
      words.map((word) => {
        const { left, top, width, height } = word.getBoundingClientRect();
        return [word.id, { left, top, width, height }];
      }),
    );
    await page.screenshot({ path: `${workshopFolder}/lettering.png` });
    writeFileSync(
      `${workshopFolder}/lettering.json`,
      `${JSON.stringify({ size: 1024, words: Object.fromEntries(places) }, null, 2)}\n`,
    );

    await page.setContent(`${LOOK}<canvas></canvas>`);
    await page.evaluate(() => document.fonts.load("900 10px Car"));
    const ink = await page.evaluate(drawDigits, DIGITS);
    mkdirSync(dirname(digitsFile), { recursive: true });
    writeFileSync(digitsFile, writePng(distances(ink), { level: 9 }));
  } finally {
    await browser.close();
  }
}

const FINER = 2;

/** In the page. Answers 1 for ink and 0 for none, row by row, at twice the size. */
function drawDigits({ width, height, top, capHeight }: typeof DIGITS): number[] {
  const canvas = document.querySelector("canvas")!;
  canvas.width = width * 10 * 2;
  canvas.height = height * 2;
  const pen = canvas.getContext("2d")!;
  pen.scale(2, 2);
  pen.textAlign = "center";
  pen.fillStyle = "#fff";
  // The face's capitals are 0.729 of its size high.
  pen.font = `900 ${capHeight / 0.729}px Car`;
  pen.fontStretch = "semi-condensed";
  for (let digit = 0; digit < 10; digit++) {
    pen.fillText(String(digit), (digit + 0.5) * width, top + capHeight, width);
  }
  const { data } = pen.getImageData(0, 0, canvas.width, canvas.height);
  return Array.from({ length: data.length / 4 }, (_, at) => (data[at * 4 + 3]! > 127 ? 1 : 0));
}

/** Distance to the digit's edge instead of its ink: sharp at any size, and an outline costs nothing. */
function distances(ink: readonly number[]) {
  const width = DIGITS.width * 10;
  const { height, reach } = DIGITS;
  const data = new Uint8Array(width * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // The neighbours' ink does not count.
      const cell = Math.floor(x / DIGITS.width) * DIGITS.width * FINER;
      const isInCell = (at: number) => at >= cell && at < cell + DIGITS.width * FINER;
      const inkAt = (px: number, py: number) => (isInCell(px) && ink[py * width * FINER + px]) || 0;
      const own = inkAt(x * FINER, y * FINER);
      let nearest: number = reach;
      for (let dy = -reach * FINER; dy <= reach * FINER; dy++) {
        for (let dx = -reach * FINER; dx <= reach * FINER; dx++) {
          if (inkAt(x * FINER + dx, y * FINER + dy) === own) continue;
          nearest = Math.min(nearest, Math.hypot(dx, dy) / FINER);
        }
      }
      data[y * width + x] = Math.round(127.5 + ((own ? nearest : -nearest) / reach) * 127.5);
    }
  }
  return { width, height, channels: 1, data };
}
