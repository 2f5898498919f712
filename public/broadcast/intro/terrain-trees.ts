// Trees as the camera sees them from the air: a handful of painted crowns that stand in woods, hedges and gardens.

import { rng } from "../../js/scene/numbers";
import { createCanvas } from "../../js/scene/paint";
import { VENUE } from "./palette";
import { PICTURE, planeSurface } from "./terrain-brushes";
import { MAP_BOUNDS } from "./track-layout";
import type { Surface } from "./typography";
import type { TreePlace } from "./venue";

const FIRST_FIR = 6;
export const CROWNS = VENUE.leaves.length;

/** All crowns side by side, each so many pixels wide. */
export function paintCrowns(size: number): HTMLCanvasElement {
  const sheet = createCanvas(CROWNS * size, size);
  const pen = sheet.getContext("2d", { willReadFrequently: true })!;
  const draw = rng(41);
  const reach = 0.46 * size;
  for (const [i, [lit, shaded, deep]] of VENUE.leaves.entries()) {
    const isFir = i >= FIRST_FIR;
    // From the dark foot to the lit top, each layer of leaves lies a little further up and to the left.
    for (const [colour, spread, leafSize, shift, count] of [
      [deep, 0.74, 0.27, 0.05, 26],
      [shaded, 0.62, 0.2, -0.07, 34],
      [lit, isFir ? 0.3 : 0.46, isFir ? 0.09 : 0.12, -0.24, isFir ? 22 : 40],
    ] as const) {
      pen.fillStyle = colour;
      pen.beginPath();
      for (let leaf = 0; leaf < count; leaf++) {
        const angle = 2 * Math.PI * draw();
        const away = Math.sqrt(draw()) * spread * reach;
        const radius = leafSize * reach * (0.7 + 0.6 * draw());
        const x = (i + 0.5) * size + shift * reach + away * Math.cos(angle);
        const y = 0.5 * size + shift * reach + away * Math.sin(angle);
        pen.moveTo(x + radius, y);
        pen.arc(x, y, radius, 0, 2 * Math.PI);
      }
      pen.fill();
    }
  }
  return sheet;
}

export function stampCrown(pen: Surface, crowns: HTMLCanvasElement, { x, y, radius, look }: TreePlace): void {
  const size = crowns.height;
  pen.drawImage(crowns, look * size, 0, size, size, x - radius, y - radius, 2 * radius, 2 * radius);
}

const CANOPY = { size: 400, step: 5 };

/** A wood's roof of leaves, which repeats. */
export function paintCanopy(crowns: HTMLCanvasElement): HTMLCanvasElement {
  const { size, step } = CANOPY;
  const canvas = createCanvas(size, size);
  const pen = canvas.getContext("2d", { willReadFrequently: true })!;
  pen.fillStyle = VENUE.underwood;
  pen.fillRect(0, 0, size, size);
  const draw = rng(7);
  for (let row = 0; row < size; row += step) {
    for (let column = 0; column < size; column += step) {
      const tree = {
        x: column + step * draw(),
        y: row + step * draw(),
        radius: 3.1 + 1.6 * draw(),
        look: Math.floor(draw() * CROWNS),
      };
      // What hangs over one edge comes in at the other.
      for (const x of tree.x > size - 8 ? [tree.x, tree.x - size] : [tree.x]) {
        for (const y of tree.y > size - 8 ? [tree.y, tree.y - size] : [tree.y]) {
          stampCrown(pen, crowns, { ...tree, x, y });
        }
      }
    }
  }
  return canvas;
}

const COARSE = 4;
const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS;

export interface Woodland {
  /** Nothing is built, paved, flooded or mown there. */
  isFree(x: number, y: number): boolean;
  isWood(x: number, y: number): boolean;
}

/** Both fill and stroke what they know of. */
export function surveyWoodland(
  claimWoods: (surface: Surface) => void,
  claimRest: (surface: Surface) => void,
): Woodland {
  const [width, height] = [PICTURE.width / COARSE, PICTURE.height / COARSE];
  const read = (claim: (surface: Surface) => void) => {
    const surface = planeSurface(COARSE);
    claim(surface);
    const { data } = surface.getImageData(0, 0, width, height);
    const cells = new Uint8Array(width * height);
    for (let i = 0; i < cells.length; i++) cells[i] = data[4 * i + 3]! > 100 ? 1 : 0;
    return cells;
  };
  const wood = read(claimWoods);
  const taken = read(claimRest);
  for (let i = 0; i < wood.length; i++) if (taken[i]) wood[i] = 0;
  const cellAt = (x: number, y: number) => {
    const column = Math.floor(((x - LEFT) / (RIGHT - LEFT)) * width);
    const row = Math.floor(((y - TOP) / (BOTTOM - TOP)) * height);
    return column < 0 || row < 0 || column >= width || row >= height ? -1 : row * width + column;
  };
  return {
    isFree: (x, y) => taken[cellAt(x, y)] === 0,
    isWood: (x, y) => wood[cellAt(x, y)] === 1,
  };
}
