import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { SUPPORTED_LOCALES } from "./translator";

const folder = new URL("locales/", import.meta.url);
const catalogues = Object.fromEntries(
  SUPPORTED_LOCALES.map((locale) => [locale, readFileSync(new URL(`${locale}.json`, folder), "utf8")]),
);
const texts = (locale: string): Record<string, string> => JSON.parse(catalogues[locale] ?? "{}");
const english = texts("en-US");
const placeholders = (text = "") => [...text.matchAll(/\{\w+\}/g)].map(String).sort();

test.each(SUPPORTED_LOCALES)("%s has every text, once, in order, with the same placeholders", (locale) => {
  const keys = [...catalogues[locale]!.matchAll(/^ {2}"(.+?)":/gm)].map((match) => match[1]!);
  expect(keys).toEqual(Object.keys(english).sort());
  for (const [key, text] of Object.entries(texts(locale))) {
    expect(text.trim(), key).not.toBe("");
    expect(placeholders(text), key).toEqual(placeholders(english[key]));
  }
});

test("every text that the panel names is in the catalogue", () => {
  const panel = new URL("../ui/", import.meta.url);
  const families = new Set(Object.keys(english).map((key) => key.split(".")[0]));
  const named = readdirSync(panel)
    .filter((name) => /\.(ts|html)$/.test(name) && !name.endsWith(".test.ts"))
    .flatMap((name) => [
      ...readFileSync(new URL(name, panel), "utf8").matchAll(/["':]([a-z]\w*(\.\w+)+)["';]/g),
    ])
    .map((match) => match[1]!)
    .filter((key) => families.has(key.split(".")[0]!));
  expect(named.length).toBeGreaterThan(100);
  expect(named.filter((key) => !Object.hasOwn(english, key))).toEqual([]);
});
