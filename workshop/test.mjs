// One command from a bare machine to a verdict: packages, browser, types, style, build, every test.
import { installBrowser, installPackages, run } from "./setup.mjs";

installPackages();
process.env.TARVEL_BROWSER = installBrowser();
const { build } = await import("./build.mjs");
await build();

const only = process.argv.slice(2);
const steps = [
  ["npx", ["tsc", "--noEmit"]],
  // The host has no document, and pages have no Node: what both use needs neither.
  ...["desktop/host", "desktop/ui", "public"].map((room) => ["npx", ["tsc", "--noEmit", "-p", room]]),
  ["npx", ["biome", "check", "."]],
  ["npx", ["vitest", "run", ...only]],
];
for (const [command, args] of steps) {
  const status = run(command, args);
  if (status !== 0) process.exit(status);
}
