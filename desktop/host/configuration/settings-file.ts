// Settings as a file of their own, to carry them to another machine or keep a copy.

import type { DisplayInfo } from "../../../contract/bridge";
import {
  type ConfigField,
  type Configuration,
  SETTINGS_FILE_VERSION,
  type SettingsFile,
} from "../../../contract/configuration";
import { REGIONS } from "../../../contract/regions";
import { isObject } from "../../../public/js/common/is-object";
import { findDisplay } from "../../region-geometry";
import { refuse } from "../refusal";
import { type Change, inOrder } from "./changes";
import { allSettings, DEFAULTS } from "./own-settings";
import { CONFIGURATION_SHAPE } from "./shape";

const FORMAT: SettingsFile["format"] = "tarvel-settings";

/** Secrets stay behind: such files get mailed around. */
export function exportedSettings(config: Configuration): string {
  const file: SettingsFile = {
    format: FORMAT,
    version: SETTINGS_FILE_VERSION,
    config: withSecretsOf(DEFAULTS, config),
    defaults: DEFAULTS,
  };
  return JSON.stringify(file, null, 2);
}

/** Takes the whole file or nothing; the secrets of the present settings stay, and regions on the monitors of this PC. */
export function importedSettings(
  fileText: unknown,
  present: Configuration,
  displays: readonly DisplayInfo[] = [],
): Change {
  const file = typeof fileText === "string" ? parsed(fileText) : undefined;
  if (!isObject(file) || file.format !== FORMAT || !isObject(file.config)) {
    return refuse("config.importFailed");
  }
  if (!(Number(file.version) <= SETTINGS_FILE_VERSION)) return refuse("config.incompatible");
  const config = withSecretsOf(present, allSettings(file));
  return { ok: true, config: inOrder(withMonitorsOf(present, config, displays)) };
}

/** A region whose monitor belongs to another PC stays where it is. */
function withMonitorsOf(
  present: Configuration,
  config: Configuration,
  displays: readonly DisplayInfo[],
): Configuration {
  const regions = { ...config.regions };
  for (const region of REGIONS) {
    const { displayId, displayKey } = regions[region];
    if (displayKey === "" || findDisplay(displays, displayId, displayKey)) continue;
    const { displayId: ownId, displayKey: ownKey } = present.regions[region];
    regions[region] = { ...regions[region], displayId: ownId, displayKey: ownKey };
  }
  return { ...config, regions };
}

function withSecretsOf(keeper: Configuration, config: Configuration): Configuration {
  return secretsFrom(CONFIGURATION_SHAPE, keeper, config) as Configuration;
}

/** Wherever in the tree they lie. */
function secretsFrom(field: ConfigField, kept: unknown, value: unknown): unknown {
  if (field.kind === "text") return field.secret ? kept : value;
  if (field.kind !== "record") return value;
  const [keptFields, fields] = [kept, value] as Record<string, unknown>[];
  return Object.fromEntries(
    Object.entries(field.fields).map(([name, each]) => [
      name,
      secretsFrom(each, keptFields![name], fields![name]),
    ]),
  );
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
