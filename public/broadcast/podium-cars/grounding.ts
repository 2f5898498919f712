// Puts flat pictures of cars on the ground: where their wheels touch it, and how many metres a pixel is. Pixels are counted
// from the top left, metres have y up, angles are radians.

import { clamp } from "../../js/scene/numbers";
import { createCanvas } from "../../js/scene/paint";

type Pixel = readonly [column: number, row: number];

interface CarGround {
  rear: Pixel;
  front: Pixel;
  /** Rows down for each column to the right, between the two. */
  slope: number;
  width: number;
  height: number;
  /** What of the picture is the car. */
  bounds: { left: number; right: number; top: number; bottom: number };
}

export interface CarPlacement {
  /** What lies under the car's middle, from 0 to 1 from the left and from below. */
  center: readonly [u: number, v: number];
  /** Pixels of this picture to the metre. */
  scale: number;
  /** Where the wheels on the camera's side touch the ground, from that middle, the rear one first. */
  contacts: readonly (readonly [x: number, z: number])[];
  wheelbase: number;
  /** About the vertical; 0 points along +x. */
  heading: number;
}

interface Sight {
  bearing: number;
  elevation: number;
}

const OPAQUE = 240;
const FEWEST_COLUMNS = 8;
/** Nearer than this, the pictures' camera is the one they were made for. */
const ELEVATION_TOLERANCE = (1.5 * Math.PI) / 180;
const REFERENCE_WIDTH = 508;
const HALF_TRACK = 0.82;

/** Four bytes each, the last one opacity. */
interface Pixels {
  data: ArrayLike<number>;
  width: number;
  height: number;
}

/** The car has to point to the right. Undefined when no two wheels can be made out. */
export function measureCarGround({ data, width, height }: Pixels): CarGround | undefined {
  const lowest: Pixel[] = [];
  let top = height;
  for (let column = 0; column < width; column++) {
    let bottom = -1;
    for (let row = 0; row < height; row++) {
      if (data[(row * width + column) * 4 + 3]! < OPAQUE) continue;
      top = Math.min(top, row);
      bottom = row;
    }
    if (bottom >= 0) lowest.push([column, bottom]);
  }
  if (lowest.length < FEWEST_COLUMNS) return undefined;

  const left = lowest[0]![0];
  const span = lowest.at(-1)![0] - left;
  const share = (column: number) => (column - left) / span;
  const outline = underside(lowest);
  let best: { rear: Pixel; front: Pixel } | undefined;
  for (const [i, front] of outline.entries()) {
    const rear = outline[i - 1];
    if (!rear || front[1] < rear[1]) continue;
    const isWheelbase = front[0] - rear[0] >= 0.3 * span;
    const isInPlace = share(rear[0]) < 0.5 && share(front[0]) > 0.45 && share(front[0]) < 0.92;
    const isLongest = !best || front[0] - rear[0] > best.front[0] - best.rear[0];
    if (isWheelbase && isInPlace && isLongest) best = { rear, front };
  }
  if (!best) return undefined;
  const { rear, front } = best;
  const bottom = Math.max(...lowest.map(([, row]) => row));
  return {
    rear,
    front,
    width,
    height,
    slope: (front[1] - rear[1]) / (front[0] - rear[0]),
    bounds: { left, right: left + span, top, bottom },
  };
}

/** A string pulled tight under the car touches it at its wheels. */
function underside(points: readonly Pixel[]): Pixel[] {
  const chain: Pixel[] = [];
  for (const point of points) {
    while (chain.length >= 2) {
      const [a, b] = [chain.at(-2)!, chain.at(-1)!];
      if ((b[0] - a[0]) * (point[1] - a[1]) - (b[1] - a[1]) * (point[0] - a[0]) < 0) break;
      chain.pop();
    }
    chain.push(point);
  }
  return chain;
}

