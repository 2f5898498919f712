// Draws the page from which every graphic copies its flags: node workshop/run.mjs workshop/flags.ts
// The drawings of flag-icons are made for any size; here each must be small, since some fifty frames load all of them,
// and free of inner ids, since a page holds many copies whose gradients and clips would answer for one another.
import { copyFileSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { FLAG_CODES } from "./flags/codes";
import { simplifiedDrawing } from "./flags/drawing";

const source = dirname(createRequire(import.meta.url).resolve("flag-icons/package.json"));
const target = join("public", "js", "tower");

// A globe for drivers without a country. A chequered flag would say that they have finished.
const MERIDIANS =
  "M320 70a170 170 0 1 0 0 340a170 170 0 1 0 0-340zc-110 90-110 250 0 340c110-90 110-250 0-340z";
const NEUTRAL = `<path fill="#55545f" d="M0 0h640v480H0z"/><path fill="none" stroke="#d4d3d8" stroke-width="34" d="${MERIDIANS}M150 240h340"/>`;

const flags = [
  entry("iRacing", NEUTRAL),
  entry("iRacing", NEUTRAL),
  ...Object.entries(FLAG_CODES).map(([name, code]) =>
    entry(name, simplifiedDrawing(readFileSync(join(source, "flags", "4x3", `${code}.svg`), "utf8"))),
  ),
];
writeFileSync(join(target, "flags.html"), flags.join("\n") + "\n");
copyFileSync(join(source, "LICENSE"), join(target, "flags.LICENSE"));

function entry(name: string, drawing: string): string {
  const flair = name.replaceAll("&", "&amp;");
  return `<div class="flag" FlairName="${flair}"><svg viewBox="0 0 640 480">${drawing}</svg></div>`;
}
