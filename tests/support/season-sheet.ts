// A season as somebody at home would keep it on paper: who came where in each race, and what that brings.

import type { WrittenRace } from "./league";
import type { Driver } from "./season-members";

export interface Race {
  round: number;
  /** 0 for those that people have written down. */
  event: number;
  session: number;
  /** It will be driven again. */
  isStopped: boolean;
  /** On purpose. */
  isTakenOut?: boolean;
  isDecided?: boolean;
}

/** In the season's file. */
export const isRace =
  ({ event, session }: Race) =>
  (written: WrittenRace) =>
    event > 0 && written.event === event && (written.session ?? session) === session;

/** One class of a race. */
export interface Result {
  race: Race;
  /** Of the tables that stand on air one after the other. */
  table: string;
  /** The winner first. */
  placed: Driver[];
  disqualified: Driver[];
  /** It doesn't count any more, or was taken out. */
  isVoid?: boolean;
}

export interface Rules {
  countedRounds: number;
  /** Of a round: 0.5 for half points. */
  worthOf(round: number): number;
}

export type Sheet = ReturnType<typeof openSheet>;

const POINTS = [25, 18, 15, 12, 10, 8, 6, 4, 2, 1];

export function openSheet({ countedRounds, worthOf }: Rules) {
  const results: Result[] = [];
  const counting = () => results.filter(({ isVoid }) => !isVoid);

  return {
    results,
    counting,
    isDriven: (round: number) => counting().some((result) => result.race.round === round),
    /** Of everybody who has driven in this class. */
    totals(table: string): Map<Driver, { points: number; rounds: Map<number, number> }> {
      const rounds = new Map<Driver, Map<number, number>>();
      for (const { race, placed, disqualified } of counting().filter((result) => result.table === table)) {
        for (const who of [...placed, ...disqualified]) {
          const scored = (POINTS[placed.indexOf(who)] ?? 0) * worthOf(race.round);
          const own = rounds.get(who) ?? new Map<number, number>();
          rounds.set(who, own.set(race.round, (own.get(race.round) ?? 0) + scored));
        }
      }
      return new Map(
        [...rounds].map(([who, own]) => {
          const best = [...own.values()].sort((one, other) => other - one).slice(0, countedRounds);
          const points = best.reduce((sum, each) => sum + each, 0);
          return [who, { points, rounds: own }];
        }),
      );
    },
  };
}
