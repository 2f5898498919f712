// Keeps the operator's settings in one file. The file on disk is whole at every moment, whenever the power goes.

import { randomUUID } from "node:crypto";
import { access, constants, mkdir, open, readFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { AUTOMATIC_LANGUAGE, type LanguageSetting, LOCALES, type Refusal } from "../../../contract/bridge";
import { type Configuration, SETTINGS_FILE_VERSION } from "../../../contract/configuration";
import { isObject } from "../../../public/js/is-object";
import { type Change, withSwitches } from "./changes";
import { readConfiguration } from "./shape";

/** Sliders change a setting ten times a second; the disk needs to hear of it only now and then. */
const WRITE_AFTER_MS = 300;
/** A full disk may have room again. */
const TRY_AGAIN_MS = 30_000;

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
  // Another Tarvel, on another port, may write here too: whoever comes last wins, but with a whole file.
  const freshPath = `${path}.${randomUUID()}.new`;
  const found = await readFolder(folder, path, log);
  let config = withSwitches(readConfiguration(found.config));
  let language: LanguageSetting = LOCALES.find((locale) => locale === found.language) ?? AUTOMATIC_LANGUAGE;
  const listeners: ((config: Configuration, before: Configuration) => void)[] = [];
  let timer: NodeJS.Timeout | undefined;
  let writing = Promise.resolve();
  let complaint = "";

  function writeSoon(): void {
    timer ??= setTimeout(writeNow, WRITE_AFTER_MS);
  }

  function writeNow(): void {
    clearTimeout(timer);
    timer = undefined;
    const text = JSON.stringify({ version: SETTINGS_FILE_VERSION, language, config }, null, 1);
    writing = writing
      .then(() => replaceFile(path, freshPath, text))
      .then(
        () => {
          complaint = "";
        },
        ({ message }: Error) => {
          if (message !== complaint) log(`The settings could not be saved: ${message}`);
          complaint = message;
          timer ??= setTimeout(writeNow, TRY_AGAIN_MS);
        },
      );
  }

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
      writeSoon();
      for (const listener of listeners) listener(config, before);
      return { ok: true };
    },
    setLanguage(setting) {
      language = setting;
      writeSoon();
    },
    onChange: (listener) => listeners.push(listener),
    async close() {
      if (timer) writeNow();
      await writing;
      clearTimeout(timer);
      await rm(freshPath, { force: true });
    },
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
  const aside = path.replace(/\.json$/, `.damaged-${Date.now()}.json`);
  await rename(path, aside);
  log(`The settings were damaged and start afresh. The damaged file is kept as ${aside}.`);
  return {};
}

async function replaceFile(path: string, freshPath: string, text: string): Promise<void> {
  const file = await open(freshPath, "w", 0o600);
  try {
    await file.writeFile(text);
    await file.sync();
  } finally {
    await file.close();
  }
  await rename(freshPath, path);
}
