// The stage: dark structure, red steps, a screen in the family's look. Edges are rounded, since the low sun draws a line of light on
// them, and that line is what makes a box look built.

import {
  CircleGeometry,
  type Color,
  CylinderGeometry,
  DoubleSide,
  Group,
  type Material,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  type PerspectiveCamera,
  PlaneGeometry,
  RepeatWrapping,
  type Texture,
} from "three";
import { RoundedBoxGeometry } from "three/addons/geometries/RoundedBoxGeometry.js";
import { changeShader } from "../../js/scene/shaders";
import type { CeremonyEvent, PodiumDriver } from "../podium-sequence/ceremony";
import { DECK, PILLARS, ROOF_FRONT } from "./evening";
import { SERIES_NAME } from "./event-data";
import { box, canvasMap, crossHatch, labelMap, mesh, type Point, panel, rod, seeded } from "./materials";
import { mergeStatic } from "./merge";
import { EVENT_SCREEN, FASCIA, FRONT_LOGO, MOTTO, type PanelPlan, SERIES_SIDE } from "./panels";
import type { SetMaterials } from "./set-materials";
import {
  eventScreen,
  type Logo,
  paintFascia,
  paintFront,
  paintSeriesSide,
  picture,
  type ScreenTexts,
  stepNumber,
} from "./stage-pictures";
import { createTrophy } from "./trophy";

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
  /** What metal reflects. */
  surroundings: Texture;
}

export function createStage({ drivers, event, logo, materials, surroundings }: StageContent): StageSet {
  const group = new Group();
  group.name = "podium-stage";
  buildDeck(group, materials);
  for (const driver of drivers) buildStep(group, driver, materials);
  buildFrame(group, materials);
  hangLamps(group, materials);
  buildRailing(group, materials);
  hangScreens(group, event, logo);
  const trophies = [-6.7, 6.7].map((x) => {
    built(group, [1.3, 0.83, 1], materials.dark, x, 2.95, 0.7);
    const cup = createTrophy(group, x, 3.38, 0.7, surroundings);
    mergeStatic(cup);
    return cup;
  });
  mergeStatic(group);
  return { group, trophies };
}

/** A box with rounded edges. */
function built(
  parent: Object3D,
  [width, height, depth]: Point,
  material: Material,
  ...at: [x: number, y: number, z: number]
): void {
  const rounding = Math.min(0.018, depth / 3, height / 3);
  mesh(parent, new RoundedBoxGeometry(width, height, depth, 2, rounding), material, ...at);
}

/** What the drivers walk on, with the stairs up to it. */
function buildDeck(group: Group, { wall, dark, floor }: SetMaterials): void {
  built(group, [19, 2.35, 7.6], wall, 0, 1.175, 0);
  built(group, [19.2, 0.18, 7.8], dark, 0, 2.44, 0);
  const surface = new PlaneGeometry(19.16, 7.76).rotateX(-Math.PI / 2);
  const boards = mesh(group, surface, deckMaterial(), 0, DECK + 0.002, 0);
  boards.userData["keepSeparate"] = true;
  for (let x = -8.55; x < 9; x += 1.9) box(group, 0.035, 2.2, 0.02, dark, x, 1.15, 3.805);
  for (let i = 0; i < 7; i++) {
    const height = 0.34 * (i + 1);
    built(group, [2.3, height, 0.65], floor, -10.3, height / 2, 3.5 - 0.64 * i);
  }
}

function buildStep(group: Group, driver: PodiumDriver, { red, dark, white }: SetMaterials): void {
  const { rank, x = 0, height = 1 } = driver;
  built(group, [2.15, height, 1.65], red, x, DECK + height / 2, 0.6);
  built(group, [2.15, 0.035, 1.65], dark, x, DECK + 0.02 + height, 0.6);
  box(group, 2.09, 0.012, 0.012, white, x, DECK + height - 0.014, 1.43);
  const middle = DECK + 0.01 + height / 2;
  const number = panel(group, 1.9, 0.83 * height, stepNumber(rank, height), x, middle, 1.435);
  number.material.roughness = 0.4;
}

