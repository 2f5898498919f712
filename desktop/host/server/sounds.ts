// The sounds that graphics play. Pages ask for them by their role, so no path of this machine ever leaves the host.

import { createHash, randomUUID } from "node:crypto";
import { createWriteStream } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { extname, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { HostAnswer, SoundFile } from "../../../contract/bridge";
import { type Configuration, INCLUDED_SOUNDS } from "../../../contract/configuration";
import { refuse } from "../refusal";
import { renameWhenFree } from "../saved-file";
import { type FoundFile, findFile } from "./static-files";

interface Choice {
  chosen(config: Configuration): string;
  /** Whoever switches the sound on hears this one, until he chooses another, and whenever that is gone. */
  included: string;
  /** It is switched on from the beginning, and nobody is to have music in his stream that he knows nothing of. */
  isSilentAtFirst?: boolean;
}

const ROLES = {
  intro: {
    chosen: ({ intro }) => intro.musicPath,
    included: INCLUDED_SOUNDS.intro,
    isSilentAtFirst: true,
  },
  replay: { chosen: ({ replay }) => replay.audioPath, included: INCLUDED_SOUNDS.transition },
  highlights: { chosen: ({ highlights }) => highlights.audioPath, included: "" },
  miniclip: { chosen: ({ highlights }) => highlights.miniclip.audioPath, included: INCLUDED_SOUNDS.reel },
  dynamic: { chosen: ({ highlights }) => highlights.dynamic.audioPath, included: INCLUDED_SOUNDS.reel },
} satisfies Record<string, Choice>;
export type SoundRole = keyof typeof ROLES;

const ADDRESS = /^\/sounds\/(\w+)$/;
const AUDIO = /\.(mp3|m4a|aac|wav|ogg|oga|opus|flac)$/i;
/** The sounds that come with the program. */
const INCLUDED = "assets/audio/";
const CHOSEN = "media/";
const LARGEST_MEGABYTES = 50;

/** The address under which pages play the sound of this role, or none when the operator chose no sound. */
export function soundAddress(config: Configuration, role: SoundRole): string {
  const path = pathOf(config, role);
  if (!path) return "";
  // Another sound needs another address, or a page would go on with the one that it has loaded.
  return `/sounds/${role}?${createHash("sha256").update(path).digest("hex").slice(0, 8)}`;
}

function pathOf(config: Configuration, role: SoundRole): string {
  const { chosen, included, isSilentAtFirst }: Choice = ROLES[role];
  return chosen(config) || (isSilentAtFirst ? "" : included);
}

export interface Sounds {
  /** The file behind a served address, if it is the address of a sound. */
  find(address: string): Promise<FoundFile | undefined>;
  /** The paths in these settings behind which there is no sound. */
  missingIn(config: Configuration): Promise<string[]>;
  /** Stores a copy of a file that the operator chose, and answers the path for the settings. */
  receive(name: string, body: Readable): Promise<HostAnswer<{ filePath: string }>>;
  /** Answers the path again if such a copy is there. */
  choose(file: unknown): Promise<HostAnswer<{ filePath: string }>>;
}

export function createSounds(
  programFolder: string,
  dataFolder: string,
  currentConfig: () => Configuration,
  /** A page has asked for a sound that is no longer there. */
  onGone: () => void,
): Sounds {
  /** Settings may come from a file that somebody else wrote: they reach these two folders and no other. */
  async function fileAt(path: string): Promise<FoundFile | undefined> {
    if (!AUDIO.test(path)) return undefined;
    if (path.startsWith(INCLUDED)) return findFile(programFolder, path);
    return path.startsWith(CHOSEN) ? findFile(dataFolder, path) : undefined;
  }

  return {
    async find(address) {
      const role = ADDRESS.exec(address)?.[1] ?? "";
      if (!isRole(role)) return undefined;
      const path = pathOf(currentConfig(), role);
      if (!path) return undefined;
      const chosen = await fileAt(path);
      if (!chosen) onGone();
      return chosen ?? fileAt(ROLES[role].included);
    },
    async missingIn(config) {
      const paths = new Set(Object.values(ROLES).map(({ chosen }) => chosen(config)));
      const files = await Promise.all([...paths].map(fileAt));
      return [...paths].filter((path, at) => path !== "" && !files[at]);
    },
    async receive(name, body) {
      const limit = LARGEST_MEGABYTES * 1024 * 1024;
      const arriving = join(dataFolder, CHOSEN, `${randomUUID()}.new`);
      const hash = createHash("sha256");
      let bytes = 0;
      // What is too much is read all the same: a browser hears no answer before it has said everything.
      async function* upToLimit(chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          bytes += chunk.length;
          if (bytes > limit) continue;
          hash.update(chunk);
          yield chunk;
        }
      }
      try {
        await mkdir(join(dataFolder, CHOSEN), { recursive: true });
        await pipeline(body, upToLimit, createWriteStream(arriving));
        if (!AUDIO.test(name)) return refuse("sound.notAudio");
        if (bytes > limit) return refuse("sound.tooLarge", { megabytes: LARGEST_MEGABYTES });
        // Two files of the same name stay apart, and the panel can still show the name that the operator knows.
        const folder = `${CHOSEN}${hash.digest("hex").slice(0, 12)}`;
        const filePath = `${folder}/${safeName(name)}`;
        await mkdir(join(dataFolder, folder), { recursive: true });
        await renameWhenFree(arriving, join(dataFolder, filePath));
        return { ok: true, filePath };
      } catch (error) {
        return { ok: false, code: "sound.notSaved", error: (error as Error).message };
      } finally {
        await rm(arriving, { force: true });
      }
    },
    async choose(file) {
      const { filePath } = (file ?? {}) as Partial<SoundFile>;
      const isKept = typeof filePath === "string" && filePath.startsWith(CHOSEN) && AUDIO.test(filePath);
      const isThere = isKept && (await findFile(dataFolder, filePath));
      return isThere ? { ok: true, filePath } : refuse("config.invalidValue");
    },
  };
}

function isRole(name: string): name is SoundRole {
  return Object.hasOwn(ROLES, name);
}

function safeName(name: string): string {
  const kind = extname(name).toLowerCase();
  const stem = name.slice(0, -kind.length).replace(/[^\p{L}\p{N} ()_-]+/gu, " ");
  return `${stem.trim().slice(0, 80) || "sound"}${kind}`;
}
