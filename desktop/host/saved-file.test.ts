import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { disk } from "../../tests/support/failing-disk";
import { renameWhenFree, replaceFile } from "./saved-file";

vi.mock("node:fs/promises", async (original) => {
  const { failingPromises } = await import("../../tests/support/failing-disk");
  return failingPromises(await original());
});

const failure = (code: string) => Object.assign(new Error(code), { code });

test("a file that a virus scanner holds for a moment is renamed after that", async () => {
  const move = vi.fn().mockRejectedValueOnce(failure("EPERM")).mockRejectedValueOnce(failure("EBUSY"));
  await renameWhenFree("fresh", "old", move.mockResolvedValue(undefined));
  expect(move).toHaveBeenCalledTimes(3);
});

test("a full disk is told at once", async () => {
  const move = vi.fn().mockRejectedValue(failure("ENOSPC"));
  await expect(renameWhenFree("fresh", "old", move)).rejects.toThrow("ENOSPC");
  expect(move).toHaveBeenCalledOnce();
});

test("whoever can't write hears why, also when the drive is unplugged in the middle of it", async () => {
  disk.folder = mkdtempSync(join(tmpdir(), "tarvel-saved-"));
  disk.trouble = "full";
  disk.onStep = (name) => {
    if (name === "close") disk.trouble = "unplugged";
  };
  await expect(replaceFile(join(disk.folder, "settings.json"), "{}")).rejects.toThrow("ENOSPC");
  Object.assign(disk, { trouble: undefined, onStep: undefined });
  rmSync(disk.folder, { recursive: true });
});
