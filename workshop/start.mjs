import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { installPackages, root } from "./setup.mjs";

installPackages();
const { build } = await import("./build.mjs");
await build();
await import(pathToFileURL(join(root, "dist", "host.mjs")).href);
