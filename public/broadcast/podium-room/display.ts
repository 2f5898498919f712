// The television's glass: it shines by itself, and the room lies faintly on it.

import { MeshPhysicalMaterial, type Texture } from "three";

export function televisionMaterial(picture: Texture): MeshPhysicalMaterial {
  return new MeshPhysicalMaterial({
    color: "#050406",
    roughness: 0.32,
    specularIntensity: 0.12,
    emissive: "#ffffff",
    emissiveMap: picture,
    emissiveIntensity: 1.15,
  });
}
