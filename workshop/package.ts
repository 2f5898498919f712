// Tarvel for people who have never seen a command line: npm run package makes one folder for Windows, and of it a zip and an
// installer. It needs nothing else there and keeps the settings outside, so that a newer one takes over.

import { createHash, sign } from "node:crypto";
import { readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { NOTICE, type Release, SIGNATURE_ENDING } from "../desktop/host/updates/updater";
import { layPackage } from "./package/folder";
import { isHandedOut } from "./package/handed-out";
import { kindsOf } from "./package/licences";
import { writeInstaller } from "./package/programs";
import { needCommand, root, run } from "./setup.mjs";

const LIMIT_MB = 120;

const { version, releases } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
const output = join(root, "package");
const folder = join(output, "Tarvel");
const zip = join(output, `Tarvel-${version}-windows.zip`);
const installer = join(output, `Tarvel-${version}-setup.exe`);

const isOldNumber = isHandedOut(version, root);
const advice = `Somebody may have another Tarvel ${version} already, which would never load this one. "npm version patch" makes the next.`;
if (releases && isOldNumber) throw new Error(advice);

rmSync(output, { recursive: true, force: true });
const parts = layPackage(folder, version);
needCommand("zip");
if (run("zip", ["-qr9", zip, "Tarvel"], { cwd: output }) !== 0) process.exit(1);
writeInstaller(installer, version, folder);
if (releases) writeRelease();
for (const file of [zip, installer]) {
  const megabytes = statSync(file).size / 1e6;
  console.log(`${file}: ${megabytes.toFixed(0)} MB`);
  if (megabytes > LIMIT_MB) throw new Error(`That is more than ${LIMIT_MB} MB.`);
}
console.log("It has parts of others, with their licences:");
for (const part of parts) console.log(`  ${`${part.name} ${part.version}`.padEnd(42)} ${kindsOf(part)}`);
if (isOldNumber) console.warn(advice);

/** What running Tarvels look for at the address in package.json: put these three files there. */
function writeRelease(): void {
  const key = process.env.TARVEL_RELEASE_KEY;
  if (!key) throw new Error("Name the file with the private key for releases in TARVEL_RELEASE_KEY.");
  const file = `Tarvel-${version}-windows.tar.gz`;
  const archive = join(output, file);
  if (run("tar", ["-czf", archive, "-C", join(folder, "program"), "."]) !== 0) process.exit(1);
  const sha256 = createHash("sha256").update(readFileSync(archive)).digest("hex");
  const notice = Buffer.from(JSON.stringify({ version, file, sha256 } satisfies Release));
  writeFileSync(join(output, NOTICE), notice);
  writeFileSync(join(output, NOTICE + SIGNATURE_ENDING), sign(null, notice, readFileSync(key)));
}
