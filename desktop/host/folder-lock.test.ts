import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { lockFolder } from "./folder-lock";

test("a folder belongs to one host at a time", async () => {
  const [folder, other] = [0, 1].map(() => mkdtempSync(join(tmpdir(), "tarvel-lock-"))) as [string, string];
  const unlock = await lockFolder(folder);
  await expect(lockFolder(folder)).rejects.toThrow("Another Tarvel is running");
  (await lockFolder(other))();
  unlock();
  (await lockFolder(folder))();
  for (const one of [folder, other]) rmSync(one, { recursive: true });
});
