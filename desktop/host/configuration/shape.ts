// The whole configuration as one tree of fields, so that patches, imported files and the host's own file are all
// read by the same rules.

import {
  CONFIG_FIELDS,
  type ConfigField,
  type Configuration,
  DEFAULT_REGION_POSITIONS,
  INFORMATION_FIELDS,
  ITEMS_OFF_AT_FIRST,
  REGION_BOUNDS,
} from "../../../contract/configuration";
import { FULLSCREEN_ASPECTS, REGION_ITEMS, REGIONS, type Region } from "../../../contract/regions";
import { readField } from "../../../public/js/common/read-field";

type RecordField = Extract<ConfigField, { kind: "record" }>;

const record = (fields: RecordField["fields"]): RecordField => ({ kind: "record", fields });
const recordOf = <Key extends string>(keys: readonly Key[], field: (key: Key) => ConfigField) =>
  record(Object.fromEntries(keys.map((key) => [key, field(key)])));
/** The path or the name of a monitor. */
const monitor: ConfigField = { kind: "text", default: "", maxLength: 500 };

const perTarget = ([min, max]: readonly [number, number]) =>
  recordOf(["game", "obs"], () => ({ kind: "number", default: 100, min, max }));

function regionFields(region: Region): RecordField {
  const { x, y, alignX, alignY } = DEFAULT_REGION_POSITIONS[region];
  return record({
    position: record({
      x: { kind: "number", default: x, min: 0, max: 1 },
      y: { kind: "number", default: y, min: 0, max: 1 },
      alignX: { kind: "choice", values: ["left", "center", "right"], default: alignX },
      alignY: { kind: "choice", values: ["top", "center", "bottom"], default: alignY },
    }),
    viewport: record({
      useFullscreen: { kind: "flag", default: true },
      aspect: { kind: "choice", values: Object.keys(FULLSCREEN_ASPECTS), default: "16:9" },
    }),
    displayId: monitor,
    displayKey: monitor,
    classFilter: { kind: "choice", values: ["all", "playerClass"], default: "all" },
    scale: perTarget(REGION_BOUNDS.scale),
    opacity: perTarget(REGION_BOUNDS.opacity),
    items: recordOf(REGION_ITEMS[region], (item) => {
      const isOn = !ITEMS_OFF_AT_FIRST.has(item);
      return { kind: "outputs", default: { game: isOn, obs: isOn } };
    }),
  });
}

function layoutFields(region: Region): RecordField {
  const items: readonly string[] = REGION_ITEMS[region];
  return record({
    // More than any region has: a newer version may know others.
    order: { kind: "textList", default: items, maxItems: 50 },
    fixed: recordOf(items, () => ({ kind: "flag", default: false })),
  });
}

const sections = Object.fromEntries(
  Object.entries(CONFIG_FIELDS).map(([name, fields]) => [name, record(fields)]),
);

export const CONFIGURATION_SHAPE = record({
  ...sections,
  information: record({
    items: record(
      Object.fromEntries(Object.entries(INFORMATION_FIELDS).map(([kind, fields]) => [kind, record(fields)])),
    ),
  }),
  regions: recordOf(REGIONS, regionFields),
  layout: recordOf(REGIONS, layoutFields),
});

/** A whole configuration out of whatever was found: what is missing or wrong takes its default, the rest goes. */
export function readConfiguration(found: unknown): Configuration {
  return readField(CONFIGURATION_SHAPE, found) as Configuration;
}
