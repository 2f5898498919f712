import type { PanelText } from "./panel-text";

/**
 * What the operator has to mend or to know, by what it is about: one text each, for as long as it is so. Whatever comes from outside and
 * can't be used is told here.
 */
export type Troubles = Partial<Record<TroubleSubject, PanelText>>;

export const TROUBLE_SUBJECTS = Object.freeze([
  // First what leaves him without graphics, or costs him his work.
  "simulator",
  "settings",
  "race",
  "port",
  "windows",
  "sounds",
  "keyboard",
  "wheels",
  "logo",
  "map",
  "lostRace",
  "season",
] as const);
export type TroubleSubject = (typeof TROUBLE_SUBJECTS)[number];
