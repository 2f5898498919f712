// Makes one script of several that are written in TypeScript and import each other, for plain Node.js or for a page.
import { basename, resolve } from "node:path";
import { build } from "esbuild";

export async function bundleScript(script) {
  const name = basename(script, ".ts");
  const folder = resolve("dist/workshop");
  // What they look for beside themselves lies here, and not beside the bundle.
  const define = { "import.meta.url": JSON.stringify(import.meta.url) };
  await bundleScripts({ [name]: script }, folder, { define });
  return resolve(folder, `${name}.mjs`);
}

export async function bundleScripts(scripts, folder, more = {}) {
  await build({
    entryPoints: scripts,
    outdir: folder,
    outExtension: { ".js": ".mjs" },
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    logLevel: "warning",
    ...more,
  });
}

export async function bundleForPage(source) {
  const { outputFiles } = await build({
    bundle: true,
    format: source.globalName ? "iife" : "esm",
    logLevel: "warning",
    write: false,
    ...source,
  });
  return outputFiles[0].text;
}
