// Three drivers on a sofa, who read their names on a television. Grey bodies until people, room and screen are there.

import {
  Color,
  HemisphereLight,
  PerspectiveCamera,
  RectAreaLight,
  Scene,
  SpotLight,
  type WebGLRenderer,
} from "three";
import { releaseScene } from "../../js/scene/release";
import { box, labelMap, matte, panel } from "../podium-3d/materials";
import type { PersonAssets } from "../podium-sequence/assets";
import type { CeremonyScene, PodiumDriver } from "../podium-sequence/ceremony";
import { standIn } from "../podium-sequence/stand-ins";

const SEATS = [-1.12, 0, 1.12];

export class RedRoomScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly camera = new PerspectiveCamera(56, 16 / 9, 0.025, 30);
  readonly key = new SpotLight("#fff2e3", 28, 12, 1.1, 0.9, 2);

  constructor(
    _renderer: WebGLRenderer,
    _seated: PersonAssets,
    names: readonly string[],
    drivers: readonly PodiumDriver[],
  ) {
    const { scene, key } = this;
    scene.background = new Color("#1a0609");
    this.camera.position.set(-0.9, 1.3, 1.9);
    this.camera.lookAt(0.3, 1.25, -1.55);
    key.position.set(-1.5, 3.1, 0.8);
    key.target.position.set(0, 0.7, 0.3);
    key.castShadow = true;
    const glow = new RectAreaLight("#ffe6d6", 1.8, 5.8, 2.78);
    glow.position.set(-0.16, 1.72, -2.2);
    glow.lookAt(0, 1.2, 1);
    scene.add(key, key.target, glow, new HemisphereLight("#ffd9d0", "#4c0c15", 0.38));

    const wall = matte("#7c1526", 0.8);
    box(scene, 7, 0.1, 7, matte("#3b1016", 0.9), 0, -0.06, -0.3);
    box(scene, 7, 3.5, 0.16, wall, 0, 1.7, -2.5);
    for (const x of [-3.4, 3.4]) box(scene, 0.15, 3.5, 7, wall, x, 1.7, -0.3);
    const lines = names.map((text, i) => ({ text, size: 61, y: 285 + 92 * i }));
    const map = labelMap([{ text: "CONGRATULATIONS", size: 55, y: 95 }, ...lines], {
      width: 1536,
      height: 736,
    });
    panel(scene, 5.8, 2.78, map, -0.16, 1.72, -2.225).material.emissiveIntensity = 0.8;
    const cloth = matte("#a50e29", 0.6);
    box(scene, 3.65, 0.4, 1.15, cloth, 0, 0.3, 0.64);
    box(scene, 3.72, 0.59, 0.23, cloth, 0, 0.71, 1.1);
    const byPlace = [...drivers].sort((one, other) => one.rank - other.rank);
    for (const [i, x] of SEATS.entries()) {
      standIn(scene, byPlace[i]?.color ?? "#777777", [x, 0.01, 0.59], { isSeated: true });
    }
  }

  resize(width: number, height: number): void {
    this.camera.aspect = width / height;
    this.camera.updateProjectionMatrix();
  }

  setTime(): void {}

  dispose(): void {
    releaseScene(this.scene);
    this.key.shadow.dispose();
  }
}
