import type { SessionMode } from "../../contract/positions";

// In this order: "Practice Race" is a practice.
const MARKERS: readonly [marker: string, mode: SessionMode][] = [
  ["TEST", "TESTING"],
  ["PRACTICE", "PRACTICE"],
  ["QUAL", "QUALIFY"],
  ["WARM", "WARMUP"],
  ["RACE", "RACE"],
  ["HEAT", "RACE"],
];

/** The kind of session that the first telling text names; null when none does. Lists are opened. */
export function resolveSessionMode(...texts: unknown[]): SessionMode | null {
  for (const text of texts.flat()) {
    const words = String(text ?? "").toUpperCase();
    const found = MARKERS.find(([marker]) => words.includes(marker));
    if (found) return found[1];
  }
  return null;
}

const sessionMode = Object.freeze({ resolveSessionMode });

declare global {
  /** For the browser's console. */
  var TarvelSessionMode: typeof sessionMode;
}
globalThis.TarvelSessionMode = sessionMode;
