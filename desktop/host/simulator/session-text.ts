// Reads the simulator's session document. It is YAML in form, but names stand in it just as people typed them.

import { parse } from "yaml";
import type { SessionInfoRecord } from "../../../contract/session-info";

/** Fields that are text whatever they look like: "07" is no 7, a driver may be called Null, a colour may be all digits. */
const TEXT_FIELD = /^([ -]*(?:\w*(?:Name|Str|Number|Initials|Color|Path))): (.+)$/gm;

/** The document as a record, or undefined when it can't be read. */
export function readSessionText(text: string): SessionInfoRecord | undefined {
  const quoted = text.replace(
    TEXT_FIELD,
    (_, key: string, value: string) => `${key}: ${quote(value.trim())}`,
  );
  try {
    const record: unknown = parse(quoted, { uniqueKeys: false, maxAliasCount: 0, logLevel: "error" });
    return isRecord(record) ? record : undefined;
  } catch {
    return undefined;
  }
}

function quote(value: string): string {
  const inner = /^"(.*)"$/.exec(value)?.[1];
  return JSON.stringify(inner ?? value);
}

function isRecord(value: unknown): value is SessionInfoRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
