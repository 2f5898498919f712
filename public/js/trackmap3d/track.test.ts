import { readFileSync } from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import { buildTrack, loadTrack, TRACKS } from "./track";

const recordOf = (id: number) => JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));

/** A running track as seen from above: two straights, two half circles, driven to the left. */
const oval = (lengthM: number) =>
  buildTrack(
    { path: "M300 100L100 100A100 100 0 0 0 100 300L300 300A100 100 0 0 0 300 100Z" },
    {
      label: "OVAL",
      lengthM,
      widthM: 14,
    },
  );

afterEach(() => void vi.unstubAllGlobals());

test.each<[string, number, number]>([
  ["Monza", 239, 75],
  ["Silverstone", 341, 82],
  ["Road America", 18, 87],
  ["Spa", 523, 96],
])("a lap of %s takes its time", (_, id, seconds) => {
  const { speed, step, racing, limit } = buildTrack(recordOf(id), TRACKS[id]!);
  expect(speed.reduce((time, metresPerSecond) => time + step / metresPerSecond, 0)).toBeCloseTo(seconds, -1);
  expect(Math.max(...racing.map(Math.abs))).toBeLessThanOrEqual(limit);
});

test.each([200, 1500, 26_000])("%i m of lap lie where they are driven", (lengthM) => {
  const track = oval(lengthM);
  const ahead = track.tangent(10);
  const left = track.point(10, 3);
  const middle = track.point(10);
  // The lap begins to the left in the picture, so that the driver's left is below.
  expect(ahead.x).toBeLessThan(-0.9);
  expect(left.z - middle.z).toBeCloseTo(3, 1);
  expect(track.cornerSideAt(0)).toBe(lengthM < 10_000 ? 1 : 0);
  expect(track.point(-1)).toEqual(track.point(track.length - 1));
  expect(track.racingAt(track.length)).toBe(track.racingAt(0));
});

test("a circuit needs an outline and a length, which the session may know", async () => {
  const answer = (record: object | undefined) =>
    vi.stubGlobal("fetch", async () => ({ ok: record !== undefined, json: async () => record }));
  const { path } = recordOf(341);

  answer(undefined);
  await expect(loadTrack(341)).rejects.toThrow(/341$/);
  answer({ path });
  await expect(loadTrack(9999)).rejects.toThrow(/9999$/);
  const { meta } = await loadTrack(9999, { lengthM: 3000, label: "" });
  expect(meta).toMatchObject({ label: "PISTA 9999", lengthM: 3000, widthM: 14 });
  expect((await loadTrack(239, { lengthM: Number.NaN })).meta).toMatchObject({
    label: "MONZA",
    lengthM: 5793,
  });
});
