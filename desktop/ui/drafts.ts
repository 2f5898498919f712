// What the operator has changed and the host has not yet answered, beside what it has stored. A second quick change builds on the
// first, though a notice from before either may come in between.

export interface Draft<Whole extends object> {
  /** What is stored, with these changes. */
  over(stored: Whole): Whole;
  /** For records that the host takes only as a whole. */
  send<Answer>(
    changes: Partial<Whole>,
    stored: Whole,
    ask: (whole: Whole) => Promise<Answer>,
  ): Promise<Answer>;
}

export function createDraft<Whole extends object>(): Draft<Whole> {
  let drafted: Partial<Whole> = {};
  let onTheirWay = 0;
  const over = (stored: Whole) => ({ ...stored, ...drafted });
  return {
    over,
    async send(changes, stored, ask) {
      drafted = { ...drafted, ...changes };
      onTheirWay++;
      try {
        return await ask(over(stored));
      } finally {
        if (--onTheirWay === 0) drafted = {};
      }
    },
  };
}
