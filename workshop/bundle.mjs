import { basename, resolve } from "node:path";
import { build } from "esbuild";

export async function bundleScript(script) {
  const outfile = resolve(`dist/workshop/${basename(script, ".ts")}.mjs`);
  await build({
    entryPoints: [script],
    outfile,
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    logLevel: "warning",
  });
  return outfile;
}
