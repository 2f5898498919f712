// Packages with a binary part, which does not exist for every system. Where it is missing npm leaves the whole package
// out, types included, so what the host uses of them is described here.

import { existsSync } from "node:fs";
import { join } from "node:path";
import type { PanelText } from "../../contract/panel-text";

interface Packages {
  koffi: {
    default: { load(library: string): { func(definition: string): (...given: unknown[]) => unknown } };
  };
  "uiohook-napi": {
    default: {
      UiohookKey: Record<string, number>;
      uIOhook: {
        on(event: "keydown" | "keyup", listener: (key: { keycode: number }) => void): void;
        start(): void;
      };
    };
  };
  "node-hid": {
    default: {
      devicesAsync(): Promise<HidDevice[]>;
      HIDAsync: { open(path: string): Promise<OpenedHidDevice> };
    };
  };
}

interface HidDevice {
  vendorId: number;
  productId: number;
  path?: string;
  product?: string;
  usagePage?: number;
  usage?: number;
}

interface OpenedHidDevice {
  on(event: "data", listener: (report: Uint8Array) => void): void;
  on(event: "error", listener: () => void): void;
  close(): Promise<void>;
}

/**
 * For whoever has lost one of them. Their own advice is for people who build programs, and may destroy this one. The text is
 * the operator's, under "server.".
 */
export const INCOMPLETE: PanelText = Object.freeze({ code: "incomplete" });

/** npm leaves the window library out of older ones. */
const OLDEST_NODE_WITH_WINDOWS = 24;

/** The windows stand on a library of Microsoft's that not every PC has. */
const RUNTIME = ["vcruntime140.dll", "vcruntime140_1.dll"];

/** Why the window library can't be loaded, and what helps. Its own words for other faults. */
export function whyNoWindows(
  error: NodeJS.ErrnoException,
  { platform, version }: Pick<NodeJS.Process, "platform" | "version"> = process,
  isOnSystem = (file: string) => existsSync(join(process.env.SystemRoot ?? "", "System32", file)),
): PanelText | string {
  const isMissing = error.code === "ERR_MODULE_NOT_FOUND";
  if (isMissing && Number.parseInt(version.slice(1), 10) < OLDEST_NODE_WITH_WINDOWS) {
    return { code: "windows.needsNode", params: { version } };
  }
  // Some gaming PCs were stripped of it, which only shows with the first page.
  if (platform === "win32" && /webview2/i.test(error.message)) return { code: "windows.needsWebEngine" };
  if (platform !== "win32" || !(isMissing || isFaultOfLoading(error))) return error.message.split("\n")[0]!;
  return RUNTIME.every(isOnSystem) ? INCOMPLETE : { code: "windows.needsRuntime" };
}

/** Packages try several places, and tell of the last one. */
function isFaultOfLoading(error: unknown): boolean {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const { code = "" } = cause as NodeJS.ErrnoException;
    if (["ERR_DLOPEN_FAILED", "MODULE_NOT_FOUND"].includes(code)) return true;
  }
  return false;
}

/** Throws where the package is not there, or not whole. */
export async function loadPackage<Name extends keyof Packages>(name: Name): Promise<Packages[Name]> {
  try {
    return await import(name);
  } catch (cause) {
    // Some tell of it in words alone.
    throw Object.assign(new Error(`${name} can't be loaded: ${(cause as Error).message}`), {
      code: "MODULE_NOT_FOUND",
      cause,
    });
  }
}
