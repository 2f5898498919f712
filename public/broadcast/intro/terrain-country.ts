// Divides the land into fields, woods and a town, the way land is divided: by one boundary after the other, the oldest of which
// are lanes and the youngest hedges.

import type { TrackLand } from "../../../contract/track";
import { mix } from "../../js/scene/numbers";
import { area, insidePolygon, meanOf, polylineDistance } from "./plane-shapes";
import { MAP_BOUNDS, type PlanePoint, SLANT } from "./track-layout";
import type { Draw, TerrainLayout } from "./venue";

export type LandUse =
  | "pasture"
  | "meadow"
  | "corn"
  | "stubble"
  | "ploughed"
  | "rape"
  | "scrub"
  | "dust"
  | "wood"
  | "town"
  | "district"
  /** Of those who have come to watch. */
  | "parking";

interface Parcel {
  outline: PlanePoint[];
  use: LandUse;
  /** Of its longest side on the plane: the way it is worked. */
  angle: number;
  /** From 0 to 1; no two fields have the same green. */
  tone: number;
}

interface Boundary {
  points: PlanePoint[];
  kind: "lane" | "hedge";
}

export interface Country {
  land: TrackLand | "fields";
  parcels: Parcel[];
  boundaries: Boundary[];
  town: { x: number; y: number; radius: number };
}

type Land = Country["land"];
type Around = Exclude<Land, "park" | "town park">;

/** What most land is used for. Where `poor` is lower, more of the land is given up to woods. */
const USES: Record<Around, { poor: number; shares: Partial<Record<LandUse, number>> }> = {
  fields: {
    poor: 0.42,
    shares: { pasture: 0.3, meadow: 0.22, corn: 0.22, stubble: 0.14, ploughed: 0.09, rape: 0.03 },
  },
  forest: { poor: -0.35, shares: { pasture: 0.45, meadow: 0.37, corn: 0.1, stubble: 0.08 } },
  dry: { poor: 2, shares: { scrub: 0.6, dust: 0.3, pasture: 0.06, corn: 0.04 } },
  city: { poor: 2, shares: { district: 0.9, pasture: 0.1 } },
  streets: { poor: 2, shares: { district: 0.93, pasture: 0.07 } },
};
const TAKEN = new Set<LandUse>(["wood", "town", "district"]);
const WOOD_SHARE = { poor: 0.84, good: 0.07 };
type Ground = [u: number, v: number];

/** Square units on the ground itself. */
const LARGEST_FIELD = 34_000;
const SMALLEST_FIELD = 5_000;
const TOWN_BLOCK = 7_000;
/** Small enough that nobody sees where one ends. */
const GROVE = 2_500;
const CITY_BLOCK = 24_000;
/** Boundaries that were drawn first have become lanes. */
const OLDEST = 5;
/** So far a park goes on beyond the circuit's grounds. */
const PARK = 110;
/** How much larger a town is that has such a park. */
const PARK_TOWN = 2.3;

/** Nearest to the venue, fields are full of cars on a day like this. */
const PARKING = { fields: 9, from: 30, to: 210 };

export function divideCountry(
  draw: Draw,
  { estate, distance }: Pick<TerrainLayout, "estate" | "distance">,
  land: Land = "fields",
): Country {
  const [left, top, right, bottom] = MAP_BOUNDS;
  const town = townSite(draw, meanOf(estate), estate);
  if (land === "forest") town.radius *= 0.6;
  if (land === "town park") town.radius *= PARK_TOWN;
  const country: Country = { land, parcels: [], boundaries: [], town };
  const margin = 60;
  const whole = [
    onGround(left - margin, top - margin),
    onGround(right + margin, top - margin),
    onGround(right + margin, bottom + margin),
    onGround(left - margin, bottom + margin),
  ];
  const isNear = (x: number, y: number) =>
    insidePolygon([x, y], estate) || polylineDistance(x, y, estate, true) < PARK;
  const landAt = (x: number, y: number): Around | "park" => {
    if (land !== "park" && land !== "town park") return land;
    if (isNear(x, y)) return "park";
    return land === "park" ? "city" : "fields";
  };
  divide(country, { outline: whole, heading: 0.5 * (draw() - 0.5), age: 0 }, landAt, draw);
  if (land !== "park" && land !== "town park") letVisitorsPark(country.parcels, distance);
  return country;
}

