// The title's lines: how large they are, where they stand, and when each letter comes. Letters are outlines, from which solid bodies
// are made.

import { splitTitleByMeasure } from "../../js/intro/title-layout";
import { loadJson } from "../intro/load-json";
import type { IntroModel } from "../intro/model";
import { WIDTH } from "../intro/plane";

/** Lengths in thousandths of the type size, from the pen's place on the baseline; y points up. */
interface GlyphOutline {
  path: string;
  /** Left, bottom, right and top. A blank has none. */
  bounds: Bounds | null;
  advance: number;
}
interface OutlineFont {
  glyphs: Record<string, GlyphOutline>;
}
type Bounds = [left: number, bottom: number, right: number, top: number];

interface OutlineLayout {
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

// The first letter of a line comes at `start`, and its last one so many `seconds` later.

/** `scale` is in pixels for each unit of the letters. */
const TITLE = { scale: 87 / 800, top: 412, width: 1040, depth: 18, lineHeight: 102 };
/** As low as the letters of the upper line may stand. Accents above them would push them into the lower one. */
const LOWEST_BASE = 495;
const TITLE_COMES = { start: 0.646, seconds: 0.42, nextLine: 0.107 };
/** A single word stands between the places of two lines. */
const WORD_TOP = 456;
const SMALL = { depth: 8, seconds: 0.3 };
/** Of the sign that all lines make up together. */
export const SIGN_TOP = 343;
const SUBTITLE = { ...SMALL, y: SIGN_TOP, width: 850, height: 32, start: 0.749 };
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
  const scale = Math.min(TITLE.scale, TITLE.width / Math.max(...lines.map((line) => sizeOf(line)[0])));
  const title = lines.map((line, row) => {
    let y = lines.length === 1 ? WORD_TOP : TITLE.top + TITLE.lineHeight * row;
    if (row < lines.length - 1) y = Math.min(y, LOWEST_BASE - line.bounds[3] * scale);
    const start = TITLE_COMES.start + TITLE_COMES.nextLine * row;
    return definition(line, scale, { y, depth: TITLE.depth, start, seconds: TITLE_COMES.seconds });
  });
  const small = [
    [series.name, SUBTITLE],
    [String(event.year), YEAR],
  ] as const;
  return [...title, ...small.flatMap(([text, place]) => smallLine(outlineText(text, regular), place))];
}

/** As large as its place allows, and none if nothing of it can be written. */
function smallLine(line: OutlineLayout, place: typeof SUBTITLE): OpeningDefinition[] {
  const [width, height] = sizeOf(line);
  const scale = Math.min(place.height / height, place.width / width);
  return line.glyphs.length > 0 ? [definition(line, scale, place)] : [];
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
