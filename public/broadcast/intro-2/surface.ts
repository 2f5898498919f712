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

interface GlobeSurface {
  mesh: Mesh<PlaneGeometry, ShaderMaterial>;
  textures: Texture[];
  /** What the boards need as well, since they show the hall: its turn in whole turns, how fast it turns, and its pictures. */
  hall: { roomYaw: IUniform<number>; roomSpeed: IUniform<number> } & Record<string, IUniform>;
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
  const globeMaps = { earthMap, landMask, cloudMap, oceanLight, hologramMap, gridMap, outlineMap };

  const hall = cellsOf({ roomYaw: 0, roomSpeed: 0, wallMap, floorMap });
  const material = new ShaderMaterial({
    uniforms: { ...inputs, ...hall, ...cellsOf(globeMaps) },
    vertexShader: fullFrameVertex,
    fragmentShader: globeFragment,
    depthTest: false,
    depthWrite: false,
  });
  const mesh = new Mesh(new PlaneGeometry(2, 2), material);
  mesh.frustumCulled = false;

  return { mesh, textures: [wallMap, floorMap, ...Object.values(globeMaps)], hall };
}

type Cells<Values> = { [Name in keyof Values]: { value: Values[Name] } };

function cellsOf<Values extends Record<string, unknown>>(values: Values): Cells<Values> {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, { value }]),
  ) as Cells<Values>;
}
