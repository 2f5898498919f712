// Proves on Linux that graphics show over the game: npm run test:native. The windows need a newer system than most
// machines have, so the test makes itself one, of Debian's packages. That takes a few minutes the first time.

import { spawnSync } from "node:child_process";
import { cpSync, existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { bundleScripts } from "./bundle.mjs";
import { installSystemPackages, root, run } from "./setup.mjs";

const MACHINE = "/var/tmp/tarvel-native";
const PROGRAM = join(MACHINE, "opt", "tarvel");
const MIRROR = "http://deb.debian.org/debian";
const PACKAGES = [
  "libwebkit2gtk-4.1-0",
  "libxdo3",
  "xvfb",
  "openbox",
  "picom",
  "xdotool",
  "imagemagick",
  "fonts-dejavu-core",
];
const COPIED = ["dist", "public", "assets", "desktop/ui", "package.json", "package-lock.json"];
const PICTURES = join(root, "shots");

if (process.platform !== "linux" || process.getuid?.() !== 0)
  throw new Error("This test runs on Linux, and as root: it makes a small system of its own.");
if (!existsSync(join(MACHINE, "complete"))) makeMachine();
await installProgram();
rmSync(join(MACHINE, "tmp"), { recursive: true, force: true });
mkdirSync(join(MACHINE, "tmp"));
const status = runInMachine("node /opt/tarvel/dist/native-desktop.mjs");
mkdirSync(PICTURES, { recursive: true });
cpSync(join(MACHINE, "tmp", "pictures"), PICTURES, { recursive: true });
console.log(`Look at ${join(PICTURES, "over-the-game.png")}.`);
process.exit(status);

function makeMachine(): void {
  console.log("Making a Debian 13 for the windows…");
  if (!existsSync("/usr/sbin/debootstrap")) installSystemPackages("debootstrap");
  rmSync(MACHINE, { recursive: true, force: true });
  must("debootstrap", "--variant=minbase", "--include=ca-certificates", "trixie", MACHINE, MIRROR);
  // This way round packages may choose among alternatives, and bring none that they only recommend.
  if (runInMachine(`apt-get install -y -qq --no-install-recommends ${PACKAGES.join(" ")} >/dev/null`) !== 0)
    throw new Error("The packages could not be installed.");
  writeFileSync(join(MACHINE, "complete"), "");
}

/** As it stands on the operator's PC, with the Node.js that the windows ask for. */
async function installProgram(): Promise<void> {
  for (const name of COPIED) cpSync(join(root, name), join(PROGRAM, name), { recursive: true });
  const scripts = {
    "native-desktop": "workshop/test-native/desktop.ts",
    "native-game": "workshop/test-native/game.ts",
    "native-host": "workshop/test-native/host.ts",
  };
  await bundleScripts(scripts, join(PROGRAM, "dist"));
  const node = `node-linux-${process.arch}`;
  const tools = join(MACHINE, "opt", "node");
  must("npm", "install", "--prefix", tools, "--no-audit", "--no-fund", "--loglevel=error", `${node}@24`);
  const program = join(tools, "node_modules", node, "bin", "node");
  cpSync(program, join(MACHINE, "usr", "local", "bin", "node"));
  const npm = process.env.npm_execpath;
  if (!npm) throw new Error("Start this test with npm run test:native.");
  // npm leaves out what does not fit the Node.js that runs it.
  const install = [npm, "ci", "--omit=dev", "--no-audit", "--no-fund", "--loglevel=error"];
  if (run(program, install, { cwd: PROGRAM }) !== 0) throw new Error("The program could not be installed.");
}

/** Everything that the command starts or mounts ends with it. */
function runInMachine(command: string): number {
  const script = `mount -t proc proc ${MACHINE}/proc && mount --rbind /dev ${MACHINE}/dev && exec chroot ${MACHINE} sh -c '${command}'`;
  const apart = ["--mount", "--pid", "--fork", "--kill-child", "sh", "-c", script];
  const env = {
    PATH: "/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin",
    HOME: "/root",
    DEBIAN_FRONTEND: "noninteractive",
  };
  return spawnSync("unshare", apart, { stdio: "inherit", env }).status ?? 1;
}

function must(command: string, ...given: string[]): void {
  if (run(command, given, { stdio: ["ignore", "ignore", "inherit"] }) !== 0)
    throw new Error(`${command} failed.`);
}
