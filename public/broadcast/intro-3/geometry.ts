// Shapes that the circuit's part is made of: pictures that fill the frame, and the circuit as a ribbon on the plane.

import {
  BufferGeometry,
  Float32BufferAttribute,
  type IUniform,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
} from "three";
import { HEIGHT, WIDTH } from "./timeline";

/** In units of the plane, from the middle to the edge. */
const HALF_ROAD = 7.2;
const HALF_WALL = 2.4;
/** Half of it, in pixels of the frame: seen from low above the ground, the road's far side would fall apart into dots. */
const THINNEST = 1.8;
const WALL_HEIGHT = 42;
/** A hairpin's inner edge would shoot far out otherwise. */
const LONGEST_MITRE = 2;

/**
 * Lies over the whole frame, whatever camera draws it. `vUv` runs from 0 to 1, upwards. The uniforms are the caller's own and may
 * change at any time.
 */
export function screenMesh(
  fragmentShader: string,
  uniforms: Record<string, IUniform>,
  renderOrder = 0,
): Mesh<PlaneGeometry, ShaderMaterial> {
  const material = new ShaderMaterial({
    uniforms,
    vertexShader: `
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = vec4(position.xy, 0.0, 1.0);
}`,
    fragmentShader: `
varying vec2 vUv;
${fragmentShader}`,
    transparent: true,
    depthTest: false,
    depthWrite: false,
  });
  const mesh = new Mesh(new PlaneGeometry(2, 2), material);
  mesh.frustumCulled = false;
  mesh.renderOrder = renderOrder;
  return mesh;
}

/**
 * A road with walls: `position` holds the middle of the road and, as its third number, 1 for what rises when the circuit is
 * lifted. `lap` is the share of the lap, `side` runs across the road from -1 to 1, and `across` leads from its middle to its edge.
 */
export function circuitGeometry(
  points: readonly (readonly number[])[],
  arc: readonly number[],
): BufferGeometry {
  const count = points.length;
  const positions: number[] = [];
  const laps: number[] = [];
  const sides: number[] = [];
  const acrosses: number[] = [];
  // The road lies over its walls, also where the next piece of them is drawn later.
  const walls: number[] = [];
  const road: number[] = [];
  // The first point comes twice, at both ends of the lap.
  for (let i = 0; i <= count; i++) {
    const [x, y] = points[i % count] as [number, number];
    const [acrossX, acrossY] = mitreAt(points, i % count);
    for (const [side, height] of EDGES) {
      positions.push(x, y, height);
      acrosses.push(acrossX, acrossY);
      laps.push(i === count ? 1 : arc[i]!);
      sides.push(side);
    }
    if (i === count) continue;
    for (let edge = 0; edge < EDGES.length - 1; edge++) {
      const here = i * EDGES.length + edge;
      const next = here + EDGES.length;
      (edge === 1 ? road : walls).push(here, next, here + 1, here + 1, next, next + 1);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new Float32BufferAttribute(positions, 3));
  geometry.setAttribute("lap", new Float32BufferAttribute(laps, 1));
  geometry.setAttribute("side", new Float32BufferAttribute(sides, 1));
  geometry.setAttribute("across", new Float32BufferAttribute(acrosses, 2));
  geometry.setIndex([...walls, ...road]);
  return geometry;
}

/** Up one wall, across the road and down the other. */
const EDGES = [
  [-1, 0],
  [-1, 1],
  [1, 1],
  [1, 0],
] as const;

/** From the middle of the road to its edge, so that the road keeps its width around corners. */
function mitreAt(points: readonly (readonly number[])[], i: number): [x: number, y: number] {
  const [before, here, after] = [-1, 0, 1].map((step) => points.at((i + step) % points.length)!);
  const [intoX, intoY] = directionOf(before!, here!);
  const [outX, outY] = directionOf(here!, after!);
  const [alongX, alongY] = directionOf([0, 0], [intoX + outX, intoY + outY]);
  const length = Math.min(LONGEST_MITRE, 1 / Math.max(0.01, alongX * outX + alongY * outY));
  return [-alongY * length, alongX * length];
}

function directionOf(from: readonly number[], to: readonly number[]): [x: number, y: number] {
  const [x, y] = [to[0]! - from[0]!, to[1]! - from[1]!];
  const length = Math.hypot(x, y) || 1;
  return [x / length, y / length];
}

/**
 * For vertex shaders: where a place on the plane is seen, and what stands there. Height leads straight up the frame, since on a
 * plane that is drawn at a slant its normal would lead elsewhere. What stands lower in the frame hides what is behind it.
 */
export const planeProjection = `
uniform mat3 worldToScreen;
uniform float cameraScale;
vec4 placeOnPlane(vec2 place, float height) {
  vec3 foot = worldToScreen * vec3(place, 1.0);
  return vec4(
    2.0 * foot.x / ${WIDTH.toFixed(1)} - foot.z,
    foot.z - 2.0 * (foot.y - height * cameraScale) / ${HEIGHT.toFixed(1)},
    0.25 * foot.z - 0.5 * foot.y / ${HEIGHT.toFixed(1)},
    foot.z
  );
}`;

/** The circuit lies on the ground as wide as the road that is painted there, and stands up as a narrower wall. */
export const projectedVertex = `
${planeProjection}
uniform float lift;
attribute float lap;
attribute float side;
attribute vec2 across;
varying float vLap;
varying float vSide;
varying float vHeight;
varying vec2 vOutwards;
void main() {
  vLap = lap;
  vSide = side;
  vHeight = position.z;
  vOutwards = normalize(across) * side;
  vec2 toEdge = across * mix(${HALF_ROAD.toFixed(1)}, ${HALF_WALL.toFixed(1)}, lift);
  vec3 middle = worldToScreen * vec3(position.xy, 1.0);
  vec3 edge = worldToScreen * vec3(position.xy + toEdge, 1.0);
  float seen = distance(middle.xy / middle.z, edge.xy / edge.z);
  vec2 place = position.xy + side * toEdge * clamp(${THINNEST.toFixed(1)} / seen, 1.0, 6.0);
  gl_Position = placeOnPlane(place, position.z * lift * ${WALL_HEIGHT.toFixed(1)});
  // Where the lap crosses or touches itself, its later part lies on top. At the same depth, both would show in shreds.
  gl_Position.z -= 0.001 * lap * gl_Position.w;
}`;
