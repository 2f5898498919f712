// A graphic's settings as its page keeps them. Defaults and bounds are those of the stored configuration.

import { CONFIG_FIELDS, type ConfigSections, type SectionName } from "../../../contract/configuration";
import type { DerivedSettings } from "../../../contract/feed";
import { isObject } from "./is-object";
import { readField } from "./read-field";

type Section = Exclude<SectionName, "information">;

export function defaultSettings<Name extends Section>(section: Name): ConfigSections[Name] {
  return readField({ kind: "record", fields: CONFIG_FIELDS[section] }, {}) as ConfigSections[Name];
}

/** Messages may carry only what has changed. What is missing or makes no sense stays as it was. */
export function changedSettings<Name extends Section>(
  section: Name,
  before: ConfigSections[Name],
  message: unknown,
): ConfigSections[Name] {
  const settings: Record<string, unknown> = { ...before };
  for (const [name, field] of Object.entries(CONFIG_FIELDS[section])) {
    if (!isObject(message) || message[name] === undefined || message[name] === null) continue;
    let isSound = true;
    const value = readField(field, message[name], () => (isSound = false));
    if (isSound) settings[name] = value;
  }
  return settings as ConfigSections[Name];
}

/** As a fraction; undefined when the message does not speak of it. */
export function opacityIn(message: Partial<DerivedSettings>, isGameTarget: boolean): number | undefined {
  const { opacity, obsOpacity = opacity } = message;
  const percent = Number((isGameTarget ? opacity : obsOpacity) ?? Number.NaN);
  return Number.isFinite(percent) ? Math.min(1, Math.max(0, percent / 100)) : undefined;
}
