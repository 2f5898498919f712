/** The whole number that is given, or the other one; never below the lowest. */
export function wholeFrom(lowest: number, given: unknown, otherwise: number): number {
  const number = Math.trunc(Number(given ?? Number.NaN));
  return Math.max(lowest, Number.isFinite(number) ? number : otherwise);
}
