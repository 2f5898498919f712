// What the film makes of its four scenes: their light, bloom and colour, and whom of the crowd each shot shows.

import {
  Color,
  type DirectionalLight,
  type Fog,
  FogExp2,
  type HemisphereLight,
  InstancedMesh,
  type Light,
  type Object3D,
  type Scene,
  type SpotLight,
} from "three";
import type { CrowdRecord, CrowdTier } from "../podium-3d/crowd";
import { LIGHT, TO_SUN } from "../podium-3d/evening";
import type { CrowdMode } from "./shots";
import type { BlockId } from "./timeline";

type Colour = readonly [red: number, green: number, blue: number];

export interface Look {
  /** How much of the scene's light reaches the film. */
  exposure: number;
  bloom: number;
  /** Light below this doesn't glow. */
  bloomThreshold: number;
  whiteBalance: Colour;
  /** What the shadows are tinted with, and how strong the lights are. */
  lift: Colour;
  gain: Colour;
  contrast: number;
  saturation: number;
  vignette: number;
  fringe: number;
  grain: number;
}

const BASE: Look = {
  exposure: 0.9,
  bloom: 0.07,
  bloomThreshold: 1.1,
  whiteBalance: [1.06, 1, 0.9],
  lift: [0.012, 0.02, 0.03],
  gain: [1.03, 1, 0.95],
  contrast: 0.22,
  saturation: 1.06,
  vignette: 0.32,
  fringe: 0.5,
  grain: 0.02,
};

const look = (own: Partial<Look>): Readonly<Look> => Object.freeze({ ...BASE, ...own });

export const LOOKS: Readonly<Record<BlockId, Readonly<Look>>> = Object.freeze({
  cars: look({ exposure: 0.98, whiteBalance: [1.08, 1, 0.86], contrast: 0.26 }),
  champagne: look({
    exposure: 0.95,
    bloom: 0.09,
    bloomThreshold: 0.9,
    whiteBalance: [1.07, 1, 0.9],
    vignette: 0.4,
  }),
  room: look({
    exposure: 1,
    bloom: 0.11,
    bloomThreshold: 0.8,
    whiteBalance: [1.02, 1, 0.97],
    lift: [0.018, 0.01, 0.012],
    gain: [1.02, 0.99, 0.97],
    contrast: 0.18,
    saturation: 1.02,
    vignette: 0.45,
  }),
  podium: look({
    exposure: 1,
    bloom: 0.08,
    bloomThreshold: 1.15,
    whiteBalance: [1.09, 1, 0.86],
    contrast: 0.24,
    saturation: 1.08,
  }),
});

interface FilmedScenes {
  cars: { scene: Scene; sun: DirectionalLight };
  champagne: { scene: Scene; key: DirectionalLight };
  room: { scene: Scene };
  podium: { scene: Scene; sun: DirectionalLight; crowd: CrowdRecord };
}

/** Once, before anything else is changed in the scenes. No shadow map is larger than that afterwards. */
export function applyLook(scenes: FilmedScenes, { shadowMap }: { shadowMap: number }): void {
  lightPodium(scenes.podium);
  lightCars(scenes.cars);
  const { scene, key } = scenes.champagne;
  key.color.set("#ffd9ad");
  key.intensity = 2;
  if (scene.background instanceof Color) scene.background.set("#8a8580");
  mixCrowd(scenes.podium.crowd);
  for (const { scene } of [scenes.cars, scenes.champagne, scenes.room, scenes.podium]) {
    const lamps = [
      ...lightsOf<DirectionalLight>(scene, "DirectionalLight"),
      ...lightsOf<SpotLight>(scene, "SpotLight"),
    ];
    for (const { castShadow, shadow } of lamps) {
      if (!castShadow || shadow.mapSize.width <= shadowMap) continue;
      shadow.mapSize.set(shadowMap, shadowMap);
      // The library makes another one.
      shadow.map?.dispose();
      shadow.map = null;
    }
  }
}

