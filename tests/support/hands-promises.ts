// What each deed at a control panel promises, and whether that was kept.

import type { Configuration } from "../../contract/configuration";
import type { OpenedPage } from "./host";

/** What is left of a burst, once all of it is answered. */
export interface Outcome {
  config: Configuration;
  language: string;
  isDirecting: boolean;
}

export interface Hand {
  panel: OpenedPage;
  /** Clicks, and gives whether the button was pressed in already at that moment: what it shows says what a press means. */
  press(selector: string, presses?: number): Promise<boolean>;
  /** Holds until somebody changes the same part of this record again. */
  promise(record: string, part: string, isKept: (outcome: Outcome) => boolean): void;
  /** Looks at all that was promised so far: nobody knows what the deed that follows will change. */
  settle(): Promise<void>;
  complain(what: string): void;
}

interface Promised {
  whose: string;
  /** What is stored as a whole. */
  record: string;
  part: string;
  isKept: (outcome: Outcome) => boolean;
}

/** What each deed promises, until somebody does something else about the same. */
export function createPromises() {
  let given: Promised[] = [];
  return {
    add(promised: Promised) {
      const { whose, record, part } = promised;
      given = given.filter((other) => other.record !== record || other.part !== part);
      given.push(promised);
      // Of two people who change the same at the same time, either may have been the last.
      const ofRecord = given.filter((other) => other.record === record);
      if (ofRecord.some((other) => other.whose !== whose))
        for (const one of ofRecord) one.isKept = () => true;
    },
    forget() {
      given = [];
    },
    broken: (outcome: Outcome) =>
      given.filter(({ isKept }) => !isKept(outcome)).map(({ record, part }) => `${record} ${part}`),
  };
}
