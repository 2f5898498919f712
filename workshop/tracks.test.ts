import { readFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import type { CatalogTrack, TrackRecord } from "../contract/track";
import { CIRCUIT } from "../desktop/host/simulator/weekend/circuit";
import { sampleTrackGeometry } from "../public/js/track-geometry";
import { measureOutline } from "../public/js/track-outline";
import { drawCircuit, loadCircuits } from "./circuits";
import { FLAG_CODES } from "./flag-codes";
import { writeCatalog } from "./track-catalog";
import { type CircuitDescription, isBend, left, right, straight } from "./track-description";
import { fitLap } from "./track-fit";
import { shapeCircuit } from "./track-shape";

test("a lap that is described roughly is closed at its real length with small changes", () => {
  const rough = [straight(190), right(172, 85), straight(400), right(183, 80), straight(215)];
  const { line, sections } = shapeCircuit(rough, 1300, 0);
  const steps = line.map(({ x, y }, i) => {
    const next = line[(i + 1) % line.length]!;
    return Math.hypot(next.x - x, next.y - y);
  });
  expect(steps.reduce((sum, step) => sum + step, 0)).toBeCloseTo(1300, 0);
  expect(Math.max(...steps)).toBeLessThan(1.01 * Math.min(...steps));
  const turns = sections.filter(isBend).map(({ turn }) => turn);
  expect(Math.max(...turns.map((turn) => Math.abs(turn - 180)))).toBeLessThan(3);
  const wrongWay = [straight(500), right(90, 50), left(90, 50), straight(300)];
  expect(() => shapeCircuit(wrongWay, 950, 0)).toThrow("does not close");
});

test("a described lap moves onto a measured outline, wherever that begins and whichever way it runs", () => {
  const real = [straight(300), right(105, 60), straight(240), left(60, 90), straight(150), right(135, 45)];
  const lap = [
    ...real,
    straight(310),
    right(60, 80),
    left(40, 120),
    straight(120),
    right(160, 52),
    straight(95),
  ];
  const { line, lapM, sections } = shapeCircuit(lap, 2060, 30);
  const measured = [...line.slice(900), ...line.slice(0, 900)].filter((_, i) => i % 15 === 0).reverse();
  const described = sections.map((section, i) =>
    isBend(section)
      ? { ...section, turn: section.turn * (i % 3 ? 1.06 : 0.95), radiusM: section.radiusM * 1.2 }
      : { ...section, straightM: section.straightM * (i ? 0.92 : 1) },
  );
  const fitted = fitLap({ lapM, headingDeg: 200, sections: described }, measured);
  expect(fitted.offM).toBeLessThan(3);
  expect(((fitted.headingDeg % 360) + 360) % 360).toBeCloseTo(30, -0.5);
  const again = shapeCircuit(fitted.sections, lapM, fitted.headingDeg);
  const apartM = again.line.map(({ x, y }, i) => Math.hypot(x - line[i]!.x, y - line[i]!.y));
  expect(Math.max(...apartM)).toBeLessThan(12);
});

const circuits = (await loadCircuits()).map((circuit): [string, CircuitDescription] => [
  circuit.name,
  circuit,
]);

test("every track id has its outline and its country", () => {
  const files = writeCatalog(circuits.map(([, circuit]) => circuit));
  const outdated = [...files].filter(([path, text]) => readFileSync(`public/data/${path}`, "utf8") !== text);
  expect(outdated, "Run: node workshop/run.mjs workshop/tracks.ts").toEqual([]);

  const [outlines, countries, catalog] = [...files.values()].map((text) => JSON.parse(text));
  const known = new Map((catalog as CatalogTrack[]).map((track) => [track.id, track]));
  // Two descriptions that claim one id would hide each other.
  const ids = circuits.flatMap(([, { id, alsoIds = [] }]) => [id, ...alsoIds]);
  expect(ids.filter((id, i) => ids.indexOf(id) !== i)).toEqual([]);
  const misnumbered = circuits
    .filter(([, { id }]) => id !== CIRCUIT.trackId)
    .flatMap(([name, { id, alsoIds = [], lapM }]) =>
      [id, ...alsoIds]
        .map((trackId) => ({ name, trackId, shareOff: lapM / (known.get(trackId)?.lengthM ?? 0) - 1 }))
        .filter(({ shareOff }) => !(Math.abs(shareOff) < 0.1)),
    );
  expect(misnumbered).toEqual([]);
  expect(outlines["524"]).toBe(523);
  expect(Object.values(countries).filter((country) => !FLAG_CODES[country as string])).toEqual([]);
});

describe.each(circuits)("%s as served", (_, circuit) => {
  const { id, lapM, widthM, headingDeg, sections, crossing } = circuit;
  const record: TrackRecord = JSON.parse(readFileSync(`public/data/tracks/${id}.json`, "utf8"));
  const scenery = (layer: string) => readFileSync(`public/data/track-scenery/${id}/${layer}.svg`, "utf8");
  const { points, corners } = sampleTrackGeometry(record)!;
  const unitsPerM = measureOutline(record.path)!.length / lapM;

  test("it was drawn after its description last changed, and quick to load", () => {
    const { files } = drawCircuit(circuit);
    const [outline = 0, ...drawings] = [...files.values()].map((text) => Buffer.byteLength(text));
    expect(outline).toBeLessThan(15_000);
    expect(drawings.reduce((sum, bytes) => sum + bytes)).toBeLessThan(150_000);
    const outdated = [...files]
      .filter(([path, text]) => readFileSync(`public/data/${path}`, "utf8") !== text)
      .map(([path]) => path);
    expect(outdated, "Run: node workshop/run.mjs workshop/tracks.ts").toEqual([]);
  });

  test("every corner is found where it is", () => {
    const bends = shapeCircuit(sections, lapM, headingDeg)
      .sections.filter(isBend)
      .filter(({ number }) => number);
    expect(corners.map(({ label, name }) => [label, name])).toEqual(
      bends.map(({ number, name }) => [String(number), name ?? ""]),
    );
    const awayM = corners.map(({ lapPct }, i) => lapPct * lapM - (bends[i]!.fromM + bends[i]!.toM) / 2);
    expect(Math.max(...awayM.map(Math.abs))).toBeLessThan(Math.max(30, lapM / 300));
  });

  test("the track never meets itself but at its crossing", () => {
    const stepM = lapM / points.length;
    const roundLapM = (fromM: number, toM: number) => {
      const apartM = Math.abs(fromM - toM) % lapM;
      return Math.min(apartM, lapM - apartM);
    };
    const isCrossing = (atM: number, otherM: number) =>
      crossing?.some((oneM, i) => roundLapM(atM, oneM) < 90 && roundLapM(otherM, crossing[1 - i]!) < 90);
    const meetings = points.flatMap((point, i) =>
      points.flatMap((other, k) => {
        const [atM, otherM] = [i * stepM, k * stepM];
        const apartM = Math.hypot(point.sourceX - other.sourceX, point.sourceY - other.sourceY) / unitsPerM;
        const isApart = apartM > widthM + 1 || roundLapM(atM, otherM) < 90 || isCrossing(atM, otherM);
        return isApart ? [] : [`${atM.toFixed()} m and ${otherM.toFixed()} m`];
      }),
    );
    expect(meetings).toEqual([]);
  });

  test("numbers and names stand beside the track and apart from each other", () => {
    // Long laps leave room for small letters only. Corners that share a name share its place.
    const letter = lapM > 9000 ? 0.2 : 0.5;
    const names = new Map(record.cornerNames!.map((mark) => [mark.label, mark]));
    names.delete("");
    const labels = [
      ...record.cornerNumbers.map((mark) => ({
        ...mark,
        height: 20 * letter,
        width: 13 * letter * mark.label.length,
      })),
      ...[...names.values()].map((mark) => ({
        ...mark,
        height: 14 * letter,
        width: 7 * letter * mark.label.length,
      })),
    ];
    type Box = { x: number; y: number; width: number; height: number };
    const touch = (a: Box, b: Box) =>
      Math.abs(a.x - b.x) < (a.width + b.width) / 2 && Math.abs(a.y - b.y) < (a.height + b.height) / 2;
    const track = points.map(({ sourceX, sourceY }) => ({
      x: sourceX,
      y: sourceY,
      width: 24 * letter,
      height: 24 * letter,
    }));
    const misplaced = labels.filter(
      (label, i) =>
        track.some((place) => touch(label, place)) ||
        labels.slice(i + 1).some((other) => touch(label, other)),
    );
    expect(misplaced).toEqual([]);
  });

  test("the pit lane keeps off the track, and buildings off both", () => {
    const outlines = (drawing: string) =>
      [...drawing.matchAll(/ d="([^"]*)"/g)].map(([, path]) => measureOutline(path)!);
    const [, buildings = ""] = /<g id="building"[^>]*>(.*?)<\/g>/s.exec(scenery("background")) ?? [];
    const pitMarks = outlines(scenery("pitroad")).map((mark) => mark.pointAt(0));
    const roads = [
      ...points.map(({ sourceX, sourceY }) => ({ x: sourceX, y: sourceY, halfM: widthM / 2 + 2 })),
      ...pitMarks.map((mark) => ({ ...mark, halfM: 4 })),
    ];
    const walls = outlines(buildings).flatMap((wall) =>
      Array.from({ length: 16 }, (_, i) => wall.pointAt(i / 16)),
    );
    expect(walls.length).toBeGreaterThan(100);
    // It leaves and joins the track within 60 m.
    const onTrack = pitMarks
      .slice(8, -8)
      .filter(({ x, y }) =>
        points.some(
          ({ sourceX, sourceY }) => Math.hypot(sourceX - x, sourceY - y) < (widthM / 2) * unitsPerM,
        ),
      );
    expect(onTrack).toEqual([]);
    const inTheWay = walls.filter(({ x, y }) =>
      roads.some((road) => (road.x - x) ** 2 + (road.y - y) ** 2 < (road.halfM * unitsPerM) ** 2),
    );
    expect(inTheWay).toEqual([]);
  });
});
