import { spawn } from "node:child_process";

/** Hands a web address to the system's own browser. Never a text that somebody else made up: see to that first. */
export function openInBrowser(address: string): void {
  const [command, ...args] =
    process.platform === "win32"
      ? ["rundll32", "url.dll,FileProtocolHandler", address]
      : [process.platform === "darwin" ? "open" : "xdg-open", address];
  // The address stands on the screen already, so a machine without a browser needs no word about it.
  spawn(command!, args, { stdio: "ignore", detached: true })
    .on("error", () => {})
    .unref();
}
