import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { barrierCourses } from "./barrier-course";
import { proximity } from "./clearance";
import { buildTrack } from "./track";

const PIT_M = 20;

test.each([
  ["a lap that passes over itself", 168, "rails, and walls at the bridge"],
  ["a tight infield", 145, "rails"],
  ["streets", 179, "walls"],
  ["an oval", 191, "a wall outside"],
  ["a road course on an oval", 192, "rails and a wall"],
])("barriers keep off every road and the pit lane: %s", (_, id, kind) => {
  const record = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  const track = buildTrack(record, { ...record, label: "" });
  const fromRoad = proximity(track);
  const pitMarks = Array.from({ length: 40 }, (_, i) => track.point(8 * i, PIT_M));
  const isRunOff = (x: number, z: number) => fromRoad(x, z) < track.halfW + 12;
  const courses = barrierCourses(track, isRunOff, pitMarks, { fromRoad });

  const places = courses.flatMap(({ side, barrier }) =>
    [...barrier].flatMap((away, i) =>
      away > 0 ? [{ ...track.point(i * track.step, side * away), height: track.height[i] }] : [],
    ),
  );
  expect(places.length).toBeGreaterThan(track.n);
  // Measured every 6 m, which may miss the nearest place of the road by a little.
  const onRoad = places.filter(({ x, z, height }) => fromRoad(x, z, height) < track.halfW - 0.1);
  expect(onRoad).toEqual([]);
  const inPits = places.filter(({ x, z }) => pitMarks.some((mark) => Math.hypot(mark.x - x, mark.z - z) < 5));
  expect(inPits).toEqual([]);

  const walled = courses.map(({ isWall }) => isWall.reduce((sum, each) => sum + each, 0) / track.n);
  const most = Math.max(...walled);
  const least = Math.min(...walled);
  if (kind === "rails") expect(most).toBe(0);
  if (kind === "rails, and walls at the bridge") expect(most).toBeLessThan(0.05);
  if (kind === "walls") expect(least).toBe(1);
  if (kind === "a wall outside") expect([most, least]).toEqual([1, 0]);
  if (kind === "rails and a wall") expect(most).toBeGreaterThan(0.3);
});
