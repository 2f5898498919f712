// Tarvel with a simulator that counts as the real one, which only Windows has: graphics show over a game, and over nothing else.

import { mkdtempSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { startHost } from "../../desktop/host/host";
import { createSimulatedWeekend } from "../../desktop/host/simulator/simulated-weekend";
import { openNativeWindows } from "../../desktop/host/windows/native-windows";

// This file is built into dist/.
const programFolder = fileURLToPath(new URL("..", import.meta.url));
const dataFolder = mkdtempSync("/tmp/tarvel-");
const log = (line: string) => console.error(line);
const { panelAddress } = await startHost({
  port: 0,
  simulator: Object.assign(createSimulatedWeekend({ at: "race+900" }), { seasonBefore: undefined }),
  windows: await openNativeWindows({
    programFile: join(programFolder, "dist", "windows.mjs"),
    dataFolder: join(dataFolder, "windows"),
    log,
  }),
  programFolder,
  dataFolder,
  version: "",
  log,
});
console.log(panelAddress);
