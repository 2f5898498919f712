// What stands in a season's file. People write rounds into it too, so a wrong field is named.

import { isObject } from "../../../public/js/is-object";
import type { RaceClass, Season, SeasonDriver, SeasonRace } from "./season";

/** One driver a line. */
export function seasonText({ name, races }: Season): string {
  const lines = races.map(({ classes, ...race }) => {
    const classLines = classes.map(({ drivers, ...carClass }) => {
      const driverLines = drivers.map((driver) => `\n        ${JSON.stringify(driverFields(driver))}`);
      return `\n      ${opened(carClass)}, "drivers": [${driverLines}\n      ]}`;
    });
    return `\n    ${opened(race)}, "classes": [${classLines}\n    ]}`;
  });
  return `{\n  "name": ${JSON.stringify(name)},\n  "races": [${lines}\n  ]\n}\n`;
}

const opened = (fields: object) => JSON.stringify(fields).slice(0, -1);

function driverFields(driver: SeasonDriver): SeasonDriver {
  const { customerId, name, country, division, carNumber, car, carDesign } = driver;
  return { customerId, name, country, division, carNumber, car, carDesign };
}

/** Throws an error that names the first wrong field. */
export function readSeason(value: unknown): Season {
  const season = fieldsOf(value, "The file");
  return { name: season.text("name", ""), races: season.list("races", readRace) };
}

function readRace(value: unknown, where: string): SeasonRace {
  const race = fieldsOf(value, where);
  return {
    event: race.number("event", 0),
    round: race.number("round"),
    track: race.text("track"),
    country: race.text("country", ""),
    classes: race.list("classes", readClass),
  };
}

function readClass(value: unknown, where: string): RaceClass {
  const carClass = fieldsOf(value, where);
  return {
    id: carClass.number("id"),
    name: carClass.text("name", ""),
    drivers: carClass.list("drivers", readDriver),
  };
}

function readDriver(value: unknown, where: string): SeasonDriver {
  const driver = fieldsOf(value, where);
  return {
    customerId: driver.number("customerId", 0),
    name: driver.text("name"),
    country: driver.text("country", ""),
    division: driver.number("division", 0),
    carNumber: driver.text("carNumber", ""),
    car: driver.text("car", ""),
    carDesign: driver.text("carDesign", ""),
  };
}

function fieldsOf(value: unknown, where: string) {
  if (!isObject(value)) throw new Error(`${where} is no record.`);
  const record = value;
  /** Without a `missing` value, the field must be there. */
  function field<Type>(name: string, isRight: (value: unknown) => value is Type, missing?: Type): Type {
    const found = Object.hasOwn(record, name) ? record[name] : missing;
    if (!isRight(found)) throw new Error(`${where} has a wrong "${name}".`);
    return found;
  }
  return {
    text: (name: string, missing?: string) => field(name, isText, missing),
    number: (name: string, missing?: number) => field(name, isWhole, missing),
    list: <Item>(name: string, read: (item: unknown, where: string) => Item) =>
      field(name, isList, []).map((item, at) => read(item, `${where}, ${name} no. ${at + 1},`)),
  };
}

const isText = (value: unknown): value is string => typeof value === "string";
const isWhole = (value: unknown): value is number => Number.isInteger(value);
const isList = (value: unknown): value is unknown[] => Array.isArray(value);
