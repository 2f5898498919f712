import { SESSION_FLAG_BITS } from "../../../contract/telemetry";

const CAUTION = SESSION_FLAG_BITS.caution | SESSION_FLAG_BITS.cautionWaving;

/** The field closes up behind the pace car: cars stand, weave and run wide, and nobody races. */
export function isUnderCaution(sessionFlags: number): boolean {
  return (sessionFlags & CAUTION) !== 0;
}

/** The same flag is out before the start too, and once more when the race is over. */
export function isLastPacedLap(sessionFlags: number): boolean {
  return isUnderCaution(sessionFlags) && (sessionFlags & SESSION_FLAG_BITS.oneLapToGreen) !== 0;
}
