// A bottle on its side, on which the winner writes his name. Grey bodies until hand and wall are there.

import {
  Color,
  DirectionalLight,
  EquirectangularReflectionMapping,
  Group,
  type Mesh,
  type MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  type Texture,
  Vector3,
  type WebGLRenderer,
} from "three";
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { clamp, mix } from "../../js/scene/numbers";
import { releaseScene } from "../../js/scene/release";
import { box, labelMap, matte, panel, rod, skyLight } from "../podium-3d/materials";
import type { CeremonyScene, CeremonySignature } from "../podium-sequence/ceremony";
import { createBottle } from "./bottle";

const INK = { width: 1024, height: 512, radius: 0.249 };
const WRITES = { from: 0.3, until: 3.9 };

export class ChampagneScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly camera = new PerspectiveCamera(37, 16 / 9, 0.025, 30);
  readonly key = new DirectionalLight("#fff0dc", 2);
  readonly bottle: Group;
  readonly label: Mesh;
  readonly reflectiveMaterials: MeshStandardMaterial[];
  readonly hand = new Group();
  readonly #sky;
  readonly #environment;

  constructor(renderer: WebGLRenderer, sky: Texture, signature: CeremonySignature, _hand: GLTF) {
    this.camera.position.set(-0.15, 2.38, 3.1);
    this.camera.lookAt(-0.15, 0.42, -0.18);
    this.scene.background = new Color("#8a8580");
    sky.mapping = EquirectangularReflectionMapping;
    this.#sky = sky;
    this.#environment = skyLight(renderer, sky);
    this.scene.environment = this.#environment.texture;
    this.scene.environmentIntensity = 0.8;
    this.key.position.set(-3, 5, 3);
    this.key.castShadow = true;
    Object.assign(this.key.shadow.camera, { left: -2.5, right: 2.5, top: 2.5, bottom: -2.5, far: 12 });
    this.scene.add(this.key);

    box(this.scene, 3.5, 0.16, 2.65, matte("#5a5f66", 0.94), -0.1, -0.075);
    panel(this.scene, 7, 3.4, labelMap([signature.track, signature.date]), 0, 0.9, -1.545);
    const { bottle, label, reflectiveMaterials } = createBottle();
    this.bottle = bottle;
    this.label = label;
    this.reflectiveMaterials = reflectiveMaterials;
    this.bottle.position.set(0, 0.274, 0.06);
    this.bottle.rotation.y = -1.35;
    this.scene.add(this.bottle);
    rod(this.hand, [0, 0, 0], [0.04, 0.5, 0], 0.028, matte("#1c1c22")).castShadow = true;
    box(this.hand, 0.34, 0.16, 0.2, matte("#a58a7a"), 0.22, 0.16, 0.06).castShadow = true;
    this.scene.add(this.hand);
    this.setTime(0);
  }

  resize(width: number, height: number): void {
    this.camera.aspect = width / height;
    this.camera.updateProjectionMatrix();
  }

  setTime(seconds: number): void {
    const written = clamp((seconds - WRITES.from) / (WRITES.until - WRITES.from));
    this.hand.position.copy(this.inkPoint(mix(250, 950, written), INK.height / 2));
  }

  /** Where on the bottle a pixel of the ink lies. */
  inkPoint(px: number, py: number): Vector3 {
    const angle = 0.45 + 1.4 * (0.5 - px / INK.width);
    const [up, out] = [INK.radius * Math.cos(angle), INK.radius * Math.sin(angle)];
    return new Vector3(-0.43 + (0.91 * py) / INK.height, up, out)
      .applyQuaternion(this.bottle.quaternion)
      .add(this.bottle.position);
  }

  dispose(): void {
    releaseScene(this.scene);
    this.key.shadow.dispose();
    this.#environment.dispose();
    this.#sky.dispose();
  }
}
