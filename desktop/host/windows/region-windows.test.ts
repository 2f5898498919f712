import { expect, test } from "vitest";
import type { DisplayInfo } from "../../../contract/bridge";
import type { Configuration, RegionSettings } from "../../../contract/configuration";
import type { Region } from "../../../contract/regions";
import { changeRegion } from "../configuration/changes";
import { readConfiguration } from "../configuration/shape";
import { regionWindows } from "./region-windows";

const full = display("full", { x: 0, y: 0, width: 1920, height: 1080 });
const large = display("large", { x: 1920, y: -200, width: 2560, height: 1440 });

function display(key: string, bounds: DisplayInfo["bounds"]): DisplayInfo {
  return { id: key, key, label: "", primary: key === "full", bounds };
}

function switchedOn(): Configuration {
  const config = readConfiguration({});
  for (const { items } of Object.values(config.regions)) {
    for (const outputs of Object.values(items)) outputs.game = true;
  }
  return config;
}

type Patch = { [Field in keyof RegionSettings]?: Partial<RegionSettings[Field]> };

// x, y, width and height in pixels of the desktop, and the page's own width.
test.each<[string, Region, Patch, number[]]>([
  ["a region at its corner", "left", {}, [0, 0, 480, 1080, 480]],
  ["aligned to its other edges", "right", {}, [1440, 470, 480, 610, 480]],
  ["half as large", "bottom", { scale: { game: 50, obs: 100 } }, [720, 970, 480, 110, 480]],
  ["at a size for which the display is too low", "right", { scale: { game: 200 } }, [960, 0, 960, 1080, 960]],
  ["the tower at half the size", "left", { scale: { game: 50, obs: 100 } }, [0, 0, 240, 1080, 240]],
  ["the tower lower down", "left", { position: { y: 0.25 }, scale: { game: 50 } }, [0, 270, 240, 810, 240]],
  ["the tower enlarged", "left", { position: { y: 0.05 }, scale: { game: 125 } }, [0, 54, 600, 1026, 600]],
  ["the tower on another display", "left", { displayKey: "large" }, [1920, -200, 480, 1440, 480]],
  ["on a display that was unplugged", "left", { displayKey: "gone" }, [0, 0, 480, 1080, 480]],
  [
    "brought from the lower edge of a larger display",
    "trackmap3d",
    { position: { x: 0.9, y: 0.6, alignX: "left", alignY: "top" } },
    [1685, 360, 235, 720, 235],
  ],
  [
    "filling a display that is larger than its page",
    "fullscreen",
    { displayKey: "large" },
    [1920, -200, 2560, 1440, 1920],
  ],
])("the window of %s", (_, region, patch, place) => {
  const change = changeRegion(switchedOn(), region, patch);
  if (!change.ok) throw new Error(change.error);
  const windows = regionWindows(change.config, [full, large], "http://host");
  const { bounds, pageWidth } = windows.find(({ name }) => name === region)!;
  expect([bounds.x, bounds.y, bounds.width, bounds.height, pageWidth]).toEqual(place);
});

test.each([
  ["over the game", { game: true, obs: false }, "http://host/trackmap.html?target=game", false],
  // Replays show what this page records.
  ["in the stream alone", { game: false, obs: true }, "http://host/trackmap.html?target=game", true],
  ["nowhere", { game: false, obs: false }, "about:blank", true],
])("a region that shows %s", (_, outputs, address, isOutOfPicture) => {
  const config = readConfiguration({});
  for (const item of Object.values(config.regions.trackmap.items)) Object.assign(item, outputs);
  const window = regionWindows(config, [full, large], "http://host").find(({ name }) => name === "trackmap")!;
  expect(window.address).toBe(address);
  expect(window.bounds.x >= large.bounds.x + large.bounds.width).toBe(isOutOfPicture);
});
