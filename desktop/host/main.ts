// The program's command line: starts the host, says where the control panel is, and stops it on Ctrl+C.

import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { DEFAULT_PORT } from "../../contract/feed";
import { type Host, startHost } from "./host";
import { openInBrowser } from "./open-in-browser";
import { showRunningPanel } from "./running-host.mjs";
import { chooseSimulator, realSimulator } from "./simulator/choose-simulator";
import { openNativeWindows } from "./windows/native-windows";
import { findBrowser } from "./windows/outside/find-browser.mjs";
import { createOutsideBrowser, NO_OUTSIDE_BROWSER } from "./windows/outside/outside-browser";
import { NO_WINDOWS } from "./windows/windows";

// This file is built into dist/.
const PROGRAM_FOLDER = fileURLToPath(new URL("..", import.meta.url));

const USAGE = `npm start -- [--port N] [--data DIR] [--at race+1200] [--track 523] [--headless]

  --port N      the local port, ${DEFAULT_PORT} unless given; 0 takes any free one
  --data DIR    where settings, sounds and recorded races are kept
  --at WHEN     shows the simulated weekend from here on: practice, qualify or race, and seconds into it;
                "recording" opens all of it as a saved replay
  --track ID    lets it take place on another circuit: 523 is Spa, 249 the Nordschleife, and each file in
                public/data/tracks has the name of its id
  --headless    open neither the control panel nor windows over the game`;

try {
  await run();
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

async function run(): Promise<void> {
  const given = readArguments();
  if (given.port > 0 && (await showRunningPanel(given.port))) {
    console.log("Tarvel is running already: its control panel opens.");
    return;
  }
  let host = await openTarvel(given);
  // A race is on air: a fault in one frame or one message must not take all the others with it.
  const faults = new Set<string>();
  process.on("uncaughtException", (error) => {
    if (!faults.has(error.message)) console.error(error);
    faults.add(error.message);
  });

  let stopping = false;
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      // A second Ctrl+C means now.
      if (stopping) process.exit(1);
      stopping = true;
      host.stop().then(
        () => process.exit(0),
        (error: Error) => {
          log(error.message);
          process.exit(1);
        },
      );
    });
  }

  if (given.at === undefined && given.track === undefined) return;
  await realSimulator();
  if (stopping) return;
  log("The simulator is here: its cars take the place of the simulated ones.");
  // Streaming software goes on with the addresses that it has.
  const port = Number(new URL(host.panelAddress).port);
  await host.stop();
  host = await openTarvel({ ...given, port, at: undefined, track: undefined });
}

/** Pages and files have a say in it, and must neither add lines nor move the cursor. */
function log(line: string): void {
  console.error(line.replace(/\p{Cc}+/gu, " "));
}

async function openTarvel({ port, data, at, track, headless }: Arguments): Promise<Host> {
  const browser = findBrowser();
  let panelAddress = "";
  const windows = headless
    ? NO_WINDOWS
    : await openNativeWindows({
        programFile: join(PROGRAM_FOLDER, "dist", "windows.mjs"),
        dataFolder: join(data, "windows"),
        log,
        onGone: () => panelAddress && openInBrowser(panelAddress),
      });
  const host = await startHost({
    port,
    windows,
    simulator: await chooseSimulator({ at, track, programFolder: PROGRAM_FOLDER }, log),
    outsideBrowser: browser
      ? createOutsideBrowser({ program: browser, profileFolder: join(data, "outside-pages") })
      : NO_OUTSIDE_BROWSER,
    programFolder: PROGRAM_FOLDER,
    dataFolder: data,
    version: JSON.parse(readFileSync(join(PROGRAM_FOLDER, "package.json"), "utf8")).version,
    log,
  }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "EADDRINUSE") {
      throw new Error(
        `Port ${port} is in use: stop the program that has it, or choose another port with --port.`,
      );
    }
    throw error;
  });
  panelAddress = host.panelAddress;
  console.log(`Tarvel's control panel: ${host.panelAddress}`);
  if (!headless && !windows.areAvailable) openInBrowser(host.panelAddress);
  return host;
}

type Arguments = ReturnType<typeof readArguments>;

function readArguments() {
  const { values } = parseArgs({
    options: {
      port: { type: "string", default: String(DEFAULT_PORT) },
      data: { type: "string", default: userDataFolder() },
      at: { type: "string" },
      track: { type: "string" },
      headless: { type: "boolean", default: false },
      help: { type: "boolean", default: false },
    },
  });
  if (values.help) {
    console.log(USAGE);
    process.exit(0);
  }
  const port = Number(values.port);
  if (!/^\d+$/.test(values.port) || port > 65535)
    throw new Error(`--port takes a number up to 65535, not "${values.port}".`);
  const track = values.track === undefined ? undefined : Number(values.track);
  if (Number.isNaN(track)) throw new Error(`--track takes a track id such as 523, not "${values.track}".`);
  return { ...values, port, track, data: resolve(values.data) };
}

function userDataFolder(): string {
  if (process.platform === "win32") return join(process.env.APPDATA ?? homedir(), "Tarvel");
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Tarvel");
  return join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "tarvel");
}
