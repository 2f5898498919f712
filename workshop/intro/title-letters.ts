// Writes the letters of the film's title as outlines, since solid letters can't be made from a typeface that is only drawn:
// node workshop/run.mjs workshop/intro/title-letters.ts
// Capitals are 750 units high. A letter comes as one shape, so that its solid has no walls inside.
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";

interface Point {
  x: number;
  y: number;
  add(other: Point): Point;
  multiply(factor: number): Point;
  isZero(): boolean;
}
interface Curve {
  point1: Point;
  handle1: Point;
  handle2: Point;
  point2: Point;
}
interface Shape {
  children?: Shape[];
  curves: Curve[];
  bounds: { left: number; top: number; right: number; bottom: number };
  unite(): Shape;
  scale(x: number, y: number, middle: Point): void;
  reorient(nonZero: boolean, clockwise: boolean): void;
}
interface Glyph {
  index: number;
  advanceWidth: number;
  getMetrics(): { yMax: number };
  getPath(x: number, y: number, size: number): { toPathData(decimals: number): string };
}
interface Font {
  unitsPerEm: number;
  charToGlyph(letter: string): Glyph;
}

const require = createRequire(import.meta.url);
const subsetFont: (file: Buffer, text: string, options: object) => Promise<Buffer> = require("subset-font");
const { parse }: { parse(file: ArrayBuffer): Font } = require("opentype.js");
const paper = require("paper/dist/paper-core");

const TARGET = "public/broadcast/intro/assets";
const CAPITALS = 750;
const FACE = dirname(require.resolve("@fontsource-variable/mona-sans/package.json"));
/** The typeface comes in two files. What the first one lacks stands in the second. */
const FILES = ["latin", "latin-ext"].map((name) =>
  readFileSync(join(FACE, "files", `mona-sans-${name}-wdth-normal.woff2`)),
);
/** In small sizes, letters with thin lines need air between them. */
const CUTS = {
  "font-black.json": { axes: { wdth: 125, wght: 900 }, spacing: 0, blank: 200 },
  "font-regular.json": { axes: { wdth: 125, wght: 400 }, spacing: 70, blank: 260 },
};

const LETTERS = [
  ...range(0x20, 0x7e),
  ...range(0xa1, 0x17f),
  ...range(0x218, 0x21b),
  ..."–—‘’“”•…€™ẞ",
].filter((letter) => letter !== "\u00ad");

paper.setup(new paper.Size(1, 1));
mkdirSync(TARGET, { recursive: true });
for (const [file, { axes, ...widths }] of Object.entries(CUTS)) {
  const fonts = await Promise.all(FILES.map((each) => cutOf(each, axes)));
  const scale = CAPITALS / fonts[0]!.charToGlyph("H").getMetrics().yMax;
  const glyphs = Object.fromEntries(
    LETTERS.flatMap((letter) => {
      const font = fonts.find((each) => each.charToGlyph(letter).index > 0);
      return font ? [[letter, outlineOf(font, letter, scale, widths)]] : [];
    }),
  );
  writeFileSync(join(TARGET, file), JSON.stringify({ units: 1000, glyphs }) + "\n");
  console.log(file, Object.keys(glyphs).length, "letters");
}
copyFileSync(join(FACE, "LICENSE"), join(TARGET, "font-LICENSE.txt"));

async function cutOf(file: Buffer, variationAxes: object): Promise<Font> {
  const cut = await subsetFont(file, LETTERS.join(""), { targetFormat: "truetype", variationAxes });
  return parse(new Uint8Array(cut).buffer);
}

function outlineOf(
  font: Font,
  letter: string,
  scale: number,
  { spacing, blank }: { spacing: number; blank: number },
): object {
  const glyph = font.charToGlyph(letter);
  const pathData = glyph.getPath(0, 0, font.unitsPerEm).toPathData(3);
  if (!pathData) return { path: "", bounds: null, advance: blank };
  const shape: Shape = new paper.CompoundPath({ pathData, fillRule: "nonzero" }).unite();
  shape.scale(scale, -scale, new paper.Point(0, 0));
  shape.reorient(true, false);
  const { left, top, right, bottom } = shape.bounds;
  return {
    path: (shape.children ?? [shape]).map(pathOf).join(""),
    bounds: [left, top, right, bottom].map(Math.round),
    advance: Math.round(glyph.advanceWidth * scale + spacing),
  };
}

function pathOf({ curves }: Shape): string {
  const at = ({ x, y }: Point) => `${Number(x.toFixed(1))} ${Number(y.toFixed(1))}`;
  const steps = curves.map(({ point1, handle1, handle2, point2 }) =>
    // The typeface is drawn with one control point for each curve, and so the two that it has become here say the same.
    handle1.isZero() && handle2.isZero()
      ? `L${at(point2)}`
      : `Q${at(point1.add(handle1.multiply(1.5)))} ${at(point2)}`,
  );
  return `M${at(curves[0]!.point1)}${steps.join("")}Z`;
}

function range(first: number, last: number): string[] {
  return Array.from({ length: last - first + 1 }, (_, i) => String.fromCodePoint(first + i));
}
