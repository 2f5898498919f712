// The layers of a car, as the workshop renders them into assets/cars: light without colour.

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { CarKind, CarView } from "../../../public/js/common/car-picture";
import { type Pixels, readPng } from "./png";

/** Leads from a pixel to its place on a panel: a cubic polynomial each for across and down. */
export interface NumberPanel {
  u: readonly number[];
  v: readonly number[];
  /** Width by height. */
  aspect: number;
  /** Without a plate the digits stand on the first colour itself, with an edge around them. */
  bare?: boolean;
}

export interface LayersMeta {
  width: number;
  height: number;
  /** The light that a full byte stands for. */
  baseScale: number;
  paintScale: number;
  /** Null where the view shows none. */
  panels: readonly [onSide: NumberPanel | null, onTop: NumberPanel | null];
}

export interface CarLayers {
  meta: LayersMeta;
  /** All but the paint, and the opacity. */
  base: Pixels;
  /** The light that white paint would throw back; grey where all lamps are. */
  paint: Pixels;
  /** Red: number on the side, green: on top, blue: lettering. */
  marks: Pixels;
  /** The podium has a floor and shadows of its own. */
  shadow?: Pixels;
  digits: Pixels;
}

/** Ways to share a car among its driver's three colours. */
export const PATTERNS = ["a", "b", "c", "d"] as const;
export type Pattern = (typeof PATTERNS)[number];

export async function readLayers(folder: string, kind: CarKind, view: CarView): Promise<CarLayers> {
  const own = join(folder, `${kind}-${view}`);
  const [meta, base, paint, marks, shadow, digits] = await Promise.all([
    readFile(join(own, "layers.json"), "utf8"),
    readPicture(own, "base"),
    readPicture(own, "paint"),
    readPicture(own, "marks"),
    view === "front" ? readPicture(own, "shadow") : undefined,
    readPicture(folder, "digits"),
  ]);
  return { meta: JSON.parse(meta), base, paint, marks, shadow, digits };
}

/** First the share of the second colour, then of the third. The rest has the first. */
export function readPattern(folder: string, kind: CarKind, view: CarView, pattern: Pattern): Promise<Pixels> {
  return readPicture(join(folder, `${kind}-${view}`), `pattern-${pattern}`);
}

async function readPicture(folder: string, name: string): Promise<Pixels> {
  return readPng(await readFile(join(folder, `${name}.png`)));
}
