import { readFileSync } from "node:fs";
import { afterEach, expect, test, vi } from "vitest";
import type { IntroModel } from "../intro/model";
import { openingDefinitions } from "./title";

afterEach(() => vi.unstubAllGlobals());

const model = (title: string, series = "Series") =>
  ({ series: { name: series }, event: { title, year: 2026 } }) as IntroModel;

test("a title is laid out as large as its longest line allows, and no letter costs the film", async () => {
  let isServed = false;
  vi.stubGlobal("fetch", async (address: string) => ({
    ok: isServed,
    status: 503,
    json: async () => JSON.parse(readFileSync(`public${address}`, "utf8")),
  }));
  await expect(openingDefinitions(model("Spa"))).rejects.toThrow("503");
  isServed = true;

  const [spa, subtitle, year] = await openingDefinitions(model("Spa"));
  expect(spa![0].glyphs.map(({ char }) => char).join("")).toBe("SPA");
  expect([spa, subtitle, year].map((line) => line![1][1])).toEqual([456, 343, 638]);
  expect(year![2]).toEqual([0.866, 0.966, 1.066, 1.166].map((at) => expect.closeTo(at, 6)));

  const long = await openingDefinitions(model("Autódromo Internacional do Algarve"));
  const widths = long
    .slice(0, 2)
    .map(([layout, [, , width]]) => [width, layout.bounds[2] - layout.bounds[0]]);
  expect(Math.max(...widths.map(([width]) => width!))).toBeCloseTo(1040);
  expect(widths[0]![0]! / widths[0]![1]!).toBeCloseTo(widths[1]![0]! / widths[1]![1]!);

  const accented = await openingDefinitions(model("Autódromo do Algarve"));
  const [upper, lower] = accented.map(([, [, y, , height]]) => ({ top: y, bottom: y + height }));
  expect(lower!.top - upper!.bottom).toBeGreaterThan(15);

  // A letter that nobody has drawn stands there without its accent, and a script of which there is none leaves the line out.
  const odd = await openingDefinitions(model("Ńürbụrg 鈴鹿", "鈴鹿"));
  expect(odd.map(([{ glyphs }]) => glyphs.map(({ char }) => char).join(""))).toEqual(["ŃÜRBURG", "2026"]);
});
