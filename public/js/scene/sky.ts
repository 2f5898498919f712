// The light of the hour: sun and moon, sky and haze, and how the camera takes them.

import {
  type Color,
  DirectionalLight,
  FogExp2,
  HemisphereLight,
  MathUtils,
  PMREMGenerator,
  Color as ThreeColor,
  Vector3,
} from "three";
import { RoomEnvironment } from "three/addons/environments/RoomEnvironment.js";
import { mix, smoothstep, wrap } from "./numbers";
import type { Stage } from "./stage";

const colour = (text: string) => new ThreeColor(text);
const NIGHT = {
  sky: colour("#33466e"),
  soil: colour("#14120e"),
  fog: colour("#070a10"),
  low: colour("#ff9a55"),
};
const DAY = {
  sky: colour("#cfe0ff"),
  soil: colour("#6f6a58"),
  fog: colour("#a9bccb"),
  high: colour("#fff3e2"),
};

/** Metres to each side of what the camera looks at. */
const SHADOW_REACH = 90;

export interface Sky {
  /** Returns the daylight, from 0 to 1. */
  setHour(hour: number): number;
  /** Light and shadows go where the camera looks; `distance` is how far it is away. */
  follow(target: Vector3, distance: number, throwsShadows: boolean): void;
  setShadowMap(size: number): void;
  /** Builds the shaders with and without shadows, so that no picture has to wait for them later. */
  prepare(): Promise<void>;
}

export function createSky({ scene, camera, renderer, composer, bloom }: Stage, shadowMap: number): Sky {
  const surroundings = new PMREMGenerator(renderer);
  scene.environment = surroundings.fromScene(new RoomEnvironment(), 0.04).texture;
  surroundings.dispose();
  const fog = new FogExp2(NIGHT.fog.clone(), 0.0019);
  scene.fog = fog;

  const dome = new HemisphereLight(NIGHT.sky.clone(), NIGHT.soil.clone(), 1.05);
  const moon = directional("#a9c0ff", 1.35, 500);
  const sun = directional("#fff3e2", 0, 700);
  const warm = new DirectionalLight("#ffb37a", 0.7);
  warm.position.set(-200, 300, 120);
  scene.add(dome, warm, moon, moon.target, sun, sun.target);
  const toSun = new Vector3(0.3, 0.8, 0.5).normalize();
  let day = 1;

  setShadowMap(shadowMap);

  function setShadowMap(size: number): void {
    for (const { shadow } of [sun, moon]) {
      if (shadow.mapSize.width === size) continue;
      shadow.mapSize.set(size, size);
      shadow.map?.dispose();
      shadow.map = null;
    }
  }

  function throwShadows(from: DirectionalLight | undefined): void {
    for (const light of [sun, moon]) light.castShadow = light === from;
  }

  return {
    setShadowMap,
    setHour(hour) {
      const elevation = 62 * Math.sin((Math.PI * (wrap(hour, 24) - 6)) / 12);
      day = smoothstep(-10, 14, elevation);
      const azimuth = MathUtils.degToRad(90 + (hour - 6) * 15);
      const height = MathUtils.degToRad(Math.max(elevation, 5));
      toSun.set(
        Math.sin(azimuth) * Math.cos(height),
        Math.sin(height),
        -Math.cos(azimuth) * Math.cos(height),
      );
      sun.intensity = 3.1 * smoothstep(-3, 14, elevation);
      sun.color.lerpColors(NIGHT.low, DAY.high, smoothstep(2, 28, elevation));
      moon.intensity = 1.35 * (1 - smoothstep(-9, 1, elevation));
      warm.intensity = 0.7 * (1 - day);
      dome.intensity = mix(1.05, 1.8, day);
      dome.color.lerpColors(NIGHT.sky, DAY.sky, day);
      dome.groundColor.lerpColors(NIGHT.soil, DAY.soil, day);
      fog.color.lerpColors(NIGHT.fog, DAY.fog, day);
      (scene.background as Color).copy(fog.color);
      scene.environmentIntensity = mix(0.14, 0.34, day);
      renderer.toneMappingExposure = mix(1.2, 0.88, day);
      bloom.strength = 0.38 * (1 - 0.7 * day);
      bloom.threshold = mix(0.9, 3.1, day);
      return day;
    },
    follow(target, distance, throwsShadows) {
      const brighter = sun.intensity > moon.intensity ? sun : moon;
      throwShadows(throwsShadows ? brighter : undefined);
      moon.target.position.copy(target);
      moon.position.set(target.x - 60, target.y + 160, target.z + 90);
      sun.target.position.copy(target);
      sun.position.copy(target).addScaledVector(toSun, 260);
      fog.density = 0.0019 * Math.min(1, 120 / distance) * (1 - 0.5 * day);
      const reach = Math.max(SHADOW_REACH, distance * 0.8);
      for (const { shadow } of [sun, moon]) {
        Object.assign(shadow.camera, { left: -reach, right: reach, top: reach, bottom: -reach });
        shadow.camera.updateProjectionMatrix();
      }
    },
    async prepare() {
      // Shaders also depend on where they draw to.
      renderer.setRenderTarget(composer.renderTarget2);
      const built: Promise<unknown>[] = [];
      for (const light of [sun, undefined]) {
        throwShadows(light);
        built.push(renderer.compileAsync(scene, camera));
      }
      renderer.setRenderTarget(null);
      await Promise.all(built);
    },
  };
}

function directional(colour: string, intensity: number, far: number): DirectionalLight {
  const light = new DirectionalLight(colour, intensity);
  Object.assign(light.shadow.camera, { near: 10, far });
  light.shadow.bias = -0.0004;
  light.shadow.normalBias = 0.03;
  return light;
}
