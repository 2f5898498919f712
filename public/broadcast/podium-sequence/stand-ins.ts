// Grey bodies that keep the places of people until those are there. Every framing of the film can be judged with them.

import { CapsuleGeometry, type ColorRepresentation, Group, type Object3D, SphereGeometry } from "three";
import { matte, mesh } from "../podium-3d/materials";

const SKIN = "#a58a7a";

/** Soles on the parent's ground, 1.8 m tall; seated, as high as somebody on a sofa. */
export function standIn(
  parent: Object3D,
  color: ColorRepresentation,
  [x, y, z]: readonly [number, number, number],
  { isSeated = false } = {},
): Group {
  const person = new Group();
  person.position.set(x, y, z);
  parent.add(person);
  const [hip, neck] = isSeated ? [0.45, 0.95] : [0.05, 1.5];
  const width = 0.21;
  const body = mesh(
    person,
    new CapsuleGeometry(width, neck - hip - 2 * width, 6, 16),
    matte(color),
    0,
    (hip + neck) / 2,
  );
  const head = mesh(person, new SphereGeometry(0.11, 20, 14), matte(SKIN), 0, neck + 0.16);
  head.scale.y = 1.25;
  body.castShadow = head.castShadow = true;
  return person;
}
