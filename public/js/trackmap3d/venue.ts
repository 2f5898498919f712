// What all parts of the venue are built with.
import {
  BufferAttribute,
  type BufferGeometry,
  CustomBlending,
  type Material,
  type Mesh,
  NormalBlending,
  type Object3D,
  type Scene,
  type Texture,
} from "three";
import type { DayNight } from "./day-night";
import type { GroundPoint, TrackModel } from "./track";

export interface Venue extends DayNight {
  scene: Scene;
  track: TrackModel;
  /** Every random number of the venue comes from here, in the order of building. So a circuit always looks the same. */
  draw: () => number;
}

/** Light out of windows, which the kerbs also catch. */
export const WINDOW_GLOW = "#ffc98a";

/** Of corner labels, and of trees, which darken it each by itself. */
export const WHITE = "#ffffff";

/** The venue's surfaces lie this high, in metres, so that no two of them fight for the same pixels. */
export const HEIGHTS = Object.freeze({
  ground: -0.06,
  paved: -0.03,
  glossy: -0.02,
  inactive: -0.015,
  pitRoad: -0.006,
  pitLines: 0,
  edgeBands: 0.006,
  asphalt: 0.01,
  edgeLines: 0.02,
  gridMarks: 0.022,
  startLine: 0.024,
  kerbs: 0.03,
  farView: 0.05,
});

/**
 * Flat surfaces are painted one over the other, from the lowest to the highest, and before all that stands on them. By their
 * depth alone, far ones would flicker through each other.
 */
export function addSurface<Kind extends Mesh<BufferGeometry, Material>>(
  scene: Object3D,
  mesh: Kind,
  height: number,
): Kind {
  const { material } = mesh;
  material.depthWrite = false;
  // Transparent materials wait until everything else is painted.
  if (material.transparent && material.blending === NormalBlending) material.blending = CustomBlending;
  material.transparent = false;
  mesh.renderOrder = 1000 * (height - 1);
  mesh.receiveShadow = true;
  scene.add(mesh);
  return mesh;
}

export function repeated<Kind extends Texture>(texture: Kind, timesX: number, timesY = timesX): Kind {
  texture.repeat.set(timesX, timesY);
  return texture;
}

/** About the vertical, for things whose length lies along this direction. */
export function headingOf({ x, z }: GroundPoint): number {
  return Math.atan2(x, z);
}

/** Turns all triangles over when the first one faces the ground. */
export function faceUp(positions: ArrayLike<number>, triangles: number[]): number[] {
  if (triangles.length < 3) return triangles;
  const [a, b, c] = triangles.map((vertex) => vertex * 3) as [number, number, number];
  const across = (vertex: number, axis: number) => positions[vertex + axis]! - positions[a + axis]!;
  if (across(b, 2) * across(c, 0) - across(b, 0) * across(c, 2) >= 0) return triangles;
  for (let i = 0; i < triangles.length; i += 3) {
    [triangles[i + 1], triangles[i + 2]] = [triangles[i + 2]!, triangles[i + 1]!];
  }
  return triangles;
}

export function upNormals(count: number): BufferAttribute {
  const normals = new Float32Array(count * 3);
  for (let i = 1; i < normals.length; i += 3) normals[i] = 1;
  return new BufferAttribute(normals, 3);
}
