// Draws the circuits that the maps show: node workshop/run.mjs workshop/tracks.ts
// Each comes from its description in tracks/. Judge the result on the page that is written beside it.
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import type { SceneryLayer, TrackRecord } from "../contract/track";
import { drawCircuit, loadCircuits } from "./circuits";

const LOOK = join("dist", "workshop", "tracks.html");
const BOTTOM_TO_TOP: SceneryLayer[] = [
  "background",
  "inactive",
  "pitroad",
  "active",
  "start-finish",
  "turns",
];

const pictures: string[] = [];
for (const circuit of await loadCircuits()) {
  const { record, files } = drawCircuit(circuit);
  for (const [path, text] of files) {
    const file = join("public", "data", path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  const layers = BOTTOM_TO_TOP.map((layer) => files.get(`track-scenery/${circuit.id}/${layer}.svg`));
  pictures.push(picture(record), layers.join(""));
}
writeFileSync(
  LOOK,
  `<!doctype html><meta charset="utf-8"><title>Circuits</title>
<style>
  body { margin: 0; display: grid; grid-template-columns: 1fr 1fr; background: #15141b; font-family: sans-serif }
  div { position: relative; aspect-ratio: 16 / 9; margin: 4%; outline: 1px solid #35333f }
  svg { position: absolute; inset: 0; overflow: visible }
</style>
${pictures.map((drawing) => `<div>${drawing}</div>`).join("\n")}
`,
);
console.log(`Written. ${pathToFileURL(LOOK).href} shows them side by side.`);

function picture({ path, viewBox, cornerNumbers, cornerNames = [], name }: TrackRecord): string {
  const text = (size: number, color: string) => (mark: { x: number; y: number; label: string }) =>
    `<text x="${mark.x}" y="${mark.y}" fill="${color}" font-size="${size}">${mark.label}</text>`;
  const names = new Map(cornerNames.map((mark) => [mark.label, mark]));
  return `<svg viewBox="${viewBox}" text-anchor="middle" dominant-baseline="central">
    <path d="${path}" fill="none" stroke="#d4d3d8" stroke-width="32" stroke-linejoin="round"/>
    <path d="${path}" fill="none" stroke="#15141b" stroke-width="8" stroke-linejoin="round"/>
    ${cornerNumbers.map(text(26, "#ebd024")).join("")}${[...names.values()].map(text(16, "#d4d3d8")).join("")}
    <text x="960" y="30" fill="#8a8896" font-size="24">${name}</text></svg>`;
}
