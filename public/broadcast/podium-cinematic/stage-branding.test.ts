import { CanvasTexture, Mesh, MeshStandardMaterial, PlaneGeometry } from "three";
import { expect, test } from "vitest";
import { SERIES_SIDE } from "../podium-3d/panels";
import { rebrandStage, seriesBlocks } from "./stage-branding";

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

test("a short word on a line of its own doesn't make the whole name tiny", () => {
  const sizes = new Map<string, number>();
  const size = () => Number.parseInt(known.font, 10);
  const known = {
    font: "",
    measureText: ({ length }: string) => ({ width: 0.6 * length * size() }),
    fillText: (text: string) => sizes.set(text, size()),
  };
  const pen = new Proxy(known, { get: (own, name) => Reflect.get(own, name) ?? (() => {}) });
  const canvas = { ...SERIES_SIDE.canvas, getContext: () => pen } as unknown as HTMLCanvasElement;
  const side = new Mesh(new PlaneGeometry(), new MeshStandardMaterial({ map: new CanvasTexture(canvas) }));
  side.name = SERIES_SIDE.prefix;
  const logo = { width: 2, height: 1 } as HTMLCanvasElement;
  rebrandStage(
    { scene: side },
    { brandLogo: logo, seriesLogo: logo, seriesName: "Night Racing - S3", year: "" },
  );
  expect(sizes.get("S3")).toBeGreaterThan(60);
});
