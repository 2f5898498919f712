// Who drives in the random seasons, and in what.

import type { LeagueDriver } from "./league";

export const CARS = {
  prototype: { CarClassShortName: "LMP2", CarClassEstLapTime: 18 },
  gt: { CarClassShortName: "GT3 Class", CarClassEstLapTime: 20 },
  cup: { CarClassShortName: "Porsche Cup", CarClassEstLapTime: 22 },
  guest: { CarClassShortName: "MX-5", CarClassEstLapTime: 25 },
};
export type Car = keyof typeof CARS;

/** The simulator numbers one of two namesakes, and makes up two drivers. Some have another name later. */
const MEMBERS = {
  ann: { id: 101, names: ["Ann Berg", "Ann Silva"], car: "gt" },
  jim: { id: 102, names: ["Jim Ostler", "Jim Meier"], car: "gt" },
  jim7: { id: 103, names: ["Jim Ostler7", "Jim O'Hara"], car: "gt" },
  bot1: { id: 0, names: ["Bot Alpha"], car: "gt" },
  ole: { id: 104, names: ["Ole Nørgård", "Ole Jensen"], car: "gt" },
  cy: { id: 105, names: ["Cy White", "Cy Black"], car: "prototype" },
  di: { id: 106, names: ["Di Dorn", "Dí Dorn"], car: "prototype" },
  eve: { id: 107, names: ["Eve Lee", "Evelyn Lee-Roy"], car: "prototype" },
  bot2: { id: 0, names: ["Bot Beta"], car: "prototype" },
} as const satisfies Record<string, { id: number; names: readonly string[]; car: Car }>;

export type Name = keyof typeof MEMBERS;
export const EVERYBODY = Object.keys(MEMBERS) as Name[];

export interface Driver {
  /** 0 for those whom the simulator makes up. */
  id: number;
  /** Those that he has had in a race, the newest last. */
  names: string[];
  /** From the next race on. */
  name: string;
  car: Car;
  number: number;
  /** A new one would be nobody's. */
  keepsName?: boolean;
}

const isNamesake = ({ name }: Driver) => name.startsWith("Jim");

/** Of namesakes whom people write down, nobody knows which is which until both have been seen. */
export const isKnown = (driver: Driver) => driver.names.length > 0 || !isNamesake(driver);

/** Without the race that has his name beside his number, nobody can know him under another one. */
export const canBeForgotten = (driver: Driver) => driver.names.join() === driver.name && !isNamesake(driver);

/** As he is called until Tarvel has seen him. */
export const firstNameOf = ({ names, name }: Driver) => names[0] ?? name;

export const newestNameOf = ({ names, name }: Driver) => names.at(-1) ?? name;

export function newMembers(): Record<Name, Driver> {
  const members = Object.entries(MEMBERS).map(([key, { id, names, car }], at): [string, Driver] => [
    key,
    { id, names: [], car, number: at + 1, name: names[0] },
  ]);
  return Object.fromEntries(members) as Record<Name, Driver>;
}

export const newGuest = (): Driver => ({ id: 199, names: [], car: "guest", number: 99, name: "Gus Vieth" });

export interface Change {
  who: Name;
  what: "name" | "number" | "car";
}

/** Nobody can know a driver by a name that he has never had in a race. */
export function change(members: Record<Name, Driver>, { who, what }: Change): void {
  const driver = members[who];
  if (what === "number") driver.number += 20;
  if (what === "car") driver.car = driver.car === "gt" ? "prototype" : "gt";
  if (what === "name" && driver.names.length > 0 && !driver.keepsName)
    driver.name = MEMBERS[who].names.at(-1)!;
}

/** The simulator numbers classes anew for each event. */
export function entryOf({ id, car, number, name }: Driver, event: number): LeagueDriver {
  return {
    ...CARS[car],
    CarClassID: 10 * event + Object.keys(CARS).indexOf(car),
    CarNumber: String(number),
    UserName: name,
    ...(id > 0 ? { UserID: id } : { CarIsAI: 1 }),
  };
}
