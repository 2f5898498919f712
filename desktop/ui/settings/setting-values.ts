// What a stored value looks like in its control, and what an entry means for the store.

import { SESSION_MODES, type SessionMode } from "../../../contract/positions";
import { isObject } from "../../../public/js/common/is-object";
import { type Control, fieldRule, type NumberControl, type SliderControl, storedName } from "./controls";

/** The value that the panel shows: a field that is missing or makes no sense takes its default. */
export function storedValue(control: Control, section: unknown): unknown {
  const rule = fieldRule(control);
  const record = control.reel && isObject(section) ? section[control.reel] : section;
  const stored = isObject(record) ? record[storedName(control)] : undefined;
  switch (rule.kind) {
    case "flag":
      return flagOr(stored, rule.default);
    case "number":
      return bounded(typeof stored === "number" && Number.isFinite(stored) ? stored : rule.default, rule);
    case "choice":
      return rule.values.includes(stored as string) ? stored : rule.default;
    case "colour":
      return stored || rule.default;
    case "text":
      return typeof stored === "string" ? stored : rule.default;
    case "sessionFilter": {
      const filter = isObject(stored) ? stored : {};
      return Object.fromEntries(
        SESSION_MODES.map((mode) => [mode, flagOr(filter[mode], rule.default[mode])]),
      );
    }
    default:
      throw new Error(`${control.id} has no control for a field of kind ${rule.kind}`);
  }
}
export type SessionFilter = Record<SessionMode, boolean>;

export function typedNumber(control: NumberControl, text: string): number {
  const rule = fieldRule(control);
  if (rule.kind !== "number") throw new Error(`${control.id} is no number field`);
  const typed = Number(text) || (control.emptyCountsAs ?? rule.default);
  return bounded(rule.whole ? Math.round(typed) : typed, rule);
}

/** The sliders of shares move over whole percents. */
export const sliderFactor = (control: SliderControl): number => (control.shows === "zoom" ? 100 : 1);

export function tm3HourText(hour: number): string {
  const minutes = Math.round((hour % 1) * 60);
  return `${twoDigits(Math.floor(hour) % 24)}:${twoDigits(minutes)}`;
}

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** A switch that is on by default goes off only by a stored false, and the other way round. */
function flagOr(stored: unknown, byDefault: boolean): boolean {
  return byDefault ? stored !== false : stored === true;
}

export function bounded(
  value: number,
  { min = -Infinity, max = Infinity }: { min?: number; max?: number },
): number {
  return Math.min(Math.max(value, min), max);
}
