// What a host writes down of the race, for the one that follows when it is killed. It does so every few seconds: here, when asked.

import { vi } from "vitest";

/** By this it knows how long ago that was. The PC is on since the morning, wherever the test runs. */
vi.mock("node:os", async (original) => ({
  ...(await original<typeof import("node:os")>()),
  uptime: () => 43_200,
}));

/** Hosts that wait until it is time to write. */
const { waiting, listeners } = vi.hoisted(() => ({
  waiting: [] as (() => void)[],
  listeners: [] as (() => void)[],
}));

vi.mock("node:timers/promises", async (original) => ({
  ...(await original<typeof import("node:timers/promises")>()),
  setTimeout: () =>
    new Promise<void>((resolve) => {
      waiting.push(resolve);
      for (const listener of listeners.splice(0)) listener();
    }),
}));

/** Resolves once all of it is on the disk. */
export async function writeDown(): Promise<void> {
  if (waiting.length === 0) return;
  const isWritten = new Promise<void>((resolve) => listeners.push(resolve));
  for (const goOn of waiting.splice(0)) goOn();
  await isWritten;
}

/** All that the host is writing at this moment. */
const saves = new Set<Promise<void>>();

vi.mock("../../desktop/host/saved-file", async (original) => {
  const real = await original<typeof import("../../desktop/host/saved-file")>();
  return {
    ...real,
    createSavedFile(...given: Parameters<typeof real.createSavedFile>) {
      const file = real.createSavedFile(...given);
      const save = () => {
        const saved = file.save().finally(() => saves.delete(saved));
        saves.add(saved);
        return saved;
      };
      return { ...file, save };
    },
  };
});

/** On air that takes less time than there is between two frames here. */
export async function isSaved(): Promise<void> {
  await Promise.all(saves);
}
