// The ways in which a stored configuration changes. Each gives a new one or refuses, and never touches the old.

import type { Refusal } from "../../../contract/bridge";
import {
  type Configuration,
  REGION_MERGED_FIELDS,
  type SectionName,
  TOWER_STORED_NAMES,
  type TowerPatchName,
} from "../../../contract/configuration";
import { BLOCKING_ITEMS, REGION_ITEMS, REGIONS } from "../../../contract/regions";
import { isObject } from "../../../public/js/common/is-object";
import { readField } from "../../../public/js/common/read-field";
import { canBeFollowed } from "../../followers";
import { CONFIGURATION_SHAPE } from "./shape";

export type Change = { ok: true; config: Configuration } | Refusal;

export function changeSection(config: Configuration, section: SectionName, patch: unknown): Change {
  return patchRecord(config, [section], patch);
}

/** The panel and the tower's pages know its settings under shorter names than the store. */
export function changeTower(config: Configuration, patch: unknown): Change {
  if (!isObject(patch)) return wrongValue("standings");
  const entries = Object.entries(patch).map(([name, value]) => [
    Object.hasOwn(TOWER_STORED_NAMES, name) ? TOWER_STORED_NAMES[name as TowerPatchName] : name,
    value,
  ]);
  return patchRecord(config, ["standings"], Object.fromEntries(entries));
}

/** Item by item, each of them whole. */
export function changeInformation(config: Configuration, patch: unknown): Change {
  return patchRecord(config, ["information", "items"], isObject(patch) ? patch.items : patch);
}

export function changeRegion(config: Configuration, region: string, patch: unknown): Change {
  return patchRecord(config, ["regions", region], patch, REGION_MERGED_FIELDS);
}

export function changeItemOutputs(
  config: Configuration,
  region: string,
  item: string,
  outputs: unknown,
): Change {
  return patchRecord(config, ["regions", region, "items"], { [item]: outputs });
}

export function changeLayout(config: Configuration, region: string, layout: unknown): Change {
  return patchRecord(config, ["layout", region], layout);
}

/** Every configuration leaves here, whoever wrote it: what one setting says follows from the others, or can stand beside them. */
export function inOrder(config: Configuration): Configuration {
  return withoutCircles(withoutDeadEnds(withoutEmptyMirrors(withSwitches(config))));
}

/** A graphic counts as switched on while one of its outputs is: nobody sets this switch itself. */
function withSwitches(config: Configuration): Configuration {
  const next = { ...config, information: { items: { ...config.information.items } } };
  for (const region of REGIONS) {
    for (const item of REGION_ITEMS[region]) {
      const { game, obs } = config.regions[region].items[item]!;
      const holder = (region === "top" ? next.information.items : next) as Record<string, object>;
      holder[item] = { ...holder[item], enabled: game || obs };
    }
  }
  return next;
}

/** Any text can be stored there, and some name no graphic. */
function withoutDeadEnds(config: Configuration): Configuration {
  const next = { ...config };
  for (const item of BLOCKING_ITEMS) {
    if (!canBeFollowed(next[item].startAfter)) {
      Object.assign(next, { [item]: { ...next[item], startAfter: "" } });
    }
  }
  return next;
}

/** Sequences that follow each other in a circle would all wait for ever. */
function withoutCircles(config: Configuration): Configuration {
  const next = { ...config };
  for (const item of BLOCKING_ITEMS) {
    const before = new Set<string>([item]);
    let other = BLOCKING_ITEMS.find((one) => one === next[item].startAfter);
    while (other && !before.has(other)) {
      before.add(other);
      const { startAfter } = next[other];
      other = BLOCKING_ITEMS.find((one) => one === startAfter);
    }
    if (other === item) Object.assign(next, { [item]: { ...next[item], startAfter: "" } });
  }
  return next;
}

/** The chat's code doesn't travel with the settings, and without it there is nothing to switch on. */
function withoutEmptyMirrors(config: Configuration): Configuration {
  const { browser, streamlabs } = config;
  const outputs = { game: false, obs: false };
  return {
    ...config,
    browser: browser.url ? browser : { ...browser, outputs },
    streamlabs: streamlabs.code ? streamlabs : { ...streamlabs, outputs },
  };
}

function patchRecord(
  config: Configuration,
  place: readonly string[],
  patch: unknown,
  mergedFields: readonly string[] = [],
): Change {
  let shape: typeof CONFIGURATION_SHAPE = CONFIGURATION_SHAPE;
  let stored = config as unknown as Record<string, unknown>;
  for (const name of place) {
    const field = Object.hasOwn(shape.fields, name) ? shape.fields[name] : undefined;
    if (field?.kind !== "record") return wrongValue(place.join("."));
    shape = field;
    stored = stored[name] as Record<string, unknown>;
  }
  if (!isObject(patch)) return wrongValue(place.join("."));

  const faults: string[] = [];
  const changed = Object.entries(patch).map(([name, value]) => {
    const field = Object.hasOwn(shape.fields, name) ? shape.fields[name] : undefined;
    if (!field || value === undefined || value === null) {
      faults.push(name);
      return [name, stored[name]];
    }
    const whole =
      mergedFields.includes(name) && isObject(value) ? { ...(stored[name] as object), ...value } : value;
    return [name, readField(field, whole, (fault) => faults.push(fault), name)];
  });
  if (faults.length > 0) return wrongValue([...place, faults[0]].join("."));
  const next = replaceAt(config, place, { ...stored, ...Object.fromEntries(changed) }) as Configuration;
  return { ok: true, config: inOrder(next) };
}

function replaceAt(holder: unknown, [name, ...rest]: readonly string[], value: unknown): unknown {
  if (name === undefined) return value;
  const record = holder as Record<string, unknown>;
  return { ...record, [name]: replaceAt(record[name], rest, value) };
}

function wrongValue(place: string): Refusal {
  const shown = place.slice(0, 100);
  return {
    ok: false,
    code: "config.invalidValue",
    params: { place: shown },
    error: `Wrong value for ${shown}.`,
  };
}
