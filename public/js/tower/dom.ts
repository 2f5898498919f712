// One row of the tower: its element, and its filling. Rows are refilled several times a second, so nothing is written
// that already stands there: an unchanged row costs no style and no layout.

import { setClass, setText } from "../common/write";
import { setDriverFlag } from "../driver-flag";
import { tyreClass } from "./helpers";
import { driverByIdx, type TowerRow } from "./state";

const PENALTIES = Object.freeze({
  repair: { marker: "penalty--repair", notice: "Repair required" },
  slowdown: { marker: "penalty--slowdown", notice: "Slow down" },
  black: { marker: "", notice: "Black flag" },
});

/** The arrow's drawing box, in units and in pixels per unit. */
export const ARROW_BOX = Object.freeze({ width: 16, height: 12, scale: 3 });

interface RowParts {
  pos: HTMLElement;
  num: HTMLElement;
  icon: HTMLCanvasElement;
  flag: HTMLElement;
  code: HTMLElement;
  gap: HTMLElement;
  tyre: HTMLElement;
  penalty: HTMLElement;
}
let flagStore: ParentNode | null = null;
const partsOf = new WeakMap<HTMLElement, RowParts>();

/** Until the store has arrived, rows stand without flags. */
export function showFlagsFrom(store: ParentNode): void {
  flagStore = store;
}

export function createRowDOM(row: Pick<TowerRow, "carIdx">): HTMLElement {
  const element = part("row");
  element.dataset["carIdx"] = String(row.carIdx);

  const pos = part("pos");
  const icon = document.createElement("canvas");
  icon.className = "pos-change-icon";
  icon.width = ARROW_BOX.width * ARROW_BOX.scale;
  icon.height = ARROW_BOX.height * ARROW_BOX.scale;
  pos.append(part("pos-num", "span"), icon);

  const badges = part("badge-slot");
  const pit = part("badge pit-badge", "span");
  pit.textContent = "P";
  badges.append(
    pit,
    part("badge penalty-badge", "span"),
    part("badge fastest-badge", "span"),
    part("badge checkered-badge", "span"),
  );

  element.append(pos, part("flag"), part("code"), part("gap"), part("tyre"), badges);
  return element;
}

export function updateRowDOM(element: HTMLElement, row: TowerRow, nameOf: (carIdx: number) => string): void {
  const parts = rowParts(element);
  showPenalty(element, parts.penalty, row.penaltyFlag ?? null);
  element.classList.toggle("pit", row.showPit);
  element.classList.toggle("fastest", row.isFastest);
  element.classList.toggle("finished", row.isFinished);

  const posText = row.posText ?? String(row.pos);
  // The leader's red says more than the camera's white.
  const isLeader = row.pos === 1 && /^\d+$/.test(posText);
  const highlight = isLeader ? " pos--p1" : row.isCamTarget ? " pos--cam" : "";
  setClass(parts.pos, `pos${highlight}`);
  setText(parts.num, posText);

  if (flagStore) setDriverFlag(parts.flag, driverByIdx.get(row.carIdx)?.flairName, flagStore);

  setText(parts.code, nameOf(row.carIdx));
  parts.code.classList.toggle("expanded", row.useFullName);
  parts.code.classList.toggle("muted", row.nameMuted);
  element.classList.toggle("row--muted", row.nameMuted);

  const numeric = row.gapIsNumeric === true;
  setGapText(parts.gap, row.gap, numeric);
  parts.gap.classList.toggle("gap--out", row.gapIsOut === true);
  parts.gap.classList.toggle("gap--numeric", numeric);
  parts.gap.classList.toggle("gap--text", Boolean(row.gap) && !numeric);
  parts.gap.classList.toggle("gap--center", row.gapCenter);
  setColour(parts.gap, row.gapColor ?? "");

  setClass(parts.tyre, row.hideTyre ? "tyre hidden" : tyreClass(row.tyreLetter));
  setText(parts.tyre, row.hideTyre ? "" : (row.tyreLetter ?? ""));
}

/**
 * Writes a gap. In numbers every "1" gets a cell of its own: the face draws it half as wide as the other digits, and
 * a column of running numbers would tremble.
 */
export function setGapText(element: HTMLElement, text: unknown, isNumeric = false): void {
  const wanted = text == null ? "" : String(text);
  const needsCells = isNumeric && wanted.includes("1");
  if (element.textContent === wanted && element.childElementCount > 0 === needsCells) return;
  if (!needsCells) {
    element.textContent = wanted;
    return;
  }
  element.replaceChildren(
    ...wanted
      .split(/(1)/)
      .filter(Boolean)
      .map((piece) => (piece === "1" ? oneCell() : piece)),
  );
}

/** The parts of a row that are written on every pass, looked up once. */
export function rowParts(element: HTMLElement): RowParts {
  let parts = partsOf.get(element);
  if (!parts) {
    const find = (name: string) => element.querySelector<HTMLElement>(`.${name}`)!;
    parts = {
      pos: find("pos"),
      num: find("pos-num"),
      icon: element.querySelector("canvas")!,
      flag: find("flag"),
      code: find("code"),
      gap: find("gap"),
      tyre: find("tyre"),
      penalty: find("penalty-badge"),
    };
    partsOf.set(element, parts);
  }
  return parts;
}

function part(className: string, tag: "div" | "span" = "div"): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  return element;
}

function oneCell(): HTMLElement {
  const cell = part("d1", "span");
  cell.textContent = "1";
  return cell;
}

function showPenalty(row: HTMLElement, badge: HTMLElement, penalty: TowerRow["penaltyFlag"]): void {
  const shown = penalty ? PENALTIES[penalty] : null;
  row.classList.toggle("penalty", shown !== null);
  row.classList.toggle(PENALTIES.repair.marker, shown === PENALTIES.repair);
  row.classList.toggle(PENALTIES.slowdown.marker, shown === PENALTIES.slowdown);
  row.classList.toggle("penalty--yellow", shown !== null && shown !== PENALTIES.black);
  setText(badge, shown ? "!" : "");
  const notice = shown?.notice ?? "";
  if ((badge.getAttribute("aria-label") ?? "") === notice) return;
  badge.setAttribute("aria-label", notice);
  badge.title = notice;
}

function setColour(element: HTMLElement, colour: string): void {
  // The browser writes colours back in its own form, so the asked one is remembered beside it.
  if ((element.dataset["colour"] ?? "") === colour) return;
  element.dataset["colour"] = colour;
  element.style.color = colour;
}
