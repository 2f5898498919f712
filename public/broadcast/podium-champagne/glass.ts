// Cold green glass, full of champagne: a thick lens that shows the world behind it upside down, under drops of condensation.

import {
  MeshPhysicalMaterial,
  NoColorSpace,
  RepeatWrapping,
  ShaderChunk,
  type Texture,
  type Vector3,
} from "three";
import { changeShader } from "../../js/scene/shaders";
import { canvasMap, seeded } from "../podium-3d/materials";

/** `axis` is where the bottle's own axis points in the world. */
export function bottleGlass(axis: Vector3): MeshPhysicalMaterial {
  const glass = new MeshPhysicalMaterial({
    color: "#0a1f10",
    roughness: 0.095,
    metalness: 0,
    ior: 1.52,
    clearcoat: 0.8,
    clearcoatRoughness: 0.07,
    envMapIntensity: 1.2,
    normalMap: condensation(),
  });
  return changeShader(glass, "bottle glass", {
    uniforms: { axis: { value: axis } },
    fragment: {
      envmap_physical_pars_fragment: `#include <envmap_physical_pars_fragment>\n${LENS}${WETNESS}`,
      normal_fragment_maps: ShaderChunk.normal_fragment_maps.replace(
        "*= normalScale",
        "*= normalScale * wetness(vNormalMapUv)",
      ),
      lights_fragment_end: `#include <lights_fragment_end>\n${SEEN_THROUGH}`,
    },
  });
}

/** Where he writes, a hand has wiped the glass. */
const WETNESS = `
float wetness(vec2 place) {
  vec2 off = (place - vec2(3.3, -0.38)) / vec2(0.5, 0.8);
  float edge = 0.08 * sin(9.0 * place.x + 4.0 * place.y) + 0.05 * sin(23.0 * place.y - 7.0 * place.x);
  return smoothstep(0.8, 1.1, length(off) + edge);
}`;

const SEEN_THROUGH = `
#ifdef USE_ENVMAP
  totalEmissiveRadiance += throughBottle(normal, geometryViewDir);
#endif`;

/** The way of the light through a full, round bottle, and what is left of it on the other side. */
const LENS = `
uniform vec3 axis;
#ifdef USE_ENVMAP
vec3 throughBottle(vec3 facing, vec3 toCamera) {
  vec3 into = transformNormalByInverseViewMatrix(facing, viewMatrix);
  vec3 seen = -transformDirectionByInverseViewMatrix(toCamera, viewMatrix);
  vec3 inside = refract(seen, into, 1.0 / 1.36);
  vec3 round = inside - axis * dot(axis, inside);
  vec3 side = into - axis * dot(axis, into);
  side /= max(length(side), 0.2); // the bottom faces along the axis
  float way = clamp(-2.0 * dot(side, round) / max(dot(round, round), 0.05), 0.0, 3.0);
  vec3 leaving = normalize(side + way * round);
  vec3 outside = refract(inside, -leaving, 1.36);
  if (dot(outside, outside) < 0.5) outside = reflect(inside, -leaving);
  vec3 light = textureLod(envMap, envMapRotation * outside, 2.5).rgb;
  return light * exp(-way * vec3(2.6, 1.05, 2.2)) * 0.9;
}
#endif`;

/** Drops of all sizes, as slopes. */
function condensation(): Texture {
  const size = 1024;
  const heights = new Float32Array(size * size);
  const draw = seeded(902);
  for (let i = 0; i < 2600; i++) {
    const radius = 2.5 + 11 * draw() ** 5;
    const [x, y] = [size * draw(), size * draw()];
    for (let row = Math.ceil(y - radius); row < y + radius; row++) {
      for (let column = Math.ceil(x - radius); column < x + radius; column++) {
        const inside = 1 - ((column - x) ** 2 + (row - y) ** 2) / radius ** 2;
        const at = ((row + size) % size) * size + ((column + size) % size);
        if (inside > 0) heights[at] = Math.max(heights[at]!, 0.75 * radius * Math.sqrt(inside));
      }
    }
  }
  const map = canvasMap(size, size, (pen) => {
    const pixels = pen.createImageData(size, size);
    for (let i = 0; i < size * size; i++) {
      const [column, row] = [i % size, Math.floor(i / size)];
      const right = heights[row * size + ((column + 1) % size)]! - heights[i]!;
      const down = heights[((row + 1) % size) * size + column]! - heights[i]!;
      const length = Math.hypot(right, down, 1);
      pixels.data.set(
        [128 - (127 * right) / length, 128 + (127 * down) / length, 128 + 127 / length, 255],
        4 * i,
      );
    }
    pen.putImageData(pixels, 0, 0);
  });
  map.wrapS = map.wrapT = RepeatWrapping;
  map.colorSpace = NoColorSpace;
  return map;
}
