import { BoxGeometry, Color, DirectionalLight, Fog, Scene } from "three";
import { expect, test } from "vitest";
import { createCrowd } from "../podium-3d/crowd";
import type { StandingAssets } from "../podium-sequence/assets";
import { applyCrowd, applyLook } from "./look";
import type { CrowdMode } from "./shots";

const DETAILED = new BoxGeometry(1, 2, 1, 4, 4, 4);
const PLAIN = new BoxGeometry(1, 2, 1);
const people = {
  headPosition: [0, 1.57, 0],
  crowdDetailed: DETAILED,
  crowdDetailedHead: DETAILED,
  crowdSimple: PLAIN,
  crowdSimpleHead: PLAIN,
} as unknown as StandingAssets;

function filmed() {
  const scene = new Scene();
  return { scene, sun: lamp(scene, 2048), crowd: createCrowd(scene, 900, people) };
}

function lamp(scene: Scene, shadowMap: number): DirectionalLight {
  const light = new DirectionalLight();
  light.castShadow = true;
  light.shadow.mapSize.set(shadowMap, shadowMap);
  scene.add(light);
  return light;
}

test.each<[CrowdMode, detailed: number, plain: number]>([
  ["near", 800, 0],
  ["full", 0, 860],
  ["tele", 0, 860],
  ["off", 0, 0],
  ["default", 0, 0],
])("a shot of the kind %s shows %i spectators in detail and %i plainly", (mode, detailed, plain) => {
  const podium = filmed();
  for (const earlier of ["full", "near", "off", mode] as const) applyCrowd(podium, earlier, { farCrowd: 60 });
  const { tiers, frontLod } = podium.crowd;
  const shown = [...tiers, frontLod!].filter(({ bodies, heads }) => bodies.visible && heads.visible);
  const count = (shape: BoxGeometry) => {
    const corners = shape.index!.count;
    return shown
      .filter(({ bodies }) => bodies.geometry.index!.count === corners)
      .reduce((sum, { bodies }) => sum + bodies.count, 0);
  };
  expect([count(DETAILED), count(PLAIN)]).toEqual([detailed, plain]);
  // Two batches for each tier, and one plainer copy of the nearer ones.
  expect(podium.scene.children.filter(({ name }) => name.startsWith("audience"))).toHaveLength(6);
});

test("the film makes large shadow maps smaller, and leaves the others as they are", () => {
  const [cars, champagne, room] = [new Scene(), new Scene(), new Scene()];
  cars.fog = new Fog("#000000");
  champagne.background = new Color("#000000");
  const podium = filmed();
  const [sun, key, ceiling] = [lamp(cars, 512), lamp(champagne, 2048), lamp(room, 2048)];
  const scenes = {
    cars: { scene: cars, sun },
    champagne: { scene: champagne, key },
    room: { scene: room },
    podium,
  };
  applyLook(scenes, { shadowMap: 1024 });
  const sizes = [sun, key, ceiling, podium.sun].map(({ shadow }) => shadow.mapSize.width);
  expect(sizes).toEqual([512, 1024, 1024, 1024]);
});
