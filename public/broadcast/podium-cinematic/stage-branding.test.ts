import { expect, test } from "vitest";
import { seriesBlocks } from "./stage-branding";

test.each<[string, string, string[][]]>([
  [
    "a dash between blanks divides",
    "GT3 World Cup - Season 2 – Finals",
    [["GT3", "WORLD", "CUP"], ["SEASON 2"], ["FINALS"]],
  ],
  ["one within a word doesn't", " Spa-Francorchamps  500 ", [["SPA-FRANCORCHAMPS", "500"]]],
  ["a short word at the beginning has nobody to lean on", "GT World", [["GT", "WORLD"]]],
  ["no name", "  ", []],
])("lines of a series name: %s", (_, name, blocks) => {
  expect(seriesBlocks(name)).toEqual(blocks);
});
