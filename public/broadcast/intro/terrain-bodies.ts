// Bodies that stand on the plane: a venue's own buildings as one piece, and many of one shape in a batch.

import {
  BufferGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  InstancedMesh,
  Matrix4,
  Mesh,
  NoBlending,
  Quaternion,
  ShaderMaterial,
  ShapeUtils,
  Vector2,
  Vector3,
} from "three";
import { planeLight } from "../intro-3/daylight";
import { planeProjection } from "../intro-3/geometry";
import type { SceneUniforms } from "../intro-3/scene-uniforms";
import { area, type Ring } from "./plane-shapes";
import type { PlanePoint } from "./track-layout";

/** Red, green and blue as they are seen in full light. */
export type Tone = readonly [red: number, green: number, blue: number];

export interface Block {
  outline: Ring;
  holes: readonly Ring[];
  height: number;
  tone: Tone;
}

/** One of a batch. */
export interface Piece {
  at: readonly [x: number, y: number, z: number];
  size: readonly [w: number, h: number, z: number];
  angle: number;
  tone: Tone;
}

/** Flat roofs catch a little more light than walls. */
const ROOF_LIGHT = 1.045;

export function extrude(
  blocks: readonly Block[],
  uniforms: SceneUniforms,
): Mesh<BufferGeometry, ShaderMaterial> {
  const positions: number[] = [];
  const normals: number[] = [];
  const colours: number[] = [];
  const add = ([x, y]: PlanePoint, z: number, normal: readonly number[], tone: Tone) => {
    positions.push(x, y, z);
    normals.push(...normal);
    colours.push(...tone);
  };
  for (const { outline, holes, height, tone } of blocks) {
    for (const ring of [outline, ...holes]) {
      const outwards = area(ring) > 0 === (ring === outline) ? 1 : -1;
      for (const [corner, start] of ring.entries()) {
        const end = ring[(corner + 1) % ring.length]!;
        const [alongX, alongY] = [end[0] - start[0], end[1] - start[1]];
        const length = outwards * (Math.hypot(alongX, alongY) || 1);
        const normal = [alongY / length, -alongX / length, 0];
        for (const [place, z] of [
          [start, 0],
          [end, 0],
          [end, height],
          [start, 0],
          [end, height],
          [start, height],
        ] as const) {
          add(place, z, normal, tone);
        }
      }
    }
    const corners = [outline, ...holes].flat();
    const [shape, ...yards] = [outline, ...holes].map((ring) => ring.map(([x, y]) => new Vector2(x, y)));
    const lit = tone.map((value) => ROOF_LIGHT * value) as unknown as Tone;
    for (const corner of ShapeUtils.triangulateShape(shape!, yards).flat()) {
      add(corners[corner]!, height, [0, 0, 1], lit);
    }
  }
  const geometry = geometryOf(positions);
  geometry.setAttribute("normal", new Float32BufferAttribute(normals, 3));
  geometry.setAttribute("color", new Float32BufferAttribute(colours, 3));
  return new Mesh(geometry, bodyMaterial(uniforms));
}

export function batchOf(
  shape: BufferGeometry,
  pieces: readonly Piece[],
  uniforms: SceneUniforms,
): InstancedMesh<BufferGeometry, ShaderMaterial> {
  const batch = new InstancedMesh(shape, bodyMaterial(uniforms), pieces.length);
  const up = new Vector3(0, 0, 1);
  for (const [i, { at, size, angle, tone }] of pieces.entries()) {
    const turn = new Quaternion().setFromAxisAngle(up, angle);
    batch.setMatrixAt(i, new Matrix4().compose(new Vector3(...at), turn, new Vector3(...size)));
    batch.setColorAt(i, new Color(...tone));
  }
  return batch;
}

/** Over a square of one unit, with its ridge one unit above the square and along its first direction. */
export function pitchedRoof(): BufferGeometry {
  const half = [
    [0.5, 0.5, 0],
    [-0.5, 0.5, 0],
    [-0.5, 0, 1],
    [0.5, 0.5, 0],
    [-0.5, 0, 1],
    [0.5, 0, 1],
    [0.5, -0.5, 0],
    [0.5, 0.5, 0],
    [0.5, 0, 1],
  ] as const;
  const roof = geometryOf([1, -1].flatMap((side) => half.flatMap(([x, y, z]) => [side * x, side * y, z])));
  roof.computeVertexNormals();
  return roof;
}

function geometryOf(positions: readonly number[]): BufferGeometry {
  return new BufferGeometry().setAttribute("position", new Float32BufferAttribute(positions, 3));
}

function bodyMaterial(uniforms: SceneUniforms): ShaderMaterial {
  return new ShaderMaterial({
    uniforms,
    vertexShader: `
${planeProjection}
#ifndef USE_INSTANCING
attribute vec3 color;
#endif
varying vec3 vColour;
varying vec2 vPlace;
varying float vFloors;
void main() {
#ifdef USE_INSTANCING
  vec3 place = (instanceMatrix * vec4(position, 1.0)).xyz;
  mat3 sides = mat3(instanceMatrix);
  vec3 lengths = vec3(dot(sides[0], sides[0]), dot(sides[1], sides[1]), dot(sides[2], sides[2]));
  vec3 facing = normalize(sides * (normal / lengths));
  vec3 tone = instanceColor;
#else
  vec3 place = position;
  vec3 facing = normal;
  vec3 tone = color;
#endif
  // The sun stands at the upper left, and most walls that the camera sees are in the shade.
  vColour = tone * (0.58 + 0.5 * max(0.0, dot(facing, normalize(vec3(-0.76, -0.65, 0.9)))));
  vPlace = place.xy;
  vFloors = facing.z > 0.5 ? 0.0 : place.z / 2.3;
  gl_Position = placeOnPlane(place.xy, place.z);
}`,
    fragmentShader: `
${planeLight}
varying vec3 vColour;
varying vec2 vPlace;
varying float vFloors;
void main() {
  // Windows lie in rows. What is finer than a pixel would only flicker.
  float floors = 1.0 - smoothstep(0.2, 0.6, fwidth(vFloors));
  vec3 colour = vColour * (1.0 - 0.22 * floors * smoothstep(0.35, 0.5, fract(vFloors)) * step(0.01, vFloors));
  gl_FragColor = vec4(inHaze(colour, vPlace), 1.0);
}`,
    side: DoubleSide,
    transparent: true,
    blending: NoBlending,
  });
}
