// Paints the ground of the venue and the country around it, once for each film, as one large picture. Some of it stands up from the
// ground later: here it leaves its shadow.

import { CanvasTexture, type WebGLRenderer } from "three";
import { ImprovedNoise } from "three/addons/math/ImprovedNoise.js";
import { clamp } from "../../js/scene/numbers";
import { createCanvas } from "../../js/scene/paint";
import {
  areaPath,
  colourPaths,
  drawOverMap,
  PICTURE,
  paintRoads,
  paintShadows,
  parkCars,
  pathOf,
  planeSurface,
  type Standing,
} from "./terrain-brushes";
import { divideCountry } from "./terrain-country";
import { hedgeTrees, paintFields, paintLanes, paintParking, paintTown } from "./terrain-country-picture";
import type { SceneryShape, TrackScenery } from "./terrain-layers";
import {
  createTerrainLayout,
  insidePolygon,
  rectanglePoints,
  seededRandom,
  type TerrainLayout,
  type VenueCircuit,
  type VenueRoad,
  venueBuildings,
} from "./terrain-layout";
import { riverCourses } from "./terrain-rivers";
import { createSurroundings, crownPath, paintSurroundings } from "./terrain-surroundings";
import {
  CROWNS,
  paintCanopy,
  paintCrowns,
  stampCrown,
  surveyWoodland,
  type TreePlace,
} from "./terrain-trees";
import { MAP_BOUNDS, type PlaneBounds, type PlanePoint } from "./track-layout";
import type { Surface } from "./typography";

export interface TerrainResult {
  texture: CanvasTexture;
  layout: TerrainLayout;
  contains: TerrainLayout["contains"];
  /** Of the picture. */
  bounds: PlaneBounds;
  estate: PlanePoint[];
  /** How many stand on the grounds. */
  buildings: number;
  official: boolean;
}

const PAVING = "#bcc3ba";
const WATER = "#86a5ad";
const GRASS = "#8ba06a";
const TRACK = "#53565b";
const RIM = "#d4d9c4";
/** Grass on both sides of the circuit, and around what else is paved. */
const TRACK_VERGE = 22;
const PAVING_VERGE = 10;
const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS;
/** The camera comes closest here, and sees trees that stand up. */
const NEAR: PlaneBounds = [-260, -180, 1920, 1160];

/** What a venue's ground consists of, whether it was drawn or made up. */
interface Grounds {
  paved: Path2D[];
  bridges: Path2D[];
  water: Path2D[];
  /** Goes on beyond what was drawn. */
  rivers: VenueRoad[];
  /** Parts of the circuit that nobody drives today. */
  inactive: Path2D[];
  pit: PlanePoint[][];
  roads: VenueRoad[];
  yards: PlanePoint[][];
  standing: Standing[];
}

