// Writes the grain of the wall behind the title: node workshop/run.mjs workshop/intro/wall-grain.ts
// A tile without seams. Red and green hold how the stone slopes across and down, blue how open it lies: pits are dark.
import { mkdirSync, writeFileSync } from "node:fs";
import { writePng } from "../../desktop/host/cars/png";
import { clamp, mix, rng } from "../../public/js/scene/numbers";

const TARGET = "public/broadcast/intro-1/assets";
const SIZE = 1024;

/** Unevenness first, then strokes of the trowel along the tile's width, sand, and single grains. */
const LAYERS = [
  { across: 4, down: 6, height: 6 },
  { across: 9, down: 14, height: 3 },
  { across: 7, down: 70, height: 0.85 },
  { across: 18, down: 170, height: 0.4 },
  { across: 34, down: 34, height: 1.9 },
  { across: 90, down: 90, height: 1.05 },
  { across: 230, down: 230, height: 0.62 },
  { across: 512, down: 512, height: 0.42 },
];
const PITS = 420;

const next = rng(19);
const heights = new Float32Array(SIZE * SIZE);
for (const { across, down, height } of LAYERS) addNoise(across, down, height);
const pits = new Float32Array(SIZE * SIZE);
for (let pit = 0; pit < PITS; pit++) addPit(next() * SIZE, next() * SIZE, 0.8 + 5 * next() ** 5);

const data = new Uint8Array(SIZE * SIZE * 3);
for (let y = 0; y < SIZE; y++) {
  for (let x = 0; x < SIZE; x++) {
    const [height, pit] = [at(heights, x, y), at(pits, x, y)];
    const texel = [
      128 + 90 * (surface(x + 1, y) - surface(x - 1, y)),
      128 + 90 * (surface(x, y + 1) - surface(x, y - 1)),
      150 + 14 * height - 120 * pit,
    ];
    data.set(
      texel.map((value) => clamp(Math.round(value), 0, 255)),
      (y * SIZE + x) * 3,
    );
  }
}
mkdirSync(TARGET, { recursive: true });
writeFileSync(
  `${TARGET}/wall-grain.png`,
  writePng({ width: SIZE, height: SIZE, channels: 3, data }, { level: 9 }),
);

function at(field: Float32Array, x: number, y: number): number {
  return field[((y + SIZE) % SIZE) * SIZE + ((x + SIZE) % SIZE)]!;
}

function surface(x: number, y: number): number {
  return at(heights, x, y) - 2.6 * at(pits, x, y);
}

function addNoise(across: number, down: number, height: number): void {
  const grid = Float32Array.from({ length: across * down }, () => next() - 0.5);
  const steps = (cells: number) =>
    Array.from({ length: SIZE }, (_, i) => {
      const place = (i * cells) / SIZE;
      const cell = Math.floor(place);
      const share = place - cell;
      return { cell, after: (cell + 1) % cells, share: share * share * (3 - 2 * share) };
    });
  const columns = steps(across);
  for (const [y, row] of steps(down).entries()) {
    for (const [x, column] of columns.entries()) {
      const [upper, lower] = [row.cell, row.after].map((line) =>
        mix(grid[line * across + column.cell]!, grid[line * across + column.after]!, column.share),
      ) as [number, number];
      heights[y * SIZE + x]! += height * mix(upper, lower, row.share);
    }
  }
}

/** Where air was left in the cast. */
function addPit(middleX: number, middleY: number, radius: number): void {
  const reach = Math.ceil(radius * 1.6);
  for (let y = -reach; y <= reach; y++) {
    for (let x = -reach; x <= reach; x++) {
      const inside = Math.max(0, 1 - Math.hypot(x, y * 1.25) / (radius * 1.5));
      const place =
        ((Math.floor(middleY) + y + SIZE) % SIZE) * SIZE + ((Math.floor(middleX) + x + SIZE) % SIZE);
      pits[place] = Math.max(pits[place]!, Math.min(1, inside * 1.6));
    }
  }
}