function lightPodium({ scene, sun }: FilmedScenes["podium"]): void {
  sun.color.copy(LIGHT.sun);
  sun.intensity = LIGHT.sunIntensity;
  sun.position.copy(sun.target.position).add(TO_SUN);
  Object.assign(sun.shadow, { bias: -0.0006, normalBias: 0.06 });
  for (const lamp of lightsOf<DirectionalLight>(scene, "DirectionalLight")) {
    if (lamp === sun) continue;
    lamp.color.copy(LIGHT.front);
    lamp.intensity = LIGHT.frontIntensity;
  }
  lightFromAbove(scene, LIGHT.above, LIGHT.below, LIGHT.aboveIntensity);
  scene.fog = new FogExp2(LIGHT.haze, LIGHT.hazeDensity);
  scene.environmentIntensity = LIGHT.skyIntensity;
  scene.backgroundIntensity = 0.72;
}

function lightCars({ scene, sun }: FilmedScenes["cars"]): void {
  sun.color.set("#ffd6a4");
  sun.intensity = 3.3;
  // From the upper left and a little from behind, as the cars were photographed.
  sun.position.set(-20, 17, 6);
  lightFromAbove(scene, new Color("#cfe0ef"), new Color("#6a5a4a"), 1.1);
  (scene.fog as Fog).color.set("#d6c6b2");
  scene.backgroundIntensity = 0.8;
}

function lightFromAbove(scene: Object3D, sky: Color, ground: Color, intensity: number): void {
  for (const light of lightsOf<HemisphereLight>(scene, "HemisphereLight")) {
    light.color.copy(sky);
    light.groundColor.copy(ground);
    light.intensity = intensity;
  }
}

function lightsOf<Kind extends Light>(root: Object3D, type: Kind["type"]): Kind[] {
  const found: Kind[] = [];
  root.traverse((object) => {
    if (object.type === type) found.push(object as Kind);
  });
  return found;
}

const BRIGHT_SHIRTS = ["#e4ddd0", "#c8434c", "#e3bb62", "#6f93bd", "#94ab8b"].map(
  (color) => new Color(color),
);

/** From afar, thousands in the drivers' colours run together. About half of them change into something else, always the same ones. */
function mixCrowd({ tiers }: CrowdRecord): void {
  const worn = new Color();
  for (const [tier, { bodies }] of tiers.entries()) {
    for (let i = 0; i < bodies.count; i++) {
      const own = Math.abs((Math.sin((i + 1) * 12.9898 + tier * 78.233) * 43758.5453) % 1);
      if (own >= 0.52) continue;
      bodies.getColorAt(i, worn);
      if (worn.r + worn.g + worn.b < 1.4 || own < 0.3) {
        bodies.setColorAt(i, BRIGHT_SHIRTS[Math.floor(own * 97) % BRIGHT_SHIRTS.length]!);
      }
    }
    bodies.instanceColor!.needsUpdate = true;
  }
}

const WITH_WHOLE_CROWD: readonly CrowdMode[] = ["full", "stage", "tele"];

type People = Pick<CrowdTier, "bodies" | "heads">;
type FilmedCrowd = { crowd: Pick<CrowdRecord, "tiers" | "frontLod"> };

/** Shows those before the stage in all their detail, or the whole crowd plainly. Other shots look over its heads. */
export function applyCrowd(podium: FilmedCrowd, mode: CrowdMode, { farCrowd }: { farCrowd: number }): void {
  const { crowd } = podium;
  const [near, far] = crowd.tiers;
  crowd.frontLod ??= lowDetailFront(podium);
  show(near, mode === "near");
  for (const people of [crowd.frontLod, far]) show(people, WITH_WHOLE_CROWD.includes(mode));
  for (const batch of [far.bodies, far.heads]) batch.count = Math.min(farCrowd, far.index);
}

function show({ bodies, heads }: People, isShown: boolean): void {
  bodies.visible = heads.visible = isShown;
}

/** Those nearest to the stage, in the shapes of those behind them. Whatever tells them apart is shared with the detailed ones. */
export function lowDetailFront({ crowd: { tiers } }: FilmedCrowd): People {
  const [near, far] = tiers;
  const plainer = (part: keyof People) => {
    const { geometry, material, count, instanceMatrix, instanceColor, name, parent } = near[part];
    const shape = far[part].geometry.clone();
    for (const own of ["secondaryColor", "skinColor"]) shape.setAttribute(own, geometry.getAttribute(own));
    const people = new InstancedMesh(shape, material, count);
    Object.assign(people, {
      instanceMatrix,
      instanceColor,
      frustumCulled: false,
      name: `${name}-distant-lod`,
    });
    parent!.add(people);
    return people;
  };
  return { bodies: plainer("bodies"), heads: plainer("heads") };
}
