// How long it takes to count a long season of a large league, as the live points card does every second.

import type { Season } from "../../desktop/host/results/season";
import { standingsOf } from "../../desktop/host/results/standings";
import { type Figure, percentile } from "./measuring";

const ROUNDS = 24;
const DRIVERS = 500;
const RUNS = 21;

export function benchSeason(): Figure {
  const drivers = Array.from({ length: DRIVERS }, (_, at) => ({
    customerId: at + 1,
    name: `Driver ${at}`,
    country: "",
    division: 1 + (at % 10),
    carNumber: String(at),
    car: "",
    carDesign: "",
  }));
  const season: Season = {
    name: "",
    best: { counted: 18, of: ROUNDS },
    races: Array.from({ length: ROUNDS }, (_, at) => ({
      event: at + 1,
      round: at + 1,
      track: "",
      country: "",
      classes: [
        {
          id: 1,
          name: "",
          drivers: [...drivers.slice((37 * at) % DRIVERS), ...drivers.slice(0, (37 * at) % DRIVERS)],
        },
      ],
    })),
  };
  const times = Array.from({ length: RUNS }, () => {
    const began = performance.now();
    standingsOf(season, 1);
    return performance.now() - began;
  });
  return {
    name: `season: ${ROUNDS} rounds, ${DRIVERS} drivers, counted`,
    value: percentile(times, 0.5),
    unit: "ms",
    limit: 20,
  };
}
