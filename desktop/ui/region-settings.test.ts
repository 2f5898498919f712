import { describe, expect, test } from "vitest";
import type { DisplayInfo } from "../../contract/bridge";
import type { Configuration } from "../../contract/configuration";
import type { Region } from "../../contract/regions";
import { regionSize } from "../region-geometry";
import { RegionSettings } from "./region-settings";

const display = (width: number, height: number, more: Partial<DisplayInfo> = {}): DisplayInfo => ({
  id: "1",
  key: "",
  primary: false,
  label: "",
  bounds: { x: 0, y: 0, width, height },
  ...more,
});
const fullHd = display(1920, 1080);

describe("where a region stands", () => {
  test.each<[string, Region, object, DisplayInfo, number, object]>([
    [
      "a page is drawn in the monitor's own pixels",
      "left",
      {},
      display(2560, 1440),
      1,
      { x: 0, y: 0, width: 0.1875, height: 0.75 },
    ],
    [
      "the anchor stays on the monitor",
      "top",
      { position: { x: 1.7, y: "low" } },
      fullHd,
      1,
      { x: 1, y: 0, width: 0.5, height: 200 / 1080 },
    ],
    [
      "a tiny frame can still be grabbed",
      "extra",
      {},
      display(7680, 4320),
      0.25,
      { x: 0, y: 0, width: 0.02, height: 0.02 },
    ],
    [
      "fullscreen fits its format into the monitor, wherever it was put",
      "fullscreen",
      { position: { x: 0, y: 0 }, viewport: { aspect: "21:9" } },
      fullHd,
      1,
      { x: 0.5, y: 0.5, width: 1, height: 0.75 },
    ],
    [
      "fullscreen without its mode is a region like the others",
      "fullscreen",
      { position: { x: 0.2, y: 0.1 }, viewport: { useFullscreen: false, aspect: "5:4" } },
      display(3840, 2160),
      1,
      { x: 0.2, y: 0.1, width: 0.5, height: 0.5 },
    ],
  ])("%s", (_, region, settings, monitor, scale, expected) => {
    const frame = RegionSettings.groupFrameMetrics(region, settings, monitor, scale);
    for (const [name, value] of Object.entries(expected)) {
      expect(frame[name as keyof typeof frame], name).toBeCloseTo(value, 10);
    }
  });

  test("a region that does not exist has no size", () => {
    expect(() => RegionSettings.groupFrameMetrics("middle" as Region, {}, fullHd)).toThrow(/middle/);
  });
});

test("settings that know nothing of a region leave it as large as it is drawn", () => {
  const config = { regions: {}, layout: {} } as unknown as Configuration;
  expect(regionSize(config, "top")).toEqual(RegionSettings.REGION_PREVIEW_DIMENSIONS.top);
});

test.each<[string, number, string, object]>([
  ["aligned left, it may go right until it touches the edge", 0.25, "left", { min: 0, max: 0.75 }],
  ["aligned to its centre, half of it stays on either side", 0.5, "center", { min: 0.25, max: 0.75 }],
  ["as high as the monitor, it stays where it is aligned", 1, "bottom", { min: 1, max: 1 }],
  ["larger than the monitor, too", 1.5, "top", { min: 0, max: 0 }],
])("the whole region stays on the monitor: %s", (_, size, align, limits) => {
  expect(RegionSettings.dragAxisLimits(size, align)).toEqual(limits);
});

test("a dragged region keeps its distance to the pointer, and only its own pointer moves it", () => {
  const picture = { left: 100, top: 50, width: 800, height: 400 };
  const at = (clientX: number, clientY: number, pointerId = 7) => ({ clientX, clientY, pointerId });
  const session = RegionSettings.createDragSession({ x: 0.5, y: 0 }, at(540, 70), picture);
  session.limits = { minX: 0.25, maxX: 0.75, minY: 0, maxY: 0.8 };

  const moved = RegionSettings.dragPoint(session, at(620, 250), picture);
  expect(moved?.x).toBeCloseTo(0.6, 10);
  expect(moved?.y).toBeCloseTo(0.45, 10);
  expect(RegionSettings.dragPoint(session, at(5000, 5000), picture)).toEqual({ x: 0.75, y: 0.8 });
  expect(RegionSettings.dragPoint(session, at(620, 250, 8), picture)).toBeNull();
});

test.each<[string, DisplayInfo[], string, string, string]>([
  ["its id", [display(1, 1), display(1, 1, { id: "2" })], "2", "", "2"],
  [
    "its key, after it was plugged in again",
    [fullHd, display(1, 1, { id: "9", key: "dell" })],
    "2",
    "dell",
    "9",
  ],
  ["else the primary one", [fullHd, display(1, 1, { id: "5", primary: true })], "2", "", "5"],
  ["else the first", [fullHd, display(1, 1, { id: "5" })], "", "", "1"],
  ["an ordinary one while none is known", [], "2", "dell", "primary"],
])("a region's monitor is found by %s", (_, displays, id, key, found) => {
  expect(RegionSettings.resolveDisplay(displays, id, key).id).toBe(found);
});
