// Reads what the card of the last four laps is to show: two drivers and four laps, whatever of them is missing.

import type { ComparedLaps, Last4LapsShow } from "../../../contract/feed";

const LAPS = [0, 1, 2, 3];
const ROWS = [0, 1];

export function normalizePresentation(show: Last4LapsShow): Last4LapsShow {
  const laps: number[] = [];
  for (const at of LAPS) {
    const isTold = !Array.isArray(show.laps) || at < show.laps.length;
    laps.push(isTold ? wholeFrom(1, show.laps?.[at], at + 1) : (laps.at(-1) ?? 0) + 1);
  }
  const endLap = wholeFrom(1, show.endLap, laps[3]!);
  return { ...show, laps, endLap, rows: ROWS.map((at) => normalizeRow(show.rows?.[at], at)) };
}

function normalizeRow(row: Partial<ComparedLaps> | undefined, at: number): ComparedLaps {
  const { surname, flairName = "", cells = [] } = row ?? {};
  return {
    carIdx: wholeFrom(-1, row?.carIdx, -1),
    position: wholeFrom(1, row?.position, at + 1),
    surname: surname || "Driver",
    flairName,
    cells: LAPS.map((lap) => {
      const value = Number(cells[lap]?.value) || 0;
      return { type: cells[lap]?.type === "delta" && value < 0 ? "delta" : "time", value };
    }),
  };
}

/** The whole number that is given, or the other one; never below the lowest. */
function wholeFrom(lowest: number, given: unknown, otherwise: number): number {
  const number = Math.trunc(Number(given ?? Number.NaN));
  return Math.max(lowest, Number.isFinite(number) ? number : otherwise);
}
