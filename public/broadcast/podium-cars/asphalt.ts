// The ground under the parked cars, on which others have stood before: grain, seams and the rubber of their tyres.

import {
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  RepeatWrapping,
} from "three";
import type { Pen } from "../../js/scene/paint";
import { box, canvasMap, noiseMap, seeded } from "../podium-3d/materials";

/** Metres of the part that the film sees, and how many pixels of wear each has. */
const WORN = { width: 34, depth: 20, x: -3, z: 0.5, pixels: 45 };
const TRACK = 0.82;

export function layAsphalt(ground: Object3D, lanes: readonly number[]): void {
  box(ground, 220, 0.12, 140, grained("#909ba8", 200, 220), 0, -0.08, 4);

  const { width, depth, x, z, pixels } = WORN;
  const map = canvasMap(width * pixels, depth * pixels, (pen) => {
    pen.scale(pixels, pixels);
    pen.translate(width / 2 - x, depth / 2 - z);
    wear(pen, lanes);
  });
  map.anisotropy = 8;
  const marks = new Mesh(
    new PlaneGeometry(width, depth).rotateX(-Math.PI / 2),
    new MeshBasicMaterial({ map, transparent: true, depthWrite: false }),
  );
  marks.position.set(x, -0.016, z);
  // Shadows fall on it.
  marks.renderOrder = -1;
  ground.add(marks);
}

/** The grain takes three quarters of the colour's light away. */
export function grained(color: string, across: number, along: number): MeshStandardMaterial {
  const map = noiseMap();
  map.wrapS = map.wrapT = RepeatWrapping;
  map.repeat.set(across, along);
  map.anisotropy = 8;
  return new MeshStandardMaterial({ color, map, roughness: 0.96, bumpMap: map, bumpScale: 0.025 });
}

/** In metres, with x to the right and z downwards. */
function wear(pen: Pen, lanes: readonly number[]): void {
  const draw = seeded(312);
  const between = (from: number, to: number) => from + (to - from) * draw();
  const { width, depth, x, z } = WORN;
  const [left, top] = [x - width / 2, z - depth / 2];
  for (let i = 0; i < 260; i++) {
    const [at, down, radius] = [left + width * draw(), top + depth * draw(), between(0.5, 2.6)];
    const stain = pen.createRadialGradient(at, down, 0, at, down, radius);
    stain.addColorStop(0, `rgba(10, 11, 14, ${between(0.02, 0.1)})`);
    stain.addColorStop(1, "rgba(10, 11, 14, 0)");
    pen.fillStyle = stain;
    pen.fillRect(at - radius, down - radius, 2 * radius, 2 * radius);
  }
  // Lanes of asphalt, laid one beside the other and sealed.
  for (const seam of [-4.9, 2.15, 9.1]) stroke(pen, 0.035, 0.5, [left, seam], [left + width, seam + 0.03]);
  for (const [across, from, to] of [
    [-9.4, -4.9, 2.15],
    [6.1, 2.15, 9.1],
    [8.3, -4.9, 2.15],
  ] as const) {
    stroke(pen, 0.03, 0.45, [across, from], [across + 0.05, to]);
  }
  for (const lane of lanes) {
    for (let car = 0; car < 7; car++) {
      const [aside, bend, stop] = [between(-0.22, 0.22), between(-1.6, 1.6), between(-1.2, 1.8)];
      for (const side of [-TRACK, TRACK]) {
        const z = lane + side + aside;
        pen.lineWidth = between(0.2, 0.28);
        const rubber = pen.createLinearGradient(stop - 2.5, 0, stop, 0);
        rubber.addColorStop(0, `rgba(8, 8, 11, ${between(0.06, 0.17)})`);
        rubber.addColorStop(1, "rgba(8, 8, 11, 0)");
        pen.strokeStyle = rubber;
        pen.beginPath();
        pen.moveTo(left, z + bend);
        pen.bezierCurveTo(-9, z + bend, -7, z, stop, z);
        pen.stroke();
      }
    }
  }
}

function stroke(
  pen: Pen,
  width: number,
  alpha: number,
  from: readonly [number, number],
  to: readonly [number, number],
): void {
  pen.lineWidth = width;
  pen.strokeStyle = `rgba(8, 8, 11, ${alpha})`;
  pen.beginPath();
  pen.moveTo(...from);
  pen.lineTo(...to);
  pen.stroke();
}
