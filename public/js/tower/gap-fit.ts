// Keeps names and gaps apart. A row has 137 px for both: the name has what it needs, and the gap is narrowed to what is left. All of it is
// worked out from the faces' own widths, since asking the page for its layout here would cost a layout on every update.

import { widthIn } from "../common/text-fit";
import { rowParts } from "./dom";
import type { TowerRow } from "./state";

// What the style sheet draws with, in pixels; a change there belongs here too.
const NAME_FONT = '800 18.7px "Tarvel Name"';
const CLOCK_FONT = '800 18.4px "Tarvel Name"';
const LAP_LINE_FONT = '400 18.6px "Tarvel Number"';
const gapFont = (size: number) => `550 ${size}px "Tarvel Gap"`;

type GapKind = "numeric" | "fine" | "text";
const GAPS: Readonly<Record<GapKind, { size: number; tracking: number }>> = Object.freeze({
  numeric: { size: 20.8, tracking: 0 },
  fine: { size: 16.4, tracking: 0.35 },
  text: { size: 17.1, tracking: 0 },
});

const CODE_TRACKING = 1.15;
const TIGHT_CODE_TRACKING = 0.4;
/** What a row leaves for both after its position, flag and tyre. While there is no gap, the name has all of it. */
const NAME_AND_GAP_ROOM = 137;
/** Between the two. */
const CLEARANCE = 7;
/** Beside a gap. Longer names are narrowed. */
const NAME_ROOM = 87;

// Shares of their full width. Gaps and names that were narrowed further could not be read.
const TIGHTEST_FIT = 0.6;
const TIGHTEST_NAME_FIT = 0.65;

const HEADER_ROOM = 232;
const LABEL_TRACKING = 1;
const LABEL_WORD_SPACING = 1.2;

/** `fixedColumn`: the gaps have a column of their own, and every one keeps its full width. */
export function styleGaps(
  entries: readonly { row: HTMLElement; entry: TowerRow }[],
  { fixedColumn = false }: { fixedColumn?: boolean } = {},
): void {
  const words: HTMLElement[] = [];
  let wordFit = 1;
  for (const { row, entry } of entries) {
    const { code, gap } = rowParts(row);
    const name = code.textContent ?? "";
    const isNumeric = entry.gapIsNumeric === true;
    const isFine = isFineGap(entry.gap, isNumeric);
    gap.classList.toggle("gap--fine", isFine);
    fitName(code, name, entry.gap !== "");

    if (!entry.gap || fixedColumn || entry.gapCenter) {
      applyFit(gap, "--gap-fit", 1);
      continue;
    }
    const kind = isFine ? "fine" : isNumeric ? "numeric" : "text";
    const fit = gapFit(name, entry.gap, kind);
    if (kind === "text") {
      words.push(gap);
      wordFit = Math.min(wordFit, fit);
    } else {
      applyFit(gap, "--gap-fit", fit);
    }
  }
  // Words of one column in different widths would look like different typefaces.
  for (const gap of words) applyFit(gap, "--gap-fit", wordFit);
}

export function isFineGap(text: string, isNumeric: boolean): boolean {
  return isNumeric && text.length >= 6;
}

/** How far a gap must be narrowed to stand beside its name. */
export function gapFit(name: string, gap: string, kind: GapKind): number {
  const room = NAME_AND_GAP_ROOM - Math.min(NAME_ROOM, codeWidth(name)) - CLEARANCE;
  const width = gapWidth(gap, kind);
  return width > room ? Math.max(TIGHTEST_FIT, room / width) : 1;
}

export function codeWidth(name: string, tracking = CODE_TRACKING): number {
  return widthIn(NAME_FONT, name) + tracking * (name.length - 1);
}

export function gapWidth(text: string, kind: GapKind): number {
  const { size, tracking } = GAPS[kind];
  if (kind === "text") return widthIn(gapFont(size), text);
  return widthIn(gapFont(size), text.replace(/\d/g, "0")) + tracking * text.length;
}

/**
 * Narrows the header's label and clock when together they are wider than the tower. The clock has the width of its
 * widest digits: the line is centred, and would otherwise sway with every second.
 */
export function fitHeaderLine(line: HTMLElement): void {
  const label = line.firstChild;
  const clock = line.lastElementChild as HTMLElement | null;
  let fit = 1;
  if (label?.nodeType === Node.TEXT_NODE && clock?.classList.contains("cur") && clock === line.lastChild) {
    const text = label.textContent ?? "";
    const time = clock.textContent!.replace(/\d/g, "4");
    const clockWidth = widthIn(CLOCK_FONT, time) + LABEL_TRACKING * time.length;
    const wanted = `${Math.ceil(clockWidth)}px`;
    if (clock.style.width !== wanted) clock.style.width = wanted;
    const width =
      widthIn(LAP_LINE_FONT, text) + LABEL_TRACKING * text.length + LABEL_WORD_SPACING + clockWidth;
    if (width > HEADER_ROOM) fit = HEADER_ROOM / width;
  }
  line.classList.toggle("is-fitted", fit < 1);
  applyFit(line, "--lap-fit", fit);
}

/** Narrows a long name to its room, with its letters moved together. The style sheet cuts what does not fit even then. */
function fitName(cell: HTMLElement, name: string, hasGap: boolean): void {
  const room = hasGap ? NAME_ROOM : NAME_AND_GAP_ROOM;
  const isLong = codeWidth(name) > room;
  cell.classList.toggle("code--tight", isLong);
  cell.classList.toggle("code--alone", !hasGap);
  const fit = isLong ? room / codeWidth(name, TIGHT_CODE_TRACKING) : 1;
  applyFit(cell, "--name-fit", Math.max(TIGHTEST_NAME_FIT, fit));
}

function applyFit(
  element: HTMLElement,
  variable: "--gap-fit" | "--lap-fit" | "--name-fit",
  fit: number,
): void {
  const wanted = fit < 1 ? fit.toFixed(3) : "";
  if (element.style.getPropertyValue(variable) === wanted) return;
  if (wanted) element.style.setProperty(variable, wanted);
  else element.style.removeProperty(variable);
}

// Or the first names would be measured in a stand-in.
if (typeof document !== "undefined" && document.fonts) {
  for (const font of [NAME_FONT, CLOCK_FONT, gapFont(GAPS.numeric.size)]) {
    document.fonts.load(font).catch(() => {});
  }
}
