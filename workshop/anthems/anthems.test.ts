import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import type { AnthemCatalog } from "../../public/js/anthem-catalog";
import { resolveAnthem } from "../../public/js/anthem-catalog";
import { readScore } from "./score";

const FOLDER = "public/podium/anthems";
const catalog: AnthemCatalog = JSON.parse(readFileSync(`${FOLDER}/catalog.json`, "utf8"));

test("every written tune is recorded, and lies where people sing", () => {
  const written = readdirSync("workshop/anthems").filter((file) => file.endsWith(".txt"));
  expect(written.length).toBeGreaterThan(20);
  for (const file of written) {
    const { tune } = readScore(readFileSync(`workshop/anthems/${file}`, "utf8"));
    const keys = tune.map(({ key }) => key);
    const middle = keys.reduce((sum, key) => sum + key, 0) / keys.length;
    expect(Math.min(...keys), file).toBeGreaterThanOrEqual(57);
    expect(Math.max(...keys), file).toBeLessThanOrEqual(81);
    // Half an octave around the middle of the stave: a tune in the wrong octave would be twelve off.
    expect(Math.abs(middle - 70), file).toBeLessThan(6);
    expect(readdirSync(FOLDER)).toContain(file.replace(".txt", ".mp3"));
  }
});

test.each([
  ["Finland", "fi"],
  ["Estonia", "fi"],
  ["Scotland", "gb"],
  ["Guadeloupe", "fr"],
  ["Puerto Rico", "us"],
  ["Kenya", undefined],
])("for %s plays %s", (country, tune) => {
  expect(resolveAnthem(catalog, country)?.track?.src).toBe(tune && `/podium/anthems/${tune}.mp3`);
});
