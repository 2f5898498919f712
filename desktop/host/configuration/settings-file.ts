// Settings as a file of their own, to carry them to another machine or keep a copy.

import {
  CONFIG_FIELDS,
  type Configuration,
  SETTINGS_FILE_VERSION,
  type SettingsFile,
} from "../../../contract/configuration";
import { isObject } from "../../../public/js/common/is-object";
import { refuse } from "../refusal";
import { type Change, inOrder } from "./changes";
import { readConfiguration } from "./shape";

const FORMAT: SettingsFile["format"] = "tarvel-settings";

/** Secrets stay behind: such files get mailed around. */
export function exportedSettings(config: Configuration): string {
  const file: SettingsFile = {
    format: FORMAT,
    version: SETTINGS_FILE_VERSION,
    config: withSecretsOf(readConfiguration({}), config),
  };
  return JSON.stringify(file, null, 2);
}

/** Takes the whole file or nothing; the secrets of the present settings stay. */
export function importedSettings(fileText: unknown, present: Configuration): Change {
  const file = typeof fileText === "string" ? parsed(fileText) : undefined;
  if (!isObject(file) || file.format !== FORMAT || !isObject(file.config)) {
    return refuse("config.importFailed");
  }
  if (file.version !== SETTINGS_FILE_VERSION) return refuse("config.incompatible");
  return { ok: true, config: inOrder(withSecretsOf(present, readConfiguration(file.config))) };
}

function withSecretsOf(keeper: Configuration, config: Configuration): Configuration {
  const next: Record<string, unknown> = { ...config };
  for (const [section, fields] of Object.entries(CONFIG_FIELDS)) {
    const secrets = Object.entries(fields).filter(([, field]) => "secret" in field && field.secret);
    const kept = keeper[section as keyof typeof CONFIG_FIELDS] as Record<string, unknown>;
    for (const [name] of secrets) next[section] = { ...(next[section] as object), [name]: kept[name] };
  }
  return next as Configuration;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
