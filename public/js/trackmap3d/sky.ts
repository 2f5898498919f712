// The light of the hour: sun and moon, sky and haze, and how the camera takes them.

import { Color, DirectionalLight, FogExp2, HemisphereLight, MathUtils, PMREMGenerator, Vector3 } from "three";
import { RoomEnvironment } from "three/addons/environments/RoomEnvironment.js";
import { mix, smoothstep } from "../scene/numbers";
import type { Stage } from "./stage";

const colour = (text: string) => new Color(text);
/** `dome` is how bright sky and soil are, `mirrored` how much of the surroundings shows in what is polished. */
const NIGHT = {
  sky: colour("#33466e"),
  soil: colour("#14120e"),
  fog: colour("#070a10"),
  /** Of the low sun. */
  low: colour("#ff9a55"),
  dome: 1.05,
  mirrored: 0.14,
  exposure: 1.2,
  glowsFrom: 0.9,
};
const DAY = {
  sky: colour("#cfe0ff"),
  soil: colour("#6f6a58"),
  fog: colour("#a9bccb"),
  high: colour("#fff3e2"),
  dome: 1.8,
  mirrored: 0.34,
  exposure: 0.88,
  glowsFrom: 3.1,
};
/** Degrees at noon, as on a summer's day, wherever the circuit is. */
const SUN = { highest: 62, light: 3.1 };
const MOON = { colour: "#a9c0ff", light: 1.35 };
/** Of the town's lamps, from one side. */
const TOWN = { colour: "#ffb37a", light: 0.7 };
/** How thick it is at night, seen from nearby; from further away a whole circuit would vanish in it. */
const HAZE = { density: 0.0019, nearbyM: 120 };
/** Of all that is brighter than `glowsFrom`. */
const GLOW = 0.38;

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
  const fog = new FogExp2(NIGHT.fog.clone(), HAZE.density);
  scene.fog = fog;

  const dome = new HemisphereLight(NIGHT.sky.clone(), NIGHT.soil.clone(), NIGHT.dome);
  const moon = directional(MOON.colour, MOON.light, 500);
  const sun = directional("#fff3e2", 0, 700);
  const town = new DirectionalLight(TOWN.colour, TOWN.light);
  town.position.set(-200, 300, 120);
  scene.add(dome, town, moon, moon.target, sun, sun.target);
  const sunDir = new Vector3(0.3, 0.8, 0.5).normalize();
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
      // It rises at six.
      const elevation = SUN.highest * Math.sin((Math.PI * (hour - 6)) / 12);
      day = smoothstep(-10, 14, elevation);
      const azimuth = MathUtils.degToRad(90 + (hour - 6) * 15);
      const height = MathUtils.degToRad(Math.max(elevation, 5));
      sunDir.set(
        Math.sin(azimuth) * Math.cos(height),
        Math.sin(height),
        -Math.cos(azimuth) * Math.cos(height),
      );
      sun.intensity = SUN.light * smoothstep(-3, 14, elevation);
      sun.color.lerpColors(NIGHT.low, DAY.high, smoothstep(2, 28, elevation));
      moon.intensity = MOON.light * (1 - smoothstep(-9, 1, elevation));
      town.intensity = TOWN.light * (1 - day);
      dome.intensity = mix(NIGHT.dome, DAY.dome, day);
      dome.color.lerpColors(NIGHT.sky, DAY.sky, day);
      dome.groundColor.lerpColors(NIGHT.soil, DAY.soil, day);
      fog.color.lerpColors(NIGHT.fog, DAY.fog, day);
      (scene.background as Color).copy(fog.color);
      scene.environmentIntensity = mix(NIGHT.mirrored, DAY.mirrored, day);
      renderer.toneMappingExposure = mix(NIGHT.exposure, DAY.exposure, day);
      bloom.strength = GLOW * (1 - 0.7 * day);
      bloom.threshold = mix(NIGHT.glowsFrom, DAY.glowsFrom, day);
      return day;
    },
    follow(target, distance, throwsShadows) {
      const brighter = sun.intensity > moon.intensity ? sun : moon;
      throwShadows(throwsShadows ? brighter : undefined);
      moon.target.position.copy(target);
      moon.position.set(target.x - 60, target.y + 160, target.z + 90);
      sun.target.position.copy(target);
      sun.position.copy(target).addScaledVector(sunDir, 260);
      fog.density = HAZE.density * Math.min(1, HAZE.nearbyM / distance) * (1 - 0.5 * day);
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
