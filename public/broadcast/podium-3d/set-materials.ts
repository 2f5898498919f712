// What stage and venue are made of. The set is grey: colour comes from the steps, the flags and the people.

import { type ColorRepresentation, MeshPhysicalMaterial } from "three";

export type SetMaterials = ReturnType<typeof createSetMaterials>;

export function createSetMaterials() {
  const made = (color: ColorRepresentation, roughness: number, metalness = 0) =>
    new MeshPhysicalMaterial({ color, roughness, metalness });
  return {
    dark: made("#181a20", 0.57),
    wall: made("#242d34", 0.72),
    metal: made("#b4b8bd", 0.29, 0.9),
    red: made("#b21129", 0.52),
    floor: made("#5f5d5c", 0.92),
    white: made("#b9b4aa", 0.72),
    gold: made("#d9a441", 0.25, 0.86),
  };
}
