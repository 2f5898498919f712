import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openNativeWindows } from "./native-windows";

function open(program: string) {
  const folder = mkdtempSync(join(tmpdir(), "tarvel-windows-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const programFile = join(folder, "program.cjs");
  writeFileSync(programFile, program);
  const lines: string[] = [];
  const opened = openNativeWindows({ programFile, dataFolder: folder, log: (line) => lines.push(line) });
  return { lines, opened };
}

test.each([
  ["says why", 'process.send({ unavailable: "no desktop" }); process.disconnect();', "no desktop"],
  ["falls over", 'console.error("Failed to open a display"); process.exit(101);', "Failed to open a display"],
])("there are no windows, and one line says so, when their process %s", async (_, program, reason) => {
  const { lines, opened } = open(program);
  const windows = await opened;
  expect(windows.areAvailable).toBe(false);
  expect(windows.fault).toBe(reason);
  expect(lines).toEqual([expect.stringContaining(reason)]);
});

test("windows that are gone for good count as gone: the control panel opens in the browser from then on", async () => {
  const windows = await open("process.send({ displays: [] }); setTimeout(process.exit, 200, 1);").opened;
  expect(windows.areAvailable).toBe(true);
  await new Promise((gone) => windows.onGone(gone));
  expect(windows.areAvailable).toBe(false);
});
