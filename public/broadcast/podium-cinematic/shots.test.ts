import { expect, test } from "vitest";
import { handheld, rigAt } from "./shots";

test("a camera moves from pose to pose and keeps its subject sharp", () => {
  expect(rigAt("champagne-wide", 0)).toMatchObject({ position: [-0.75, 1.15, 1.55], fov: 30 });
  expect(rigAt("champagne-wide", 1.5)).toMatchObject({ position: [-0.62, 1.1, 1.42], fov: 29 });
  expect(rigAt("champagne-wide", 1).focus).toBeCloseTo(Math.hypot(0.62, 0.8, 1.37), 9);
  const [start, half, end] = [0, 0.5, 1].map((progress) => rigAt("crowd-aerial", progress).position!);
  for (const axis of [0, 1, 2] as const) {
    expect(half![axis]).toBeCloseTo((start![axis] + end![axis]) / 2, 9);
  }
});

test("the close look at the board follows the board", () => {
  for (const [progress, zoom] of [
    [0, 2.05],
    [1, 2.2],
  ] as const) {
    expect(rigAt("cars-board", progress).crop).toEqual({ zoom, center: [0, 0], anchor: "board" });
  }
  expect(rigAt("cars-wide", 1).crop).toEqual({ zoom: 1.16, center: [-0.02, 0.02], anchor: "view" });
});

test("the hand is never quite still, unless there is none", () => {
  expect(handheld(12, 0)).toEqual({ yaw: 0, pitch: 0, roll: 0 });
  expect(handheld(0, 1).yaw).toBe(0.001594);
});

test.each(["drone", "constructor"])("nobody films a shot called %s", (id) => {
  expect(() => rigAt(id, 0)).toThrow(id);
});
