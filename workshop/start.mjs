import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { showRunningPanel } from "../desktop/host/running-host.mjs";
import { installPackages, root } from "./setup.mjs";

const USUAL_PORT = 8186;

// Building takes away the files that a running Tarvel serves.
const port = /(?:^| )--port[= ](\d+)/.exec(process.argv.slice(2).join(" "))?.[1] ?? USUAL_PORT;
if (await showRunningPanel(Number(port))) {
  console.log("Tarvel is running already: its control panel opens.");
  process.exit(0);
}
installPackages({ withTools: false });
const { build } = await import("./build.mjs");
await build();
await import(pathToFileURL(join(root, "dist", "tarvel.mjs")).href);
