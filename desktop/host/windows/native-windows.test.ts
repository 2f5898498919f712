import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openNativeWindows } from "./native-windows";

test.each([
  ["says why", 'process.send({ unavailable: "no desktop" }); process.disconnect();', "no desktop"],
  ["falls over", 'console.error("Failed to open a display"); process.exit(101);', "Failed to open a display"],
])("there are no windows, and one line says so, when their process %s", async (_, program, reason) => {
  const folder = mkdtempSync(join(tmpdir(), "tarvel-windows-"));
  const programFile = join(folder, "program.cjs");
  writeFileSync(programFile, program);
  const lines: string[] = [];
  const windows = await openNativeWindows({
    programFile,
    dataFolder: folder,
    log: (line) => lines.push(line),
  });
  rmSync(folder, { recursive: true });
  expect(windows.areAvailable).toBe(false);
  expect(windows.fault).toBe(reason);
  expect(lines).toEqual([expect.stringContaining(reason)]);
});
