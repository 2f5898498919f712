// A season: its rules, its rounds, and who came where in them.

import { normalizeASCII } from "../../../public/js/driver-format-core";

export interface Season {
  /** Empty where nobody has given it one. */
  name: string;
  /** What differs from the usual. */
  scoring?: Partial<Scoring>;
  /** What differs in single classes, which are known by their id or by their name alone. */
  classes?: readonly { id: number; name: string; scoring: Partial<Scoring> }[];
  /** Only so many rounds count for each driver, unless the rules say more. */
  best?: { counted: number; of: number };
  /** Rounds to come, and perhaps those before. */
  calendar?: readonly PlannedRound[];
  /** By hand, for races that are over. */
  corrections?: readonly Correction[];
  /** Heads for the podium, by name or customer id. */
  faces?: Readonly<Record<string, string>>;
  /** In the order in which they were driven. */
  races: readonly SeasonRace[];
}

/** What a place is worth; `points.ts` counts by it. */
export interface Scoring {
  /** For the first place, the second one, and so on. */
  points: readonly number[];
  polePoints: number;
  fastestLapPoints: number;
  /** The fastest lap counts only for those who finish among so many. */
  fastestLapWithin?: number;
  /** Only a driver's best rounds count. */
  countedRounds?: number;
}

export interface PlannedRound {
  round: number;
  track: string;
  /** As flags call it. */
  country: string;
  /** The share of the usual points that its races bring. */
  worth?: number;
}

export interface SeasonRace extends PlannedRound {
  /** The simulator's number of the event; 0 for what was written down by hand. */
  event: number;
  /** The simulator's number of the race within its event. */
  session?: number;
  classes: readonly RaceClass[];
}

export interface RaceClass {
  id: number;
  name: string;
  /** The winner first. */
  drivers: readonly SeasonDriver[];
}

export interface SeasonDriver {
  /** 0 or less for drivers without one, who are told apart by their names. */
  customerId: number;
  name: string;
  /** His flag; empty for none. */
  country: string;
  /** 1 to 10, or 11 for rookies; 0 for none. */
  division: number;
  carNumber: string;
  car: string;
  /** The simulator's description of the car's colours. */
  carDesign: string;
  pole?: boolean;
  fastestLap?: boolean;
  /** Why he has no place. Whoever comes after him moves up. */
  result?: NoPlace;
}

export const NO_PLACE = ["DSQ", "DNF", "DNS"] as const;
export type NoPlace = (typeof NO_PLACE)[number];

export interface Correction {
  round: number;
  /** From 1, where a round has several. */
  race: number;
  /** His name or customer id. */
  driver: string | number;
  /** He is put there, and the others move. */
  place?: number;
  disqualified?: boolean;
  /** Added to his total, and mostly below 0. */
  points?: number;
}

export function identityOf({ customerId, name }: Pick<SeasonDriver, "customerId" | "name">): number | string {
  return customerId > 0 ? customerId : name;
}

export function isMeant(driver: SeasonDriver, who: string | number): boolean {
  return typeof who === "number" ? driver.customerId === who : nameKey(driver.name) === nameKey(who);
}

/** People leave out accents, and capitals. */
export function nameKey(name: string): string {
  return normalizeASCII(name).toLowerCase();
}

export function isSameRace(one: SeasonRace, other: SeasonRace): boolean {
  const { event, session = other.session } = one;
  return event > 0 && event === other.event && session === (other.session ?? session);
}

/** With this race, or with its newest result. */
export function withRace(season: Season, race: SeasonRace): Season {
  const isKnown = season.races.some((known) => isSameRace(known, race));
  return {
    ...season,
    races: isKnown
      ? season.races.map((known) => (isSameRace(known, race) ? race : known))
      : [...season.races, race],
  };
}

/** Some rounds have several. */
export function racesIn({ races }: Pick<Season, "races">, round: number): SeasonRace[] {
  return races.filter((race) => race.round === round);
}

/** The races as the stewards left them. */
export function correctedRaces({ races, corrections = [] }: Season): readonly SeasonRace[] {
  return corrections.reduce((before, correction) => {
    const corrected = racesIn({ races: before }, correction.round)[correction.race - 1];
    return before.map((race) =>
      race === corrected
        ? { ...race, classes: race.classes.map((carClass) => withCorrection(carClass, correction)) }
        : race,
    );
  }, races);
}

function withCorrection(carClass: RaceClass, { driver: who, place, disqualified }: Correction): RaceClass {
  const driver = carClass.drivers.find((each) => isMeant(each, who));
  if (!driver || (place === undefined && !disqualified)) return carClass;
  const others = carClass.drivers.filter((each) => each !== driver);
  if (disqualified) return { ...carClass, drivers: [...others, { ...driver, result: "DSQ" }] };
  const placed = others.filter(({ result }) => !result);
  const { result: _, ...classified } = driver;
  placed.splice(place! - 1, 0, classified);
  return { ...carClass, drivers: [...placed, ...others.filter(({ result }) => result)] };
}
