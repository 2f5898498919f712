// Draws the page from which every graphic copies its flags: node workshop/run.mjs workshop/flags.ts
// The drawings of flag-icons are made for any size; here each must be small, since some fifty frames load all of them,
// and free of inner ids, since a page holds many copies whose gradients and clips would answer for one another.
import { copyFileSync, readFileSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { FLAG_CODES } from "./flag-codes";
import { simplifiedDrawing } from "./flag-drawing";

const source = dirname(createRequire(import.meta.url).resolve("flag-icons/package.json"));
const target = join("public", "js", "tower");

// Simulator flair without a country.
const NEUTRAL = `<path fill="#d4d3d8" d="M0 0h640v480H0z"/><path fill="#15141b" d="${chequers()}"/>`;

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

function chequers(): string {
  const dark = [];
  for (let row = 0; row < 3; row++)
    for (let column = row % 2; column < 4; column += 2)
      dark.push(`M${column * 160} ${row * 160}h160v160h-160z`);
  return dark.join("");
}
