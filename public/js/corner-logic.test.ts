import { expect, test } from "vitest";
import {
  buildCornerZones,
  circularDistance,
  findActiveCorner,
  findIncidentCorner,
  normalizePct,
  selectCurvaturePeaks,
} from "./corner-logic";

const zonesAt = (...places: number[]) =>
  buildCornerZones(places.map((lapPct, i) => ({ label: ` ${i + 1} `, lapPct })));

test("places on the lap go round it", () => {
  expect([1, -0.25, 1.5, "half", null, Number.NaN].map(normalizePct)).toEqual([
    0,
    0.75,
    0.5,
    null,
    null,
    null,
  ]);
  expect(circularDistance(0.99, 0.01)).toBeCloseTo(0.02);
  expect(circularDistance(0.2, undefined)).toBe(Number.POSITIVE_INFINITY);
});

test.each<[string, number[], number[]]>([
  ["far apart, as wide as zones get", [0.1, 0.2, 0.9], [0.022, 0.022, 0.022]],
  ["two corners in a row, as narrow as they get", [0.5, 0.51], [0.006, 0.006]],
  ["neighbours across the line", [0.99, 0.04], [0.017, 0.017]],
  ["a lone corner", [0.3], [0.00612]],
])("zone widths: %s", (_, places, halfSpans) => {
  const zones = zonesAt(...places);
  expect(zones.map(({ halfSpan }) => Number(halfSpan.toFixed(6)))).toEqual(halfSpans);
});

test("zones stand in lap order, without corners that say no place or no label", () => {
  const corners = [
    { label: "2", lapPct: 0.5 },
    { label: null, lapPct: 0.1 },
    { label: "x" },
    null,
    { label: 1, lapPct: 1.2 },
  ];
  expect(buildCornerZones(corners).map(({ label }) => label)).toEqual(["1", "2"]);
});

test("a car keeps its corner a little beyond the zone, and the nearer of two zones wins", () => {
  const zones = [
    { label: "1", lapPct: 0.1, halfSpan: 0.006 },
    { label: "2", lapPct: 0.112, halfSpan: 0.01 },
  ];
  const inCorner = (lapPct: number, shown?: string) => findActiveCorner(zones, lapPct, shown)?.label;
  expect(inCorner(0.105)).toBe("1");
  expect(inCorner(0.0935)).toBeUndefined();
  expect(inCorner(0.0935, "1")).toBe("1");
  expect(inCorner(0.107)).toBe("2");
  expect(findActiveCorner(zones, Number.NaN)).toBeNull();
});

test("an incident between corners belongs to the last one passed, across the line too", () => {
  expect(findIncidentCorner(zonesAt(0.1, 0.2), 0.3)?.label).toBe("2");
  expect(findIncidentCorner(zonesAt(0.1, 0.9), 0.05)?.label).toBe("2");
  expect(findIncidentCorner([], 0.3)).toBeNull();
});

test("the sharpest separate bends are found, and a long corner counts once", () => {
  const scores = Array.from({ length: 100 }, (_, i) =>
    i >= 20 && i < 26 ? 5 : i === 70 ? 9 : i === 99 ? 3 : 0,
  );
  expect(selectCurvaturePeaks(scores, 3)).toEqual([20, 70, 99]);
  expect(selectCurvaturePeaks(scores, 0)).toEqual([]);
  expect(selectCurvaturePeaks([4, 2], 2)).toEqual([]);
  // A steady slope has one peak only; the rest come from the highest scores left.
  expect(selectCurvaturePeaks([1, 2, 3, 4, 5, 6, 7, 8], 3)).toEqual([3, 5, 7]);
});
