// Three drivers on a sofa, who read their names on a television.

import {
  Color,
  HemisphereLight,
  PerspectiveCamera,
  PMREMGenerator,
  RectAreaLight,
  Scene,
  SpotLight,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";
import { RoomEnvironment } from "three/addons/environments/RoomEnvironment.js";
import { smoothstep } from "../../js/scene/numbers";
import { releaseScene } from "../../js/scene/release";
import { type Point, weaveMap } from "../podium-3d/materials";
import { type SeatedFigure, seatedDriver } from "../podium-3d/seated-driver";
import type { PersonAssets } from "../podium-sequence/assets";
import type { CeremonyScene, PodiumDriver } from "../podium-sequence/ceremony";
import { buildNiches, buildShell, fittings, hangTelevision, setTable, TELEVISION } from "./furniture";
import { CelebrationScreen, DURATION } from "./screen";
import { buildSofa, SEATS } from "./sofa";
import { roomMaterials } from "./surfaces";

export { roomMaterials };

/** How each of them sits: nobody mirrors his neighbour. */
export const POSES = [
  { scale: 1.035, turn: 0.1, lean: 0.1, look: 0.035 },
  { scale: 1, turn: -0.045, lean: 0.025, look: -0.02 },
  { scale: 1.02, turn: -0.16, lean: -0.06, look: 0.13 },
] as const;

type Outfit = Partial<PodiumDriver> & { hair?: string };
const OUTFITS: readonly Outfit[] = [
  { rank: 1, color: "#102137", accent: "#e0b73d", skin: "#d1a180", hair: "#493123" },
  { rank: 2, color: "#8f1420", accent: "#e9e5da", skin: "#c7977d", hair: "#2a1c13" },
  { rank: 3, color: "#d3d1ca", accent: "#0d6b66", skin: "#d5ae90", hair: "#5b4028" },
];

export class RedRoomScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly camera = new PerspectiveCamera(56, 16 / 9, 0.025, 30);
  readonly key = new SpotLight("#fff2e3", 28, 12, 1.1, 0.9, 2);
  readonly env: WebGLRenderTarget;
  readonly screen: CelebrationScreen;
  /** The winner first. */
  readonly people: SeatedFigure[];

  /** `names` in finishing order. */
  constructor(
    renderer: WebGLRenderer,
    seated: PersonAssets,
    names: readonly string[],
    drivers?: readonly PodiumDriver[],
  ) {
    const { scene } = this;
    scene.background = new Color("#1a0609");
    this.env = surroundings(renderer);
    scene.environment = this.env.texture;
    scene.environmentIntensity = 0.15;
    this.#light();
    const weave = weaveMap(512, 3, 139, 12);
    const surfaces = { ...roomMaterials(), ...fittings() };
    buildShell(scene, surfaces);
    this.screen = new CelebrationScreen(names);
    hangTelevision(scene, this.screen.texture);
    buildNiches(scene, surfaces);
    buildSofa(scene, surfaces.upholstery);

    const byPlace: readonly Outfit[] = drivers
      ? [...drivers].sort((one, other) => one.rank - other.rank)
      : OUTFITS;
    this.people = byPlace.slice(0, SEATS.length).map((driver, i) => {
      const { scale, turn } = POSES[i]!;
      const figure = seatedDriver(seated, { ...driver, name: names[i] }, weave);
      figure.root.position.set(SEATS[i]!, 0.01, 0.59);
      figure.root.scale.setScalar(scale);
      figure.root.rotation.y = Math.PI + turn;
      scene.add(figure.root);
      return figure;
    });
    setTable(scene, surfaces, weave);
    this.setTime(0);
  }

  setNames(names: readonly string[]): void {
    this.screen.setNames(names);
    for (const [i, figure] of this.people.entries()) figure.setName(names[i]);
  }

  setTime(time: number): void {
    this.screen.draw(time);
    this.camera.position.set(-0.9 + 0.15 * smoothstep(3.5, DURATION, time), 1.3, 1.9);
    this.camera.lookAt(0.3, 1.25, -1.55);
    for (const [i, { upper, head }] of this.people.entries()) {
      const { lean, look } = POSES[i]!;
      upper.rotation.x = lean + 0.007 * Math.sin(0.85 * time + i);
      head.rotation.y = look + 0.026 * Math.sin(0.5 * time + 1.9 * i);
      head.rotation.x = -0.025 + 0.009 * Math.sin(0.7 * time + i);
    }
  }

  resize(width: number, height: number): void {
    this.camera.aspect = width / height;
    this.camera.updateProjectionMatrix();
  }

  dispose(): void {
    releaseScene(this.scene);
    this.env.dispose();
    this.key.shadow.dispose();
  }

  #light(): void {
    const { scene, key } = this;
    key.position.set(-1.5, 3.1, 0.8);
    key.target.position.set(0, 0.7, 0.3);
    key.castShadow = true;
    key.shadow.mapSize.set(2048, 2048);
    key.shadow.bias = -0.00012;
    key.shadow.normalBias = 0.001;
    scene.add(new HemisphereLight("#ffd9d0", "#4c0c15", 0.38), key, key.target);
    const panel = (color: string, intensity: number, size: [number, number], from: Point, to: Point) => {
      const light = new RectAreaLight(color, intensity, ...size);
      light.position.set(...from);
      light.lookAt(...to);
      scene.add(light);
    };
    const { x, y, width, height } = TELEVISION;
    panel("#c9364f", 1.8, [width, height], [x, y, -2.2], [0, 1.2, 1]);
    panel("#54342c", 3.2, [3, 1.4], [0.5, 3, 0.6], [0, 0.6, 0.4]);
    panel("#50261f", 2.8, [2.1, 1.5], [2.2, 2.5, 1], [0, 1.1, 0.5]);
  }
}

function surroundings(renderer: WebGLRenderer): WebGLRenderTarget {
  const generator = new PMREMGenerator(renderer);
  const room = new RoomEnvironment();
  const light = generator.fromScene(room, 0.05);
  room.dispose();
  generator.dispose();
  return light;
}
