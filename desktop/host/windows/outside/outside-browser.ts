// The browser that draws outside pages: the operator's own Chrome, Edge or Chromium, unseen and with a profile apart.

import { type ChildProcess, spawn } from "node:child_process";
import { mkdir } from "node:fs/promises";
import type { Readable, Writable } from "node:stream";
import { LOOPBACK } from "../../server/server";
import { createDevTools, type DevTools } from "./devtools";
import { doorOf, type GuardedProxy, startGuardedProxy } from "./guarded-proxy";
import { homeAddressOf, isPublicHost } from "./public-address";

export interface RunningBrowser {
  devTools: DevTools;
  /** Pages that are to keep nothing, and see nothing that others kept. */
  privateContext(): Promise<string>;
}

export interface OutsideBrowserParts {
  program: string;
  profileFolder: string;
  /** Hosts with their ports that pages may reach although they are on this PC: tests have their pages there. */
  door?: readonly string[];
}

export interface OutsideBrowser {
  readonly isInstalled: boolean;
  /** The operator typed this address: it may be on this PC or in the home network. No other one there may. */
  letThrough(url: URL | undefined): void;
  /** Whether the address is outside, or the one that was let through. */
  mayOpen(url: URL): Promise<boolean>;
  /** Starts it when it does not run. */
  running(): Promise<RunningBrowser>;
  stop(): Promise<void>;
}

export const NO_OUTSIDE_BROWSER: OutsideBrowser = {
  isInstalled: false,
  letThrough() {},
  mayOpen: () => Promise.resolve(false),
  running: () => Promise.reject(new Error("There is no browser")),
  stop: () => Promise.resolve(),
};

const START_MS = 60_000;
const STOP_MS = 5_000;

export function createOutsideBrowser({
  program,
  profileFolder,
  door = [],
}: OutsideBrowserParts): OutsideBrowser {
  let started: Promise<RunningBrowser> | undefined;
  let child: ChildProcess | undefined;
  let proxy: GuardedProxy | undefined;
  const open = new Map(door.map((host) => [host, new URL(`http://${host}`).hostname]));
  let typed = { door: "", isKnown: Promise.resolve() };

  async function start(): Promise<RunningBrowser> {
    proxy ??= await startGuardedProxy(open);
    await mkdir(profileFolder, { recursive: true, mode: 0o700 });
    const places = [`--proxy-server=http://${LOOPBACK}:${proxy.port}`, `--user-data-dir=${profileFolder}`];
    const browser = spawn(program, [...ARGUMENTS, ...places], {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    });
    child = browser;
    browser.on("exit", () => {
      if (child === browser) started = undefined;
    });
    const failed = new Promise<never>((_, reject) => {
      browser.on("error", reject);
      setTimeout(() => reject(new Error("The browser did not start")), START_MS).unref();
    });
    const devTools = createDevTools(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
    await Promise.race([devTools.send("Browser.getVersion"), failed]);
    await Promise.all([restrict(devTools), closePopUps(devTools)]);
    let context: Promise<string> | undefined;
    return { devTools, privateContext: () => (context ??= openPrivateContext(devTools)) };
  }

  return {
    isInstalled: true,
    letThrough(url) {
      const now = url ? doorOf(url) : "";
      if (now === typed.door) return;
      if (!door.includes(typed.door)) open.delete(typed.door);
      // A name on the internet could lead home later: only where it leads now counts.
      const isKnown = url
        ? homeAddressOf(url.hostname).then((address) => {
            if (address !== undefined && typed.door === now) open.set(now, address);
          })
        : Promise.resolve();
      typed = { door: now, isKnown };
    },
    async mayOpen(url) {
      await typed.isKnown;
      return open.has(doorOf(url)) || isPublicHost(url.hostname);
    },
    running() {
      started ??= start().catch((error) => {
        started = undefined;
        child?.kill();
        throw error;
      });
      return started;
    },
    async stop() {
      const last = child;
      if (last && last.exitCode === null && last.signalCode === null) {
        const gone = new Promise((resolve) => last.once("exit", resolve));
        // Asked nicely it ends its own processes first, and keeps what the operator signed in to.
        const { devTools } = (await started?.catch(() => undefined)) ?? {};
        devTools?.send("Browser.close").catch(() => {});
        const patience = setTimeout(() => last.kill("SIGKILL"), devTools ? STOP_MS : 0);
        await gone;
        clearTimeout(patience);
      }
      proxy?.stop();
    },
  };
}

/** Nothing may be saved to this PC, and no camera, microphone or place be asked for. */
async function restrict(devTools: DevTools, context: { browserContextId?: string } = {}): Promise<void> {
  await Promise.all([
    devTools.send("Browser.setDownloadBehavior", { ...context, behavior: "deny" }),
    devTools.send("Browser.grantPermissions", { ...context, permissions: [] }),
  ]);
}

async function openPrivateContext(devTools: DevTools): Promise<string> {
  const { browserContextId } = await devTools.send("Target.createBrowserContext");
  await restrict(devTools, { browserContextId });
  return browserContextId;
}

async function closePopUps(devTools: DevTools): Promise<void> {
  devTools.listen(undefined, (method, { targetInfo }) => {
    const isPopUp = method === "Target.targetCreated" && targetInfo.openerId;
    if (isPopUp) devTools.send("Target.closeTarget", { targetId: targetInfo.targetId }).catch(() => {});
  });
  await devTools.send("Target.setDiscoverTargets", { discover: true });
}

const ARGUMENTS = [
  "--headless=new",
  "--remote-debugging-pipe",
  "--no-startup-window",
  // Names are looked up, and connections made, by the proxy alone; this PC is no exception from it.
  "--proxy-bypass-list=<-loopback>",
  "--disable-quic",
  "--force-webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--hide-scrollbars",
  "--mute-audio",
  "--password-store=basic",
  // Chromium's own fence does not work for the superuser, who should not stream anyway.
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
];
