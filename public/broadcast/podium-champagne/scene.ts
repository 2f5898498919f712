// A bottle on its side, on which the winner writes his name.

import {
  Color,
  DirectionalLight,
  EquirectangularReflectionMapping,
  Group,
  HemisphereLight,
  type Mesh,
  type MeshStandardMaterial,
  NoColorSpace,
  PerspectiveCamera,
  RectAreaLight,
  Scene,
  type Texture,
  type Vector3,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";
import type { GLTF } from "three/addons/loaders/GLTFLoader.js";
import { releaseScene } from "../../js/scene/release";
import { noiseMap, type Point, skyLight } from "../podium-3d/materials";
import type { CeremonyScene, CeremonySignature } from "../podium-sequence/ceremony";
import { createBottle } from "./bottle";
import { createEventWall, type PrintedPanel, paintEventWall } from "./event-wall";
import { tailoredSleeve, writingHand } from "./hand-rig";
import {
  createWriting,
  sampleWriting,
  WRITE_END,
  WRITE_START,
  type Writing,
  writingProgress,
} from "./handwriting";
import { Ink, pointOnBottle } from "./ink";
import { createPen } from "./pen";
import { captureReflections } from "./reflections";
import { fabricWeave } from "./surface-detail";
import { layTable } from "./table";

/** How high the pen is above the glass before the first letter, between strokes and after the last. */
const LIFT = { before: 0.08, between: 0.018, after: 0.19 };
const LEAVES_IN = 0.4;

export class ChampagneScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly camera = new PerspectiveCamera(37, 16 / 9, 0.025, 30);
  readonly key = new DirectionalLight("#fff0d4", 1.7);
  readonly bottle: Group;
  readonly label: Mesh;
  readonly reflectiveMaterials: MeshStandardMaterial[];
  readonly panel: PrintedPanel;
  /** With the pen, whose point is its origin. */
  readonly hand = new Group();
  readonly arm: Group;
  data!: CeremonySignature;
  writing!: Writing;
  readonly #sky;
  readonly #environment;
  readonly #ink: Ink;
  readonly #wrist: Vector3;
  readonly #reflections: WebGLRenderTarget;

  /** Takes the sky over. */
  constructor(renderer: WebGLRenderer, sky: Texture, signature: CeremonySignature, handAsset: GLTF) {
    const { scene } = this;
    this.camera.position.set(-0.15, 2.38, 3.1);
    this.camera.lookAt(-0.15, 0.42, -0.18);
    scene.background = new Color("#77736f");
    sky.mapping = EquirectangularReflectionMapping;
    this.#sky = sky;
    this.#environment = skyLight(renderer, sky);
    scene.environment = this.#environment.texture;
    scene.environmentIntensity = 0.8;
    this.#light();

    const noise = noiseMap();
    noise.repeat.set(8, 8);
    noise.colorSpace = NoColorSpace;
    layTable(scene, noise);
    this.panel = createEventWall(scene, noise).panel;
    const { bottle, label, reflectiveMaterials } = createBottle(noise);
    this.bottle = bottle;
    this.label = label;
    scene.add(bottle);
    this.#ink = new Ink(bottle);
    const { hand, wristPosition } = writingHand(handAsset, noise);
    const pen = createPen();
    pen.rotation.z = -0.08;
    this.reflectiveMaterials = [...reflectiveMaterials, this.#ink.material];
    this.hand.add(hand, pen);
    this.#wrist = wristPosition;
    this.arm = tailoredSleeve(fabricWeave(), signature);
    scene.add(this.hand, this.arm);
    this.setSignature(signature);
    this.setTime(0);
    this.#reflections = captureReflections(renderer, scene, sky, bottle, [bottle, this.hand, this.arm]);
    for (const material of this.reflectiveMaterials) {
      material.envMap = this.#reflections.texture;
      material.needsUpdate = true;
    }
  }

  /** He signs once more, with another name, at another race. */
  setSignature(signature: CeremonySignature): void {
    this.data = { ...signature };
    this.writing = createWriting(signature.name);
    this.#ink.clear();
    paintEventWall(this.panel, signature);
  }

  resize(width: number, height: number): void {
    this.camera.aspect = width / height;
    this.camera.updateProjectionMatrix();
  }

  setTime(seconds: number): { progress: number; tip: Point; phase: string } {
    const progress = writingProgress(seconds);
    this.#ink.draw(this.writing, progress);
    const { x, y, penDown } = sampleWriting(this.writing, progress);
    const tip = this.inkPoint(x, y);
    tip.y += liftAt(seconds, penDown);
    this.hand.position.copy(tip);
    this.hand.rotation.z = 0.015 * Math.sin(7 * seconds);
    this.arm.position.copy(this.#wrist).applyQuaternion(this.hand.quaternion).add(tip);
    this.arm.quaternion.copy(this.hand.quaternion);
    return { progress, tip: tip.toArray(), phase: phaseAt(seconds) };
  }

  /** Where a pixel of the ink lies, in the world or on the bottle. */
  inkPoint(px: number, py: number, world = true): Vector3 {
    const point = pointOnBottle(px, py);
    return world ? point.applyQuaternion(this.bottle.quaternion).add(this.bottle.position) : point;
  }

  dispose(): void {
    releaseScene(this.scene);
    this.key.shadow.dispose();
    this.#reflections.dispose();
    this.#environment.dispose();
    this.#sky.dispose();
  }

  #light(): void {
    const { scene, key } = this;
    key.position.set(-3, 5, 3);
    key.castShadow = true;
    key.shadow.mapSize.set(2048, 2048);
    Object.assign(key.shadow.camera, { left: -2.5, right: 2.5, top: 2.5, bottom: -2.5, near: 0.1, far: 12 });
    Object.assign(key.shadow, { bias: -0.00015, normalBias: 0.001, radius: 4 });
    scene.add(new HemisphereLight("#bcd0f2", "#3c3230", 0.55), key);
    const panel = (color: string, intensity: number, size: [number, number], from: Point, to: Point) => {
      const light = new RectAreaLight(color, intensity, ...size);
      light.position.set(...from);
      light.lookAt(...to);
      scene.add(light);
    };
    panel("#d5def2", 5.2, [1.25, 1.6], [-2, 2.7, 0.8], [0, 0.2, 0]);
    panel("#dfe8ff", 2.8, [1.8, 1.4], [-2.7, 2.5, -0.3], [-1, 0.55, -1.55]);
  }
}

function liftAt(seconds: number, penDown: boolean): number {
  if (seconds < WRITE_START) return LIFT.before * (1 - seconds / WRITE_START);
  if (seconds > WRITE_END) return LIFT.after * Math.min(1, (seconds - WRITE_END) / LEAVES_IN);
  return penDown ? 0 : LIFT.between;
}

function phaseAt(seconds: number): string {
  if (seconds < WRITE_START) return "Aproximação";
  return seconds <= WRITE_END ? "Assinando" : "Assinado";
}
