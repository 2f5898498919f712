// The sounds that graphics play. Pages ask for them by their role, so no path of this machine ever leaves the host.

import { createHash } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import type { HostAnswer, SoundFile } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import { type FoundFile, findFile } from "./static-files";

const CONFIGURED = {
  intro: (config: Configuration) => config.intro.musicPath,
  replay: (config: Configuration) => config.replay.audioPath,
  highlights: (config: Configuration) => config.highlights.audioPath,
  miniclip: (config: Configuration) => config.highlights.miniclip.audioPath,
  dynamic: (config: Configuration) => config.highlights.dynamic.audioPath,
};
export type SoundRole = keyof typeof CONFIGURED;

const ADDRESS = /^\/sounds\/(\w+)$/;
const AUDIO = /\.(mp3|m4a|aac|wav|ogg|oga|opus|flac)$/i;
/** The sounds that come with the program. */
const INCLUDED = "assets/audio/";
const CHOSEN = "media/";
const LARGEST_MEGABYTES = 50;

/** The address under which pages play the sound of this role, or none when the operator chose no sound. */
export function soundAddress(config: Configuration, role: SoundRole): string {
  const path = CONFIGURED[role](config);
  if (!path) return "";
  // Another sound needs another address, or a page would go on with the one that it has loaded.
  return `/sounds/${role}?${createHash("sha256").update(path).digest("hex").slice(0, 8)}`;
}

export interface Sounds {
  /** The file behind a served address, if it is the address of a sound. */
  find(address: string): Promise<FoundFile | undefined>;
  /** Stores a copy of a file that the operator chose, and answers the path for the settings. */
  keep(file: unknown): Promise<HostAnswer<{ filePath: string }>>;
}

export function createSounds(
  programFolder: string,
  dataFolder: string,
  currentConfig: () => Configuration,
): Sounds {
  return {
    async find(address) {
      const role = ADDRESS.exec(address)?.[1] ?? "";
      if (!Object.hasOwn(CONFIGURED, role)) return undefined;
      const path = CONFIGURED[role as SoundRole](currentConfig());
      // Settings may come from a file that somebody else wrote: they reach these two folders and no other.
      if (!AUDIO.test(path)) return undefined;
      if (path.startsWith(INCLUDED)) return findFile(programFolder, path);
      return path.startsWith(CHOSEN) ? findFile(dataFolder, path) : undefined;
    },
    async keep(file) {
      // The operator closed the file dialog.
      if (!isSoundFile(file)) return { ok: false };
      if (!AUDIO.test(file.name)) return { ok: false, code: "sound.notAudio" };
      const data = Buffer.from(file.data, "base64");
      if (data.length > LARGEST_MEGABYTES * 1024 * 1024) {
        return { ok: false, code: "sound.tooLarge", params: { megabytes: LARGEST_MEGABYTES } };
      }
      // Two files of the same name stay apart, and the panel can still show the name that the operator knows.
      const folder = `${CHOSEN}${createHash("sha256").update(data).digest("hex").slice(0, 12)}`;
      const filePath = `${folder}/${safeName(file.name)}`;
      try {
        await mkdir(join(dataFolder, folder), { recursive: true });
        await writeFile(join(dataFolder, filePath), data);
      } catch (error) {
        await rm(join(dataFolder, filePath), { force: true });
        return { ok: false, code: "sound.notSaved", error: (error as Error).message };
      }
      return { ok: true, filePath };
    },
  };
}

function isSoundFile(file: unknown): file is SoundFile {
  const { name, data } = (file ?? {}) as Partial<SoundFile>;
  return typeof name === "string" && typeof data === "string";
}

function safeName(name: string): string {
  const kind = extname(name).toLowerCase();
  const stem = name.slice(0, -kind.length).replace(/[^\p{L}\p{N} ()_-]+/gu, " ");
  return `${stem.trim().slice(0, 80) || "sound"}${kind}`;
}
