// Titles stand on two lines that are as even as their words allow.

import { textWidth } from "../common/text-fit";

/** Of a text; any unit, but the same for every line. */
type Measure = (text: string) => unknown;

interface FittedTitle {
  title: string;
  lines: readonly string[];
  /** Pixels, as all lengths here. */
  baseFontSize: number;
  fontSize: number;
  availableWidth: number;
  widestLine: number;
}

const DEFAULT_MIN_FONT_SIZE = 48;
const DEFAULT_HORIZONTAL_INSET = 20;

export function splitTitleByMeasure(text: unknown, measure: Measure = ({ length }) => length): string[] {
  const words = wordsOf(text);
  if (words.length < 2) return words;
  let best = { lines: [] as string[], widest: Number.POSITIVE_INFINITY, difference: 0 };
  for (let breakAt = 1; breakAt < words.length; breakAt++) {
    const lines = [words.slice(0, breakAt).join(" "), words.slice(breakAt).join(" ")];
    const [first, second] = lines.map((line) => Number(measure(line)) || 0) as [number, number];
    const split = { lines, widest: Math.max(first, second), difference: Math.abs(first - second) };
    const isAsWide = split.widest === best.widest;
    if (split.widest < best.widest || (isAsWide && split.difference < best.difference)) best = split;
  }
  return best.lines;
}

export function fittedFontSize({
  availableWidth,
  baseFontSize,
  widestLine,
  minimumFontSize = DEFAULT_MIN_FONT_SIZE,
}: {
  availableWidth: unknown;
  baseFontSize: unknown;
  widestLine: unknown;
  minimumFontSize?: unknown;
}): number {
  const [available, base, widest] = [availableWidth, baseFontSize, widestLine].map(lengthIn) as [
    number,
    number,
    number,
  ];
  if (!available || !base || !widest) return base;
  return Math.max(base * Math.min(1, available / widest), Math.min(base, Number(minimumFontSize) || 0));
}

/** Null, and nothing changed, for anything but an element. */
export function fitOpeningTrackTitle(
  element: unknown,
  title: unknown,
  {
    horizontalInset = DEFAULT_HORIZONTAL_INSET,
    minimumFontSize = DEFAULT_MIN_FONT_SIZE,
  }: { horizontalInset?: number; minimumFontSize?: number } = {},
): FittedTitle | null {
  if (typeof HTMLElement === "undefined" || !(element instanceof HTMLElement)) return null;
  // The style sheet's own size counts, not that of the title before.
  element.style.fontSize = "";
  const { fontSize: baseSize, letterSpacing } = getComputedStyle(element);
  const baseFontSize = Number.parseFloat(baseSize) || 0;
  // Nothing follows the last letter.
  const measure = (text: string) => textWidth(element, text) - (Number.parseFloat(letterSpacing) || 0);
  const lines = splitTitleByMeasure(title, measure);
  const widest = Math.max(0, ...lines.map(measure));
  const availableWidth = Math.max(0, element.clientWidth - 2 * lengthIn(horizontalInset));
  const fontSize = fittedFontSize({ availableWidth, baseFontSize, widestLine: widest, minimumFontSize });
  element.replaceChildren(
    ...lines.map((line) => Object.assign(document.createElement("span"), { textContent: line })),
  );
  element.style.fontSize = `${fontSize.toFixed(3)}px`;
  const widestLine = baseFontSize > 0 ? (widest * fontSize) / baseFontSize : widest;
  return Object.freeze({
    title: wordsOf(title).join(" "),
    lines: Object.freeze(lines),
    baseFontSize,
    fontSize,
    availableWidth,
    widestLine,
  });
}

function wordsOf(text: unknown): string[] {
  return String(text ?? "")
    .split(/\s+/)
    .filter(Boolean);
}

function lengthIn(value: unknown): number {
  return Math.max(0, Number(value) || 0);
}
