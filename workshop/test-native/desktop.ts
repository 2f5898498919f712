// Runs on the machine that test-native.ts makes: a desktop with a game on it, and Tarvel over the game.

import assert from "node:assert/strict";
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { mkdirSync } from "node:fs";
import { openBridge } from "../../tests/support/bridge";

const DEADLINE_MS = 180_000;
const PICTURES = "/tmp/pictures";
/** A full-HD screen, and one whose letters are half as large again. */
const SCREENS = ["1280x720", "1920x1080"];
/** An empty window with its frame has a few. */
const COLOURS_OF_PANEL = 1000;
const PAGES_OPEN_MS = 10_000;
const GAME_COLOURS = ["#22AA77", "#EE8844"];
/** On the tower's list, at the left edge, and where it goes when the region changes sides. */
const ON_TOWER = { x: 100, y: 560 };
const ON_MOVED_TOWER = { x: 1540, y: 560 };
/** In the tower's window, but beside its list. */
const BESIDE_TOWER = { x: 400, y: 900 };
type Place = typeof ON_TOWER;

const env: NodeJS.ProcessEnv = { ...process.env, LIBGL_ALWAYS_SOFTWARE: "1", NO_AT_BRIDGE: "1" };
const output: Record<string, string> = {};
mkdirSync(PICTURES, { recursive: true });

for (const screen of SCREENS) await testDemonstration(screen);
await testOverGame();
console.log("Graphics show over the game and over nothing else, and clicks pass through them.");
process.exit(0);

/** Whoever tries it for the first time has no game, and must reach all of the control panel. */
async function testDemonstration(screen: string): Promise<void> {
  await openDesktop(screen);
  const data = `/tmp/demonstration-${screen}`;
  const host = start("node", "/opt/tarvel/dist/host.mjs", "--port", "0", "--data", data, "--at", "race+900");
  const coloursSeen = () => Number(tool("import", "-window", "root", "-format", "%k", "info:"));
  await until("the control panel shows", () => coloursSeen() > COLOURS_OF_PANEL);
  // The pages of the graphics take a moment longer.
  await new Promise((resolve) => setTimeout(resolve, PAGES_OPEN_MS));
  takePicture(`demonstration-${screen}`);
  tool("xdotool", "search", "--name", "^Tarvel$", "windowminimize");
  await new Promise((resolve) => setTimeout(resolve, 1000));
  assert.equal(coloursSeen(), 1, "nothing may cover the desktop");
  host.kill();
  await new Promise((resolve) => host.once("exit", resolve));
}

async function testOverGame(): Promise<void> {
  await openDesktop("1920x1080");
  start("node", "/opt/tarvel/dist/native-game.mjs");
  await until("the game shows", () => isGameAt(ON_TOWER) && isGameAt(ON_MOVED_TOWER));

  start("node", "/opt/tarvel/dist/native-host.mjs");
  const panelAddress = await until(
    "the host starts",
    () => /http:\/\/\S+\/panel\/\S+/.exec(said("native-host"))?.[0],
  );
  const { call } = await openBridge({ panelAddress });

  await until("the tower shows over the game", () => isDark(ON_TOWER));
  // Its panel is an ordinary window, and may be anywhere.
  tool("xdotool", "search", "--name", "^Tarvel$", "windowminimize");
  await until("the game shows beside the tower", () => isGameAt(BESIDE_TOWER) && isGameAt(ON_MOVED_TOWER));
  takePicture("over-the-game");

  tool("xdotool", "mousemove", `${ON_TOWER.x}`, `${ON_TOWER.y}`, "click", "1");
  await until("a click on the tower reaches the game", () =>
    said("native-game").includes("clicked at 100,560"),
  );

  const [display] = await call("getDisplays");
  assert.deepEqual(display!.bounds, { x: 0, y: 0, width: 1920, height: 1080 });
  await call("setRegionConfig", "left", { position: { x: 1, alignX: "right" } });
  await until("the tower changes sides", () => isDark(ON_MOVED_TOWER) && isGameAt(ON_TOWER));
  takePicture("on-the-other-side");

  await call("setRegionItemOutputs", "left", "standings", { game: false, obs: true });
  await until("the tower leaves the game", () => isGameAt(ON_MOVED_TOWER));
  assert.ok(tool("xdotool", "search", "--name", "^Tarvel left$"), "its window must go on recording");
}

async function openDesktop(screen: string): Promise<void> {
  output.Xvfb = "";
  start("Xvfb", "-displayfd", "1", "-screen", "0", `${screen}x24`);
  const display = await until("there is a display", () => /^\d+$/m.exec(said("Xvfb"))?.[0]);
  env.DISPLAY = `:${display}`;
  start("openbox");
  start("picom", "--backend", "xrender");
}

function start(program: string, ...given: string[]): ChildProcess {
  const name = /([\w-]+)\.mjs$/.exec(given[0] ?? "")?.[1] ?? program;
  const child = spawn(program, given, { env });
  for (const stream of [child.stdout, child.stderr]) {
    stream.on("data", (data) => {
      output[name] = said(name) + data;
    });
  }
  return child;
}

function said(name: string): string {
  return output[name] ?? "";
}

function tool(program: string, ...given: string[]): string | undefined {
  try {
    return execFileSync(program, given, { env, stdio: ["ignore", "pipe", "ignore"] })
      .toString()
      .trim();
  } catch {
    return undefined;
  }
}

function colourAt({ x, y }: Place): string {
  const picture = ["-window", "root", "-crop", `1x1+${x}+${y}`, "-depth", "8", "txt:-"];
  return /#[0-9A-F]{6}/.exec(tool("import", ...picture) ?? "")?.[0] ?? "";
}

function isGameAt(place: Place): boolean {
  return GAME_COLOURS.includes(colourAt(place));
}

function isDark(place: Place): boolean {
  const parts = colourAt(place).slice(1).match(/../g) ?? ["ff"];
  return parts.every((part) => Number.parseInt(part, 16) < 0x40);
}

function takePicture(name: string): void {
  tool("import", "-window", "root", `${PICTURES}/${name}.png`);
}

async function until<Found>(what: string, find: () => Found): Promise<NonNullable<Found>> {
  const deadline = Date.now() + DEADLINE_MS;
  while (Date.now() < deadline) {
    const found = find();
    if (found) return found as NonNullable<Found>;
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
  takePicture("failed");
  throw new Error(`Waited in vain until ${what}.\n${JSON.stringify(output, null, 2)}`);
}