/** The wall behind the drivers, and the roof on its pillars. */
function buildFrame(group: Group, { wall, dark, metal, white }: SetMaterials): void {
  // Panels with open joints between them, so that the raking sun finds something to draw.
  built(group, [19.15, 6.7, 0.35], dark, 0, 5.87, -3.04);
  for (let column = 0; column < 8; column++) {
    for (let row = 0; row < 3; row++) {
      built(group, [2.37, 2.1, 0.07], wall, -8.38 + 2.394 * column, 3.88 + 2.12 * row, -2.84);
    }
  }
  built(group, [19.6, 0.42, 7.5], wall, 0, 9.43, ROOF_FRONT - 7.5 / 2);
  // One camera looks down on the roof.
  for (let x = -9; x <= 9; x += 0.9) box(group, 0.05, 0.07, 6.4, dark, x, 9.67, -0.1);
  for (const x of [-PILLARS.x, PILLARS.x]) {
    built(group, [0.3, 7, 0.45], metal, x, 5.95, PILLARS.z[0]);
    built(group, [0.32, 7, 0.45], wall, x, 5.95, PILLARS.z[1]);
    box(group, 0.035, 6.35, 0.04, white, x, 6, 3.95);
  }
  // The drivers' flags hang from it.
  rod(group, [-3.6, 8.035, -2.51], [3.6, 8.035, -2.51], 0.01, metal);
  // A line of light along the edge keeps the stage off the crowd before it.
  const glow = new MeshBasicMaterial({ color: "#cfc2b4" });
  box(group, 19.2, 0.035, 0.02, glow, 0, 2.4, 3.91);
}

function buildRailing(group: Group, { metal }: SetMaterials): void {
  // None stands before a step's number.
  for (let x = -7.7; x < 9; x += 2.2) rod(group, [x, 2.6, 3.61], [x, 3.52, 3.61], 0.035, metal);
  for (const y of [2.66, 3.52]) rod(group, [-9.1, y, 3.61], [9.1, y, 3.61], 0.045, metal);
  lattice(group);
}

// ---- Screens and lettering

function hangScreens(group: Group, event: Partial<CeremonyEvent>, logo: Logo): void {
  const texts: ScreenTexts = {
    title: [event.className, "GRAND PRIX"].filter(Boolean).join(" "),
    country: event.countryName ?? "ITALY",
    track: event.track ?? "AUTODROMO DO VALE",
    year: event.year ?? "2026",
  };
  const seriesName = (event.seriesName || SERIES_NAME).toUpperCase();
  const branding = { brandLogo: logo, seriesLogo: logo, seriesName, year: texts.year };

  hang(group, EVENT_SCREEN, eventScreen(texts), [0, 5.85, -2.765], {
    name: EVENT_SCREEN.name,
    screen: texts,
  });
  const fascia = picture(FASCIA, (pen) => paintFascia(pen, branding));
  hang(group, FASCIA, fascia, [0, 8.73, -2.785]);
  const side = picture(SERIES_SIDE, (pen) => paintSeriesSide(pen, branding));
  hang(group, SERIES_SIDE, side, [-8.1, 5.9, -2.78], { name: `${SERIES_SIDE.prefix}left`, seriesName });
  hang(group, SERIES_SIDE, side, [8.1, 5.9, -2.78], { name: `${SERIES_SIDE.prefix}right`, seriesName });
  const front = picture(FRONT_LOGO, (pen) => paintFront(pen, branding));
  hang(group, FRONT_LOGO, front, [0, FRONT_LOGO.y, 3.82]);
  const motto = labelMap(["SEE YOU AT THE NEXT RACE"], { ...MOTTO.canvas, bg: "#151c23" });
  hang(group, MOTTO, motto, [0, MOTTO.y, 3.82]);
}

/** A screen makes its own light. If it took the sun's as well, its texts would be the brightest thing on the stage. */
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
  hung.material.color.set("#1a1a20");
  hung.material.roughness = 0.35;
  hung.material.emissiveIntensity = 0.7;
}

// ---- What hangs and shines

/** Far from sharp, but something hangs up there. */
function hangLamps(parent: Object3D, { metal: fitting, wall: housing }: SetMaterials): void {
  const lamp = new MeshBasicMaterial();
  (lamp.color as Color).set("#ffe2c4").multiplyScalar(2.2);
  const [low, high, z] = [8.98, 9.18, 3.42];
  for (const y of [low, high]) rod(parent, [-9.4, y, z], [9.4, y, z], 0.032, fitting);
  for (let x = -9.2; x < 9; x += 0.6) {
    rod(parent, [x, low, z], [x + 0.3, high, z], 0.016, fitting);
    rod(parent, [x + 0.3, high, z], [x + 0.6, low, z], 0.016, fitting);
  }
  // Those at the back shine towards the crowd.
  for (const x of [-8.7, -7.3, -5.9, -4.5, 4.5, 5.9, 7.3, 8.7]) {
    mesh(
      parent,
      new CylinderGeometry(0.12, 0.15, 0.3, 16).rotateX(Math.PI / 2 + 0.25),
      housing,
      x,
      9.02,
      -1.9,
    );
    mesh(parent, new CircleGeometry(0.1, 20).rotateX(0.25), lamp, x, 8.98, -1.74);
  }
  // In the middle they would hang before the event's name, seen from above.
  for (const x of [-8.6, -7.7, -6.8, 6.8, 7.7, 8.6]) {
    mesh(parent, new CylinderGeometry(0.13, 0.17, 0.34, 16).rotateX(0.5), housing, x, low - 0.24, z);
    mesh(parent, new CircleGeometry(0.12, 16).rotateX(Math.PI / 2 + 0.5), lamp, x, low - 0.4, z - 0.09);
  }
}

