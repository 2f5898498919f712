import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { PanelText } from "../../../contract/panel-text";
import { createTracks, readOutline, type Tracks } from "./tracks";

const programFolder = process.cwd();
const [SPA, NOWHERE] = [523, 999];

let dataFolder: string;
let tracks: Tracks;
let logged: string[];
let told: (PanelText | null)[];
beforeEach(() => {
  dataFolder = mkdtempSync(join(tmpdir(), "tarvel-tracks-"));
  [logged, told] = [[], []];
  tracks = createTracks({ programFolder, dataFolder, log: (line) => logged.push(line) });
  tracks.onMapProblem((problem) => told.push(problem));
});
afterEach(() => rmSync(dataFolder, { recursive: true, force: true }));

function write(name: string, text: string): string {
  const path = join(dataFolder, "tracks", name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  return path;
}
const found = async (address: string) => (await tracks.find(address))?.path;

test("an operator's own outline never stands among our drawings", async () => {
  const scenery = `/data/track-scenery/${SPA}/background.svg`;
  expect(await found(scenery)).toBe(join(programFolder, "public", scenery));
  const outline = write(`${SPA}.json`, "{}");
  expect(await found(`/api/trackmap/${SPA}`)).toBe(outline);
  expect(await found(scenery)).toBeUndefined();
  const drawing = write(`${SPA}/background.svg`, "<svg/>");
  expect(await found(scenery)).toBe(drawing);
});

test("a circuit that the maps can't show is named once, until they can", async () => {
  const session = (TrackID: number) => ({ WeekendInfo: { TrackID, TrackDisplayName: "Nowhere Ring" } });
  await tracks.follow(session(SPA));
  await tracks.follow(session(NOWHERE));
  await tracks.follow(session(NOWHERE));
  expect(tracks.mapProblem).toEqual({ code: "map.noOutline", params: { id: NOWHERE, name: "Nowhere Ring" } });
  const file = write(`${NOWHERE}.json`, '{"path": "M0 0"}');
  await tracks.follow(session(NOWHERE));
  const marked = write(`${NOWHERE}.json`, '\uFEFF{"path": "M0 0C0 50 50 50 50 0Z"}');
  expect(await readOutline(marked)).toHaveProperty("path");
  await tracks.follow(session(NOWHERE));
  expect(told.map((problem) => problem?.code)).toEqual(["map.noOutline", "map.badOutline", undefined]);
  expect(logged).toEqual([expect.stringContaining("999, Nowhere Ring"), expect.stringContaining(file)]);
});