export function readCarGround(image: HTMLCanvasElement): CarGround {
  const ground = measureCarGround(pixelsOf(image));
  if (!ground) {
    const { width, height } = image;
    throw new Error(`A car's picture of ${width} × ${height} pixels shows no wheels on the ground.`);
  }
  return ground;
}

export function pixelsOf(image: HTMLCanvasElement): ImageData {
  const { width, height } = image;
  const pen = createCanvas(width, height).getContext("2d", { willReadFrequently: true })!;
  pen.drawImage(image, 0, 0);
  return pen.getImageData(0, 0, width, height);
}

/** Metres from the car's middle to the tip of its nose, along x. */
export function noseOf(
  { data, width, height }: Pixels,
  { center, scale }: Pick<CarPlacement, "center" | "scale">,
  { bearing, elevation }: Sight,
): number {
  const [across, towards] = [Math.cos(bearing) / scale, Math.sin(bearing) / Math.sin(elevation) / scale];
  let nose = 0;
  for (let i = 0; i < width * height; i++) {
    if (data[4 * i + 3]! < OPAQUE) continue;
    // Whatever is higher than the ground seems to lie further back, so the furthest ahead is the nose itself.
    const [column, row] = [(i % width) - center[0] * width, Math.floor(i / width) - (1 - center[1]) * height];
    nose = Math.max(nose, column * across + row * towards);
  }
  return nose;
}

/** From where a car that stands along the x axis shows its wheels as this picture does. */
export function groundCameraElevation(
  { slope }: Pick<CarGround, "slope">,
  bearing: number,
  elevation: number,
): number {
  const seen = Math.asin(clamp(slope / Math.tan(bearing), 0.1, 0.95));
  return Math.abs(seen - elevation) < ELEVATION_TOLERANCE ? elevation : seen;
}

/** From another height, cars must stand further apart or closer together to look the same distance apart. */
export function groundStation<Place extends { x: number; z: number }>(
  station: Place,
  sight: Sight,
  calibratedElevation: number,
): Place {
  if (sight.elevation === calibratedElevation) return { ...station };
  const [sin, cos] = [Math.sin(sight.bearing), Math.cos(sight.bearing)];
  const across = cos * station.x - sin * station.z;
  const stretch = Math.sin(calibratedElevation) / Math.sin(sight.elevation);
  const along = (sin * station.x + cos * station.z) * stretch;
  return { ...station, x: cos * across + sin * along, z: -sin * across + cos * along };
}

export function carGroundPlacement(
  { rear, front }: Pick<CarGround, "rear" | "front">,
  { bearing, elevation, pixelsPerMetre }: Sight & { pixelsPerMetre: number },
  { width, height }: { width: number; height: number },
): CarPlacement {
  const scale = (pixelsPerMetre * width) / REFERENCE_WIDTH;
  const [sin, cos] = [Math.sin(bearing), Math.cos(bearing)];
  const flatness = Math.sin(elevation);
  const across = (front[0] - rear[0]) / scale;
  const towards = (front[1] - rear[1]) / scale / flatness;
  const [lineX, lineZ] = [cos * across + sin * towards, -sin * across + cos * towards];
  const wheelbase = Math.hypot(lineX, lineZ);
  const [x, z] = [lineX / wheelbase, lineZ / wheelbase];
  // From the wheels that are seen to the middle of the car is half its track, away from the camera.
  const side = { x: -z, z: x };
  const middle = [
    (rear[0] + front[0]) / 2 - HALF_TRACK * (cos * side.x - sin * side.z) * scale,
    (rear[1] + front[1]) / 2 - HALF_TRACK * flatness * (sin * side.x + cos * side.z) * scale,
  ] as const;
  const contact = (end: number) =>
    [
      (end * x * wheelbase) / 2 + side.x * HALF_TRACK,
      (end * z * wheelbase) / 2 + side.z * HALF_TRACK,
    ] as const;
  return {
    center: [middle[0] / width, 1 - middle[1] / height],
    scale,
    wheelbase,
    contacts: [contact(-1), contact(1)],
    heading: -Math.atan2(z, x),
  };
}
