import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { buildTrack } from "./track";

test.each([
  ["late in the lap", 168],
  ["soon after the start", 175],
])("the road climbs to the bridge gently, and crosses itself below: %s", (_, id) => {
  const record = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  const track = buildTrack(record, { ...record, label: "" });
  const { overM, underM } = track.overpass!;
  const [above, below] = [track.point(overM), track.point(underM)];
  expect(Math.hypot(above.x - below.x, above.z - below.z)).toBeLessThan(0.5);
  expect(track.heightAt(overM) - track.heightAt(underM)).toBeGreaterThan(6);
  expect(track.heightAt(0)).toBe(0);
  const climbs = track.height.map((height, i) => Math.abs(track.heightAt((i + 1) * track.step) - height));
  expect(Math.max(...climbs) / track.step).toBeLessThan(0.05);
});
