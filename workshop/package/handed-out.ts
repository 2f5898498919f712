// Copies that run load a newer version by its number alone, so no two of them may share one. Each that people get has a tag.

import { spawnSync } from "node:child_process";

/** The tag of that version is there, and stands for other files than these. */
export function isHandedOut(version: string, folder: string): boolean {
  const git = (...given: string[]) => spawnSync("git", given, { cwd: folder, stdio: "ignore" }).status;
  const tag = `refs/tags/v${version}`;
  return git("rev-parse", "--verify", "--quiet", tag) === 0 && git("diff", "--quiet", tag) !== 0;
}
