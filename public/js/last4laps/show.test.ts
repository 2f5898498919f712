import { expect, test } from "vitest";
import type { Last4LapsShow } from "../../../contract/feed";
import { normalizePresentation } from "./show";

test("whatever is missing, the card has four laps of two drivers", () => {
  const row = { surname: "Wu", cells: [{ type: "delta", value: 0.3 }] };
  const { laps, endLap, rows } = normalizePresentation({ laps: [12], rows: [row] } as Last4LapsShow);
  expect([laps, endLap]).toEqual([[12, 13, 14, 15], 15]);
  expect(rows!.map(({ position, surname, cells }) => [position, surname, cells.length])).toEqual([
    [1, "Wu", 4],
    [2, "Driver", 4],
  ]);
  // Only whoever was faster has a difference.
  expect(rows![0]!.cells[0]).toEqual({ type: "time", value: 0.3 });
  for (const show of [{}, { laps: [] }]) {
    expect(normalizePresentation(show as unknown as Last4LapsShow).laps).toEqual([1, 2, 3, 4]);
  }
});
