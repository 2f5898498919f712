// The full-screen tables of several classes share the time that is set for all of them, and viewers must be able to read each.

import { standingsTimes } from "../../../public/js/standings-timeline";

export interface Table {
  pages?: readonly unknown[][];
  /** Results have one, or an empty one, and begin with a card of the winner. Without any they go straight to the table. */
  podium?: readonly unknown[];
}

export interface ClassTable {
  carClassId: number;
  table: Table;
}

/** A page must be read. */
const PAGE_MS = 3000;

/** As many as there is time for, each with what can be read of it. One class is shown in any case. */
export function readableTables(tables: readonly ClassTable[], totalMs: number, watched?: number): Table[] {
  const left = [...tables];
  const isReadable = ({ table: { pages = [] } }: ClassTable) =>
    pageMsOf({ pages }, 1, totalMs / left.length) >= PAGE_MS;
  while (left.length > 1 && !left.every(isReadable)) {
    left.splice(
      left.findLastIndex(({ carClassId }) => carClassId !== watched),
      1,
    );
  }
  return left.map(({ table }) => readable(table, totalMs / left.length));
}

function readable(table: Table, durationMs: number): Table {
  const { pages = [], podium, ...rest } = table;
  // The table names the winner too, and no class must go without its own.
  if (podium && pageMsOf(table, 1, durationMs) < PAGE_MS)
    return readable({ ...rest, pages, ...(podium.length > 0 && { podium: [] }) }, durationMs);
  let count = pages.length;
  while (count > 1 && pageMsOf(table, count, durationMs) < PAGE_MS) count--;
  return count < pages.length ? { ...table, pages: pages.slice(0, count) } : table;
}

function pageMsOf({ podium }: Table, pages: number, durationMs: number): number {
  const shape = { winnerCard: podium !== undefined, podium: podium !== undefined && podium.length > 0 };
  return standingsTimes({ ...shape, pages, durationMs }).pageMs;
}
