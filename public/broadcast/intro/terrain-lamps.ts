// Where lamps burn around the venue at night, as a picture of their light alone: along the streets of towns and along roads, and beside
// most houses.

import { createCanvas } from "../../js/scene/paint";
import type { Steps } from "../../js/scene/slices";
import { meanOf, type VenueRoad } from "./plane-shapes";
import { placesAlong, planeSurface } from "./terrain-brushes";
import type { Country } from "./terrain-country";
import type { Grounds } from "./terrain-grounds";
import { MAP_BOUNDS, type PlanePoint } from "./track-layout";
import type { CityBuilding, Draw } from "./venue";

const BETWEEN_LAMPS = { street: 10, road: 17 };
/** Of the ground that a lamp lights. */
const WIDTH = { street: 13, road: 19 };
/** Share of the houses. */
const WITH_LAMP = 0.7;
/** Takes a few milliseconds. */
const LAMPS_AT_ONCE = 2000;

interface LitCountry {
  country: Pick<Country, "parcels">;
  grounds: Pick<Grounds, "water" | "lakes" | "roads">;
  surroundings: { roads: readonly VenueRoad[] } | null;
}

export function* paintLamps(
  { country, grounds, surroundings }: LitCountry,
  city: readonly CityBuilding[],
  draw: Draw,
): Steps<HTMLCanvasElement> {
  const surface = planeSurface(2);
  const [left, top, right, bottom] = MAP_BOUNDS;
  surface.fillRect(left, top, right - left, bottom - top);

  const streets = country.parcels
    .filter(({ use }) => use === "town" || use === "district")
    .flatMap(({ outline }) => placesAlong([...outline, outline[0]!], BETWEEN_LAMPS.street));
  const yards = city.filter(() => draw() < WITH_LAMP).map(besideHouse);
  const roads = [...grounds.roads, ...(surroundings?.roads ?? [])].flatMap(({ points }) =>
    placesAlong(points, BETWEEN_LAMPS.road),
  );
  yield;
  const lamp = paintLamp();
  surface.globalCompositeOperation = "lighter";
  for (const [places, width] of [
    [[...streets, ...yards], WIDTH.street],
    [roads, WIDTH.road],
  ] as const) {
    for (const [i, [x, y]] of places.entries()) {
      if (i % LAMPS_AT_ONCE === 0) yield;
      const size = width * (0.75 + 0.5 * draw());
      surface.drawImage(lamp, x - size / 2, y - size / 2, size, size);
    }
  }
  surface.globalCompositeOperation = "source-over";
  for (const water of [...grounds.water, ...grounds.lakes]) surface.fill(water);
  return surface.canvas;
}

/** Where its neighbours leave a gap. */
function besideHouse({ outline }: CityBuilding): PlanePoint {
  const [x, y] = meanOf(outline);
  const [cornerX, cornerY] = outline[0]!;
  return [x + 1.25 * (cornerX - x), y + 1.25 * (cornerY - y)];
}

function paintLamp(): HTMLCanvasElement {
  const size = 16;
  const surface = createCanvas(size, size).getContext("2d")!;
  const light = surface.createRadialGradient(size / 2, size / 2, 0, size / 2, size / 2, size / 2);
  for (const [at, brightness] of [
    [0, 1],
    [0.12, 0.95],
    [0.24, 0.26],
    [0.55, 0.1],
    [1, 0],
  ] as const) {
    light.addColorStop(at, `rgba(255,255,255,${brightness})`);
  }
  surface.fillStyle = light;
  surface.fillRect(0, 0, size, size);
  return surface.canvas;
}
