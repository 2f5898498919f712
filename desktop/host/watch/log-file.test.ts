import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openLogFile } from "./log-file";

test("a log file keeps the last that happened, and never grows beyond its bounds", () => {
  const folder = mkdtempSync(join(tmpdir(), "tarvel-log-"));
  const path = join(folder, "tarvel.log");
  // As after many starts.
  for (let lap = 0; lap < 1000; lap++) openLogFile(path, 2000)(`lap ${lap}`);
  const sizes = readdirSync(folder).map((name) => statSync(join(folder, name)).size);
  expect(sizes).toHaveLength(2);
  expect(Math.max(...sizes)).toBeLessThanOrEqual(2000);
  expect(readFileSync(path, "utf8")).toMatch(/^\d{4}-.* lap 999\n$/m);
  rmSync(folder, { recursive: true });
});
