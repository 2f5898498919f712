import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { LOCALES } from "../../contract/bridge";

const folder = new URL("locales/", import.meta.url);
const catalogues = Object.fromEntries(
  LOCALES.map((locale) => [locale, readFileSync(new URL(`${locale}.json`, folder), "utf8")]),
);
const texts = (locale: string): Record<string, string> => JSON.parse(catalogues[locale] ?? "{}");
const english = texts("en-US");
const placeholders = (text = "") => [...text.matchAll(/\{\w+\}/g)].map(String).sort();

test.each(LOCALES)("%s has every text, once, in order, with the same placeholders", (locale) => {
  const keys = [...catalogues[locale]!.matchAll(/^ {2}"(.+?)":/gm)].map((match) => match[1]!);
  expect(keys).toEqual(Object.keys(english).sort());
  for (const [key, text] of Object.entries(texts(locale))) {
    expect(text.trim(), key).not.toBe("");
    expect(placeholders(text), key).toEqual(placeholders(english[key]));
  }
});

test.each([
  ["panel", "../ui/", 100],
  ["host", "../host/", 20],
])("every text that the %s names is in the catalogue", (_, folder, atLeast) => {
  // The host leaves the first word to the panel in most of its refusals, and a count chooses the last one.
  const known = new Set(
    Object.keys(english).flatMap((key) => [
      key,
      key.replace(/^server\./, ""),
      key.replace(/\.(one|other)$/, ""),
    ]),
  );
  const families = new Set([...known].map((key) => key.split(".")[0]));
  const place = new URL(folder, import.meta.url);
  const named = readdirSync(place, { recursive: true, encoding: "utf8" })
    .filter((name) => /\.(ts|html)$/.test(name) && !name.endsWith(".test.ts"))
    .flatMap((name) => [
      ...readFileSync(new URL(name, place), "utf8").matchAll(/["':]([a-z]\w*(\.\w+)+)["';]/g),
    ])
    .map((match) => match[1]!)
    .filter((key) => families.has(key.split(".")[0]!) && !/\.(mjs|json)$/.test(key));
  expect(named.length).toBeGreaterThan(atLeast);
  expect(named.filter((key) => !known.has(key))).toEqual([]);
});
