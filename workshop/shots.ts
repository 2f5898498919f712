// Pictures of every graphic at its telling moments, over painted footage, to be looked at: npm run shots [name …]
// Each moment has a host of its own that begins there in the simulated weekend.

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { WebSocket } from "ws";
import { BRIDGE_PATH, type BridgeOperations, type OperationName } from "../contract/bridge";
import { SESSION_FLAG_BITS, SESSION_STATES } from "../contract/telemetry";
import { type Host, startHost } from "../desktop/host/host";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { weekendOf } from "../desktop/host/simulator/weekend/weekend";
import { paintFootage } from "./footage";
import { findBrowser } from "./setup.mjs";

const PICTURE = { width: 1920, height: 1080 };
const CARS = 30;
const AT_ONCE = 3;

interface Moment {
  name: string;
  /** Where the weekend begins, such as "race+1200". */
  at: string;
  address: string;
  /** Until the page shows what the picture is about. */
  waitMs?: number;
  prepare?: (call: Call) => Promise<unknown>;
  /** Instead of one picture. */
  take?: (page: Page) => Promise<Buffer>;
}

const race = weekendOf(CARS).session(2);
/** Session time at which race control first showed this. */
const raceTime = (isIt: (mark: (typeof race.marks)[number]) => boolean) => race.marks.find(isIt)!.time;
const green = raceTime(({ state }) => state === SESSION_STATES.racing);
const caution = raceTime(({ flags }) => (flags & SESSION_FLAG_BITS.cautionWaving) !== 0);
const lastLap = raceTime(({ flags }) => (flags & SESSION_FLAG_BITS.white) !== 0);
const chequered = raceTime(({ state }) => state === SESSION_STATES.checkered);
const inRace = (seconds: number) => `race+${Math.round(seconds)}`;

const tower = "/left.html?target=obs";
const MOMENTS: readonly Moment[] = [
  { name: "tower-practice", at: "practice+900", address: tower },
  { name: "tower-qualifying", at: "qualify+560", address: tower },
  { name: "tower-grid", at: inRace(green - 60), address: tower },
  { name: "tower-start", at: inRace(green + 8), address: tower },
  { name: "tower-race", at: inRace(green + 500), address: tower, waitMs: 6000 },
  { name: "tower-overtake", at: inRace(green + 300), address: tower, take: overtake },
  {
    name: "tower-tyres",
    at: inRace(green + 900),
    address: tower,
    prepare: (call) => call("setTowerMode", "tyreAge"),
  },
  {
    // Half the field stops under the caution.
    name: "tower-stops",
    at: inRace(caution),
    address: tower,
    waitMs: 60_000,
    prepare: (call) => call("setTowerMode", "pitStops"),
  },
  {
    name: "tower-names",
    at: inRace(green + 1700),
    address: tower,
    prepare: (call) => call("setTowerMode", "surname"),
  },
  {
    name: "tower-last-laps",
    at: inRace(green + 1700),
    address: tower,
    prepare: (call) => call("setTowerMode", "lastLap"),
  },
  { name: "tower-caution", at: inRace(caution + 5), address: tower },
  { name: "tower-last-lap", at: inRace(lastLap + 10), address: tower },
  // The host must have seen the cars finish.
  { name: "tower-finish", at: inRace(chequered - 10), address: tower, waitMs: 35_000 },
  { name: "tower-cool-down", at: inRace(chequered - 10), address: tower, waitMs: 110_000 },
];

type Call = <Name extends OperationName>(
  operation: Name,
  ...given: Parameters<BridgeOperations[Name]>
) => Promise<void>;

const wanted = process.argv.slice(2);
const folder = resolve("shots");
mkdirSync(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
const footage = await paintedFootage(browser);
const queue = MOMENTS.filter(({ name }) => wanted.length === 0 || wanted.some((part) => name.includes(part)));
// The longest waits first: the others fit beside them.
queue.sort((one, other) => (other.waitMs ?? 0) - (one.waitMs ?? 0));
await Promise.all(Array.from({ length: AT_ONCE }, photographQueue));
await browser.close();
process.exit(0);

async function photographQueue(): Promise<void> {
  for (let moment = queue.shift(); moment; moment = queue.shift()) {
    writeFileSync(join(folder, `${moment.name}.png`), await photograph(moment));
    console.log(`shots/${moment.name}.png`);
  }
}

async function photograph({ at, address, waitMs = 3000, prepare, take }: Moment): Promise<Buffer> {
  const dataFolder = mkdtempSync(join(tmpdir(), "tarvel-shots-"));
  const host = await startHost({
    port: 0,
    simulator: createSimulatedWeekend({ at }),
    programFolder: process.cwd(),
    dataFolder,
    version: "0",
    log: (line) => console.error(line),
  });
  const page = await browser.newPage({ viewport: PICTURE });
  try {
    await prepare?.((operation, ...given) => operate(host, operation, given));
    await page.goto(new URL(address, host.panelAddress).href);
    await page.addStyleTag({ content: `html { background: url(${footage}) !important; }` });
    await page.waitForTimeout(waitMs);
    return await (take ? take(page) : page.screenshot());
  } finally {
    await page.close();
    await host.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

/** What the operator would do in the control panel. */
function operate(host: Host, operation: OperationName, given: unknown[]): Promise<void> {
  const { origin, search } = new URL(host.panelAddress);
  const socket = new WebSocket(origin.replace("http", "ws") + BRIDGE_PATH + search, { origin });
  return new Promise((resolve, reject) => {
    socket.on("error", reject);
    socket.on("open", () => socket.send(JSON.stringify({ id: 1, operation, arguments: given })));
    socket.on("message", (text) => {
      const { id, result } = JSON.parse(String(text));
      if (id !== 1) return;
      socket.close();
      if (result?.ok) resolve();
      else reject(new Error(`${operation} was refused: ${result?.code}`));
    });
  });
}

async function paintedFootage(browser: Browser): Promise<string> {
  const page = await browser.newPage();
  const picture = await page.evaluate(`(${paintFootage})(${PICTURE.width}, ${PICTURE.height})`);
  await page.close();
  return picture as string;
}

/** An overtake as a row of pictures: its animations are stopped and set to one moment after the other. */
async function overtake(page: Page): Promise<Buffer> {
  const frame = page.frames().find((each) => each.url().includes("item=tower"))!;
  await frame.locator(".pos-num--up").first().waitFor({ timeout: 60_000 });
  const pictures: string[] = [];
  for (const moment of [0, 60, 130, 220, 360, 700, 1500, 2840]) {
    await frame.evaluate((time) => {
      for (const animation of document.getAnimations()) {
        animation.pause();
        if (animation.constructor === Animation) animation.currentTime = time;
      }
    }, moment);
    const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 280, height: 1080 } });
    pictures.push(`<img src="data:image/png;base64,${picture.toString("base64")}">`);
  }
  const strip = await page
    .context()
    .browser()!
    .newPage({ viewport: { width: 2240, height: 1080 } });
  await strip.setContent(`<body style="margin: 0; display: flex">${pictures.join("")}`);
  const row = await strip.screenshot();
  await strip.close();
  return row;
}
