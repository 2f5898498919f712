// The venue: everything that stands still. It is built once, and then only follows the light and the camera.

import type { Group, Scene } from "three";
import { createDayNight } from "../scene/day-night";
import { clamp, rng } from "../scene/numbers";
import { loadTrackLayers } from "../track-layers";
import { buildCornerLabels, buildHouses, buildLamps, faceLabels, heightOf } from "./buildings";
import { buildGlossy, buildGrass, buildInactive, buildPaving, inGroup, layerShapes } from "./ground";
import { buildStands } from "./stands";
import { buildFarView, buildPitRoad, buildRoad } from "./surface";
import type { TrackModel } from "./track";
import type { Venue } from "./venue";
import { buildWoods } from "./woods";

const LAYERS = ["background", "inactive", "pitroad", "turns", "active"] as const;
export type VenueLayers = Record<(typeof LAYERS)[number], string>;

export interface Scenery {
  /** Numbers and names of the corners. */
  labels: Group;
  /** From 0 at night to 1 by day. */
  setDaylight(day: number): void;
  /** The camera looks this way, from so many metres away, and a metre of ground has so many pixels. */
  face(heading: number, distance: number, pixelsPerMetre?: number): void;
}

const SEED = 7;
/** Daylight under which the lamps are on. */
const LAMPS_BELOW = 0.45;
/** Pixels. */
const THINNEST_ROAD = 3.5;

export function loadLayers(trackId: number): Promise<VenueLayers> {
  return loadTrackLayers(trackId, LAYERS);
}

export async function buildScenery(scene: Scene, track: TrackModel, layers: VenueLayers): Promise<Scenery> {
  const dayNight = createDayNight();
  const venue: Venue = { scene, track, draw: rng(SEED), ...dayNight };
  let daylight = 0;

  buildGrass(venue);
  const background = layerShapes(layers.background, track);
  buildPaving(venue, inGroup(background, "pavement"));
  buildGlossy(venue, inGroup(background, "glossy", "water"));
  const pitMarks = layerShapes(layers.pitroad, track).map(({ shape }) => {
    const points = shape.getPoints();
    const sum = points.reduce((total, point) => total.add(point), points[0]!.clone().set(0, 0));
    return { x: sum.x / points.length, z: -sum.y / points.length };
  });
  const houses = buildStands(venue, inGroup(background, "building"), pitMarks, heightOf);
  buildHouses(venue, houses);
  const tarmac = buildInactive(
    venue,
    layerShapes(layers.inactive, track).map(({ shape }) => shape),
  );
  buildPitRoad(venue, pitMarks, tarmac);
  buildRoad(venue);
  const farView = buildFarView(venue);
  const lamps = buildLamps(venue);
  await buildWoods(venue, [layers.background, layers.inactive, layers.active]);
  const labels = buildCornerLabels(venue, layers.turns);

  return {
    labels,
    setDaylight(day) {
      daylight = day;
      lamps.visible = day < LAMPS_BELOW;
      dayNight.setDaylight(day);
    },
    face(heading, distance, pixelsPerMetre = Number.POSITIVE_INFINITY) {
      faceLabels(labels, heading, distance, pixelsPerMetre);
      const away = clamp((distance - 500) / 900, 0, 1);
      farView.mesh.visible = away > 0;
      farView.mesh.material.opacity = away * (0.16 + 0.34 * daylight);
      farView.widen.value = Math.max(0, THINNEST_ROAD / 2 / pixelsPerMetre - track.halfW);
    },
  };
}
