// Settings as a file of their own, to carry them to another machine or keep a copy.

import type { ConfigField, Configuration } from "../../../contract/configuration";
import { isObject } from "../../../public/js/common/is-object";
import { refuse } from "../refusal";
import { type Change, inOrder } from "./changes";
import { DEFAULTS } from "./own-settings";
import { CONFIGURATION_SHAPE, readConfiguration } from "./shape";

const FORMAT = "tarvel-settings";

/** Secrets stay behind: such files get mailed around. `version` is the program's. */
export function exportedSettings(config: Configuration, version: string): string {
  return JSON.stringify({ format: FORMAT, version, config: withSecretsOf(DEFAULTS, config) }, null, 2);
}

/** Takes the whole file or nothing; the secrets of the present settings stay. */
export function importedSettings(fileText: unknown, present: Configuration, version: string): Change {
  const file = typeof fileText === "string" ? parsed(fileText) : undefined;
  if (!isObject(file) || file.format !== FORMAT || !isObject(file.config)) {
    return refuse("config.importFailed");
  }
  if (file.version !== version) return refuse("config.incompatible");
  return { ok: true, config: inOrder(withSecretsOf(present, readConfiguration(file.config))) };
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
