// Clouds over the whole Earth, as weather makes them: noise that the wind has carried along. Lows wind it up into spirals, jets draw
// it out into fronts, and what is small has had less time to be carried far.

import { geographic } from "../../public/broadcast/intro-2/timeline";
import { smoothstep } from "../../public/js/scene/numbers";

type Point = [x: number, y: number, z: number];

/** Where air turns, how far around it is felt, and how often it has gone round, against the clock. */
const VORTICES: readonly [latitude: number, longitude: number, size: number, turns: number][] = [
  // Lows draw a front behind them. Wound up any further, they would all look like storms.
  [56, -34, 0.19, 0.3],
  [46, -152, 0.2, 0.28],
  [62, 84, 0.15, 0.24],
  [45, 164, 0.16, 0.27],
  [47, -88, 0.12, 0.18],
  [-54, 18, 0.18, -0.3],
  [-48, 108, 0.16, -0.28],
  [-56, -100, 0.18, -0.3],
  [-46, -28, 0.14, -0.24],
  [-52, 174, 0.15, -0.27],
  // And two storms, on either side of the world.
  [17, 136, 0.058, 0.95],
  [-15, 74, 0.052, -0.9],
];

/** How many steps the wind is followed back, and how many of them are kept for noise of ever smaller grain. */
const STEPS = 24;
const LEVELS = 7;

/** One byte a pixel, in the usual map of the whole Earth: 0 is clear sky. */
export function cloudMap(width: number, height: number): Uint8Array {
  return mapOfWind(width, height, coverAt);
}

/** How rough the wind makes the sea, which breaks up the sun's reflection. */
export function seaMap(width: number, height: number): Uint8Array {
  return mapOfWind(width, height, (places) => {
    const drawn = layers(places[6]!, 9, 4, 0.6) * 0.6 + layers(places[3]!, 40, 3, 0.6) * 0.45;
    return Math.max(0, Math.min(1, 0.5 + drawn));
  });
}

function mapOfWind(
  width: number,
  height: number,
  shadeAt: (places: readonly Point[], latitude: number) => number,
): Uint8Array {
  const trace = traceWind(width / 8, height / 8);
  const map = new Uint8Array(width * height);
  const places: Point[] = Array.from({ length: LEVELS }, () => [0, 0, 0]);
  for (let y = 0; y < height; y++) {
    const latitude = 90 - ((y + 0.5) / height) * 180;
    for (let x = 0; x < width; x++) {
      trace(x / width, y / height, places);
      map[y * width + x] = Math.round(255 * shadeAt(places, latitude));
    }
  }
  return map;
}

function coverAt(places: readonly Point[], latitude: number): number {
  // From the noise that has come farthest to what forms on the spot.
  const large = layers(places[6]!, 2.1, 3, 0.5);
  const middle = layers(places[5]!, 8, 3, 0.55);
  const small = layers(places[3]!, 30, 3, 0.62);
  const fine = layers(places[1]!, 120, 3, 0.66);
  const strands = 1 - Math.abs(layers(places[6]!, 11, 3, 0.55)) * 2.2;

  const belt = (at: number, breadth: number) => Math.exp(-(((Math.abs(latitude) - at) / breadth) ** 2));
  // Rain along the equator and where the lows travel; between them the air sinks, over deserts and trade winds.
  const rain = Math.exp(-(((latitude - 5) / 8) ** 2));
  const climate = 0.06 * rain + 0.17 * belt(55, 15) - 0.19 * belt(25, 11) - 0.1 * belt(88, 12);

  const system = large * 0.9 + middle * 0.45 + strands * 0.16 + climate - 0.1;
  const broken = system + small * 0.4 + fine * 0.22;
  const body = smoothstep(0.02, 0.85, broken);
  const veil =
    0.34 * smoothstep(-0.3, 0.4, system + small * 0.14) * smoothstep(0.1, 1, strands + fine * 0.25);
  return 1 - (1 - 0.97 * body) * (1 - veil);
}

/**
 * Follows the wind back from a coarse grid of places. Answers where the air over any place was at each of the levels, the first of
 * them being right there.
 */
