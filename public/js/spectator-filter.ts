/** The simulator writes the flag as a number, session documents also as text. */
export function isSpectatorFlag(value: unknown): boolean {
  if (typeof value === "string" && value.trim().toLowerCase() === "true") return true;
  return value === true || Number(value) === 1;
}

export function hidesSpectator(
  driver: { isSpectator?: boolean } | null | undefined,
  showSpectators?: boolean,
): boolean {
  return Boolean(driver?.isSpectator) && !showSpectators;
}
