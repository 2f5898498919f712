import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { DEMONSTRATION, layPackage, PROGRAM } from "../workshop/package/folder";
import { writeInstaller } from "../workshop/package/programs";
import { findCommand } from "../workshop/setup.mjs";

const folder = mkdtempSync(join(tmpdir(), "tarvel-package-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const canPackage = process.platform === "linux" && (process.getuid?.() === 0 || findCommand("makensis"));

/** What Windows opens a console for, and what it doesn't. */
const WITH_WINDOW = 2;
function subsystemOf(program: string): number {
  const bytes = readFileSync(program);
  return bytes.readUInt16LE(bytes.readUInt32LE(0x3c) + 0x5c);
}

test.skipIf(!canPackage)(
  "what Windows gets is whole, and starts without a console",
  async () => {
    const unzipped = join(folder, "Tarvel");
    layPackage(unzipped, "0.1.0");
    for (const name of [PROGRAM, DEMONSTRATION]) expect(subsystemOf(join(unzipped, name))).toBe(WITH_WINDOW);
    // All but its binary parts runs here as it does there.
    const given = ["--headless", "--port", "0", "--data", join(folder, "data"), "--at", "race+600"];
    const host = spawn(process.execPath, [join(unzipped, "program", "dist", "host.mjs"), ...given]);
    const output: string[] = [];
    for (const stream of [host.stdout, host.stderr]) stream.on("data", (text) => output.push(String(text)));
    try {
      await expect.poll(() => output.join(""), { timeout: 30_000 }).toContain("http://");
      const { origin, href } = new URL(/http:\S+/.exec(output.join(""))![0]);
      for (const address of [
        href,
        `${origin}/left.html`,
        `${origin}/fonts/mona-sans/mona-sans-latin-wght-normal.woff2`,
      ]) {
        expect([address, (await fetch(address)).status]).toEqual([address, 200]);
      }
    } finally {
      host.kill();
    }

    // All of it takes a minute to be packed.
    const small = join(folder, "small");
    mkdirSync(small);
    writeFileSync(join(small, "Start here.txt"), "");
    const installer = join(folder, "Tarvel-setup.exe");
    writeInstaller(installer, "0.1.0", small);
    expect(subsystemOf(installer)).toBe(WITH_WINDOW);
  },
  300_000,
);
