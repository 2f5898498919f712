// How the simulator's session document is read. It comes as a tree of records, or flattened, and holds texts where numbers
// are meant.

import type { SessionInfoRecord } from "../../../contract/session-info";

/** The record itself, or a message that carries it under `data`. */
export type SessionInfoSource = SessionInfoRecord | { data?: SessionInfoRecord } | null | undefined;

export function unwrapSessionInfo(source: SessionInfoSource): SessionInfoRecord {
  return (source as { data?: SessionInfoRecord } | null)?.data ?? (source as SessionInfoRecord) ?? {};
}

/**
 * A field of a list's entry, which may also stand there flattened with the entry's place, counted from 1:
 * "CarIdx__3". Without an index an empty plain field is an answer; with one, the next candidate is tried.
 */
export function dynamicField(record: unknown, key: string, index?: number): unknown {
  if (typeof record !== "object" || record === null) return undefined;
  const fields = record as Record<string, unknown>;
  if (index !== undefined) {
    const numbered = fields[`${key}__${index}`];
    if (hasValue(numbered)) return numbered;
    if (hasValue(fields[key])) return fields[key];
  } else if (Object.hasOwn(fields, key)) {
    return fields[key];
  }
  const copy = Object.keys(fields).find((name) => name.startsWith(`${key}__`));
  return copy === undefined ? undefined : fields[copy];
}

/** NaN for anything but a number or its text: an empty field would otherwise convert to car 0, which exists. */
export function numberIn(value: unknown): number {
  const number = hasValue(value) ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : Number.NaN;
}

export function listIn(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function hasValue(value: unknown): boolean {
  return value !== undefined && value !== null && value !== "";
}
