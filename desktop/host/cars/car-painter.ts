// Paints cars in a thread of its own, started by car-pictures: a picture takes a few tenths of a second.

import { parentPort, workerData } from "node:worker_threads";
import type { CarDesign, CarKind, CarView } from "../../../public/js/common/car-picture";
import { type CarLayers, PATTERNS, type Pattern, readLayers, readPattern } from "./layers";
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
/** A dozen megabytes each. Usually a whole field drives few kinds of cars, and a graphic shows one view of them. */
const KEPT = 2;
const known = new Map<string, Promise<CarLayers>>();

parentPort?.on("message", async ({ id, view, design }: PaintOrder) => {
  let answer: PaintedCar;
  try {
    answer = { id, picture: await paint(view, design) };
  } catch (error) {
    answer = { id, error: String(error) };
  }
  parentPort?.postMessage(answer);
});

async function paint(view: CarView, design: CarDesign): Promise<Uint8Array> {
  const [layers, pattern] = await Promise.all([
    layersOf(design.kind, view),
    readPattern(layersFolder, design.kind, view, patternOf(design)),
  ]);
  return writePng(paintCar(layers, pattern, design));
}

function layersOf(kind: CarKind, view: CarView): Promise<CarLayers> {
  const key = `${kind} ${view}`;
  const layers = known.get(key) ?? readLayers(layersFolder, kind, view);
  known.delete(key);
  known.set(key, layers);
  const [oldest] = known.keys();
  if (known.size > KEPT && oldest) known.delete(oldest);
  return layers;
}

/** Team mates who share their colours share the pattern too. */
function patternOf({ colors }: CarDesign): Pattern {
  const sum = colors.reduce((total, color) => total + Number.parseInt(color, 16), 0);
  return PATTERNS[sum % PATTERNS.length]!;
}
