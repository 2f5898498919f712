// In the full-name view and in a battle a name has the row to itself. One that is still too long has its letters moved
// together, and what does not fit even then is cut by the style sheet.

import { els } from "./state";

const TIGHTEST_TRACKING_PX = -1.2;

// By cell, what it was last fitted for. Measuring is the only thing here that costs a layout, so it is done once per
// name and per look of the tower.
let fittedFor = new WeakMap<HTMLElement, string>();

export function fitExpandedNames(tower: HTMLElement | null): void {
  if (!tower) return;
  const queued: { cell: HTMLElement; key: string }[] = [];
  const hasFullNames = tower.classList.contains("full-name-mode");
  for (const cell of tower.querySelectorAll<HTMLElement>(".row > .code")) {
    const hasRow = hasFullNames || cell.parentElement?.classList.contains("battle-driver-row");
    if (!hasRow || !cell.classList.contains("expanded")) {
      if (fittedFor.delete(cell)) loosen(cell);
      continue;
    }
    const key = `${tower.className}\n${cell.textContent}`;
    if (fittedFor.get(cell) === key) continue;
    loosen(cell);
    queued.push({ cell, key });
  }
  if (queued.length === 0) return;

  // All reads after all writes, so that the page is laid out once.
  const measured = queued.map(({ cell }) => ({
    box: cell.clientWidth,
    content: cell.scrollWidth,
    tracking: Number.parseFloat(getComputedStyle(cell).letterSpacing) || 0,
  }));
  queued.forEach(({ cell, key }, index) => {
    const { box, content, tracking } = measured[index]!;
    if (box === 0) return;
    if (content > box) {
      const letters = Math.max(1, cell.textContent?.length ?? 0);
      const fitted = Math.max(TIGHTEST_TRACKING_PX, tracking - (content - box + 0.5) / letters);
      cell.classList.add("code--condensed");
      cell.style.letterSpacing = `${fitted.toFixed(2)}px`;
    }
    fittedFor.set(cell, key);
  });
}

function loosen(cell: HTMLElement): void {
  cell.classList.remove("code--condensed");
  cell.style.letterSpacing = "";
}

// Names were measured in a stand-in until their face arrived.
if (typeof document !== "undefined" && document.fonts) {
  document.fonts.addEventListener("loadingdone", () => {
    fittedFor = new WeakMap();
    fitExpandedNames(els.tower);
  });
}
