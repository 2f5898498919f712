// The host's process: starts it, says where the control panel is, and stops it on Ctrl+C or when its watcher goes.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Arguments, readArguments } from "./arguments";
import { type Host, startHost } from "./host";
import { openInBrowser } from "./open-in-browser";
import { showRunningPanel } from "./running-host.mjs";
import { chooseSimulator, realSimulator } from "./simulator/choose-simulator";
import { BEAT_MS, readWatchedStart, tellWatcher } from "./watch/watched";
import { openNativeWindows } from "./windows/native-windows";
import { findBrowser } from "./windows/outside/find-browser.mjs";
import { createOutsideBrowser, NO_OUTSIDE_BROWSER } from "./windows/outside/outside-browser";
import { NO_WINDOWS } from "./windows/windows";

// This file is built into dist/.
const PROGRAM_FOLDER = fileURLToPath(new URL("..", import.meta.url));

/** The control panel still hears that its wish was granted. */
const ANSWERED_MS = 200;

const watched = readWatchedStart();

try {
  await run();
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

async function run(): Promise<void> {
  const given = readArguments();
  // Windows takes two seconds to say that nobody answers there.
  const mayRun = given.port > 0 && !watched?.isBack;
  if (mayRun && (await showRunningPanel(given.port))) {
    console.log("Tarvel is running already: its control panel opens.");
    return;
  }
  let stopping = false;
  let host = await openTarvel(given, quit);
  // A race is on air: a fault in one frame or one message must not take all the others with it.
  const faults = new Set<string>();
  process.on("uncaughtException", (error) => {
    if (!faults.has(error.message)) console.error(error);
    faults.add(error.message);
  });

  function quit(): void {
    if (!stopping) setTimeout(stop, ANSWERED_MS);
  }
  function stop(): void {
    stopping = true;
    host.stop().then(
      () => process.exit(0),
      (error: Error) => {
        log(error.message);
        process.exit(1);
      },
    );
  }
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    process.on(signal, () => {
      // A second Ctrl+C means now.
      if (stopping) process.exit(1);
      stop();
    });
  }
  // Ctrl+C reaches both, and the watcher says it once more.
  for (const word of ["message", "disconnect"] as const) process.on(word, () => stopping || stop());
  tellWatcher({ isReady: true });
  setInterval(() => tellWatcher({ isAlive: true }), BEAT_MS).unref();

  if (given.at === undefined && given.track === undefined) return;
  await realSimulator();
  if (stopping) return;
  log("The simulator is here: its cars take the place of the simulated ones.");
  // Streaming software goes on with the addresses that it has.
  const port = Number(new URL(host.panelAddress).port);
  await host.stop();
  host = await openTarvel({ ...given, port, at: undefined, track: undefined }, quit);
}

/** Pages and files have a say in it, and must neither add lines nor move the cursor. */
function log(line: string): void {
  console.error(line.replace(/\p{Cc}+/gu, " "));
}

async function openTarvel({ port, data, at, track, headless }: Arguments, quit: () => void): Promise<Host> {
  const browser = findBrowser();
  const { version, releases } = JSON.parse(readFileSync(join(PROGRAM_FOLDER, "package.json"), "utf8"));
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
    panelToken: watched?.panelToken,
    opensPanel: watched?.opensPanel,
    quit,
    onPanel: (isPanelOpen) => tellWatcher({ isPanelOpen }),
    version,
    releases,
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
  // A panel in the browser finds the host again by itself.
  if (!headless && !windows.areAvailable && watched?.opensPanel !== false) {
    openInBrowser(host.panelAddress);
    tellWatcher({ isPanelOpen: false });
  }
  return host;
}
