// Draws a described circuit onto an outline that somebody measured, and writes down the lengths, radii and angles that it
// takes: node workshop/run.mjs workshop/fit-track.ts monza outline.tsv
// The outline holds one closed lap, a point a line: metres to the east and to the north, with a blank between them.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { loadCircuit } from "./circuits";
import { isBend, type Section } from "./track-description";
import { fitLap } from "./track-fit";

const [name, outlineFile] = process.argv.slice(2);
if (!name || !outlineFile) throw new Error("Name a file of workshop/tracks and one with the outline.");
const outline = readFileSync(outlineFile, "utf8")
  .split("\n")
  .map((line) =>
    line
      .trim()
      .split(/[\s,;]+/)
      .map(Number),
  )
  .filter((numbers) => numbers.length === 2 && numbers.every(Number.isFinite))
  .map(([east, north]) => ({ x: east!, y: -north! }));
const fitted = fitLap(await loadCircuit(name), outline);

const file = join("workshop", "tracks", `${name}.ts`);
const description = readFileSync(file, "utf8");
const sections = fitted.sections.map((section) => `    ${written(section)},\n`).join("");
const list = /(?<=\n {2}sections: \[\n)( {4}.*\n)+/;
if (!list.test(description)) throw new Error(`${file} has no list of sections that could be changed.`);
const headingDeg = Math.round((fitted.headingDeg + 360) % 360);
writeFileSync(
  file,
  description.replace(/(?<=\n {2}headingDeg: )\d+/, String(headingDeg)).replace(list, () => sections),
);
console.log(`${file} now lies ${fitted.offM.toFixed(1)} m beside the outline (root mean square).`);

function written(section: Section): string {
  const name = section.name ? [JSON.stringify(section.name)] : [];
  if (!isBend(section)) return `straight(${[Math.round(section.straightM), ...name].join(", ")})`;
  const numbers = [Math.abs(section.turn), section.radiusM, section.number ?? []].flat().map(Math.round);
  return `${section.turn < 0 ? "left" : "right"}(${[...numbers, ...name].join(", ")})`;
}
