// What everybody's hair is made of on the podium, however it is cut: a sheet over the head, and strands that catch the light
// unevenly.

import { BufferGeometry, Float32BufferAttribute } from "three";

/** For shaders: `strandNoise(vec2)` runs softly from 0 to 1. */
export const STRAND_NOISE = `
float strandHash(vec2 p) { return fract(sin(dot(p, vec2(12.9898, 78.233))) * 43758.5453); }
float strandNoise(vec2 p) {
  vec2 i = floor(p), f = fract(p);
  f = f * f * (3.0 - 2.0 * f);
  return mix(mix(strandHash(i), strandHash(i + vec2(1.0, 0.0)), f.x),
    mix(strandHash(i + vec2(0.0, 1.0)), strandHash(i + 1.0), f.x), f.y);
}`;

interface SheetCorner {
  place: readonly [x: number, y: number, z: number];
  uv: readonly [u: number, v: number];
}

/** `columnAt` answers where the corners of one column are, from the first row to the last. */
export function hairSheet(
  columns: number,
  rows: number,
  columnAt: (column: number) => (row: number) => SheetCorner,
): BufferGeometry {
  const positions: number[] = [];
  const uvs: number[] = [];
  const triangles: number[] = [];
  for (let column = 0; column <= columns; column++) {
    const cornerAt = columnAt(column);
    for (let row = 0; row <= rows; row++) {
      const { place, uv } = cornerAt(row);
      positions.push(...place);
      uvs.push(...uv);
      if (column === columns || row === rows) continue;
      const corner = column * (rows + 1) + row;
      const next = corner + rows + 1;
      triangles.push(corner, corner + 1, next, next, corner + 1, next + 1);
    }
  }
  const sheet = new BufferGeometry();
  sheet.setAttribute("position", new Float32BufferAttribute(positions, 3));
  sheet.setAttribute("uv", new Float32BufferAttribute(uvs, 2));
  sheet.setIndex(triangles);
  sheet.computeVertexNormals();
  return sheet;
}