export function generatedTerrain(
  circuit: VenueCircuit,
  renderer: Pick<WebGLRenderer, "capabilities">,
  scenery: TrackScenery | null = null,
): TerrainResult {
  const { points } = circuit;
  const layout = createTerrainLayout(circuit, scenery);
  const grounds = scenery ? drawnGrounds(scenery, layout, seededRandom(points)) : plannedGrounds(layout);
  const surroundings = scenery && createSurroundings(circuit, scenery, layout);
  const country = divideCountry(seededRandom(points), layout);
  const draw = seededRandom(points);
  const woods = new Path2D();
  for (const { outline, use } of country.parcels) if (use === "wood") woods.addPath(pathOf(outline));
  if (surroundings) woods.addPath(crownPath(surroundings.woods));

  const road = pathOf(points);
  const woodland = surveyWoodland(
    (surface) => surface.fill(woods),
    (surface) => {
      strokeAround(surface, grounds, road, { track: 2 * TRACK_VERGE - 14, paving: PAVING_VERGE });
      for (const { points: way, closed = false, width } of [
        ...grounds.roads,
        ...(surroundings?.roads ?? []),
      ]) {
        surface.lineWidth = width + 7;
        surface.stroke(pathOf(way, closed));
      }
      for (const area of grounds.water) surface.fill(area);
      for (const { points: course, width } of grounds.rivers) {
        surface.lineWidth = width + 4;
        surface.stroke(pathOf(course, false));
      }
      for (const { outline } of [...(surroundings?.buildings ?? [])]) surface.fill(pathOf(outline));
      for (const lot of surroundings?.lots ?? []) surface.fill(pathOf(lot));
    },
  );

  const surface = planeSurface();
  paintFields(surface, country);
  if (surroundings) paintSurroundings(surface, surroundings, { paving: PAVING, pass: "land" });
  paintLanes(surface, country);
  paintGrass(surface, grounds, road, layout);
  const crowns = paintCrowns(24);
  surface.fillStyle = surface.createPattern(paintCanopy(crowns), "repeat")!;
  surface.fill(woods);
  surface.strokeStyle = surface.fillStyle = GRASS;
  strokeAround(surface, grounds, road, { track: 2 * TRACK_VERGE - 14, paving: PAVING_VERGE });
  paintWater(surface, grounds);
  const gardens = paintTown(surface, country, woodland, draw);
  paintParking(surface, country, woodland, draw);
  if (surroundings) {
    paintSurroundings(surface, surroundings, { paving: PAVING, pass: "built" });
    const { roads, buildings, lots, woods: groves } = surroundings;
    layout.surroundingCounts = {
      ...{ roads: roads.length, buildings: buildings.length },
      ...{ lots: lots.length, woods: groves.length },
    };
  }
  paintGrounds(surface, grounds, draw);
  for (const [width, colour] of [
    [12.2, RIM],
    [9.4, TRACK],
  ] as const) {
    surface.lineWidth = width;
    surface.strokeStyle = colour;
    surface.stroke(road);
  }
  paintShadows(surface, grounds.standing);

  // In the infield nobody needs hedges, and a few trees have been left standing.
  const hedges = hedgeTrees(country, draw).filter((place) => draw() < 0.3 || !insidePolygon(place, points));
  const alone = [...hedges, ...gardens].filter(
    (place) => woodland.isFree(...place) && !woodland.isWood(...place),
  );
  const trees = [...woodland.places(0.16, draw), ...alone].map(
    ([x, y]): TreePlace => ({ x, y, radius: 1.8 + 1.8 * draw(), look: Math.floor(draw() * CROWNS) }),
  );
  const isNear = ({ x, y }: TreePlace) => x > NEAR[0] && y > NEAR[1] && x < NEAR[2] && y < NEAR[3];
  for (const tree of trees) if (!isNear(tree)) stampCrown(surface, crowns, tree);
  layout.trees = trees.filter(isNear);
  paintRelief(surface);

  const texture = new CanvasTexture(surface.canvas);
  texture.anisotropy = Math.min(8, renderer.capabilities.getMaxAnisotropy());
  return {
    ...{ texture, layout, contains: layout.contains, bounds: [...MAP_BOUNDS], estate: layout.estate },
    buildings: grounds.standing.length,
    official: Boolean(scenery),
  };
}

function drawnGrounds(scenery: TrackScenery, layout: TerrainLayout, draw: () => number): Grounds {
  const areas = (shapes: readonly SceneryShape[]) => shapes.map(({ rings }) => areaPath(rings));
  return {
    ...{ paved: areas(scenery.pavement), bridges: areas(scenery.bridges), water: areas(scenery.water) },
    ...{ inactive: areas(scenery.inactive), pit: scenery.pit, roads: [] },
    rivers: riverCourses(scenery.water, layout, draw),
    yards: scenery.pavement.flatMap(({ rings }) => rings.filter((ring) => ring.length === 4)),
    standing: venueBuildings(scenery, layout),
  };
}

function plannedGrounds({ paved, roads, buildings }: TerrainLayout): Grounds {
  const yards = paved.map((area) => rectanglePoints(area));
  return {
    ...{ roads, yards, paved: yards.map((yard) => pathOf(yard)) },
    ...{ bridges: [], water: [], rivers: [], inactive: [], pit: [] },
    standing: buildings.map((building) => ({ outline: rectanglePoints(building), height: building.z })),
  };
}

/** Everything that belongs to the venue, grown by a verge. */
function strokeAround(
  surface: Surface,
  { paved, inactive, bridges, pit, standing }: Grounds,
  road: Path2D,
  verge: { track: number; paving: number },
): void {
  surface.lineWidth = verge.track;
  surface.stroke(road);
  surface.lineWidth = 2 * verge.paving;
  for (const path of [...paved, ...inactive, ...bridges]) {
    surface.fill(path, "evenodd");
    surface.stroke(path);
  }
  for (const line of pit) surface.stroke(pathOf(line, false));
  for (const { outline } of standing) surface.stroke(pathOf(outline));
}

