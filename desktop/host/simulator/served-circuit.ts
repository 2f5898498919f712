// Lets the simulated weekend take place on any circuit that the maps show. Its corners are measured from the outline.

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { CatalogTrack, TrackOutlines, TrackRecord } from "../../../contract/track";
import { measureOutline } from "../../../public/js/common/track-outline";
import { lapPctToPathPct } from "../../../public/js/track-geometry";
import { CIRCUIT, type Circuit, type CircuitSection, isCorner } from "./weekend/circuit";

/** Slow corners are as slow, and fast ones as fast, as people know them there. The corners of ovals are banked. */
const GRIP = { tyres: 15, downforce: 0.003 };
const BANKED_GRIP = { tyres: 22, downforce: 0.003 };

const PIECE_M = 10;
/** Wider bends are as good as straight. */
const WIDEST_BEND_M = 700;
/** Shorter laps have shorter pit lanes. */
const FULL_PIT_LANE_LAP_M = 2500;

export async function readCircuit(programFolder: string, trackId: number): Promise<Circuit> {
  if (trackId === CIRCUIT.trackId) return CIRCUIT;
  const read = async (name: string) =>
    JSON.parse(await readFile(join(programFolder, "public", "data", name), "utf8"));
  const outlines: TrackOutlines = await read("tracks.json");
  const catalog: CatalogTrack[] = await read("iracing-track-catalog.json");
  const track = catalog.find(({ id }) => id === trackId);
  if (!track || !outlines[trackId]) {
    throw new Error(`There is no map of track ${trackId}. Those in public/data/tracks.json can be raced on.`);
  }
  return circuitOf(track, await read(`tracks/${outlines[trackId]}.json`));
}

function circuitOf(track: CatalogTrack, record: TrackRecord): Circuit {
  const { lengthM, name, layout, place, country, latitude, longitude } = track;
  const { entryM, firstStallM, lastStallM, exitM, speedKmh } = CIRCUIT.pitLane;
  const isOval = track.kind.endsWith("oval");
  const share = Math.min(1, lengthM / FULL_PIT_LANE_LAP_M);
  return {
    trackId: track.id,
    name: (record.name ?? name).toLowerCase(),
    displayName: name,
    shortName: record.name ?? name,
    configuration: layout,
    city: place,
    country,
    latitudeDeg: latitude,
    longitudeDeg: longitude,
    turns: track.corners,
    isOval,
    grip: isOval ? BANKED_GRIP : GRIP,
    sections: sectionsOf(record, lengthM),
    pitLane: {
      entryM: entryM * share,
      firstStallM: firstStallM * share,
      lastStallM: lastStallM * share,
      exitM: exitM * share,
      speedKmh,
    },
  };
}

function sectionsOf(record: TrackRecord, lengthM: number): CircuitSection[] {
  const outline = measureOutline(record.path)!;
  const pieces = Math.round(lengthM / PIECE_M);
  const pieceM = lengthM / pieces;
  const points = Array.from({ length: pieces }, (_, i) =>
    outline.pointAt(lapPctToPathPct(i / pieces, record)),
  );
  const headingAt = (piece: number) => {
    const from = points[(piece + pieces) % pieces]!;
    const to = points[(piece + 1) % pieces]!;
    return Math.atan2(to.y - from.y, to.x - from.x);
  };
  const sections: CircuitSection[] = [];
  for (let piece = 0; piece < pieces; piece++) {
    // Over three pieces, since outlines are only as exact as they look.
    const turned = headingAt(piece + 1) - headingAt(piece - 1);
    const turn = Math.atan2(Math.sin(turned), Math.cos(turned)) / 2;
    const radiusM = pieceM / Math.abs(turn);
    const last = sections.at(-1);
    if (radiusM < WIDEST_BEND_M) sections.push({ turn: (turn * 180) / Math.PI, radiusM });
    else if (last && !isCorner(last)) last.straightM += pieceM;
    else sections.push({ straightM: pieceM });
  }
  return sections;
}
