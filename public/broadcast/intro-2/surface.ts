// The globe and the hall around it, which fill the frame behind everything else.

import {
  type IUniform,
  Mesh,
  PlaneGeometry,
  RedFormat,
  RepeatWrapping,
  ShaderMaterial,
  SRGBColorSpace,
  Texture,
  type WebGLRenderer,
} from "three";
import type { IntroModel } from "../intro/model";
import { loadImage } from "../intro/typography";
import { createEnvironmentTextures } from "./environment";
import type { GlobeInputs } from "./globe-inputs";
import { fullFrameVertex, globeFragment } from "./globe-shader";
import { clamp, GLOBE, mix, smooth } from "./timeline";

interface GlobeSurface {
  mesh: Mesh<PlaneGeometry, ShaderMaterial>;
  textures: Texture[];
  /** What the boards need as well, since they show the hall. */
  hall: Record<string, IUniform>;
  /** The hall's turn in whole turns, and how fast it turns. */
  update(t: number, yaw: number, speed: number): void;
}

export async function createSurface(
  renderer: WebGLRenderer,
  inputs: GlobeInputs,
  model: IntroModel,
): Promise<GlobeSurface> {
  const anisotropy = Math.min(8, renderer.capabilities.getMaxAnisotropy());
  const loadMap = async (name: string, settings: Partial<Texture>) => {
    const map = new Texture(await loadImage(`/broadcast/intro-2/assets/${name}.webp`));
    return Object.assign(map, { wrapS: RepeatWrapping, anisotropy, needsUpdate: true }, settings);
  };
  const mask = { format: RedFormat };
  const [room, earthMap, landMask, cloudMap, oceanLight, hologramMap] = await Promise.all([
    createEnvironmentTextures(renderer, model),
    loadMap("earth", { colorSpace: SRGBColorSpace }),
    loadMap("water", mask),
    loadMap("clouds", mask),
    loadMap("ocean-light", mask),
    loadMap("hologram-surface", mask),
  ]);
  const { wall: wallMap, floor: floorMap, grid: gridMap, outline: outlineMap } = room;
  const globeMaps = {
    earthMap,
    landMask,
    cloudMap,
    oceanLight,
    hologramMap,
    gridMap,
    outlineMap,
  };

  const numbers = { roomYaw: 0, roomSpeed: 0, lights: 1, earthShare: 0, sweep: -1 };
  const { sweep, ...hall } = cellsOf({ ...numbers, wallMap, floorMap });
  const uniforms = {
    ...inputs,
    ...hall,
    sweep,
    ...cellsOf(globeMaps),
  };
  const material = new ShaderMaterial({
    uniforms,
    vertexShader: fullFrameVertex,
    fragmentShader: globeFragment,
    depthTest: false,
    depthWrite: false,
  });
  const mesh = new Mesh(new PlaneGeometry(2, 2), material);
  mesh.frustumCulled = false;

  function update(t: number, yaw: number, speed: number): void {
    hall.roomYaw.value = yaw;
    hall.roomSpeed.value = speed;
    const { from, seconds } = GLOBE.becomesEarth;
    sweep.value = mix(-1.02, 1.02, clamp((t - from) / seconds));
    hall.earthShare.value = smooth(1.3, 2.1, t);
    hall.lights.value = 1 - smooth(...GLOBE.hallDarkens, t) * (1 - smooth(...GLOBE.hallLightsUp, t));
  }

  return { mesh, textures: [wallMap, floorMap, ...Object.values(globeMaps)], hall, update };
}

type Cells<Values> = { [Name in keyof Values]: { value: Values[Name] } };

function cellsOf<Values extends Record<string, unknown>>(values: Values): Cells<Values> {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, { value }]),
  ) as Cells<Values>;
}
