// Watches simulated races as the 3D track map films them, and says how much the picture turned, how often it was cut, and how
// often names changed their row: node workshop/run.mjs workshop/watch-map.ts [--cuts] [track ids]

import { watchRace } from "./watch-map/watched-race";

const MINUTES = 10;
const USUAL_TRACKS = [9001, 33, 239];
const SHOTS = [
  ["column", 0.72],
  ["wide", 0.72],
  ["column", 0],
  ["wide", 0],
] as const;

const words = process.argv.slice(2);
const asked = words.map(Number).filter((id) => id > 0);
const rows: Record<string, Record<string, number>> = {};
for (const id of asked.length > 0 ? asked : USUAL_TRACKS) {
  for (const [format, zoom] of SHOTS) {
    const name = `${id}, ${zoom > 0 ? "from close by" : "whole track"}, ${format}`;
    const { cuts, turnedDegrees, tags, hops, closePairs, mergedPairs } = await watchRace(
      id,
      format,
      zoom,
      MINUTES,
    );
    const round = (value: number) => Math.round(value * 10) / 10;
    rows[name] = {
      "degrees a minute": Math.round(turnedDegrees / MINUTES),
      "cuts a minute": round(cuts.length / MINUTES),
      "tags at once": round(tags),
      "new rows a minute": round(hops / MINUTES),
      "cars in each other, %": round((100 * mergedPairs) / closePairs),
    };
    if (words.includes("--cuts")) for (const cut of cuts) console.log(`${name}: ${cut}`);
  }
}
console.table(rows);