function traceWind(columns: number, rows: number) {
  const grid = new Float32Array((columns + 1) * (rows + 1) * LEVELS * 3);
  const eyes = VORTICES.map(([latitude, longitude, size, turns]) => ({
    eye: geographic(latitude, longitude),
    size,
    turn: (turns * 2 * Math.PI) / STEPS,
  }));
  const stride = LEVELS * 3;
  for (let row = 0; row <= rows; row++) {
    for (let column = 0; column <= columns; column++) {
      let place = geographic(90 - (row / rows) * 180, (column / columns) * 360 - 180);
      for (let step = 0; step <= STEPS; step++) {
        if (step % (STEPS / (LEVELS - 1)) === 0) {
          const level = step / (STEPS / (LEVELS - 1));
          grid.set(place, (row * (columns + 1) + column) * stride + level * 3);
        }
        for (const { eye, size, turn } of eyes) {
          const away = Math.hypot(place[0] - eye[0], place[1] - eye[1], place[2] - eye[2]) / size;
          if (away < 4) place = turned(place, eye, -turn * Math.exp(-away * away * 0.8) * 1.6);
        }
        // Jets blow eastwards, trade winds westwards.
        const latitude = Math.asin(Math.max(-1, Math.min(1, place[1])));
        const jet =
          Math.exp(-(((Math.abs(latitude) - 0.75) / 0.2) ** 2)) - 0.55 * Math.exp(-((latitude / 0.3) ** 2));
        place = turned(place, [0, 1, 0], (-0.42 * jet) / STEPS);
      }
    }
  }
  return (u: number, v: number, out: Point[]) => {
    const column = Math.min(columns - 1, Math.floor(u * columns));
    const row = Math.min(rows - 1, Math.floor(v * rows));
    const [right, down] = [u * columns - column, v * rows - row];
    const at = (row * (columns + 1) + column) * stride;
    const below = at + (columns + 1) * stride;
    for (let level = 0; level < LEVELS; level++) {
      for (let axis = 0; axis < 3; axis++) {
        const i = level * 3 + axis;
        const upper = grid[at + i]! * (1 - right) + grid[at + stride + i]! * right;
        const lower = grid[below + i]! * (1 - right) + grid[below + stride + i]! * right;
        out[level]![axis] = upper * (1 - down) + lower * down;
      }
    }
  };
}

function turned([x, y, z]: Point, [ax, ay, az]: Point, angle: number): Point {
  const [c, s] = [Math.cos(angle), Math.sin(angle)];
  const along = (x * ax + y * ay + z * az) * (1 - c);
  return [
    x * c + (ay * z - az * y) * s + ax * along,
    y * c + (az * x - ax * z) * s + ay * along,
    z * c + (ax * y - ay * x) * s + az * along,
  ];
}

/** Around 0, seldom beyond half a unit. */
function layers([x, y, z]: Point, frequency: number, count: number, keep: number): number {
  let sum = 0;
  let strength = 1;
  let scale = frequency;
  for (let i = 0; i < count; i++) {
    sum += strength * gradientNoise(x * scale + i * 17.3, y * scale + i * 5.1, z * scale + i * 9.7);
    strength *= keep;
    scale *= 2.03;
  }
  return sum;
}

function gradientNoise(x: number, y: number, z: number): number {
  const [ix, iy, iz] = [Math.floor(x), Math.floor(y), Math.floor(z)];
  const [fx, fy, fz] = [x - ix, y - iy, z - iz];
  const ease = (t: number) => t * t * t * (t * (t * 6 - 15) + 10);
  const [u, v, w] = [ease(fx), ease(fy), ease(fz)];
  let sum = 0;
  for (let corner = 0; corner < 8; corner++) {
    const [dx, dy, dz] = [corner & 1, (corner >> 1) & 1, corner >> 2];
    const share = (dx ? u : 1 - u) * (dy ? v : 1 - v) * (dz ? w : 1 - w);
    sum += share * slope(hash(ix + dx, iy + dy, iz + dz), fx - dx, fy - dy, fz - dz);
  }
  return sum;
}

function slope(hashed: number, x: number, y: number, z: number): number {
  const h = hashed & 15;
  const u = h < 8 ? x : y;
  const v = h < 4 ? y : h === 12 || h === 14 ? x : z;
  return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

function hash(x: number, y: number, z: number): number {
  let h = Math.imul(x, 374_761_393) + Math.imul(y, 668_265_263) + Math.imul(z, 1_274_126_177);
  h = Math.imul(h ^ (h >>> 13), 1_274_126_177);
  return (h ^ (h >>> 16)) >>> 4;
}
