// Paints cars in a thread of its own, started by car-pictures: a picture takes a few tenths of a second.

import { parentPort, workerData } from "node:worker_threads";
import type { CarDesign, CarView } from "../../../public/js/car-picture";
import { type CarLayers, type Pattern, readLayers } from "./layers";
import { paintCar } from "./paint-car";
import { writePng } from "./png";

export interface PaintOrder {
  id: number;
  view: CarView;
  design: CarDesign;
}

export interface PaintedCar {
  id: number;
  /** Without a picture it could not be painted. */
  picture?: Uint8Array;
  error?: string;
}

const layersFolder: string = workerData;
/** Usually a whole field drives few kinds of cars. */
const known = new Map<string, CarLayers>();

parentPort?.on("message", ({ id, view, design }: PaintOrder) => {
  let answer: PaintedCar;
  try {
    answer = { id, picture: writePng(paintCar(layersOf(view, design), design)) };
  } catch (error) {
    answer = { id, error: String(error) };
  }
  parentPort?.postMessage(answer);
});

function layersOf(view: CarView, design: CarDesign): CarLayers {
  const pattern = patternOf(design);
  const key = `${design.kind} ${view} ${pattern}`;
  const layers = known.get(key) ?? readLayers(layersFolder, design.kind, view, pattern);
  known.set(key, layers);
  return layers;
}

/** Team mates who share their colours share the pattern too. */
function patternOf({ colors }: CarDesign): Pattern {
  return Number.parseInt(colors.join("").slice(-6), 16) % 2 === 0 ? "a" : "b";
}
