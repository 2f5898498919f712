// What the columns show may change all at once: codes become names, gaps become tyre ages. A slanted edge then wipes the old
// texts away and uncovers the new ones, from the first row to the last.

import { rowParts } from "./dom";
import { prefersStillness } from "./row-motion";

const WIPE_MS = 320;
const NEXT_ROW_MS = 12;
/** Position and flag stay. The style sheet begins the cover there too. */
const COLUMNS_PX = 78;
const COPIED = [
  // All in one they read empty as soon as a face has a setting of its own.
  "fontFamily",
  "fontSize",
  "fontWeight",
  "fontStretch",
  "fontKerning",
  "lineHeight",
  "letterSpacing",
  "wordSpacing",
  "color",
  "opacity",
  "textAlign",
  "transform",
  "transformOrigin",
  "webkitMaskImage",
  "overflow",
  "visibility",
] as const;

/** By car, what its columns showed when they were last drawn. */
const looks = new Map<number, string>();
const covers = new WeakMap<HTMLElement, HTMLElement>();

/**
 * Keeps the old texts over every row whose look changes. Call it before anything of the new look is written; what it gives
 * uncovers that.
 */
export function coverChanges(
  rows: readonly { carIdx: number; element: HTMLElement | undefined; look: string }[],
  isSeen: boolean,
): () => void {
  const changed = rows.flatMap(({ carIdx, element, look }) => {
    const before = looks.get(carIdx);
    looks.set(carIdx, look);
    return element && before !== undefined && before !== look ? [element] : [];
  });
  if (!isSeen || changed.length === 0 || prefersStillness()) return () => {};
  // All reads before all writes, so that the page is laid out once.
  const drawn = changed.map((element) => ({ element, cover: coverOf(element) }));
  for (const { element, cover } of drawn) {
    covers.get(element)?.remove();
    covers.set(element, cover);
    element.append(cover);
  }
  return () => {
    for (const [at, { cover }] of drawn.entries()) wipe(cover, at * NEXT_ROW_MS);
  };
}

/** What is still being wiped away belongs to a race that is no longer shown. */
export function dropCovers(): void {
  for (const cover of document.querySelectorAll(".row__before")) cover.remove();
}

function coverOf(row: HTMLElement): HTMLElement {
  const cover = document.createElement("div");
  cover.className = "row__before";
  cover.ariaHidden = "true";
  const { code, gap, tyre } = rowParts(row);
  for (const cell of [code, gap, tyre]) {
    if (cell.offsetWidth === 0) continue;
    const copy = document.createElement("div");
    copy.append(...[...cell.childNodes].map((node) => node.cloneNode(true)));
    const style = getComputedStyle(cell);
    for (const name of COPIED) copy.style[name] = style[name];
    Object.assign(copy.style, {
      left: `${cell.offsetLeft - COLUMNS_PX}px`,
      // The row may become lower meanwhile, as the header takes room for a title.
      top: `calc(50% + ${cell.offsetTop - row.offsetHeight / 2}px)`,
      width: `${cell.offsetWidth}px`,
      height: `${cell.offsetHeight}px`,
    });
    cover.append(copy);
  }
  return cover;
}

function wipe(cover: HTMLElement, delay: number): void {
  const { offsetWidth: width, offsetHeight: height } = cover;
  const from = (left: number) =>
    `polygon(${left}px 0, ${width + height}px 0, ${width + height}px 100%, ${left - height}px 100%)`;
  const animation = cover.animate([{ clipPath: from(0) }, { clipPath: from(width + height) }], {
    id: "change-over",
    duration: WIPE_MS,
    delay,
    easing: "cubic-bezier(.4,.1,.3,1)",
    fill: "both",
  });
  animation.onfinish = () => cover.remove();
}
