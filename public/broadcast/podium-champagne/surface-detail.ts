// Velvet, cloth and foil from close by.

import { type CanvasTexture, NoColorSpace, RedFormat, RepeatWrapping, type Texture } from "three";
import { ImprovedNoise } from "three/addons/math/ImprovedNoise.js";
import { canvasMap, seeded } from "../podium-3d/materials";

/** The pile catches the light in soft patches and fine crushed streaks. */
export function velvetSurface(): { map: Texture; bump: Texture } {
  const noise = new ImprovedNoise();
  const draw = seeded(291);
  const map = greys(1024, (x, y) => {
    const patches = 5 * noise.noise(0.028 * x, 0.028 * y, 2.4);
    const streaks = 6 * noise.noise(0.115 * x, 0.16 * y, 9.1);
    return 225 + patches + streaks + 16 * (draw() - 0.5) + 2 * Math.sin(1.7 * x + 0.24 * y);
  });
  map.repeat.set(2.4, 1.8);
  map.anisotropy = 8;
  return { map, bump: relief(map.clone()) };
}

/** A basket weave: one thread, then the other, lies on top. */
export function fabricWeave(): Texture {
  const draw = seeded(135);
  const weave = greys(256, (x, y) => {
    const threads = [Math.cos((x * Math.PI) / 2), Math.cos((y * Math.PI) / 2)] as const;
    const isWarp = (Math.floor(x / 4) + Math.floor(y / 4)) % 2 === 1;
    const [over, under] = isWarp ? threads : [threads[1], threads[0]];
    return 132 + 20 * over + 7 * under + 8 * (draw() - 0.5);
  });
  weave.repeat.set(8, 4);
  return relief(weave);
}

/** Creases over a fine diamond pattern. */
export function foilRelief(): Texture {
  const { sin } = Math;
  const draw = seeded(773);
  return relief(
    greys(512, (x, y) => {
      const creases = sin(0.13 * x + 1.5 * sin(0.035 * y)) + 0.4 * sin(0.37 * x - 0.11 * y);
      const diamonds = sin(0.77 * (x + y)) * sin(0.77 * (x - y));
      return 128 + 23 * creases + 12 * diamonds + 8 * (draw() - 0.5);
    }),
  );
}

function greys(size: number, greyAt: (x: number, y: number) => number): CanvasTexture {
  const texture = canvasMap(size, size, (pen) => {
    const pixels = pen.createImageData(size, size);
    for (let i = 0; i < size * size; i++) {
      const grey = greyAt(i % size, Math.floor(i / size));
      pixels.data[4 * i] = pixels.data[4 * i + 1] = pixels.data[4 * i + 2] = grey;
      pixels.data[4 * i + 3] = 255;
    }
    pen.putImageData(pixels, 0, 0);
  });
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return texture;
}

/** Heights are no colours, and one channel holds them. */
function relief(texture: Texture): Texture {
  texture.colorSpace = NoColorSpace;
  texture.format = RedFormat;
  texture.needsUpdate = true;
  return texture;
}
