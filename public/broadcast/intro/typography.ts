// How the film writes and draws on flat surfaces, and the outlines that its solid letters are made from.

import { facesOf, type IntroFamily, OF_FILM } from "../../css/typefaces.mjs";
import { splitTitleByMeasure } from "../../js/intro/title-layout";
import { loadJson } from "./load-json";
import type { IntroModel } from "./model";
import { WIDTH } from "./plane";

export type { IntroFamily };
export type Surface = CanvasRenderingContext2D;

let fontsPromise: Promise<void> | undefined;

/** Once for each page. Pages stay open for days, so what failed is tried again the next time. */
export function loadFonts(): Promise<void> {
  fontsPromise ??= loadFamilies().catch((error) => {
    fontsPromise = undefined;
    throw error;
  });
  return fontsPromise;
}

async function loadFamilies(): Promise<void> {
  const faces = facesOf(OF_FILM).map(
    ({ family, source, ...descriptors }) => new FontFace(family, source, descriptors),
  );
  const loaded = await Promise.all(faces.map((face) => face.load()));
  for (const face of loaded) document.fonts.add(face);
}

export function canvas(width: number, height: number): Surface {
  const element = Object.assign(document.createElement("canvas"), { width, height });
  // Painted once, and then read: on the graphics card it would only take room there.
  return element.getContext("2d", { willReadFrequently: true })!;
}

export interface TextOptions {
  x?: number;
  /** The baseline. */
  y?: number;
  /** A longer text is drawn narrower, and as high as any other. */
  width: number;
  size?: number;
  family?: IntroFamily;
  color?: string;
  align?: "left" | "center" | "right";
  /** Between the letters; may be negative. */
  spacing?: number;
}

/** Answers the width that the text took. */
export function fittedText(
  surface: Surface,
  text: string,
  {
    x = 0,
    y = 0,
    width,
    size = 40,
    family = "IntroRegular",
    color = "#fff",
    align = "left",
    spacing = 0,
  }: TextOptions,
): number {
  surface.save();
  surface.font = `${size}px ${family}`;
  surface.textAlign = "left";
  surface.fillStyle = color;
  const letters = [...text];
  // Letters that are set one by one keep their distance, also where a pair of them would move together.
  if (spacing !== 0) surface.fontKerning = "none";
  const natural = surface.measureText(text).width + spacing * Math.max(0, letters.length - 1);
  const squeeze = Math.min(1, width / Math.max(1, natural));
  const drawn = natural * squeeze;
  surface.translate(x - drawn * { left: 0, center: 0.5, right: 1 }[align], y);
  surface.scale(squeeze, 1);
  if (spacing === 0) surface.fillText(text, 0, 0);
  else {
    let pen = 0;
    for (const letter of letters) {
      surface.fillText(letter, pen, 0);
      pen += surface.measureText(letter).width + spacing;
    }
  }
  surface.restore();
  return drawn;
}

/** Decoded, and fit for surfaces and textures. */
export async function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous";
  image.src = url;
  await image.decode();
  return image;
}

/** As large as the box allows, in its middle. */
export function containImage(
  surface: Surface,
  image: HTMLImageElement,
  x: number,
  y: number,
  width: number,
  height: number,
): void {
  const scale = Math.min(width / image.naturalWidth, height / image.naturalHeight);
  const [drawnWidth, drawnHeight] = [image.naturalWidth * scale, image.naturalHeight * scale];
  surface.drawImage(
    image,
    x + (width - drawnWidth) / 2,
    y + (height - drawnHeight) / 2,
    drawnWidth,
    drawnHeight,
  );
}

// ---- Outlines

/** Lengths in thousandths of the type size, from the pen's place on the baseline; y points up. */
export interface GlyphOutline {
  path: string;
  /** Left, bottom, right and top. A blank has none. */
  bounds: Bounds | null;
  advance: number;
}
export interface OutlineFont {
  glyphs: Record<string, GlyphOutline>;
}
type Bounds = [left: number, bottom: number, right: number, top: number];

export interface OutlineLayout {
  text: string;
  bounds: Bounds;
  /** Those with ink; `x` is where the pen stands. */
  glyphs: { char: string; path: string; x: number; bounds: Bounds }[];
}

/** One line of the title: where its ink goes on the plane, the second at which each letter comes, and how thick the letters are. */
export type OpeningDefinition = [
  layout: OutlineLayout,
  rectangle: [x: number, y: number, width: number, height: number],
  reveals: number[],
  depth: number,
];

/** `scale` is in pixels for each unit of the letters, `capitals` are as high as round ones. */
const TITLE = { scale: 87 / 800, width: 1040, depth: 18, lineHeight: 102, capitals: 760 };
/** A single word has the room of two lines to itself. */
const WORD = { height: 157, middle: 506 };
const SMALL = { depth: 8, seconds: 0.3 };
const SUBTITLE = { ...SMALL, y: 343, width: 850, height: 32, start: 0.749 };
/** How many times as long as high. Anything longer goes on two lines, or nobody could read it. */
const LONGEST_SUBTITLE = 34;
const SUBTITLE_PAIR = [327, 362].map((y) => ({ ...SUBTITLE, y, width: TITLE.width, height: 25 }));
const YEAR = { ...SMALL, y: 638, width: 192, height: 43, start: 0.866 };

