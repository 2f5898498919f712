// Brings a fresh machine to the point where the project can run. Plain Node, since nothing is installed yet.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "../desktop/host/windows/outside/find-browser.mjs";

export { findBrowser };

export const root = fileURLToPath(new URL("..", import.meta.url));

export function run(command, args, options = {}) {
  const windows = process.platform === "win32";
  const result = spawnSync(command, args, { cwd: root, stdio: "inherit", shell: windows, ...options });
  if (result.error) console.error(`${command} could not be started: ${result.error.message}`);
  return result.status ?? 1;
}

/**
 * Installs the packages that the lock file names, unless just these are already there. Those with a binary part depend
 * on the version of Node too. Who only races needs none of the tools.
 */
export function installPackages({ withTools = true } = {}) {
  const lock = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  const mark = join(root, "node_modules", ".tarvel-installed");
  const needed = `${process.versions.node.split(".")[0]} ${lock}`;
  const present = existsSync(mark) ? readFileSync(mark, "utf8") : "";
  if (present === `${needed} with tools` || (present === needed && !withTools)) return;
  // Somebody ran `npm ci` by hand.
  if (present === "" && hasPackages()) {
    writeFileSync(mark, `${needed} with tools`);
    return;
  }
  console.log(
    withTools ? "Installing packages…" : "Downloading what Tarvel needs. This takes a minute, and only now…",
  );
  const without = withTools ? [] : ["--omit=dev"];
  if (run("npm", ["ci", ...without, "--no-audit", "--no-fund", "--loglevel=error"]) !== 0) process.exit(1);
  writeFileSync(mark, withTools ? `${needed} with tools` : needed);
}

/** npm notes what it has installed; optional packages don't exist for every system. */
function hasPackages() {
  const packagesIn = (file) => JSON.parse(readFileSync(join(root, file), "utf8")).packages;
  const notes = "node_modules/.package-lock.json";
  if (!existsSync(join(root, notes))) return false;
  const installed = packagesIn(notes);
  return Object.entries(packagesIn("package-lock.json")).every(
    ([place, { version, optional }]) => place === "" || optional || installed[place]?.version === version,
  );
}

/** Only where the user may install; whoever needs them looks afterwards whether they are there. */
export function installSystemPackages(...names) {
  if (process.platform !== "linux" || process.getuid?.() !== 0) return;
  console.log(`Installing ${names.join(" and ")} from the system's packages…`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  run("apt-get", ["update", "-qq"], { env, stdio: "ignore" });
  run("apt-get", ["install", "-y", "-qq", ...names], { env, stdio: ["ignore", "ignore", "inherit"] });
}

export function findCommand(command) {
  return spawnSync("which", [command]).status === 0;
}

/** For a command that is in the package of that name. */
export function needCommand(command, systemPackage = command) {
  if (!findCommand(command)) installSystemPackages(systemPackage);
  if (!findCommand(command))
    throw new Error(`This needs the command ${command}, from the system's package ${systemPackage}.`);
}

/** The browser for the tests; taken from the system's packages where there is none and the user may install. */
export function installBrowser() {
  const found = findBrowser();
  if (found) return found;
  installSystemPackages("chromium");
  const browser = findBrowser();
  if (!browser) {
    console.error("The tests need Chromium, Chrome or Edge. Install one, or name it in TARVEL_BROWSER.");
    process.exit(1);
  }
  return browser;
}