/** Mown, in the infield and along everything that belongs to the venue. Softly it becomes the country's own green. */
function paintGrass(surface: Surface, grounds: Grounds, road: Path2D, { estate }: TerrainLayout): void {
  const grass = planeSurface(4);
  grass.clip(pathOf(estate));
  grass.fillStyle = grass.strokeStyle = GRASS;
  grass.fill(road);
  strokeAround(grass, grounds, road, { track: 2 * TRACK_VERGE, paving: PAVING_VERGE });
  drawOverMap(surface, grass.canvas);
  surface.fillStyle = mowing(surface);
  surface.fill(road);
}

/** Stripes of grass that was cut there and back. */
function mowing(surface: Surface): CanvasPattern {
  const pen = createCanvas(64, 64).getContext("2d")!;
  pen.fillStyle = "rgba(214,222,160,.13)";
  pen.fillRect(0, 0, 64, 32);
  const pattern = surface.createPattern(pen.canvas, "repeat")!;
  pattern.setTransform(new DOMMatrix().rotate(-24).scale(0.2));
  return pattern;
}

/** Banks first, so that nothing separates waters that meet. */
function paintWater(surface: Surface, { water, rivers }: Grounds): void {
  const courses = rivers.map(({ points, width }) => ({ path: pathOf(points, false), width }));
  for (const [bank, colour] of [
    [3.4, "#7f8d66"],
    [0, WATER],
  ] as const) {
    surface.strokeStyle = surface.fillStyle = colour;
    for (const { path, width } of courses) {
      surface.lineWidth = width + bank;
      surface.stroke(path);
    }
    surface.lineWidth = bank;
    for (const path of water) {
      surface.fill(path, "evenodd");
      if (bank > 0) surface.stroke(path);
    }
  }
}

function paintGrounds(surface: Surface, grounds: Grounds, draw: () => number): void {
  const { paved, bridges, inactive, pit, roads, yards } = grounds;
  paintRoads(surface, roads, PAVING);
  surface.fillStyle = PAVING;
  for (const path of paved) surface.fill(path, "evenodd");
  surface.strokeStyle = "rgba(226,229,220,.8)";
  surface.lineWidth = 0.55;
  for (const path of paved) surface.stroke(path);
  surface.fillStyle = "#a2a5a0";
  for (const path of inactive) surface.fill(path, "evenodd");
  const cars = colourPaths();
  for (const yard of yards) {
    const [from, to] = yard as [PlanePoint, PlanePoint];
    parkCars(cars, yard, Math.atan2(to[1] - from[1], to[0] - from[0]), draw);
  }
  cars.paint(surface);
  surface.fillStyle = "#c8cbc5";
  for (const path of bridges) surface.fill(path, "evenodd");
  for (const [width, colour] of [
    [6.6, "#c9cdc4"],
    [4.6, TRACK],
  ] as const) {
    surface.lineWidth = width;
    surface.strokeStyle = colour;
    for (const line of pit) surface.stroke(pathOf(line, false));
  }
}

const noise = new ImprovedNoise();

/** Hills and hollows, as the light shows them. */
function paintRelief(surface: Surface): void {
  const [width, height] = [PICTURE.width / 8, PICTURE.height / 8];
  const relief = planeSurface(8);
  const picture = relief.createImageData(width, height);
  for (let row = 0, at = 0; row < height; row++) {
    for (let column = 0; column < width; column++, at += 4) {
      const x = LEFT + (column / width) * (RIGHT - LEFT);
      const y = TOP + (row / height) * (BOTTOM - TOP);
      const broad = noise.noise(x / 310, y / 270, 5.31);
      const slope = noise.noise((x - 7) / 310, (y - 9) / 270, 5.31) - broad;
      const light = 7 * slope + 0.2 * broad + 0.16 * noise.noise(x / 51, y / 44, 1.82);
      const tone = light > 0 ? [255, 250, 226] : [34, 46, 52];
      for (const [i, value] of tone.entries()) picture.data[at + i] = value;
      picture.data[at + 3] = 255 * clamp(0.3 * Math.abs(light), 0, 0.26);
    }
  }
  relief.putImageData(picture, 0, 0);
  drawOverMap(surface, relief.canvas);
}
