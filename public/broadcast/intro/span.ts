/** Seconds of a part's own clock. */
export type Span = readonly [start: number, end: number];

/** For shaders that know the `time`: from 0 before the span to 1 after it, as `smoothstep` has it in scripts. */
export function within([start, end]: Span): string {
  return `smoothstep(${start.toFixed(3)}, ${end.toFixed(3)}, time)`;
}
