// What the simulator knows of its circuits, for calendars, globe and flags, and which outline each track id shows.
import { readFileSync } from "node:fs";
import type { CatalogTrack, TrackCountries, TrackOutlines } from "../../contract/track";
import type { CircuitFacts } from "./description";

/** Text by path below the served data. */
export function writeCatalog(circuits: readonly CircuitFacts[]): Map<string, string> {
  const catalog = readCatalog();
  const outlines: TrackOutlines = Object.fromEntries(
    circuits.flatMap(({ id, alsoIds = [] }) => [id, ...alsoIds].map((trackId) => [trackId, id])),
  );
  const countries: TrackCountries = Object.fromEntries(
    catalog.flatMap(({ id, country }) => (country ? [[id, country]] : [])),
  );
  return new Map([
    ["tracks.json", lined(Object.entries(outlines), "{}")],
    ["track-countries.json", lined(Object.entries(countries), "{}")],
    [
      "iracing-track-catalog.json",
      lined(
        catalog.map((track) => [undefined, track]),
        "[]",
      ),
    ],
  ]);
}

export function readCatalog(): CatalogTrack[] {
  const rows = readFileSync("workshop/tracks/simulator-tracks.tsv", "utf8")
    .split("\n")
    .filter((row) => row && !row.startsWith("#"))
    .map((row) => row.split("\t") as [string, string, string, string, string]);
  let circuit: Pick<CatalogTrack, "name" | "latitude" | "longitude" | "country" | "place">;
  const tracks = rows.flatMap((row): CatalogTrack[] => {
    const id = Number(row[0]);
    if (!id) {
      const [name, latitude, longitude, country, place] = row;
      circuit = { name, latitude: Number(latitude), longitude: Number(longitude), country, place };
      return [];
    }
    const [, layout, kind, km, corners] = row;
    const lengthM = Math.round(Number(km) * 1000);
    return [
      { id, ...circuit, layout, kind: kind as CatalogTrack["kind"], lengthM, corners: Number(corners) },
    ];
  });
  return tracks.sort((a, b) => a.id - b.id);
}

/** One entry a line, so that a change shows as what it is. */
function lined(entries: readonly (readonly [string | undefined, unknown])[], [open, close]: string): string {
  const lines = entries.map(([key, value]) => (key ? `"${key}":` : "") + JSON.stringify(value));
  return `${open}\n${lines.join(",\n")}\n${close}\n`;
}
