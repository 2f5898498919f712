// Example cars on one picture each, to judge them by, and the check that the podium can stand them on its floor.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { PATTERNS, readLayers, readPattern } from "../../desktop/host/cars/layers";
import { paintCar } from "../../desktop/host/cars/paint-car";
import { type Pixels, writePng } from "../../desktop/host/cars/png";
import { CALIBRATION } from "../../public/broadcast/podium-cars/calibration";
import { groundCameraElevation, measureCarGround } from "../../public/broadcast/podium-cars/grounding";
import type { CarKind, CarView } from "../../public/js/common/car-picture";

const LOOKS: readonly [colors: [string, string, string], number: string][] = [
  [["F4F4F4", "0A4FD0", "FF7A00"], "8"],
  [["0B0C0E", "0B0C0E", "D9A520"], "144"],
  [["B6FF00", "FF2E93", "0B0C0E"], "63"],
  [["E10600", "15171C", "F2F2F2"], "27"],
  [["FFFFFF", "FFFFFF", "FFFFFF"], "07"],
  [["000000", "000000", "000000"], "1"],
  [["FFCB05", "005B99", "FFFFFF"], "9"],
  [["5B2DD6", "FFFFFF", "FF4F7B"], "113"],
];
const BACKGROUND = [39, 44, 50];
const COLUMNS = 2;

export async function checkGround(layers: string, kind: CarKind): Promise<void> {
  const [colors, number] = LOOKS[0]!;
  const view = "podium";
  const pattern = await readPattern(layers, kind, view, PATTERNS[0]);
  const car = paintCar(await readLayers(layers, kind, view), pattern, { kind, colors, number });
  const ground = measureCarGround(car);
  console.log(`${kind}: the tyres stand on a slope of ${ground?.slope.toFixed(4)}`);
  const { bearing, elevation } = CALIBRATION;
  if (!ground || groundCameraElevation(ground, bearing, elevation) !== elevation) {
    throw new Error(`The ${kind} doesn't stand on the podium's ground as its other cars do.`);
  }
}

export async function paintSheet(
  layers: string,
  kind: CarKind,
  view: CarView,
  folder: string,
): Promise<void> {
  writeFileSync(join(folder, `${kind}-${view}.png`), writePng(await sheet(layers, kind, view)));
}

async function sheet(layers: string, kind: CarKind, view: CarView): Promise<Pixels> {
  const known = await readLayers(layers, kind, view);
  const cars = await Promise.all(
    LOOKS.map(async ([colors, number], place) => {
      const pattern = await readPattern(layers, kind, view, PATTERNS[place % PATTERNS.length]!);
      return paintCar(known, pattern, { kind, colors, number });
    }),
  );
  const { width, height } = cars[0]!;
  const data = new Uint8Array(width * COLUMNS * height * Math.ceil(cars.length / COLUMNS) * 3);
  for (const [place, car] of cars.entries()) {
    const left = (place % COLUMNS) * width;
    const top = Math.floor(place / COLUMNS) * height;
    for (let pixel = 0; pixel < width * height; pixel++) {
      const at = ((top + Math.floor(pixel / width)) * width * COLUMNS + left + (pixel % width)) * 3;
      const opacity = car.data[pixel * 4 + 3]! / 255;
      for (let k = 0; k < 3; k++) {
        data[at + k] = BACKGROUND[k]! + (car.data[pixel * 4 + k]! - BACKGROUND[k]!) * opacity;
      }
    }
  }
  return { width: width * COLUMNS, height: data.length / 3 / width / COLUMNS, channels: 3, data };
}