// On the ground itself fields have right angles; the plane shows them at a slant.
function onGround(x: number, y: number): Ground {
  const v = y / SLANT.squash;
  return [x - SLANT.shift * v, v];
}

function onPlane([u, v]: Ground): PlanePoint {
  return [u + SLANT.shift * v, SLANT.squash * v];
}

interface Estate {
  outline: Ground[];
  /** One of the two directions in which it is cut. */
  heading: number;
  /** How often the land was divided before. */
  age: number;
}

/** Between two heirs, and theirs again, until nobody could live off less. */
function divide(
  country: Country,
  { outline, heading, age }: Estate,
  landAt: (x: number, y: number) => Around | "park",
  draw: Draw,
): void {
  const { town } = country;
  const size = Math.abs(area(outline));
  const plane = outline.map(onPlane);
  const [x, y] = meanOf(plane);
  const land = landAt(x, y);
  const isCity = land === "city" || land === "streets";
  const isTown = !isCity && land !== "park" && Math.hypot(x - town.x, 1.5 * (y - town.y)) < town.radius;
  const wanted = isCity ? CITY_BLOCK : land === "park" ? GROVE : isTown ? TOWN_BLOCK : fieldSize(draw);
  if (size < wanted || size < SMALLEST_FIELD / 2) {
    country.parcels.push({
      outline: bent(plane, true),
      use: isTown ? "town" : landUse(x, y, land, draw),
      angle: longestSide(plane),
      tone: draw(),
    });
    return;
  }
  const [near, far, ends] = cutInTwo(outline, heading, draw);
  if (ends.length === 2) {
    country.boundaries.push({
      points: bent(ends.map(onPlane), false),
      kind: age < OLDEST || isCity || (isTown && draw() < 0.8) ? "lane" : "hedge",
    });
  }
  for (const half of [near, far]) divide(country, { outline: half, heading, age: age + 1 }, landAt, draw);
}

function fieldSize(draw: Draw): number {
  return mix(SMALLEST_FIELD, LARGEST_FIELD, draw() ** 1.6);
}

/** Across the longer way, and never quite at a right angle. */
function cutInTwo(outline: readonly Ground[], heading: number, draw: Draw): ReturnType<typeof cutPolygon> {
  const across = longestAxis(outline, heading) + 0.16 * (draw() - 0.5);
  const [normalU, normalV] = [Math.cos(across), Math.sin(across)];
  const along = outline.map(([u, v]) => u * normalU + v * normalV);
  const [from, to] = [Math.min(...along), Math.max(...along)];
  return cutPolygon(outline, along, mix(from, to, 0.32 + 0.36 * draw()));
}

/** On the free fields that are nearest to the venue. */
function letVisitorsPark(parcels: readonly Parcel[], distance: TerrainLayout["distance"]): void {
  const free = parcels
    .filter(({ use }) => !TAKEN.has(use))
    .map((parcel) => ({ parcel, away: distance(...meanOf(parcel.outline)) }))
    .filter(
      ({ parcel, away }) =>
        away < PARKING.to && parcel.outline.every(([x, y]) => distance(x, y) > PARKING.from),
    )
    .sort((one, other) => one.away - other.away);
  for (const { parcel } of free.slice(0, PARKING.fields)) parcel.use = "parking";
}

