// Runs one of the workshop's TypeScript files: node workshop/run.mjs workshop/shots.ts [its own arguments]
import { mkdirSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { installPackages, root } from "./setup.mjs";

installPackages();
const { build: buildAll } = await import("./build.mjs");
await buildAll();
const { build } = await import("esbuild");
const [script, ...rest] = process.argv.slice(2);
const outfile = join(root, "dist", "workshop", `${basename(script, ".ts")}.mjs`);
mkdirSync(join(root, "dist", "workshop"), { recursive: true });
await build({
  entryPoints: [resolve(script)],
  outfile,
  bundle: true,
  platform: "node",
  format: "esm",
  packages: "external",
  logLevel: "warning",
});
process.argv.splice(1, process.argv.length, outfile, ...rest);
await import(pathToFileURL(outfile).href);
