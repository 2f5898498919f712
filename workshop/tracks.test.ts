import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import type { TrackRecord } from "../contract/track";
import { sampleTrackGeometry } from "../public/js/track-geometry";
import { loadCircuits } from "./circuits";
import { isBend, left, right, straight } from "./track-description";
import { shapeCircuit } from "./track-shape";

test("a lap that is described roughly is closed at its real length with small changes", () => {
  const rough = [straight(190), right(172, 85), straight(400), right(183, 80), straight(215)];
  const { line, sections } = shapeCircuit(rough, 1300, 0);
  const steps = line.map(({ x, y }, i) => {
    const next = line[(i + 1) % line.length]!;
    return Math.hypot(next.x - x, next.y - y);
  });
  expect(steps.reduce((sum, step) => sum + step, 0)).toBeCloseTo(1300, 0);
  expect(Math.max(...steps)).toBeLessThan(1.01 * Math.min(...steps));
  const turns = sections.filter(isBend).map(({ turn }) => turn);
  expect(Math.max(...turns.map((turn) => Math.abs(turn - 180)))).toBeLessThan(3);
  expect(() => shapeCircuit([straight(500), right(90, 50), left(90, 50)], 800, 0)).toThrow("does not close");
});

describe.each((await loadCircuits()).map((circuit) => [circuit.name, circuit] as const))(
  "%s as served",
  (_, circuit) => {
    const record: TrackRecord = JSON.parse(readFileSync(`public/data/tracks/${circuit.id}.json`, "utf8"));
    const { points, corners } = sampleTrackGeometry(record)!;
    const { sections } = shapeCircuit(circuit.sections, circuit.lapM, circuit.headingDeg);
    const bends = sections.filter(isBend).filter(({ number }) => number !== undefined);

    test("every corner is found where it is", () => {
      expect(corners.map(({ label, name }) => [label, name])).toEqual(
        bends.map(({ number, name }) => [String(number), name ?? ""]),
      );
      for (const [i, { lapPct }] of corners.entries()) {
        const middleM = (bends[i]!.fromM + bends[i]!.toM) / 2;
        expect(Math.abs(lapPct * circuit.lapM - middleM), `corner ${corners[i]!.label}`).toBeLessThan(30);
      }
    });

    test("the track never meets itself, and its labels neither it nor each other", () => {
      let closest = Number.POSITIVE_INFINITY;
      for (const [i, point] of points.entries()) {
        for (const other of points.slice(i + 13, i + points.length - 12)) {
          closest = Math.min(
            closest,
            Math.hypot(point.sourceX - other.sourceX, point.sourceY - other.sourceY),
          );
        }
      }
      expect(closest).toBeGreaterThan(16);
      const names = new Map(record.cornerNames!.map((mark) => [mark.label, mark]));
      names.delete("");
      const labels = [
        ...record.cornerNumbers.map((mark) => ({ ...mark, height: 20, width: 13 * mark.label.length })),
        ...[...names.values()].map((mark) => ({ ...mark, height: 14, width: 7 * mark.label.length })),
      ];
      for (const [i, label] of labels.entries()) {
        const isOnTrack = points.some(
          ({ sourceX, sourceY }) =>
            Math.abs(sourceX - label.x) < label.width / 2 + 12 &&
            Math.abs(sourceY - label.y) < label.height / 2 + 12,
        );
        const touched = labels
          .slice(i + 1)
          .filter(
            (other) =>
              Math.abs(other.x - label.x) < (other.width + label.width) / 2 &&
              Math.abs(other.y - label.y) < (other.height + label.height) / 2,
          );
        expect({ label: label.label, isOnTrack, touched }).toEqual({
          label: label.label,
          isOnTrack: false,
          touched: [],
        });
      }
    });
  },
);
