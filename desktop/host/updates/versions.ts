// Newer versions that Tarvel has loaded lie in its data folder, each in a folder named after it.

import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";

/** While a version comes or goes its files have this ending, and nothing of them is ever run. */
export const PARTIAL = ".partial";
/** Names the newest version that would not start on this PC. */
const REFUSED = "refused.txt";

const VERSION = /^\d{1,5}\.\d{1,5}\.\d{1,5}$/;

export function versionsFolder(dataFolder: string): string {
  return join(dataFolder, "versions");
}

export function isVersion(text: unknown): text is string {
  return typeof text === "string" && VERSION.test(text);
}

export function isNewer(version: string, other: string): boolean {
  const its = version.split(".").map(Number);
  const others = other.split(".").map(Number);
  const differing = its.findIndex((part, at) => part !== others[at]);
  return differing >= 0 && its[differing]! > others[differing]!;
}

/** The folder of the newest version on this PC. What the operator has unzipped since then counts as well. */
export function newestProgram(ownFolder: string, dataFolder: string): string {
  const { version: own, releases } = JSON.parse(readFileSync(join(ownFolder, "package.json"), "utf8"));
  // Whoever works on Tarvel runs what he works on.
  if (!releases) return ownFolder;
  const newest = loadedVersions(dataFolder).reduce(
    (best, version) => (isNewer(version, best) ? version : best),
    own,
  );
  return newest === own ? ownFolder : join(versionsFolder(dataFolder), newest);
}

/** For the one that runs, and for nobody else: another start must not take the files from a race on air. */
export function removeOtherVersions(program: string, dataFolder: string): void {
  for (const version of loadedVersions(dataFolder)) {
    const folder = join(versionsFolder(dataFolder), version);
    if (folder === program) continue;
    // All or nothing: Windows keeps what is in use, and the power may go.
    renameSync(folder, folder + PARTIAL);
    rmSync(folder + PARTIAL, { recursive: true, force: true, maxRetries: 3 });
  }
}

/** Some PCs forbid programs in the data folder. Loading it again would only end the same way. */
export function refuseVersion(program: string, dataFolder: string): void {
  writeFileSync(join(versionsFolder(dataFolder), REFUSED), basename(program));
}

export function isRefused(version: string, folder: string): boolean {
  const note = join(folder, REFUSED);
  return existsSync(note) && readFileSync(note, "utf8") === version;
}

function loadedVersions(dataFolder: string): string[] {
  const folder = versionsFolder(dataFolder);
  return existsSync(folder) ? readdirSync(folder).filter(isVersion) : [];
}
