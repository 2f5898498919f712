// People write a race down with names alone, while the simulator also knows each driver's number, flag and car. What is known of a
// driver from one race or from tonight counts for all of them, so that nobody stands in the table twice.

import { type Entrant, entrantsOf } from "./entrants";
import { nameKey, type RaceClass, type Season, type SeasonDriver } from "./season";
import type { SeasonBooks } from "./season-books";

/** The season of an event, with its known drivers. That takes long to work out, and is asked for every second. */
export function completedSeasons(books: SeasonBooks): SeasonBooks["seasonOf"] {
  let known: { entrants?: ReadonlyMap<number, Entrant>; season?: Season; completed?: Season } = {};
  return (record) => {
    const season = books.seasonOf(record);
    const entrants = entrantsOf(record);
    if (known.entrants !== entrants || known.season !== season) {
      known = { entrants, season, completed: season && withKnownDrivers(season, [...entrants.values()]) };
    }
    return known.completed;
  };
}

export function withKnownDrivers(season: Season, entrants: readonly Entrant[]): Season {
  const drivers = season.races.flatMap(({ classes }) => classes.flatMap((carClass) => carClass.drivers));
  const byId = new Map<number, SeasonDriver>();
  /** Undefined for a name that two of them share. */
  const idOf = new Map<string, number | undefined>();
  for (const driver of [...drivers, ...entrants]) {
    const { customerId, name } = driver;
    if (!(customerId > 0)) continue;
    byId.set(customerId, completed(driver, byId.get(customerId)));
    const key = nameKey(name);
    idOf.set(key, idOf.has(key) && idOf.get(key) !== customerId ? undefined : customerId);
  }
  const known = (driver: SeasonDriver) => {
    const id = driver.customerId > 0 ? driver.customerId : idOf.get(nameKey(driver.name));
    return completed(driver, id === undefined ? undefined : byId.get(id));
  };

  const classIds = new Map<string, number>();
  const classes = season.races.flatMap((race) => race.classes);
  for (const { id, name } of classes) if (id > 0) classIds.set(name, id);
  for (const { carClassId, className } of entrants) classIds.set(className, carClassId);
  const classId = ({ id, name }: RaceClass) => (name === "" ? id : (classIds.get(name) ?? id));

  return {
    ...season,
    races: season.races.map((race) => ({
      ...race,
      classes: race.classes.map((carClass) => ({
        ...carClass,
        id: classId(carClass),
        drivers: carClass.drivers.map(known),
      })),
    })),
  };
}

/** With what an earlier record says and his own leaves out. */
function completed(driver: SeasonDriver, before: SeasonDriver | undefined): SeasonDriver {
  if (!before) return driver;
  return {
    ...driver,
    customerId: driver.customerId || before.customerId,
    country: driver.country || before.country,
    division: driver.division || before.division,
    carNumber: driver.carNumber || before.carNumber,
    car: driver.car || before.car,
    carDesign: driver.carDesign || before.carDesign,
  };
}
