// The ground's picture as the graphics card keeps it: its light in full, and its colours at half the size, as in any video. Together
// they take little more than a third of the room, and nobody sees a difference.

import {
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  RedFormat,
  RGFormat,
  type Texture,
} from "three";
import type { Steps } from "../../js/scene/slices";
import type { Surface } from "./typography";

export interface GroundPicture {
  /** How light it is. */
  texture: Texture;
  /** How blue and how red, beside that. */
  colours: Texture;
}

/** Rows that are read at once. */
const STRIP = 8;

/** Of a surface with an even number of rows and columns. Nothing is kept of it. */
export function* groundPicture(surface: Surface, anisotropy: number): Steps<GroundPicture> {
  const { width, height } = surface.canvas;
  const light = new Uint8Array(width * height);
  const colours = new Uint8Array((width * height) / 2);
  let next = 0;
  for (let top = 0; top < height; top += STRIP) {
    yield;
    const { data } = surface.getImageData(0, top, width, Math.min(STRIP, height - top));
    const rows = data.length / (4 * width);
    for (let row = 0; row < rows; row += 2) {
      for (let column = 0; column < width; column += 2) {
        let [blue, red] = [0, 0];
        for (let corner = 0; corner < 4; corner++) {
          const pixel = (row + (corner >> 1)) * width + column + (corner & 1);
          const [r, b] = [data[4 * pixel]!, data[4 * pixel + 2]!];
          const own = 0.299 * r + 0.587 * data[4 * pixel + 1]! + 0.114 * b;
          light[top * width + pixel] = own + 0.5;
          blue += b - own;
          red += r - own;
        }
        colours[next++] = 128.5 + (0.564 * blue) / 4;
        colours[next++] = 128.5 + (0.713 * red) / 4;
      }
    }
  }
  const settings = {
    anisotropy,
    generateMipmaps: true,
    minFilter: LinearMipmapLinearFilter,
    magFilter: LinearFilter,
    needsUpdate: true,
  };
  return {
    texture: Object.assign(new DataTexture(light, width, height, RedFormat), settings),
    colours: Object.assign(new DataTexture(colours, width / 2, height / 2, RGFormat), settings),
  };
}

/** For fragment shaders: the colour at a place of the picture, which is counted from its upper left corner. */
export const groundColour = `
uniform sampler2D map, colours;
vec3 groundColour(vec2 at, vec2 dx, vec2 dy) {
  float light = textureGrad(map, at, dx, dy).r;
  vec2 beside = textureGrad(colours, at, dx, dy).rg - 128.0 / 255.0;
  return light + vec3(1.402 * beside.y, -0.344 * beside.x - 0.714 * beside.y, 1.772 * beside.x);
}`;
