// Lets plain Node.js run scripts that are written in TypeScript and import each other.
import { basename, resolve } from "node:path";
import { build } from "esbuild";

export async function bundleScript(script) {
  const name = basename(script, ".ts");
  const folder = resolve("dist/workshop");
  await bundleScripts({ [name]: script }, folder);
  return resolve(folder, `${name}.mjs`);
}

export async function bundleScripts(scripts, folder) {
  await build({
    entryPoints: scripts,
    outdir: folder,
    outExtension: { ".js": ".mjs" },
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    logLevel: "warning",
  });
}
