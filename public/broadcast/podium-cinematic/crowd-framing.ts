// Who of the crowd is drawn, and how well. Six thousand people in detail would be too many for any shot, and a fixed choice would put
// the plain ones right before the lens. So each shot chooses anew, at its cut.

import {
  Frustum,
  type InstancedMesh,
  MathUtils,
  Matrix4,
  type PerspectiveCamera,
  Sphere,
  type TypedArray,
  Vector3,
} from "three";
import type { CrowdRecord, CrowdTier } from "../podium-3d/crowd";
import { aim } from "./aim";
import type { MovingPose } from "./shots";

const DETAILED = 185;
/** Whoever is less than this share of the picture's height is as good without details. */
const LARGE = 0.13;
/** Metres beyond which people are small, however sharp they are. */
const SMALL_BEYOND = 150;
/** Metres around a spectator's middle, with raised arms. */
const ROOM = { middle: 1, radius: 1.4 };
const HEIGHT = 1.7;

/** Everything that differs from one spectator to the next. */
type Facts = { size: number; values: TypedArray }[];

export class CrowdFraming {
  readonly #tiers: CrowdRecord["tiers"];
  readonly #bodies: Facts;
  readonly #heads: Facts;
  readonly #places: Vector3[];

  constructor({ tiers }: CrowdRecord) {
    this.#tiers = tiers;
    this.#bodies = factsOf(tiers.map(({ bodies }) => bodies));
    this.#heads = factsOf(tiers.map(({ heads }) => heads));
    const [{ values: matrices }] = this.#bodies as [Facts[number]];
    this.#places = Array.from({ length: matrices.length / 16 }, (_, i) =>
      new Vector3().fromArray(matrices, 16 * i + 12),
    );
  }

  /** Leaves out whom no moment of the shot has in its picture. The detail goes to those whom the lens draws large and sharp. */
  frame(camera: PerspectiveCamera, start: MovingPose, end: MovingPose): void {
    const views = [end, start].map((pose) => {
      aim(camera, pose).updateMatrixWorld();
      const projection = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
      return new Frustum().setFromProjectionMatrix(projection);
    });
    const softness = new Map<number, number>();
    let large = 0;
    const metresHigh = (away: number) => 2 * away * Math.tan(MathUtils.degToRad(start.fov / 2));
    const room = new Sphere(new Vector3(), ROOM.radius);
    for (const [i, place] of this.#places.entries()) {
      room.center.copy(place).y += ROOM.middle;
      if (!views.some((view) => view.intersectsSphere(room))) continue;
      const away = room.center.distanceTo(camera.position);
      if (HEIGHT / metresHigh(away) > LARGE) large++;
      softness.set(i, Math.abs(away - start.focus) / away + away / SMALL_BEYOND);
    }
    const seen = [...softness.keys()].sort((a, b) => softness.get(a)! - softness.get(b)!);
    const [near, far] = this.#tiers;
    const detailed = Math.min(near.index, Math.max(Math.min(DETAILED, large), seen.length - far.index));
    this.#fill(near, seen.slice(0, detailed));
    this.#fill(far, seen.slice(detailed));
  }

  #fill({ bodies, heads, index }: CrowdTier, people: readonly number[]): void {
    for (const [batch, facts] of [
      [bodies, this.#bodies],
      [heads, this.#heads],
    ] as const) {
      batch.count = Math.min(index, people.length);
      batch.visible = batch.count > 0;
      for (const [fact, attribute] of attributesOf(batch).entries()) {
        const { size, values } = facts[fact]!;
        const target = attribute.array;
        for (let i = 0; i < batch.count; i++) {
          for (let part = 0; part < size; part++) target[i * size + part] = values[people[i]! * size + part]!;
        }
        attribute.needsUpdate = true;
      }
    }
  }
}

function factsOf(batches: readonly InstancedMesh[]): Facts {
  const attributes = batches.map(attributesOf);
  return attributes[0]!.map(({ itemSize: size }, fact) => ({
    size,
    values: Float32Array.from(attributes.flatMap((own) => [...own[fact]!.array])),
  }));
}

function attributesOf({ instanceMatrix, instanceColor, geometry }: InstancedMesh) {
  const { secondaryColor, skinColor } = geometry.attributes;
  return [instanceMatrix, instanceColor!, secondaryColor!, skinColor!];
}
