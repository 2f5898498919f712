// What the control panel tells the operator to mend, or to know. Whoever finds that something can't be used says so here, and says it again
// once it can be.

import type { PanelText } from "../../contract/panel-text";
import type { TroubleSubject, Troubles } from "../../contract/troubles";
import { inEnglish } from "./language";

export interface TroubleList {
  readonly all: Troubles;
  /** Null once it is over. To be told as often as anybody likes. */
  set(subject: TroubleSubject, trouble: PanelText | null): void;
  onChange(listener: (all: Troubles) => void): void;
}

export function createTroubles(log: (line: string) => void): TroubleList {
  let all: Troubles = {};
  const listeners: ((all: Troubles) => void)[] = [];
  return {
    get all() {
      return all;
    },
    set(subject, trouble) {
      const before = all[subject] ?? null;
      if (trouble === before || JSON.stringify(trouble) === JSON.stringify(before)) return;
      all = { ...all, [subject]: trouble ?? undefined };
      if (trouble) log(inEnglish(trouble));
      for (const listener of listeners) listener(all);
    },
    onChange: (listener) => void listeners.push(listener),
  };
}
