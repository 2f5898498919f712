/** The simulator's own number for a car: leading zeros count in thousands, so that "07" and "7" stay two cars. */
export function codedCarNumber(carNumber: string): number {
  const hasLeadingZero = carNumber.length > 1 && carNumber.startsWith("0");
  return Number(carNumber) + (hasLeadingZero ? 1000 * carNumber.length : 0);
}
