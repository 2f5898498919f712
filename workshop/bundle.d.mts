import type { BuildOptions } from "esbuild";

/** Makes one file of a workshop script, whose path it returns. */
export function bundleScript(script: string): Promise<string>;
/** Makes a file of each in that folder, under the names that they have here. */
export function bundleScripts(scripts: Record<string, string>, folder: string): Promise<void>;
/** The script itself: a module, or one that anything in the page can use by its `globalName`. */
export function bundleForPage(source: BuildOptions): Promise<string>;
