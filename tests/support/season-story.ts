// What a random season consists of.

import type { Change, Name } from "./season-members";

export interface SeasonStory {
  /** Two race at once, or everybody drives the same, or that is another one in each round. */
  classes: "two" | "one" | "others";
  hasCalendar: boolean;
  countedRounds?: number | undefined;
  rounds: readonly RoundStory[];
}

export interface RoundStory {
  fate: RoundFate;
  worth?: number | undefined;
  races: 1 | 2;
  /** The second one may begin while the simulator still disqualifies somebody in the first. */
  second: "ownEvent" | "sameEvent" | "afterPenalty";
  /** Whoever is there, as they come home. In the next race they change places. */
  finish: readonly Name[];
  /** Somebody has a class of his own. */
  hasGuest: boolean;
  changes: readonly Change[];
  trouble?: Trouble | undefined;
  deeds: readonly Deed[];
  /** A race that was stopped still counts until the next one. */
  voidsLate: boolean;
}

export type RoundFate =
  | "driven"
  | "postponed"
  | "halfPostponed"
  /** And driven again, on the same evening or the next one. */
  | "stopped"
  | "stoppedUntilNextTime"
  /** By the streamer, who writes it down later. */
  | "missed";

export type RaceFate = "whole" | "stopped" | "byHand";

/** Of an evening: the operator saves a text that he opened before the race, or one that nobody can read. */
export type Trouble = "restart" | "oldText" | "brokenText";

/** Something is decided about a race that stands in the file, be it long ago. */
export interface Deed {
  what: "disqualify" | "swap" | "takeOut" | "writeAnew";
  race: number;
}