function lattice(parent: Object3D): void {
  const map = canvasMap(128, 128, (pen) => {
    pen.strokeStyle = "#6d7076";
    pen.lineWidth = 1.5;
    crossHatch(pen, 128, 128 / 6);
  });
  map.wrapS = RepeatWrapping;
  map.repeat.set(18 / 0.82, 1);
  // No depth: the net must not take the sharpness of what stands behind it. So the lens can't blur it either, and wires that would be
  // blurred grow pale instead.
  const net = new MeshStandardMaterial({
    map,
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
    roughness: 0.35,
  });
  const focus = { value: 10 };
  changeShader(net, "podium-net", {
    uniforms: { focus },
    fragment: {
      common: "#include <common>\nuniform float focus;",
      map_fragment:
        "#include <map_fragment>\ndiffuseColor.a *= 0.012 / (0.012 + 0.018 * abs(vViewPosition.z - focus));",
    },
  });
  const hung = mesh(parent, new PlaneGeometry(18, 0.82), net, 0, 3.07, 3.61);
  hung.onBeforeRender = (_renderer, _scene, camera) => {
    focus.value = (camera as PerspectiveCamera).focus;
  };
}

/** Varnished boards. They mirror steps and screen, worked out from the ray: that gives the steps their weight, and costs no second picture. */
function deckMaterial(): MeshPhysicalMaterial {
  const map = canvasMap(2048, 832, (pen, width, height) => {
    const draw = seeded(77);
    pen.fillStyle = "#67666c";
    pen.fillRect(0, 0, width, height);
    for (let i = 0; i < 5200; i++) {
      pen.fillStyle = `rgba(${draw() < 0.5 ? "0, 0, 0" : "220, 214, 205"}, ${0.05 * draw()})`;
      pen.fillRect(draw() * width, draw() * height, 8 + 90 * draw(), 1 + 2 * draw());
    }
    pen.fillStyle = "rgba(0, 0, 0, 0.6)";
    for (let x = 0; x < width; x += width / 12) pen.fillRect(x, 0, 2, height);
    for (let y = 0; y < height; y += height / 5) pen.fillRect(0, y, width, 2);
  });
  const deck = new MeshPhysicalMaterial({ map, roughness: 0.55 });
  return changeShader(deck, "podium-deck", {
    vertex: {
      common: "#include <common>\nvarying vec3 onDeck;",
      begin_vertex: "#include <begin_vertex>\nonDeck = position;",
    },
    fragment: {
      common: `#include <common>\n${MIRROR}`,
      lights_fragment_end: `#include <lights_fragment_end>
totalEmissiveRadiance += mirrored(onDeck, normalize(onDeck - cameraPosition));`,
    },
  });
}

const MIRROR = `
varying vec3 onDeck;
vec3 mirrored(vec3 place, vec3 look) {
  vec3 way = vec3(look.x, -look.y, look.z);
  float shine = 0.05 + 0.6 * pow(1.0 - way.y, 5.0);
  // The screen and the wall around it, which close the view to the back.
  float reach = (-2.77 - place.z) / min(way.z, -0.01);
  float up = way.y * reach, across = place.x + way.x * reach, soft = 0.05 + 0.1 * reach;
  vec3 seen = vec3(0.02, 0.02, 0.03);
  float screen = smoothstep(0.7 - soft, 0.7 + soft, up) * smoothstep(6.8 + soft, 6.8 - soft, abs(across));
  seen = mix(seen, vec3(0.05, 0.045, 0.14), screen);
  for (int i = -1; i <= 1; i++) {
    float away = (1.42 - place.z) / min(way.z, -0.01), top = i == 0 ? 1.0 : 0.6;
    if (away < 0.0) continue;
    float blur = 0.015 + 0.12 * away, side = abs(place.x + way.x * away - 2.2 * float(i));
    float hit = smoothstep(1.08 + blur, 1.08 - blur, side) * smoothstep(top + blur, top - blur, way.y * away);
    seen = mix(seen, vec3(0.42, 0.015, 0.022), hit);
  }
  return seen * shine;
}`;
