// The clock on the wall, for dates that people read and for names. Somebody may set it at any moment, by hours, and programs that run
// hear of it up to a minute later. So nothing is ever measured with it: that is what performance.now() is for.

/** Since the epoch. */
export const wallClockMs = (): number => Date.now();

export const today = (): Date => new Date();
