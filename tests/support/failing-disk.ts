// A disk on which everything goes wrong that can: below the host's own modules, in one folder, and only for as long as a test says.

import type fs from "node:fs";
import type promises from "node:fs/promises";
import type { FileHandle } from "node:fs/promises";

export const TROUBLES = ["full", "readOnly", "held", "unplugged", "slow"] as const;
/** One that hangs answers nobody until that is over. */
export type Trouble = (typeof TROUBLES)[number] | "hung";

interface Disk {
  folder: string;
  trouble?: Trouble | undefined;
  /** How often the drive was plugged in: files that were open before stay dead. */
  pluggedIn: number;
  /** Between 0 and 1. */
  random(): number;
  /** Hears of each step before it is taken, also within a file that is open. */
  onStep?: ((name: string) => void) | undefined;
  /** Steps that aren't over yet. */
  running: number;
}

/** The modules are mocked before a test can hand them anything. */
export const disk: Disk = { folder: "none", pluggedIn: 0, random: () => 0, running: 0 };

/** A slow disk takes up to so long for everything, by the host's clock. */
const SLOW_MS = 2000;

function failure(code: string): Error {
  return Object.assign(new Error(`${code}: as a disk says it`), { code });
}

async function takeStep<Result>(name: string, act: () => Promise<Result>): Promise<Result> {
  disk.running++;
  try {
    disk.onStep?.(name);
    return await act();
  } finally {
    disk.running--;
  }
}

async function answer(): Promise<void> {
  if (disk.trouble === "slow") await new Promise((resolve) => setTimeout(resolve, disk.random() * SLOW_MS));
  while (disk.trouble === "hung") await new Promise((resolve) => setTimeout(resolve, SLOW_MS));
}

function isOnDisk(path: unknown): boolean {
  return typeof path === "string" && path.startsWith(disk.folder);
}

export function failingPromises(real: typeof promises): typeof promises {
  const exists = (path: string) =>
    real.access(path).then(
      () => true,
      () => false,
    );

  async function check(name: string, [path, how]: unknown[]): Promise<void> {
    await answer();
    if (disk.trouble === "unplugged") throw failure("EIO");
    // Another program looks into one file or another.
    if (disk.trouble === "held" && ["open", "readFile", "rename", "rm"].includes(name)) {
      if (disk.random() < 0.7 && (await exists(path as string))) throw failure("EBUSY");
    }
    if (disk.trouble === "readOnly" && (await isChange(name, path as string, how))) throw failure("EROFS");
  }

  async function isChange(name: string, path: string, how: unknown): Promise<boolean> {
    if (name === "open") return how !== "r";
    if (name === "access") return how === real.constants.W_OK;
    // A folder that is there needs no change, and neither does a file that isn't.
    if (name === "mkdir") return !(await exists(path));
    return ["rename", "rm"].includes(name) && exists(path);
  }

  const failing = Object.entries(real).map(([name, act]) => {
    if (typeof act !== "function") return [name, act];
    return [
      name,
      async (...given: unknown[]) => {
        if (!given.some(isOnDisk)) return (act as (...given: unknown[]) => unknown)(...given);
        return takeStep(name, async () => {
          await check(name, given);
          const result = await (act as (...given: unknown[]) => unknown)(...given);
          return name === "open" ? failingHandle(result as FileHandle) : result;
        });
      },
    ];
  });
  return Object.fromEntries(failing);
}

function failingHandle(handle: FileHandle): FileHandle {
  const { pluggedIn } = disk;
  async function check(name: string): Promise<void> {
    if (name === "close") return;
    await answer();
    if (disk.trouble === "unplugged" || disk.pluggedIn !== pluggedIn) throw failure("EIO");
    const isWrite = ["write", "writeFile", "truncate"].includes(name);
    if (isWrite && disk.trouble === "readOnly") throw failure("EROFS");
    if (isWrite && name !== "truncate" && disk.trouble === "full") throw failure("ENOSPC");
  }
  return new Proxy(handle, {
    get(target, name: keyof FileHandle) {
      const value = target[name];
      if (typeof value !== "function") return value;
      return (...given: unknown[]) =>
        takeStep(String(name), async () => {
          await check(String(name));
          return (value as (...given: unknown[]) => unknown).apply(target, given);
        });
    },
  });
}

/** These hold up whoever calls them, so no host that is on air may need them of a slow disk. */
export const waited: string[] = [];

export function failingSync(real: typeof fs): typeof fs {
  const failing = (["existsSync", "readFileSync", "statSync"] as const).map((name) => [
    name,
    (...given: unknown[]) => {
      if (isOnDisk(given[0])) {
        if (disk.trouble === "slow" || disk.trouble === "hung") waited.push(`${name} ${given[0]}`);
        if (disk.trouble === "unplugged") throw failure("EIO");
        if (disk.trouble === "held" && disk.random() < 0.7) throw failure("EBUSY");
      }
      return (real[name] as (...given: unknown[]) => unknown)(...given);
    },
  ]);
  return { ...real, ...Object.fromEntries(failing) };
}
