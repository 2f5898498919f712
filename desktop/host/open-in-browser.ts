import { spawn } from "node:child_process";

/** Hands a web address to the system's own browser. Anything else may be a file or a program: it stays closed, and the answer is false. */
export function openInBrowser(wanted: unknown): boolean {
  const address = webAddress(wanted)?.href;
  if (!address) return false;
  const [command, ...args] =
    process.platform === "win32"
      ? ["rundll32", "url.dll,FileProtocolHandler", address]
      : [process.platform === "darwin" ? "open" : "xdg-open", address];
  // The address stands on the screen already, so a machine without a browser needs no word about it.
  spawn(command!, args, { stdio: "ignore", detached: true })
    .on("error", () => {})
    .unref();
  return true;
}

function webAddress(value: unknown): URL | undefined {
  if (typeof value !== "string" || !URL.canParse(value)) return undefined;
  const url = new URL(value);
  return ["http:", "https:"].includes(url.protocol) ? url : undefined;
}
