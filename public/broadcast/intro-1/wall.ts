// What fills the frame: the wall of cast stone behind the title, and the light that wipes it away.

import { type IUniform, Matrix3, type Mesh, type Texture, Vector2 } from "three";
import { NOISE } from "../intro/noise";
import { PALETTE } from "../intro/palette";
import { screenMesh } from "../intro-3/geometry";
import { LIGHT, linear, WRITE } from "./light";
import { HEIGHT, WIDTH, WIPE } from "./timeline";

/** `inverse` leads from the frame back to the plane. */
export function backdrop(grain: Texture, time: IUniform<number>): { mesh: Mesh; inverse: Matrix3 } {
  const inverse = new Matrix3();
  const mesh = screenMesh(STONE, {
    time,
    inverse: { value: inverse },
    size: { value: new Vector2(WIDTH, HEIGHT) },
    grainMap: { value: grain },
  });
  mesh.material.transparent = false;
  return { mesh, inverse };
}

export function createWipe(time: IUniform<number>): Mesh {
  return screenMesh(LAST_LIGHT, { time });
}

const STONE = `
${LIGHT}
${NOISE}
uniform mat3 inverse;
uniform vec2 size;
uniform sampler2D grainMap;

const float SLAB = 236.0;

/** Slabs lie at a slant. */
vec2 turned(vec2 way) {
  return vec2(way.x + way.y, way.y - way.x) * SLANT;
}

/** Homogeneous: nothing is left of the last number at the horizon. */
vec3 onStone(vec2 frame) {
  return inverse * vec3(frame * size, 1.0);
}

/** How the stone slopes across and down, how open it lies, and how light its slab is. "dx" and "dy" are a pixel's reach. */
vec4 stoneAt(vec2 place, vec2 dx, vec2 dy) {
  vec2 along = turned(place);
  float slab = floor(along.x / SLAB);
  float joint = along.x - slab * SLAB;
  float level = random(vec2(slab, 3.0));
  // The trowel went along the slabs.
  vec4 coarse = textureGrad(grainMap, along.yx / 640.0 + level, dx.yx / 640.0, dy.yx / 640.0);
  vec4 fine = textureGrad(grainMap, along.yx / 187.0 + level * 3.0, dx.yx / 187.0, dy.yx / 187.0);
  // What is finer than a pixel would only flicker.
  vec2 reach = abs(dx) + abs(dy);
  float calm = smoothstep(26.0, 7.0, reach.x + reach.y);
  vec2 relief = ((coarse.gr - 0.502) * 1.6 + (fine.gr - 0.502)) * calm;
  // Back with the picture, or the sun would stand elsewhere for each slab.
  vec2 slope = vec2(relief.x - relief.y, relief.x + relief.y) * SLANT;
  // No slab is quite level with the next: a joint has a dark foot and a lit edge. Little of that is left at speed.
  calm *= 1.0 - 0.75 * diveSpeed();
  slope += SLANT * calm * (smoothstep(3.2, 0.0, joint) * 1.3 - smoothstep(SLAB - 2.4, SLAB, joint) * 1.6);
  slope += (vec2(level, random(vec2(slab, 9.0))) - 0.5) * 0.16;
  return vec4(slope, mix(0.45, 1.0, coarse.b * fine.b * 2.6), level);
}

void main() {
  vec2 frame = vec2(vUv.x, 1.0 - vUv.y);
  vec3 hit = onStone(frame);
  // Above the wall's horizon there is no wall.
  float isBeyond = step(hit.z, 1e-5);
  vec2 place = hit.xy / max(hit.z, 1e-5);

  // In the dive the stone rushes out of the middle of the frame, and blurs along that way. The letters stay sharp.
  float speed = diveSpeed() * 0.034;
  int taps = speed > 0.0 ? 6 : 1;
  float shake = random(gl_FragCoord.xy);
  vec2 dx = turned(dFdx(place));
  vec2 dy = turned(dFdy(place));
  vec4 stone = vec4(0.0);
  for (int tap = 0; tap < taps; tap++) {
    vec3 there = onStone(mix(frame, vec2(0.5, 0.45), speed * (float(tap) + shake) / 6.0));
    stone += stoneAt(there.xy / max(there.z, 1e-5), dx, dy);
  }
  stone /= float(taps);

  vec3 normal = normalize(vec3(stone.xy, -1.0));
  float sun = max(dot(normal, TO_SUN), 0.0);
  float lit = beam(place) * shafts(place);
  vec3 color = mix(${linear(PALETTE.stone[0]!)}, ${linear(PALETTE.stone[1]!)}, stone.w);
  color *= stone.z * (0.05 + sun * (0.04 + 2.7 * lit));
  color += vec3(0.5, 0.48, 0.56) * pow(sun, 9.0) * lit * 0.16;

  vec2 corner = frame - 0.5;
  color *= 1.0 - 1.4 * dot(corner, corner);

  // The light of the dive runs along the stone before it swallows it.
  float below = hit.z / max(length(vec2(inverse[0].z, inverse[1].z)), 1e-7);
  float dawn = smoothstep(3.4, 4.0, time);
  vec3 along = exp(-abs(below) / vec3(92.0, 88.0, 100.0)) + 0.1 * exp(-abs(below) / 330.0);
  color += HALL * dawn * along * (0.5 + 1.3 * clamp(stone.y + 0.05, 0.0, 1.0));
  vec3 air = mix(vec3(0.03, 0.026, 0.042), HALL, smoothstep(3.6, 4.05, time));
  color = mix(mix(color, air, isBeyond), HALL, haze(below));
  gl_FragColor = vec4(color, 1.0);
  ${WRITE}
}`;

const LAST_LIGHT = `
${LIGHT}
void main() {
  // It comes from where the light is, behind a slanted edge with a soft glow before it.
  float way = (vUv.x * 1.786 + 1.0 - vUv.y) / 2.786;
  float edge = mix(-0.35, 1.0, (time - ${WIPE.starts.toFixed(3)}) / ${WIPE.seconds.toFixed(3)});
  float cover = smoothstep(edge + 0.35, edge, way);
  gl_FragColor = vec4(HALL, cover * cover);
  #include <colorspace_fragment>
}`;
