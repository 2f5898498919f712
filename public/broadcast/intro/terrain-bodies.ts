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

/** Of a grandstand: how far along it a place lies, how far from the front as a share of its depth, and that depth. */
export type Seat = readonly [along: number, back: number, depth: number];
const NO_SEAT: Seat = [0, -1, 0];

export interface Block {
  outline: Ring;
  holes?: readonly Ring[];
  from?: number;
  /** Of the roof; each corner of the outline may have its own height. */
  to: number | readonly number[];
  tone: Tone;
  /** For each corner of a roof that has people in front of it. */
  seats?: readonly Seat[];
  /** Three corners for each piece of a roof that is not flat. */
  roof?: readonly number[];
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
  const seats: number[] = [];
  const add = ([x, y]: PlanePoint, z: number, normal: readonly number[], tone: Tone, seat = NO_SEAT) => {
    positions.push(x, y, z);
    normals.push(...normal);
    colours.push(...tone);
    seats.push(...seat);
  };
  return {
    addBlock({ outline, holes = [], from = 0, to, tone, seats, roof }) {
      const topOf = (corner: number) => (typeof to === "number" ? to : to[corner % to.length]!);
      for (const ring of [outline, ...holes]) {
        const outwards = Math.sign(area(ring)) * (ring === outline ? 1 : -1);
        for (const [corner, start] of ring.entries()) {
          const end = ring[(corner + 1) % ring.length]!;
          const [alongX, alongY] = [end[0] - start[0], end[1] - start[1]];
          const length = outwards * (Math.hypot(alongX, alongY) || 1);
          const normal = [alongY / length, -alongX / length, 0];
          const [left, right] = [topOf(corner), topOf(corner + 1)];
          for (const [place, z] of [
            [start, from],
            [end, from],
            [end, right],
            [start, from],
            [end, right],
            [start, left],
          ] as const) {
            add(place, z, normal, tone);
          }
        }
      }
      const corners = [outline, ...holes].flat();
      const [shape, ...yards] = [outline, ...holes].map((ring) => ring.map(([x, y]) => new Vector2(x, y)));
      const lit = tone.map((value) => ROOF_LIGHT * value) as unknown as Tone;
      for (const corner of roof ?? ShapeUtils.triangulateShape(shape!, yards).flat()) {
        add(corners[corner]!, topOf(corner), [0, 0, 1], lit, seats?.[corner]);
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
        ["seat", seats, 3],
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
attribute vec3 seat;
varying vec3 vColour;
varying vec2 vPlace;
varying vec3 vSeat;
varying float vFloors;
void main() {
  // The sun stands at the upper left, and most walls that the camera sees are in the shade.
  vColour = color * (0.58 + 0.5 * max(0.0, dot(normal, normalize(vec3(-0.76, -0.65, 0.9)))));
  vPlace = position.xy;
  vSeat = seat;
  vFloors = normal.z > 0.5 ? 0.0 : position.z / 2.3;
  gl_Position = placeOnPlane(position.xy, position.z);
}`,
    fragmentShader: `
${planeLight}
varying vec3 vColour;
varying vec2 vPlace;
varying vec3 vSeat;
varying float vFloors;
void main() {
  // Windows lie in rows. What is finer than a pixel would only flicker, here and in the crowd.
  float floors = 1.0 - smoothstep(0.2, 0.6, fwidth(vFloors));
  vec3 colour = vColour * (1.0 - 0.22 * floors * smoothstep(0.35, 0.5, fract(vFloors)) * step(0.01, vFloors));
  // People sit in front of the roof, in whatever they put on this morning. Deep stands have none.
  if (vSeat.y >= 0.0 && vSeat.y < (vSeat.z > 14.0 ? 0.96 : 0.6)) {
    vec2 seat = floor(vec2(vSeat.x / 1.1, vSeat.y * max(9.0, vSeat.z / 1.5)));
    float who = random(seat);
    colour = mix(vec3(0.36, 0.4, 0.47), vec3(0.85, 0.82, 0.78), step(0.55, who));
    colour = mix(colour, vec3(0.72, 0.25, 0.2), step(0.9, who));
    colour = mix(colour, vec3(0.58, 0.56, 0.57), 0.8 * smoothstep(0.5, 1.3, fwidth(vSeat.x / 1.1)));
    // Stairs between the blocks.
    if (vSeat.z > 14.0 && mod(seat.x, 26.0) < 2.0) colour = vec3(0.7, 0.71, 0.7);
  }
  gl_FragColor = vec4(inHaze(colour, vPlace), 1.0);
}`,
    side: DoubleSide,
    transparent: true,
    blending: NoBlending,
  });
}
