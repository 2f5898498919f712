// What the circuit does to the ground around it: the light that its colours throw on the grass, and the shadow of its glass. Without
// them it would lie on the venue like a sticker.

import { DataTexture, LinearFilter, type Mesh, Vector2, Vector4 } from "three";
import { mix, smoothstep } from "../../js/scene/numbers";
import type { CircuitData } from "../intro/circuit-content";
import type { IntroTrack } from "../intro/model";
import { SHADOW } from "../intro/terrain-brushes";
import { boundsOf, type PlaneBounds } from "../intro/track-layout";
import { ORDER } from "./draw-order";
import { planeProjection, WALL_HEIGHT } from "./geometry";
import { makeQuad, overlay } from "./plaques";
import { drawingLight, sectorColour } from "./ribbon";
import type { SceneUniforms } from "./scene-uniforms";

/** Around the circuit, in units of the plane. */
const MARGIN = 90;
const WIDTH = 960;
const GLOW_REACH = 30;

export function createGlow(
  { points, arc }: CircuitData,
  uniforms: SceneUniforms,
  { sectors }: Pick<IntroTrack, "sectors">,
): Mesh {
  const [left, top, right, bottom] = boundsOf(points, MARGIN);
  const fall = WALL_HEIGHT * Math.max(SHADOW.x, SHADOW.y);
  const ground: PlaneBounds = [left, top, right + fall, bottom + fall];
  const bounds = new Vector4(left, top, ground[2] - left, ground[3] - top);
  const map = paintGround({ points, arc }, ground);
  const own = {
    map: { value: map },
    bounds: { value: bounds },
    sectorEnds: { value: new Vector2(sectors[1], sectors[2]) },
  };
  return overlay(makeQuad(), { ...uniforms, ...own }, VERTEX, FRAGMENT, ORDER.glow);
}

/**
 * Red: the wall's shadow. Green: how near the road is. Blue and the rest: which moment of the lap this place belongs to, in two
 * digits, since a sector's light has to end where the sector does. Worked out rather than painted: reading a painting back takes
 * far longer.
 */
function paintGround(
  { points, arc }: Pick<CircuitData, "points" | "arc">,
  [left, top, right, bottom]: PlaneBounds,
): DataTexture {
  const scale = WIDTH / (right - left);
  const height = Math.round((bottom - top) * scale);
  const ground = new Uint8Array(WIDTH * height * 4);
  const shadow = new Float32Array(WIDTH * height);
  const reach = GLOW_REACH * scale;
  /** Squares of pixels. */
  const nearest = new Float32Array(WIDTH * height).fill(reach ** 2);
  const fall = WALL_HEIGHT * scale;
  for (const [i, [fromX, fromY]] of points.entries()) {
    const [toX, toY] = points[(i + 1) % points.length]!;
    const steps = Math.ceil((Math.hypot(toX - fromX, toY - fromY) * scale) / 2);
    for (let step = 0; step < steps; step++) {
      const share = step / steps;
      const lap = Math.round(mix(arc[i]!, arc[i + 1] ?? 1, share) * 65_535);
      const x = (mix(fromX, toX, share) - left) * scale;
      const y = (mix(fromY, toY, share) - top) * scale;
      for (let row = Math.ceil(y - reach); row < y + reach; row++) {
        for (let column = Math.ceil(x - reach); column < x + reach; column++) {
          const cell = row * WIDTH + column;
          const square = (column - x) ** 2 + (row - y) ** 2;
          if (square >= nearest[cell]!) continue;
          nearest[cell] = square;
          ground[4 * cell + 2] = lap >> 8;
          ground[4 * cell + 3] = lap & 255;
        }
      }
      for (let down = 0; down < fall; down++) {
        const cell = Math.round(y + SHADOW.y * down) * WIDTH + Math.round(x + SHADOW.x * down);
        // Two pixels in each direction, or the steps along the road would show.
        for (const beside of [0, 1, WIDTH, WIDTH + 1]) shadow[cell + beside] = 255;
      }
    }
  }
  const soft = blurred(blurred(shadow, 1), WIDTH);
  for (const [cell, square] of nearest.entries()) {
    ground[4 * cell] = soft[cell]!;
    if (square < reach ** 2) ground[4 * cell + 1] = 255 * smoothstep(reach, 4 * scale, Math.sqrt(square));
  }
  const texture = new DataTexture(ground, WIDTH, height);
  return Object.assign(texture, { minFilter: LinearFilter, magFilter: LinearFilter, needsUpdate: true });
}

/** Along one axis: `next` is how far its neighbour lies away in the list. */
function blurred(values: Float32Array, next: number): Float32Array {
  const reach = 3;
  return values.map((_, i) => {
    let sum = 0;
    for (let step = -reach; step <= reach; step++) sum += values[i + step * next] ?? 0;
    return sum / (2 * reach + 1);
  });
}

const VERTEX = `
${planeProjection}
uniform vec4 bounds;
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = placeOnPlane(bounds.xy + uv * bounds.zw, 0.0);
}`;
const FRAGMENT = `
uniform sampler2D map;
uniform vec2 sectorEnds;
uniform float time;
uniform float draw;
uniform float sectors;
uniform float lift;
varying vec2 vUv;
${sectorColour}
${drawingLight}
void main() {
  vec2 ground = texture2D(map, vUv).rg;
  // Between two moments of the lap there is no third one.
  vec2 digits = texelFetch(map, ivec2(vUv * vec2(textureSize(map, 0))), 0).ba;
  float lap = (digits.x * 65280.0 + digits.y * 255.0) / 65535.0;
  float drawn = 1.0 - smoothstep(draw - 0.01, draw + 0.01, lap);
  vec4 sector = sectorHere(lap);
  float near = ground.g * drawn;
  float lit = litRoad(min(lap, draw));
  vec3 colour = mix(vec3(1.0), sector.rgb, sector.a);
  float light = max(0.5 * near * sector.a, (time < 20.0 ? 0.7 : 0.4) * lit * smoothstep(0.0, 0.75, near));
  // Glass also passes the sun on, most of it along its foot.
  float foot = pow(ground.g, 4.0);
  light = max(light, 0.3 * lift * foot);
  float dark = mix(0.4 * near * (1.0 - sector.a) * (1.0 - lit), 0.42 * ground.r * (1.0 - 0.5 * foot), lift);
  float cover = light + dark;
  gl_FragColor = vec4(mix(vec3(0.05, 0.07, 0.1), colour, light / max(0.001, cover)), cover);
}`;
