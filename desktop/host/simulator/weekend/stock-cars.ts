// The field of an evening on an oval: everybody in the same car, and so close together that few are lapped.

import { type Entry, entryList, TOURING } from "./entries";

const SPREAD = 0.4;

export function stockCars(cars: number): Entry[] {
  return entryList(cars).map((entry) => ({ ...entry, carClass: TOURING, deficitS: entry.deficitS * SPREAD }));
}
