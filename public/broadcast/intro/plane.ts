// The flat picture that the film is composed in, and how a camera sees it that moves from key to key: a homography lays the
// plane into the frame, row by row. Without one, the plane fills the frame exactly.

import { mix } from "../../js/scene/numbers";

/** All places of the film are measured in this frame, and it fills the drawing surface, whatever the size of that. */
export const WIDTH = 1604;
export const HEIGHT = 898;
export const FPS = 60;

/** Nine numbers. */
export type Homography = ArrayLike<number>;
export interface CameraKey {
  /** Seconds on the part's own clock. */
  t: number;
  h: Homography;
}

export function projectPoint(h: Homography, x: number, y: number): [x: number, y: number] {
  const weight = h[6]! * x + h[7]! * y + h[8]!;
  return [(h[0]! * x + h[1]! * y + h[2]!) / weight, (h[3]! * x + h[4]! * y + h[5]!) / weight];
}

/** The keys on both sides of a moment, and how far it lies between them. Before the first and after the last one, it is that one twice. */
export function interval(
  keys: readonly { t: number }[],
  t: number,
): [from: number, to: number, share: number] {
  const last = keys.length - 1;
  if (t <= keys[0]!.t) return [0, 0, 0];
  if (t >= keys[last]!.t) return [last, last, 0];
  let low = 0;
  let high = last;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (keys[middle]!.t <= t) low = middle;
    else high = middle;
  }
  return [low, high, (t - keys[low]!.t) / (keys[high]!.t - keys[low]!.t)];
}

export function sampleCamera(keys: readonly CameraKey[], t: number, out: number[]): number[] {
  const [from, to, share] = interval(keys, t);
  for (let i = 0; i < 9; i++) out[i] = mix(keys[from]!.h[i]!, keys[to]!.h[i]!, share);
  return out;
}
