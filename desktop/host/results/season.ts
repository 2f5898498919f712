// A season: its rounds, and who came where in them.

export interface Season {
  /** Empty where nobody has given it one. */
  name: string;
  /** Only so many rounds count for each driver. */
  best?: { counted: number; of: number };
  /** In the order in which they were driven. */
  races: readonly SeasonRace[];
}

export interface SeasonRace {
  /** The simulator's number of the event; 0 for what was written down by hand. */
  event: number;
  /** Several races may belong to one round. */
  round: number;
  track: string;
  /** As flags call it. */
  country: string;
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
}

export function identityOf({ customerId, name }: SeasonDriver): number | string {
  return customerId > 0 ? customerId : name;
}

/** With this race, or with its newest result. */
export function withRace(season: Season, race: SeasonRace): Season {
  const isSame = ({ event }: SeasonRace) => event > 0 && event === race.event;
  return {
    ...season,
    races: season.races.some(isSame)
      ? season.races.map((known) => (isSame(known) ? race : known))
      : [...season.races, race],
  };
}
