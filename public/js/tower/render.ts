// Draws the rows, at most once in each animation frame: fills them, puts them in order and slides those that changed
// place.

import type { MaybeClock } from "../playback-clock";
import { columnShown, isStatColumn } from "./column";
import { fitExpandedNames } from "./name-fit";
import { doUpdateAndArrow, forgetArrows, forgetPlace } from "./position-arrows";
import {
  layoutBefore,
  moveRows,
  type RowElements,
  reconcileChildren,
  resetRowMotion,
  STANDINGS_SWAP_MS,
} from "./row-motion";
import { driverByIdx, els, state, type TowerRow } from "./state";

// Whoever draws rows from outside looks for these here. In this house they are taken from the module that they stand in.
export { captureArrowPresentation, doUpdateAndArrow, restoreArrowPresentation } from "./position-arrows";

/** A page that got no frame for so long was not on screen: what happened meanwhile is no news any more. */
const ASLEEP_MS = 1000;

let frame = 0;
let justWoke = false;

export function requestRender(render: () => void): void {
  if (frame) return;
  const askedAt = performance.now();
  frame = requestAnimationFrame(() => {
    frame = 0;
    if (performance.now() - askedAt > ASLEEP_MS) forgetMotion();
    render();
  });
}

interface TowerPass {
  domByCarIdx: RowElements;
  rows: readonly TowerRow[];
  updateRow: (element: HTMLElement, row: TowerRow) => void;
  createRow: (row: TowerRow) => HTMLElement;
  /** Tells the battle panel its place. */
  prepareInlinePanel?: () => void;
  /** Draws the battle panel, once the list is in order. */
  renderInlinePanel?: (isAwake: boolean) => void;
  /** While a replay drives the tower. */
  playbackClock?: MaybeClock;
}

export function flipReorder(pass: TowerPass): void {
  const { tower, list, battle } = els;
  if (!tower || !list) return;
  const { domByCarIdx, rows, prepareInlinePanel, renderInlinePanel, playbackClock = null } = pass;
  setModeClasses(tower);
  setRowCount(tower, rows.length);

  const before = justWoke ? new Map() : layoutBefore(domByCarIdx, rows);
  prepareInlinePanel?.();
  removeRowsBut(rows, domByCarIdx);
  const ordered = fillRows(pass);
  if (battle?.parentElement === list) ordered.splice(panelIndex(battle, rows), 0, battle);
  reconcileChildren(list, ordered, [battle]);
  renderInlinePanel?.(!justWoke);
  fitExpandedNames(tower);
  moveRows(domByCarIdx, before, playbackClock, STANDINGS_SWAP_MS);
  justWoke = false;
}

function setModeClasses(tower: HTMLElement): void {
  const column = columnShown();
  for (const [name, isOn] of [
    ["no-tyre", state.hideTyreColumn],
    ["full-name-mode", column === "surname"],
    ["stat-mode", isStatColumn(column)],
    ["pit-stops-mode", column === "pitStops"],
  ] as const) {
    tower.classList.toggle(name, isOn);
  }
}

function setRowCount(tower: HTMLElement, count: number): void {
  if (tower.dataset["rows"] === String(count)) return;
  tower.dataset["rows"] = String(count);
  tower.style.setProperty("--tower-rows", String(Math.max(1, count)));
}

function removeRowsBut(rows: readonly TowerRow[], domByCarIdx: RowElements): void {
  const shown = new Set(rows.map((row) => row.carIdx));
  for (const [carIdx, element] of domByCarIdx) {
    if (shown.has(carIdx)) continue;
    element.remove();
    domByCarIdx.delete(carIdx);
    // In a practice the next one to come may get the number of somebody who has left.
    if (!driverByIdx.has(carIdx)) forgetPlace(carIdx);
  }
}

function fillRows({ rows, domByCarIdx, createRow, updateRow }: TowerPass): HTMLElement[] {
  return rows.map((row) => {
    let element = domByCarIdx.get(row.carIdx);
    if (!element) domByCarIdx.set(row.carIdx, (element = createRow(row)));
    doUpdateAndArrow(element, row.carIdx, row, updateRow);
    return element;
  });
}

/** The battle panel stands where its first car would. */
function panelIndex(panel: HTMLElement, rows: readonly TowerRow[]): number {
  const behind = rows.findIndex((row) => row.pos > Number(panel.dataset["position"]));
  return behind < 0 ? rows.length : behind;
}

/** Ends everything at once. Afterwards the first position of every car shows no arrow. */
export function resetRenderState(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  forgetMotion();
}

/** The next pass shows everybody in his place, and nobody on his way there. */
export function forgetMotion(): void {
  resetRowMotion();
  forgetArrows();
  justWoke = true;
}
