import { existsSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { FLAG_CODES } from "../../workshop/flags/codes";
import { type AnthemCatalog, loadAnthemCatalog, normalizeCountry, resolveAnthem } from "./anthem-catalog";

const catalog = JSON.parse(
  readFileSync(new URL("../podium/anthems/catalog.json", import.meta.url), "utf8"),
) as AnthemCatalog;

test.each([
  ["its name", "Brazil", "BR"],
  ["its name in the panel's language", "ESTADOS UNIDOS", "US"],
  ["three letters", "ita", "IT"],
  ["a name from a web page", "Saint Pierre &amp; Miquelon", "PM"],
  ["a Scot's flair, though the host says Britain", { countryCode: "GB", flairName: "Scotland" }, "GB-SCT"],
  ["a Scot's country, though his flair says Britain", { flairName: "UK", countryCode: "GB-SCT" }, "GB-SCT"],
  ["nothing", null, undefined],
  ["a word that every object knows", "constructor", undefined],
  ["a driver without a country", { name: "Brazil" }, undefined],
])("a country is found by %s", (_, query, code) => {
  expect(resolveAnthem(catalog, query)?.country.code).toBe(code);
});

test("every flair that drivers can choose has a country of its own", () => {
  const found = Object.keys(FLAG_CODES).map((flair) => resolveAnthem(catalog, flair)?.country.name);
  expect(found).toEqual(Object.keys(FLAG_CODES));
  expect(normalizeCountry("  Côte-d'Ivoire & Co. ")).toBe("cotedivoireandco");
});

test("every recording that the catalogue promises is there", () => {
  const missing = Object.values(catalog.tracks).filter(({ src }) => !existsSync(`public${src}`));
  expect(missing).toEqual([]);
  expect(resolveAnthem(catalog, "Liechtenstein")?.track?.src).toBe(
    resolveAnthem(catalog, "England")?.track?.src,
  );
});

test("a catalogue that is not there says so", async () => {
  const fetcher = async () => new Response("", { status: 404 });
  await expect(loadAnthemCatalog(fetcher, "/nowhere.json")).rejects.toThrow("404)");
});
