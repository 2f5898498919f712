// Grounds that some circuits are known by: the concrete of old airfields and of short ovals, and the sand of dunes.

import { Mesh, MeshStandardMaterial, type Shape } from "three";
import { rng } from "../scene/numbers";
import { canvasTexture, grain, type Pen } from "../scene/paint";
import { within } from "./barrier-course";
import { flat, placesOf, traceRing } from "./ground";
import type { Land } from "./land";
import { ribbon } from "./surface";
import { addSurface, HEIGHTS, repeated, type Venue } from "./venue";

const CONCRETE = "#4c4a46";
/** Metres for one copy of the picture, which has two slabs each way. */
const SLABS_M = 13;
/**
 * Dunes are overgrown, with bare sand where the wind opens them. Deserts are bare, with a bush here and there. Square metres for each
 * spot of sand and for each plant.
 */
const SANDS = {
  dunes: {
    ground: "rgba(138, 142, 104, 0.9)",
    bare: "rgba(232, 222, 198, 0.8)",
    shade: "rgba(84, 90, 60, 0.5)",
    spotM2: 620,
    plant: "rgba(92, 104, 62, 0.6)",
    plantM2: 90,
  },
  sand: {
    ground: "rgba(196, 180, 152, 0.9)",
    bare: "rgba(216, 202, 176, 0.5)",
    shade: "rgba(150, 132, 106, 0.3)",
    spotM2: 900,
    plant: "rgba(104, 106, 74, 0.75)",
    plantM2: 420,
  },
} as const;

/** Where the lap crosses it, the road is made of it too. */
export function buildConcrete({ scene, track, draw, dayTint }: Venue, shapes: Shape[]): void {
  if (shapes.length === 0) return;
  const picture = () => canvasTexture(512, (pen, size) => paintSlabs(pen, size, draw));
  const material = (map: ReturnType<typeof picture>) =>
    dayTint(new MeshStandardMaterial({ map, roughness: 0.95 }), 2.3, 2.26, 2.16);
  const apron = new Mesh(flat(shapes, HEIGHTS.concrete), material(repeated(picture(), 1 / SLABS_M)));
  addSurface(scene, apron, HEIGHTS.concrete);

  const isConcrete = within(track, shapes);
  const mask = Uint8Array.from({ length: track.n }, (_, i) => Number(isConcrete(track.cx[i]!, track.cz[i]!)));
  const road = ribbon(track, {
    from: () => -track.halfW,
    to: () => track.halfW,
    y: HEIGHTS.concreteRoad,
    vTile: 2 * track.halfW,
    mask,
  });
  addSurface(scene, new Mesh(road, material(picture())), HEIGHTS.concreteRoad);
}

/** No two of them were laid on the same day, and tar fills the joints. */
function paintSlabs(pen: Pen, size: number, draw: () => number): void {
  grain(pen, size, CONCRETE, 90, 20_000, draw, 1.5);
  for (const [column, row] of [
    [0, 0],
    [1, 0],
    [0, 1],
    [1, 1],
  ] as const) {
    pen.fillStyle =
      draw() < 0.5 ? `rgba(255, 250, 235, ${0.07 * draw()})` : `rgba(0, 0, 0, ${0.16 * draw()})`;
    pen.fillRect((column * size) / 2, (row * size) / 2, size / 2, size / 2);
  }
  pen.fillStyle = "rgba(12, 12, 14, 0.6)";
  for (const at of [0, size / 2]) {
    pen.fillRect(at, 0, 5, size);
    pen.fillRect(0, at, size, 5);
  }
}

/** Into the land's own picture, so that it has the same light and blades of grass. */
export function paintSand({ picture, area }: Land, shapes: readonly Shape[], kind: keyof typeof SANDS): void {
  if (shapes.length === 0) return;
  const { ground, bare, shade, spotM2, plant, plantM2 } = SANDS[kind];
  const pen = picture.getContext("2d")!;
  const scale = picture.width / area.width;
  pen.save();
  pen.setTransform(
    scale,
    0,
    0,
    scale,
    picture.width / 2 - area.x * scale,
    picture.height / 2 - area.z * scale,
  );
  pen.beginPath();
  for (const shape of shapes) {
    for (const ring of [shape, ...shape.holes]) traceRing(pen, placesOf(ring));
  }
  pen.clip("evenodd");
  const draw = rng(23);
  const left = area.x - area.width / 2;
  const top = area.z - area.depth / 2;
  pen.fillStyle = ground;
  pen.fillRect(left, top, area.width, area.depth);
  const scatter = (squareMetres: number, paint: (x: number, z: number) => void) => {
    for (let i = (area.width * area.depth) / squareMetres; i > 0; i--) {
      paint(left + area.width * draw(), top + area.depth * draw());
    }
  };
  const blot = (colour: string, x: number, z: number, length: number, width: number) => {
    pen.fillStyle = colour;
    pen.beginPath();
    pen.ellipse(x, z, length, width, 0.5, 0, 2 * Math.PI);
    pen.fill();
  };
  // The wind comes from one side: each spot is lit there, and dark behind.
  scatter(spotM2, (x, z) => {
    const size = 4 + 15 * draw() ** 2;
    blot(shade, x + 0.3 * size, z + 0.45 * size, 1.1 * size, 0.55 * size);
    blot(bare, x, z, size, 0.5 * size);
    blot(bare, x - 0.5 * size, z - 0.3 * size, 0.6 * size, 0.35 * size);
  });
  scatter(plantM2, (x, z) => {
    const size = 1.2 + 3 * draw() ** 2;
    blot(plant, x, z, size, 0.8 * size);
  });
  pen.restore();
}
