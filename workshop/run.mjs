// Runs one of the workshop's TypeScript files: node workshop/run.mjs workshop/shots.ts [its own arguments]
import { pathToFileURL } from "node:url";
import { installPackages } from "./setup.mjs";

installPackages();
const { build } = await import("./build.mjs");
const { bundleScript } = await import("./bundle.mjs");
await build();
const [script, ...rest] = process.argv.slice(2);
const bundle = await bundleScript(script);
process.argv.splice(1, process.argv.length, bundle, ...rest);
await import(pathToFileURL(bundle).href);
