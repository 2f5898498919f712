// What a double click on Windows runs. Tarvel itself has no window there: a console stops every program that writes to it for
// as long as somebody has text selected in it. This one stays until the control panel is there, or says why it can't be.

import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";

// This file is built into dist/.
const watcherFile = fileURLToPath(new URL("tarvel.mjs", import.meta.url));
const watcher = spawn(process.execPath, [watcherFile, ...process.argv.slice(2)], {
  detached: true,
  windowsHide: true,
  stdio: ["ignore", "pipe", "pipe", "ipc"],
});
watcher.stdout!.pipe(process.stdout);
watcher.stderr!.pipe(process.stderr);
watcher.on("message", () => process.exit(0));
watcher.on("close", (code) => process.exit(code ?? 1));
