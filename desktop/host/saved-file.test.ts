import { expect, test, vi } from "vitest";
import { renameWhenFree } from "./saved-file";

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
