// The layers of a car, as the workshop renders them into assets/cars: light without colour.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { CarKind, CarView } from "../../../public/js/car-picture";
import { type Pixels, readPng } from "./png";

/** Leads from a pixel to its place on a panel: a cubic polynomial each for across and down. */
export interface NumberPanel {
  u: readonly number[];
  v: readonly number[];
  /** Width by height. */
  aspect: number;
}

export interface LayersMeta {
  width: number;
  height: number;
  /** The light that a full byte stands for. */
  baseScale: number;
  paintScale: number;
  /** On the door and on the nose; null where the view shows none. */
  panels: readonly (NumberPanel | null)[];
}

export interface CarLayers {
  meta: LayersMeta;
  /** All but the paint, and the opacity. */
  base: Pixels;
  /** The light on each of the three colours' regions. */
  paint: Pixels;
  /** Red: door number, green: nose number, blue: lettering. */
  marks: Pixels;
  /** The podium has a floor and shadows of its own. */
  shadow?: Pixels;
  digits: Pixels;
}

export type Pattern = "a" | "b";

export function readLayers(folder: string, kind: CarKind, view: CarView, pattern: Pattern): CarLayers {
  const read = (name: string) => readPng(readFileSync(join(folder, `${kind}-${view}`, `${name}.png`)));
  return {
    meta: JSON.parse(readFileSync(join(folder, `${kind}-${view}`, "layers.json"), "utf8")),
    base: read("base"),
    paint: read(`paint-${pattern}`),
    marks: read("marks"),
    shadow: view === "front" ? read("shadow") : undefined,
    digits: readPng(readFileSync(join(folder, "digits.png"))),
  };
}
