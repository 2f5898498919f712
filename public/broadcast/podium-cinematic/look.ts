// What the film's four scenes look like once the camera has them: light, bloom and colour of each.

import { type BufferGeometry, InstancedMesh } from "three";
import type { CrowdTier } from "../podium-3d/crowd";
import type { PodiumScene } from "../podium-3d/scene";
import type { Quality } from "./post";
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
  ...{ bloom: 0.07, bloomThreshold: 1.1 },
  whiteBalance: [1.06, 1, 0.9],
  lift: [0.012, 0.02, 0.03],
  gain: [1.03, 1, 0.95],
  ...{ contrast: 0.22, saturation: 1.06 },
  ...{ vignette: 0.32, fringe: 0.5, grain: 0.02 },
};

const look = (own: Partial<Look>): Readonly<Look> => Object.freeze({ ...BASE, ...own });

export const LOOKS: Readonly<Record<BlockId, Readonly<Look>>> = Object.freeze({
  cars: look({ exposure: 0.98, whiteBalance: [1.08, 1, 0.86], contrast: 0.26 }),
  champagne: look({
    ...{ exposure: 0.95, bloom: 0.09, bloomThreshold: 0.9, whiteBalance: [1.07, 1, 0.9], vignette: 0.4 },
  }),
  room: look({
    ...{ exposure: 1, bloom: 0.11, bloomThreshold: 0.8, whiteBalance: [1.02, 1, 0.97] },
    ...{ lift: [0.018, 0.01, 0.012], gain: [1.02, 0.99, 0.97] },
    ...{ contrast: 0.18, saturation: 1.02, vignette: 0.45 },
  }),
  podium: look({
    // The sun is warm enough by itself. Any warmer, and the shadows lose their blue.
    ...{ exposure: 1, bloom: 0.08, bloomThreshold: 1.15, whiteBalance: [1.04, 1, 0.95] },
    ...{ contrast: 0.24, saturation: 1.08 },
  }),
});

type Spectators = Pick<CrowdTier, "bodies" | "heads">;

/** Shows of the crowd what the shot has in its picture. */
export function applyCrowd(podium: PodiumScene, mode: CrowdMode, { farCrowd }: Quality): void {
  const [near, far] = podium.crowd.tiers;
  podium.crowdFront ??= lowDetailFront(podium);
  const isWhole = mode === "full" || mode === "stage" || mode === "tele";
  show(near, mode === "near" || mode === "default");
  show(podium.crowdFront, isWhole);
  show(far, isWhole);
  show(podium.stand, mode !== "off");
  for (const people of [far.bodies, far.heads]) people.count = Math.min(farCrowd, far.index);
}

/** Those next to the stage as simple as the others, for shots that have thousands in their picture. They share their places and clothes. */
export function lowDetailFront({ crowd }: PodiumScene): Spectators {
  const [near, far] = crowd.tiers;
  const simplified = (detailed: InstancedMesh, { geometry }: InstancedMesh): InstancedMesh => {
    const shape: BufferGeometry = geometry.clone();
    for (const name of ["secondaryColor", "skinColor"]) {
      shape.setAttribute(name, detailed.geometry.getAttribute(name));
    }
    const people = new InstancedMesh(shape, detailed.material, detailed.count);
    people.instanceMatrix = detailed.instanceMatrix;
    people.instanceColor = detailed.instanceColor;
    people.frustumCulled = false;
    people.name = `${detailed.name}-distant-lod`;
    detailed.parent?.add(people);
    return people;
  };
  return { bodies: simplified(near.bodies, far.bodies), heads: simplified(near.heads, far.heads) };
}

function show({ bodies, heads }: Spectators, isShown: boolean): void {
  bodies.visible = heads.visible = isShown;
}
