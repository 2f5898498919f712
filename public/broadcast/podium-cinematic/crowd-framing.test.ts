import {
  BoxGeometry,
  Color,
  InstancedBufferAttribute,
  InstancedMesh,
  Matrix4,
  MeshBasicMaterial,
  PerspectiveCamera,
} from "three";
import { expect, test } from "vitest";
import type { CrowdRecord, CrowdTier } from "../podium-3d/crowd";
import { CrowdFraming } from "./crowd-framing";
import type { MovingPose } from "./shots";

/** Whoever stands at x wears a shirt as red as x. */
function tierAt(places: readonly number[]): CrowdTier {
  const batch = () => {
    const geometry = new BoxGeometry();
    for (const name of ["secondaryColor", "skinColor"]) {
      geometry.setAttribute(name, new InstancedBufferAttribute(new Float32Array(3 * places.length), 3));
    }
    const people = new InstancedMesh(geometry, new MeshBasicMaterial(), places.length);
    for (const [i, x] of places.entries()) {
      people.setMatrixAt(i, new Matrix4().makeTranslation(x, 0, 0));
      people.setColorAt(i, new Color(x, 0, 0));
    }
    return people;
  };
  return { bodies: batch(), heads: batch(), index: places.length };
}

function shownIn({ bodies }: CrowdTier): [place: number, shirt: number][] {
  return Array.from({ length: bodies.count }, (_, i) => [
    bodies.instanceMatrix.array[16 * i + 12]!,
    bodies.instanceColor!.array[3 * i]!,
  ]);
}

test("a shot draws whom it sees, in their own clothes, and the next one finds everybody again", () => {
  const tiers: CrowdRecord["tiers"] = [tierAt([0, 1, 2]), tierAt([40, 41, 42, 80])];
  const framing = new CrowdFraming({ tiers } as CrowdRecord);
  const camera = new PerspectiveCamera(30, 1);
  const above = (x: number): MovingPose => ({
    position: [x, 1, 12],
    target: [x, 1, 0],
    fov: 30,
    focus: 12,
    aperture: 0,
    yaw: 0,
    pitch: 0,
    roll: 0,
    crowd: "full",
  });
  const shown = () => tiers.flatMap(shownIn).sort(([a], [b]) => a - b);
  framing.frame(camera, above(41), above(41));
  expect(shown()).toEqual([40, 41, 42].map((x) => [x, x]));
  framing.frame(camera, above(1), above(80));
  expect(shown()).toEqual([0, 1, 2, 80].map((x) => [x, x]));
});
