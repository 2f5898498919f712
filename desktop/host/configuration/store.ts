// Keeps the operator's settings in one file.

import { access, constants, mkdir, readFile, rename } from "node:fs/promises";
import { join } from "node:path";
import { AUTOMATIC_LANGUAGE, type LanguageSetting, LOCALES, type Refusal } from "../../../contract/bridge";
import { type Configuration, SETTINGS_FILE_VERSION } from "../../../contract/configuration";
import { isObject } from "../../../public/js/is-object";
import { asideOf, createSavedFile } from "../saved-file";
import { type Change, withSwitches } from "./changes";
import { readConfiguration } from "./shape";

export interface ConfigurationStore {
  readonly config: Configuration;
  readonly language: LanguageSetting;
  /** Tells the listeners before it answers. A refusal changes nothing. */
  change(step: (config: Configuration) => Change): { ok: true } | Refusal;
  setLanguage(setting: LanguageSetting): void;
  onChange(listener: (config: Configuration, before: Configuration) => void): void;
  /** Writes what is not on disk yet. */
  close(): Promise<void>;
}

export async function openConfigurationStore(
  folder: string,
  log: (line: string) => void,
): Promise<ConfigurationStore> {
  const path = join(folder, "settings.json");
  const found = await readFolder(folder, path, log);
  let config = withSwitches(readConfiguration(found.config));
  let language: LanguageSetting = LOCALES.find((locale) => locale === found.language) ?? AUTOMATIC_LANGUAGE;
  const listeners: ((config: Configuration, before: Configuration) => void)[] = [];
  const text = () => JSON.stringify({ version: SETTINGS_FILE_VERSION, language, config }, null, 1);
  const file = createSavedFile(path, text, (reason) => log(`The settings could not be saved: ${reason}`));

  return {
    get config() {
      return config;
    },
    get language() {
      return language;
    },
    change(step) {
      const change = step(config);
      if (!change.ok) return change;
      const before = config;
      config = change.config;
      file.saveSoon();
      for (const listener of listeners) listener(config, before);
      return { ok: true };
    },
    setLanguage(setting) {
      language = setting;
      file.saveSoon();
    },
    onChange: (listener) => listeners.push(listener),
    close: file.close,
  };
}

async function readFolder(
  folder: string,
  path: string,
  log: (line: string) => void,
): Promise<Record<string, unknown>> {
  try {
    // The settings hold a secret, so other users of the machine have no business here.
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await access(folder, constants.W_OK);
    return await readSettings(path, log);
  } catch (error) {
    const reason = (error as Error).message;
    throw new Error(
      `Tarvel can't keep its settings in ${folder} (${reason}). Choose another folder with --data.`,
    );
  }
}

async function readSettings(path: string, log: (line: string) => void): Promise<Record<string, unknown>> {
  const text = await readFile(path, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return undefined;
    throw error;
  });
  if (text === undefined) return {};
  try {
    const found: unknown = JSON.parse(text);
    if (isObject(found)) return found;
  } catch {
    // Kept aside below.
  }
  const aside = asideOf(path);
  await rename(path, aside);
  log(`The settings were damaged and start afresh. The damaged file is kept as ${aside}.`);
  return {};
}