let outlinesPromise: Promise<[black: OutlineFont, regular: OutlineFont]> | undefined;

function loadOutlines(): Promise<[OutlineFont, OutlineFont]> {
  outlinesPromise ??= Promise.all([loadOutlineFont("black"), loadOutlineFont("regular")]).catch((error) => {
    outlinesPromise = undefined;
    throw error;
  });
  return outlinesPromise;
}

function loadOutlineFont(cut: string): Promise<OutlineFont> {
  return loadJson(`/broadcast/intro/assets/font-${cut}.json`);
}

/** A letter that nobody has drawn is written as a plain one, or not at all. */
function drawnLetters(text: string, { glyphs }: OutlineFont): [char: string, outline: GlyphOutline][] {
  return [...text.normalize("NFC")].flatMap((char) => {
    const letter = glyphs[char] ? [char] : [...char.normalize("NFKD")];
    return letter.flatMap((each) => (glyphs[each] ? [[each, glyphs[each]] as [string, GlyphOutline]] : []));
  });
}

export function outlineText(text: string, font: OutlineFont): OutlineLayout {
  const layout: OutlineLayout = { text, bounds: [Infinity, Infinity, -Infinity, -Infinity], glyphs: [] };
  let x = 0;
  for (const [char, { path, bounds, advance }] of drawnLetters(text, font)) {
    if (path && bounds) {
      const placed: Bounds = [bounds[0] + x, bounds[1], bounds[2] + x, bounds[3]];
      layout.glyphs.push({ char, path, x, bounds: placed });
      layout.bounds = layout.bounds.map((edge, i) =>
        i < 2 ? Math.min(edge, placed[i]!) : Math.max(edge, placed[i]!),
      ) as Bounds;
    }
    x += advance;
  }
  return layout;
}

/** From top to bottom: the title's lines, the series, the year. */
export async function openingDefinitions({ series, event }: IntroModel): Promise<OpeningDefinition[]> {
  const [black, regular] = await loadOutlines();
  const advanceOf = (text: string) =>
    drawnLetters(text, black).reduce((sum, [, { advance }]) => sum + advance, 0);
  const lines = splitTitleByMeasure(event.title.toUpperCase(), advanceOf)
    .map((line) => outlineText(line, black))
    .filter(({ glyphs }) => glyphs.length > 0);
  const isWord = lines.length === 1;
  const largest = isWord ? WORD.height / sizeOf(lines[0]!)[1] : TITLE.scale;
  const scale = Math.min(largest, TITLE.width / Math.max(...lines.map((line) => sizeOf(line)[0])));
  // Smaller lines move together, about the same middle.
  const missing = 1 - scale / TITLE.scale;
  const lineHeight = TITLE.lineHeight * (1 - 0.7 * missing);
  const top = 412 + missing * TITLE.capitals * TITLE.scale * 0.5 + (TITLE.lineHeight - lineHeight) / 2;
  const title = lines.map((line, row) => {
    // Accents on the upper line stand out above it, or its letters would sink into the lower one.
    const accents = row < lines.length - 1 ? Math.max(0, line.bounds[3] - TITLE.capitals) * scale : 0;
    const y = isWord ? WORD.middle - (sizeOf(line)[1] * scale) / 2 : top + lineHeight * row - accents;
    return definition(line, scale, { y, depth: TITLE.depth, start: 0.646 + 0.107 * row, seconds: 0.42 });
  });
  const name = outlineText(series.name, regular);
  const isLong = sizeOf(name)[0] > LONGEST_SUBTITLE * sizeOf(name)[1];
  const names = isLong ? splitTitleByMeasure(series.name).map((line) => outlineText(line, regular)) : [name];
  const year = outlineText(String(event.year), regular);
  return [...title, ...smallLines(names, isLong ? SUBTITLE_PAIR : [SUBTITLE]), ...smallLines([year], [YEAR])];
}

/** All in the size in which each of them fits its place. */
function smallLines(lines: OutlineLayout[], places: readonly (typeof SUBTITLE)[]): OpeningDefinition[] {
  const scales = lines.map((line, i) => {
    const [width, height] = sizeOf(line);
    return Math.min(places[i]!.height / height, places[i]!.width / width);
  });
  return lines
    .map((line, i) => definition(line, Math.min(...scales), places[i]!))
    .filter(([{ glyphs }]) => glyphs.length > 0);
}

function definition(
  line: OutlineLayout,
  scale: number,
  { y, depth, start, seconds }: { y: number; depth: number; start: number; seconds: number },
): OpeningDefinition {
  const [width, height] = sizeOf(line).map((length) => length * scale) as [number, number];
  const last = Math.max(1, line.glyphs.length - 1);
  const reveals = line.glyphs.map((_, i) => start + (seconds * i) / last);
  return [line, [(WIDTH - width) / 2, y, width, height], reveals, depth];
}

function sizeOf({ bounds: [left, bottom, right, top] }: OutlineLayout): [width: number, height: number] {
  return [right - left, top - bottom];
}