/** No lane runs quite straight. Neighbours are bent alike, so that no gap opens between them. */
function bent(points: readonly PlanePoint[], isClosed: boolean): PlanePoint[] {
  const bend = ([x, y]: PlanePoint): PlanePoint => [
    x + 26 * Math.sin(y / 157 + 1.3 * Math.sin(x / 311)) + 9 * Math.sin(y / 61 + x / 143),
    y + 17 * Math.sin(x / 193 + 1.1 * Math.sin(y / 229)) + 6 * Math.sin(x / 71 - y / 97),
  ];
  const last = isClosed ? points.length : points.length - 1;
  const way = points.slice(0, last).flatMap((from, i) => {
    const to = points[(i + 1) % points.length]!;
    const steps = Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / 28);
    return Array.from({ length: steps }, (_, step) =>
      bend([mix(from[0], to[0], step / steps), mix(from[1], to[1], step / steps)]),
    );
  });
  return isClosed ? way : [...way, bend(points.at(-1)!)];
}

/** Beside the venue, where the camera sees it at the picture's edge. */
function townSite(draw: Draw, [x, y]: PlanePoint, estate: readonly PlanePoint[]): Country["town"] {
  const angle = (draw() < 0.5 ? -0.55 : Math.PI + 0.5) + 0.5 * (draw() - 0.5);
  let distance = 200;
  while (insidePolygon([x + distance * Math.cos(angle), y + distance * Math.sin(angle)], estate))
    distance += 20;
  distance += 250;
  return { x: x + distance * Math.cos(angle), y: y + distance * Math.sin(angle), radius: 250 + 90 * draw() };
}

function landUse(x: number, y: number, land: Around | "park", draw: Draw): LandUse {
  if (land === "park") {
    const grove = Math.sin(x / 67 + 1.4 * Math.sin(y / 89)) * Math.cos(y / 59 - 0.8 * Math.sin(x / 101));
    return grove > 0.1 || draw() < 0.04 ? "wood" : "pasture";
  }
  // Woods stand together, on the land that is worst for anything else.
  const poor = Math.sin(x / 331 + 1.7 * Math.sin(y / 417)) * Math.cos(y / 263 - 0.6 * Math.sin(x / 239));
  const uses = USES[land];
  const hasWoods = uses.poor <= 1;
  if (hasWoods && draw() < (poor > uses.poor ? WOOD_SHARE.poor : WOOD_SHARE.good)) return "wood";
  let left = draw();
  for (const [use, share] of Object.entries(uses.shares)) if ((left -= share) < 0) return use as LandUse;
  return "pasture";
}

/** The direction of the two main ones in which it is longer. */
function longestAxis(outline: readonly Ground[], heading: number): number {
  const extent = (angle: number) => {
    const along = outline.map(([u, v]) => u * Math.cos(angle) + v * Math.sin(angle));
    return Math.max(...along) - Math.min(...along);
  };
  return extent(heading) > extent(heading + Math.PI / 2) ? heading : heading + Math.PI / 2;
}

function longestSide(outline: readonly PlanePoint[]): number {
  let longest = { size: 0, angle: 0 };
  for (const [i, [x, y]] of outline.entries()) {
    const [nextX, nextY] = outline[(i + 1) % outline.length]!;
    const size = Math.hypot(nextX - x, nextY - y);
    if (size > longest.size) longest = { size, angle: Math.atan2(nextY - y, nextX - x) };
  }
  return longest.angle;
}

function cutPolygon(
  outline: readonly Ground[],
  along: readonly number[],
  cut: number,
): [near: Ground[], far: Ground[], ends: Ground[]] {
  const near: Ground[] = [];
  const far: Ground[] = [];
  const ends: Ground[] = [];
  for (const [i, from] of outline.entries()) {
    const next = (i + 1) % outline.length;
    (along[i]! <= cut ? near : far).push(from);
    if (along[i]! <= cut === along[next]! <= cut) continue;
    const share = (cut - along[i]!) / (along[next]! - along[i]!);
    const crossing: Ground = [mix(from[0], outline[next]![0], share), mix(from[1], outline[next]![1], share)];
    for (const list of [near, far, ends]) list.push(crossing);
  }
  return [near, far, ends];
}
