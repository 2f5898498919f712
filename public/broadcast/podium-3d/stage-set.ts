// The stage: plinth and deck, the drivers' steps before a screen, a roof on pillars, a railing, and the cups on their tables.

import {
  CircleGeometry,
  CylinderGeometry,
  DoubleSide,
  Group,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  RepeatWrapping,
  type Texture,
} from "three";
import type { CeremonyEvent, PodiumDriver } from "../podium-sequence/ceremony";
import { SERIES_NAME } from "./event-data";
import { box, canvasMap, crossHatch, mesh, type Point, panel, rod } from "./materials";
import { mergeStatic } from "./merge";
import { EVENT_SCREEN, FASCIA, FRONT_LOGO, MOTTO, type PanelPlan, SERIES_SIDE } from "./panels";
import type { SetMaterials } from "./set-materials";
import {
  eventScreen,
  fasciaMap,
  frontLogoMap,
  type Logo,
  mottoMap,
  type ScreenTexts,
  seriesSideMap,
  stepNumber,
} from "./stage-pictures";
import { createTrophy } from "./trophy";

/** The height of the stage's floor. */
export const DECK = 2.53;

interface StageSet {
  group: Group;
  /** The left one first. */
  trophies: Group[];
}

interface StageContent {
  drivers: readonly PodiumDriver[];
  event: Partial<CeremonyEvent>;
  logo: Logo;
  materials: SetMaterials;
  /** What the cups reflect. */
  sky: Texture;
}

export function createStage({ drivers, event, logo, materials, sky }: StageContent): StageSet {
  const group = new Group();
  group.name = "podium-stage";
  buildDeck(group, materials);
  for (const driver of drivers) buildStep(group, driver, materials);
  buildFrame(group, materials);
  hangLamps(group, materials);
  buildRailing(group, materials);
  hangPictures(group, event, logo);
  const trophies = [-6.7, 6.7].map((x) => {
    box(group, 1.3, 0.83, 1, materials.dark, x, 2.95, 0.7);
    const cup = createTrophy(group, x, 3.38, 0.7, sky);
    mergeStatic(cup);
    return cup;
  });
  mergeStatic(group);
  return { group, trophies };
}

/** What the drivers walk on, with the stairs up to it. */
function buildDeck(group: Group, { wall, floor }: SetMaterials): void {
  box(group, 19, 2.35, 7.6, wall, 0, 1.175, 0);
  box(group, 19.2, 0.18, 7.8, floor, 0, 2.44, 0);
  for (let i = 0; i < 7; i++) {
    const height = 0.34 * (i + 1);
    box(group, 2.3, height, 0.65, floor, -10.3, height / 2, 3.5 - 0.64 * i);
  }
}

function buildStep(group: Group, driver: PodiumDriver, { red, floor }: SetMaterials): void {
  const { rank, x = 0, height = 1 } = driver;
  box(group, 2.15, height, 1.65, red, x, DECK + height / 2, 0.6);
  box(group, 2.15, 0.035, 1.65, floor, x, DECK + 0.02 + height, 0.6);
  panel(group, 1.9, 0.83 * height, stepNumber(rank, height), x, DECK + 0.01 + height / 2, 1.435);
}

/** The wall behind the drivers, and the roof on its pillars. */
function buildFrame(group: Group, { wall, metal, white }: SetMaterials): void {
  box(group, 19.15, 6.4, 0.35, wall, 0, 6.02, -3);
  box(group, 19.6, 0.42, 7.5, wall, 0, 9.43, 0.45);
  for (const x of [-9.35, 9.35]) {
    box(group, 0.3, 7, 0.45, metal, x, 5.95, 0.22);
    box(group, 0.32, 7, 0.45, wall, x, 5.95, 3.7);
    box(group, 0.035, 6.35, 0.04, white, x, 6, 3.95);
  }
  for (const y of [9.15, 9.31]) rod(group, [-9.4, y, 3.78], [9.4, y, 3.78], 0.032, metal);
  // The drivers' flags hang from it.
  rod(group, [-3.6, 8.035, -2.51], [3.6, 8.035, -2.51], 0.01, metal);
}

/** Before and behind the panels at the sides. */
function hangLamps(group: Group, { wall }: SetMaterials): void {
  const light = new MeshBasicMaterial({ color: "#ffe2c4" });
  for (const x of [-8.1, 8.1]) {
    for (const z of [-2, 2.4]) {
      mesh(group, new CylinderGeometry(0.14, 0.18, 0.22, 12).rotateX(Math.PI / 2), wall, x, 9.13, z);
      mesh(group, new CircleGeometry(0.115, 12).rotateX(Math.PI / 2), light, x, 9.04, z + 0.13);
    }
  }
}

function buildRailing(group: Group, { metal }: SetMaterials): void {
  for (let x = -9; x <= 9; x += 1.5) rod(group, [x, 2.6, 3.61], [x, 3.52, 3.61], 0.035, metal);
  for (const y of [2.66, 3.52]) rod(group, [-9.1, y, 3.61], [9.1, y, 3.61], 0.045, metal);
  const map = canvasMap(128, 128, (pen) => {
    pen.strokeStyle = "#6d7076";
    pen.lineWidth = 1.3;
    crossHatch(pen, 128, 22);
  });
  map.wrapS = RepeatWrapping;
  map.repeat.set(18, 1);
  const wire = { transparent: true, depthWrite: false, side: DoubleSide, roughness: 0.35 };
  mesh(group, new PlaneGeometry(18, 0.82), new MeshStandardMaterial({ map, ...wire }), 0, 3.07, 3.61);
}

function hangPictures(group: Group, event: Partial<CeremonyEvent>, logo: Logo): void {
  const texts: ScreenTexts = {
    title: "GRAND PRIX",
    country: event.countryName ?? "ITALY",
    track: event.track ?? "AUTODROMO DO VALE",
    year: event.year ?? "2026",
  };
  const seriesName = (event.seriesName || SERIES_NAME).toUpperCase();

  const screen = { name: EVENT_SCREEN.name, screen: texts };
  hang(group, EVENT_SCREEN, eventScreen(texts), [0, 5.85, -2.765], screen);
  hang(group, FASCIA, fasciaMap(logo), [0, 8.73, -2.785]);
  const side = seriesSideMap(seriesName, texts.year, logo);
  hang(group, SERIES_SIDE, side, [-8.1, 5.9, -2.6], { name: `${SERIES_SIDE.prefix}left`, seriesName });
  hang(group, SERIES_SIDE, side, [8.1, 5.9, -2.6], { name: `${SERIES_SIDE.prefix}right`, seriesName });
  hang(group, FRONT_LOGO, frontLogoMap(logo), [0, FRONT_LOGO.y, 3.81]);
  hang(group, MOTTO, mottoMap(), [0, MOTTO.y, 3.81]);
}

/** Stays apart from the set, so that it can be painted anew. */
function hang(
  parent: Object3D,
  { panel: { width, height } }: PanelPlan,
  map: Texture,
  at: Point,
  { name = "", ...facts }: { name?: string; [fact: string]: unknown } = {},
): void {
  const hung = panel(parent, width, height, map, ...at);
  hung.name = name;
  hung.userData = { ...facts, keepSeparate: true };
}
