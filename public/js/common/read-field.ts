// Reads a value that came from outside by the rule of its field.

import type { ConfigField } from "../../../contract/configuration";
import { SESSION_MODES } from "../../../contract/positions";
import { isObject } from "./is-object";

/** Told of every value that is not of its field's kind, with its place, such as "miniclip.volume". */
type Fault = (place: string) => void;

// More than anybody needs, and less than would do harm in a stored file or on a page.
const MOST_SHARES = 50;
const LONGEST_NAME = 100;
const LONGEST_ENTRY = 200;
const LONGEST_TEXT = 4096;

/** A missing or wrong value gives the field's default; a number out of its bounds gives the nearest allowed one. */
export function readField(field: ConfigField, value: unknown, fault: Fault = () => {}, place = ""): unknown {
  const inner = (name: string) => (place ? `${place}.${name}` : name);
  const flags = (defaults: Readonly<Record<string, boolean>>, names: readonly string[]) =>
    readRecord(names, (name, given) =>
      readField({ kind: "flag", default: defaults[name] ?? false }, given, fault, inner(name)),
    );

  function readRecord(names: readonly string[], read: (name: string, given: unknown) => unknown) {
    if (value !== undefined && !isObject(value)) fault(place);
    const given = isObject(value) ? value : {};
    // Only the field's own names are asked for, so nothing else that the value holds goes any further.
    return Object.fromEntries(
      names.map((name) => [name, read(name, Object.hasOwn(given, name) ? given[name] : undefined)]),
    );
  }

  switch (field.kind) {
    case "record":
      return readRecord(Object.keys(field.fields), (name, given) =>
        readField(field.fields[name]!, given, fault, inner(name)),
      );
    case "outputs":
      return flags({ ...field.default }, ["game", "obs"]);
    case "sessionFilter":
      return flags(field.default, SESSION_MODES);
    case "shares":
      return value === undefined ? { ...field.default } : readShares(value);
    default: {
      const read = value === undefined ? undefined : readSimple(field, value);
      if (read === undefined && value !== undefined) fault(place);
      return read ?? structuredClone(field.default);
    }
  }

  function readShares(given: unknown): Record<string, number> {
    const entries = isObject(given) ? Object.entries(given) : [];
    const sound = entries.filter(
      ([name, share]) => isSafeName(name) && Number.isInteger(share) && (share as number) >= 1,
    ) as [string, number][];
    const total = sound.reduce((sum, [, share]) => sum + share, 0);
    // Shares of half a whole mean nothing, so a mix is taken as it is or not at all.
    const isSound = isObject(given) && sound.length === entries.length && sound.length <= MOST_SHARES;
    if (isSound && (total === 100 || sound.length === 0)) return Object.fromEntries(sound);
    fault(place);
    return { ...(field as { default: Record<string, number> }).default };
  }
}

type SimpleField = Extract<
  ConfigField,
  { kind: "flag" | "number" | "choice" | "text" | "colour" | "textList" }
>;

function readSimple(field: SimpleField, value: unknown): unknown {
  switch (field.kind) {
    case "flag":
      return typeof value === "boolean" ? value : undefined;
    case "number": {
      if (typeof value !== "number" || !Number.isFinite(value)) return undefined;
      const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY, whole } = field;
      return Math.min(Math.max(whole ? Math.round(value) : value, min), max);
    }
    case "choice":
      return (field.values as readonly unknown[]).includes(value) ? value : undefined;
    case "text":
      return isText(value, field.maxLength) ? value : undefined;
    case "colour":
      return isText(value) && /^#[0-9a-f]{6}$/i.test(value) ? value.toUpperCase() : undefined;
    case "textList": {
      const isList = Array.isArray(value) && value.length <= field.maxItems;
      return isList && value.every((entry) => isText(entry, LONGEST_ENTRY)) ? [...value] : undefined;
    }
  }
}

const isText = (value: unknown, longest = LONGEST_TEXT): value is string =>
  typeof value === "string" && value.length <= longest;

const isSafeName = (name: string) => name.length <= LONGEST_NAME && !(name in Object.prototype);
