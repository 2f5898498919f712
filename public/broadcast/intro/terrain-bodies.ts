// Bodies that stand on the plane. All that belong together are one piece: without a graphics card each piece costs as much as a
// thousand walls.

import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  NoBlending,
  ShaderMaterial,
  ShapeUtils,
  Vector2,
} from "three";
import { planeLight } from "../intro-3/daylight";
import { planeProjection } from "../intro-3/geometry";
import type { SceneUniforms } from "../intro-3/scene-uniforms";
import { area, placeIn, type Ring, type VenueRect } from "./plane-shapes";
import type { PlanePoint } from "./track-layout";

/** Red, green and blue as they are seen in full light. */
export type Tone = readonly [red: number, green: number, blue: number];

export interface Block {
  outline: Ring;
  holes?: readonly Ring[];
  from?: number;
  to: number;
  tone: Tone;
}

export interface Bodies {
  addBlock(block: Block): void;
  /** From its eaves up to its ridge, which runs along the rectangle's first direction. */
  addPitchedRoof(rect: VenueRect, eaves: number, ridge: number, tone: Tone): void;
  mesh(name: string, uniforms: SceneUniforms): Mesh<BufferGeometry, ShaderMaterial>;
}

/** Flat roofs catch a little more light than walls. */
const ROOF_LIGHT = 1.045;

export function createBodies(): Bodies {
  const positions: number[] = [];
  const normals: number[] = [];
  const colours: number[] = [];
  const add = ([x, y]: PlanePoint, z: number, normal: readonly number[], tone: Tone) => {
    positions.push(x, y, z);
    normals.push(...normal);
    colours.push(...tone);
  };
  return {
    addBlock({ outline, holes = [], from = 0, to, tone }) {
      for (const ring of [outline, ...holes]) {
        const outwards = Math.sign(area(ring)) * (ring === outline ? 1 : -1);
        for (const [corner, start] of ring.entries()) {
          const end = ring[(corner + 1) % ring.length]!;
          const [alongX, alongY] = [end[0] - start[0], end[1] - start[1]];
          const length = outwards * (Math.hypot(alongX, alongY) || 1);
          const normal = [alongY / length, -alongX / length, 0];
          for (const [place, z] of [
            [start, from],
            [end, from],
            [end, to],
            [start, from],
            [end, to],
            [start, to],
          ] as const) {
            add(place, z, normal, tone);
          }
        }
      }
      const corners = [outline, ...holes].flat();
      const [shape, ...yards] = [outline, ...holes].map((ring) => ring.map(([x, y]) => new Vector2(x, y)));
      const lit = tone.map((value) => ROOF_LIGHT * value) as unknown as Tone;
      for (const corner of ShapeUtils.triangulateShape(shape!, yards).flat()) {
        add(corners[corner]!, to, [0, 0, 1], lit);
      }
    },
    addPitchedRoof(rect, eaves, ridge, tone) {
      const { w, h, angle = 0 } = rect;
      const [west, east] = [-w / 2, w / 2];
      const rise = ridge - eaves;
      for (const side of [-1, 1]) {
        const slope = Math.hypot(rise, h / 2);
        const [x, y] = placeIn({ x: 0, y: 0, angle }, 0, (side * rise) / slope);
        for (const [u, isTop] of [
          [west, false],
          [east, false],
          [east, true],
          [west, false],
          [east, true],
          [west, true],
        ] as const) {
          add(
            placeIn(rect, u, isTop ? 0 : (side * h) / 2),
            isTop ? ridge : eaves,
            [x, y, h / 2 / slope],
            tone,
          );
        }
        const end = side * east;
        const normal = [...placeIn({ x: 0, y: 0, angle }, side, 0), 0];
        for (const v of [-h / 2, 0, h / 2]) add(placeIn(rect, end, v), v === 0 ? ridge : eaves, normal, tone);
      }
    },
    mesh(name, uniforms) {
      const geometry = new BufferGeometry();
      for (const [attribute, values, size] of [
        ["position", positions, 3],
        ["normal", normals, 3],
        ["color", colours, 3],
      ] as const) {
        geometry.setAttribute(attribute, new Float32BufferAttribute(values, size));
      }
      return Object.assign(new Mesh(geometry, bodyMaterial(uniforms)), { name });
    },
  };
}

function bodyMaterial(uniforms: SceneUniforms): ShaderMaterial {
  return new ShaderMaterial({
    uniforms,
    vertexShader: `
${planeProjection}
attribute vec3 color;
varying vec3 vColour;
varying vec2 vPlace;
varying float vFloors;
void main() {
  // The sun stands at the upper left, and most walls that the camera sees are in the shade.
  vColour = color * (0.58 + 0.5 * max(0.0, dot(normal, normalize(vec3(-0.76, -0.65, 0.9)))));
  vPlace = position.xy;
  vFloors = normal.z > 0.5 ? 0.0 : position.z / 2.3;
  gl_Position = placeOnPlane(position.xy, position.z);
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
