// Leather and paint of the red room, and the glass of its television.

import {
  type CanvasTexture,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  NoColorSpace,
  RepeatWrapping,
  type Texture,
} from "three";
import { ImprovedNoise } from "three/addons/math/ImprovedNoise.js";
import { canvasMap, seeded } from "../podium-3d/materials";

export function roomMaterials() {
  const noise = noiseTexture();
  const upholstery = new MeshPhysicalMaterial({
    color: "#a50e29",
    roughness: 0.59,
    roughnessMap: noise,
    bumpMap: noise,
    bumpScale: 0.0008,
    specularIntensity: 0.28,
    clearcoat: 0.09,
    clearcoatRoughness: 0.58,
  });
  const fine = noise.clone();
  fine.repeat.set(10, 6);
  fine.needsUpdate = true;
  const wall = new MeshStandardMaterial({
    name: "satin-painted-red-wall",
    color: "#720a18",
    roughness: 0.76,
    bumpMap: fine,
    bumpScale: 0.00035,
  });
  const floor = new MeshStandardMaterial({
    color: "#3a0d15",
    roughness: 0.9,
    bumpMap: fine,
    bumpScale: 0.0007,
  });
  return { upholstery, wall, floor };
}

/** It shines by itself, and the room lies faintly on it. */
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

function noiseTexture(): CanvasTexture {
  const noise = new ImprovedNoise();
  const draw = seeded(417);
  const texture = canvasMap(512, 512, (pen, size) => {
    const pixels = pen.createImageData(size, size);
    for (let i = 0; i < size * size; i++) {
      const [x, y] = [i % size, Math.floor(i / size)];
      const veins = Math.abs(noise.noise(0.077 * x, 0.077 * y, 5.1));
      const grain = 10 * noise.noise(0.29 * x, 0.29 * y, 13) + 8 * (draw() - 0.5);
      const grey = 139 - 55 * veins + grain;
      pixels.data.set([grey, grey, grey, 255], 4 * i);
    }
    pen.putImageData(pixels, 0, 0);
  });
  texture.wrapS = texture.wrapT = RepeatWrapping;
  texture.repeat.set(5, 3);
  texture.anisotropy = 8;
  texture.colorSpace = NoColorSpace;
  return texture;
}
