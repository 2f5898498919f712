import { expect, test } from "vitest";
import {
  type CircuitLabel,
  fitCircuit,
  MAX_ENLARGEMENT,
  pointAlong,
  spaceCircuitLabels,
  zoneContains,
} from "./track-layout";

const ring = (count: number, radius = 100) =>
  Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });

test("a round circuit fills the frame at every moment of the camera's path", () => {
  const { enlargement, bounds } = fitCircuit(ring(720));
  expect(enlargement).toBeCloseTo(1.368, 3);
  expect(bounds.map(Math.round)).toEqual([377, 167, 1243, 639]);
});

test("a straight line has its length, and a point or a handful of them is no circuit", () => {
  const line = fitCircuit(Array.from({ length: 8 }, (_, i) => [i, 0]));
  expect(line.enlargement).toBeLessThanOrEqual(MAX_ENLARGEMENT);
  expect(line.bounds[1]).toBe(403);
  expect(() => fitCircuit(ring(8, 0))).toThrow();
  expect(() => fitCircuit(ring(7))).toThrow();
});

test("places on the lap go round", () => {
  const circuit = fitCircuit(ring(8));
  expect(pointAlong(circuit, -1)).toEqual(circuit.points[0]);
  expect(pointAlong(circuit, -0.25)).toEqual(pointAlong(circuit, 0.75));
  const [x] = pointAlong(circuit, (circuit.arc[7]! + 1) / 2);
  expect(x).toBeCloseTo((circuit.points[7]![0] + circuit.points[0]![0]) / 2);
  expect(pointAlong({ ...circuit, arc: circuit.arc.map((at) => at + 0.1) }, 0.05)).toEqual(circuit.points[0]);
  const across = { start: 0.9, end: 0.1 };
  expect([0.95, 0.05, 0.5, 0.1].map((at) => zoneContains(at, across))).toEqual([true, true, false, false]);
});

const label = (x: number, y: number, start = 0): CircuitLabel => ({
  name: "",
  start,
  end: start + 5,
  color: "#ffffff",
  width: 200,
  height: 44,
  riseHeight: 40,
  base: [
    [x, y],
    [x + 200, y],
  ],
});
test.each<[string, CircuitLabel, number]>([
  ["in its way", label(420, 319), 628],
  ["in another row", label(420, 320), 420],
  ["at another time", label(420, 200, 5), 420],
])("a plaque that stands %s", (_, second, left) => {
  spaceCircuitLabels([label(400, 200), second]);
  expect(second.base[0][0]).toBe(left);
});
