// The outline and the drawings of each circuit, and a word when the maps have none for the circuit of the session.

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { PanelText } from "../../../contract/panel-text";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { TrackOutlines, TrackRecord } from "../../../contract/track";
import sharedOutlines from "../../../public/data/tracks.json";
import { measureOutline } from "../../../public/js/common/track-outline";
import { type FoundFile, findFile } from "./static-files";

const OUTLINE = /^\/(?:api\/trackmap|data\/tracks)\/(\d{1,9})$/;
const DRAWING = /^\/data\/track-scenery\/(\d{1,9})\/([a-z-]+\.svg)$/;

export interface Tracks {
  isTrackAddress(address: string): boolean;
  find(address: string): Promise<FoundFile | undefined>;
  /** As the maps draw it; undefined where they stay empty. */
  read(trackId: number): Promise<TrackRecord | undefined>;
  /** Why the maps stay empty, if they do. */
  readonly mapProblem: PanelText | null;
  onMapProblem(listener: (problem: PanelText | null) => void): void;
  /** Looks again whether the maps can show the session's circuit. */
  follow(record: SessionInfoRecord): Promise<void>;
}

export interface TrackParts {
  programFolder: string;
  dataFolder: string;
  log(line: string): void;
}

/** Some editors begin an operator's file with a mark that JSON doesn't know. */
export async function readOutline(file: string): Promise<TrackRecord> {
  return JSON.parse(new TextDecoder().decode(await readFile(file)));
}

export function createTracks({ programFolder, dataFolder, log }: TrackParts): Tracks {
  const ours = join(programFolder, "public", "data");
  const operators = join(dataFolder, "tracks");
  let mapProblem: PanelText | null = null;
  const listeners: ((problem: PanelText | null) => void)[] = [];

  const ownOutline = (id: number) => findFile(operators, `${id}.json`);
  const outline = async (id: number) =>
    (await ownOutline(id)) ?? findFile(ours, `tracks/${circuitOf(id)}.json`);

  async function problemOf({ WeekendInfo = {} }: SessionInfoRecord): Promise<PanelText | null> {
    const { TrackID: id, TrackDisplayName, TrackName = "?" } = WeekendInfo;
    if (!id) return null;
    const own = await ownOutline(id);
    // Those that come with the program are right, and this is asked with every lap of a car.
    if (!own && (await outline(id))) return null;
    if (!own) return { code: "map.noOutline", params: { id, name: TrackDisplayName || TrackName } };
    return (await hasOutline(own.path)) ? null : { code: "map.badOutline", params: { file: own.path } };
  }

  return {
    isTrackAddress: (address) => OUTLINE.test(address) || DRAWING.test(address),
    async find(address) {
      const [, id] = OUTLINE.exec(address) ?? [];
      if (id) return outline(Number(id));
      const [, place, layer] = DRAWING.exec(address) ?? [];
      // An operator's outline has units of its own: our stands would grow on its track.
      if (await ownOutline(Number(place))) return findFile(operators, `${Number(place)}/${layer}`);
      return findFile(ours, `track-scenery/${circuitOf(Number(place))}/${layer}`);
    },
    async read(trackId) {
      const file = await outline(trackId);
      return file && readOutline(file.path);
    },
    get mapProblem() {
      return mapProblem;
    },
    onMapProblem: (listener) => void listeners.push(listener),
    async follow(record) {
      const problem = await problemOf(record);
      if (JSON.stringify(problem) === JSON.stringify(mapProblem)) return;
      mapProblem = problem;
      for (const listener of listeners) listener(problem);
      const { id, name, file } = problem?.params ?? {};
      if (file) log(`The maps stay empty: there is no outline in ${file}.`);
      else if (id) log(`The maps stay empty: there is no outline of track ${id}, ${name}.`);
    },
  };
}

/** The simulator numbers a circuit anew when it is scanned again or has other pits; all its ids share one outline. */
function circuitOf(id: number): number {
  return (sharedOutlines as TrackOutlines)[id] ?? id;
}

async function hasOutline(file: string): Promise<boolean> {
  try {
    return measureOutline((await readOutline(file))?.path) !== undefined;
  } catch {
    return false;
  }
}
