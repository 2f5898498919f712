// Gives depth to what stands before and behind the plane: a camera that sees the plane as the homography lays it into the frame.

import { type Matrix4, Vector3 } from "three";
import { HEIGHT, type Homography, WIDTH } from "../intro/plane";

type NineNumbers = [number, number, number, number, number, number, number, number, number];

const FOCAL_LENGTH = 1560;
const [MIDDLE_X, MIDDLE_Y] = [WIDTH / 2, HEIGHT / 2];
const [NEAR, FAR] = [1, 20_000];

const across = new Vector3();
const down = new Vector3();
const normal = new Vector3();

/** Depth grows away from the viewer. */
export function projection(h: Homography, matrix: Matrix4): Matrix4 {
  const [h0, h1, h2, h3, h4, h5, h6, h7, h8] = h as unknown as NineNumbers;
  across.set((h0 - MIDDLE_X * h6) / FOCAL_LENGTH, (h3 - MIDDLE_Y * h6) / FOCAL_LENGTH, h6);
  down.set((h1 - MIDDLE_X * h7) / FOCAL_LENGTH, (h4 - MIDDLE_Y * h7) / FOCAL_LENGTH, h7);
  const scale = (across.length() + down.length()) / 2;
  normal.crossVectors(across, down).setLength(scale);
  const x = FOCAL_LENGTH * normal.x + MIDDLE_X * normal.z;
  const y = FOCAL_LENGTH * normal.y + MIDDLE_Y * normal.z;
  const { z } = normal;
  const a = (FAR + NEAR) / (FAR - NEAR);
  const b = (-2 * FAR * NEAR) / (FAR - NEAR);
  return matrix.set(
    ...[(2 * h0) / WIDTH - h6, (2 * h1) / WIDTH - h7, (2 * x) / WIDTH - z, (2 * h2) / WIDTH - h8],
    ...[h6 - (2 * h3) / HEIGHT, h7 - (2 * h4) / HEIGHT, z - (2 * y) / HEIGHT, h8 - (2 * h5) / HEIGHT],
    ...[a * h6, a * h7, a * z, a * h8 + b * scale],
    ...[h6, h7, z, h8],
  );
}
