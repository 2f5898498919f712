import { expect, test } from "vitest";
import { readConfiguration } from "../configuration/shape";
import { regionConfig } from "./region-config";

test.each([
  [
    "fills the picture from its middle, wherever it stood before",
    true,
    { alignX: "center", alignY: "center" },
  ],
  ["stands where the operator has put it", false, { alignX: "left", alignY: "top" }],
])("the fullscreen region %s", (_, useFullscreen, expected) => {
  const config = readConfiguration({});
  const { position, viewport } = config.regions.fullscreen;
  Object.assign(position, { alignX: "left", alignY: "top" });
  viewport.useFullscreen = useFullscreen;
  expect(regionConfig(config, "obs").regions.fullscreen).toMatchObject(expected);
});
