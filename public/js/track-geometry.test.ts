import { afterEach, expect, test, vi } from "vitest";
import type { TrackRecord } from "../../contract/track";
import { measureOutline } from "./common/track-outline";
import { pathPctToLapPct } from "./corner-logic";
import { lapPctToPathPct, loadTrackGeometry, sampleTrackGeometry } from "./track-geometry";

// A square lap of 400 units: each side is a quarter of it.
const SQUARE: TrackRecord = {
  id: 7,
  path: "M100 100H200V200H100Z",
  viewBox: "0 0 300 300",
  cornerNumbers: [],
};

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["absolute", "M100 100 L200 100 200,200 L 100 200 Z"],
  ["relative", "m100 100h100v1e2l-100-0z"],
])("an outline written in %s steps is measured", (_, path) => {
  const outline = measureOutline(path)!;
  expect(outline.length).toBe(400);
  expect([0, 0.25, 0.6, 1].map(outline.pointAt)).toEqual([
    { x: 100, y: 100 },
    { x: 200, y: 100 },
    { x: 160, y: 200 },
    { x: 100, y: 100 },
  ]);
});

test.each([
  ["arcs", "m0 100a100 100 0 01200 0A100 100 0 0 1 0 100Z"],
  ["curves", "M0 100C0 44.8 44.8 0 100 0s100 44.8 100 100-44.8 100-100 100S0 155.2 0 100z"],
])("a round outline drawn in %s is measured", (_, path) => {
  const outline = measureOutline(path)!;
  expect(outline.length).toBeCloseTo(200 * Math.PI, 0);
  expect(outline.pointAt(0.25)).toEqual({ x: expect.closeTo(100, 0), y: expect.closeTo(0, 0) });
});

test.each([undefined, "", "M5 5Z", "L5 5 9 9", "M0 0L5", "M0 0L9 9M5 5L7 7"])(
  "no geometry from the path %j",
  (path) => expect(sampleTrackGeometry({ ...SQUARE, path: path as string })).toBeNull(),
);

test.each<[string, Partial<TrackRecord>, number, number]>([
  ["the path's own start", {}, 0, 0.1],
  ["a line further along", { baseline: 0.25 }, 0.25, 0.35],
  ["against the path", { baseline: 0.25, clockwise: true }, 0.75, 0.65],
  ["in the older words", { offset: 25, reversed: true }, 0.75, 0.65],
  ["the newer words hold", { baseline: 0, offset: 25, clockwise: false, reversed: true }, 0, 0.1],
])("where the lap begins: %s", (_, direction, atLine, atTenth) => {
  expect(lapPctToPathPct(0, direction)).toBeCloseTo(atLine);
  expect(lapPctToPathPct(0.1, direction)).toBeCloseTo(atTenth);
  expect(pathPctToLapPct(atTenth, direction)).toBeCloseTo(0.1);
});

test("samples follow the lap, centred and as large as every circuit", () => {
  const { points, sectors, viewBox } = sampleTrackGeometry({ ...SQUARE, baseline: 0.25, clockwise: true })!;
  expect(points).toHaveLength(480);
  expect(points[0]).toEqual({ x: -3.6, y: 3.6, sourceX: 100, sourceY: 200 });
  expect(points[12]!.sourceX).toBeCloseTo(110);
  expect(sectors.map(({ index, label }) => [index, label])).toEqual([
    [0, "S1"],
    [160, "S2"],
    [320, "S3"],
  ]);
  expect(viewBox).toEqual({ x: 0, y: 0, width: 300, height: 300 });
  expect([100, 5000, 0].map((samples) => sampleTrackGeometry(SQUARE, { samples })!.points.length)).toEqual([
    180, 900, 480,
  ]);
  const whole = { x: 0, y: 0, width: 1920, height: 1080 };
  expect(sampleTrackGeometry({ ...SQUARE, viewBox: "0 0 0 9" })!.viewBox).toEqual(whole);
  expect(sampleTrackGeometry({ ...SQUARE, viewBox: "1, 2 3 4" })!.viewBox).toEqual({
    x: 1,
    y: 2,
    width: 3,
    height: 4,
  });
});

test("corners lie where the track passes their numbers, and otherwise where it bends", () => {
  const cornerNumbers = [
    { x: 210, y: 90, label: "1" },
    { x: Number.NaN, y: 0, label: "2" },
    { x: 195, y: 212, label: "1" },
    { x: 205, y: 210, label: "1" },
  ];
  const marked = sampleTrackGeometry({
    ...SQUARE,
    cornerNumbers,
    cornerNames: [{ x: 0, y: 0, label: "Copse" }],
  })!;
  expect(marked.corners).toEqual([
    { index: 120, lapPct: 0.25, label: "1", name: "Copse" },
    { index: 240, lapPct: 0.5, label: "11", name: "" },
  ]);
  const bends = sampleTrackGeometry(SQUARE, { turnCount: 4 })!.corners;
  expect(bends.map(({ index, label, inferred }) => [index, label, inferred])).toEqual([
    [0, "1", true],
    [120, "2", true],
    [240, "3", true],
    [360, "4", true],
  ]);
  expect(sampleTrackGeometry(SQUARE)!.corners).toEqual([]);
  expect(sampleTrackGeometry(SQUARE, { turnCount: 55 })!.corners).toHaveLength(40);
});

test("a circuit's geometry is loaded by its id", async () => {
  const fetch = vi.fn(async (address: string) =>
    address.endsWith("/7") ? Response.json(SQUARE) : new Response("", { status: 404 }),
  );
  vi.stubGlobal("fetch", fetch);
  expect(await loadTrackGeometry("7", { samples: 200 })).toMatchObject({ source: { id: 7 } });
  expect(await loadTrackGeometry(8)).toBeNull();
  expect(fetch).toHaveBeenCalledTimes(2);
  for (const unusable of [0, -3, "spa", undefined]) expect(await loadTrackGeometry(unusable)).toBeNull();
  expect(fetch).toHaveBeenCalledTimes(2);
});
