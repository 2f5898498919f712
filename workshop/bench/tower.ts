// What an update costs the tower's page: 24 rows in a race, with every gap running on. Updates come faster here than
// on air, to save time.
import type { Page } from "playwright-core";
import { driverList, runningOrder, type Stage, startStage } from "../../tests/support/stage";
import { type Figure, launchBrowser, percentile, readCosts, recordTrace } from "./measuring";

const ROWS = 24;
const UPDATES = 300;
/** Every so many updates two cars change place. */
const OVERTAKE_EVERY = 10;
/** Long enough for the frame that draws an update. */
const UPDATE_MS = 50;

export async function benchTower(): Promise<Figure[]> {
  const stage = await startStage();
  const browser = await launchBrowser();
  try {
    const order = Array.from({ length: ROWS }, (_, carIdx) => carIdx);
    const names = order.map((carIdx) => `Max ${"HALVORSENGARCIA".slice(carIdx % 9)}`);
    stage.send("SessionInfo", driverList(names));
    stage.send("LivePositions", runningOrder(order));
    const page = await browser.newPage({ viewport: { width: 480, height: 1080 } });
    await page.goto(`${stage.origin}/left.html?item=tower&target=obs`);
    const lastRow = page.locator(".list > .row").nth(ROWS - 1);
    await lastRow.waitFor();

    const nodesAtStart = await countElements(page);
    const trace = await recordTrace(await browser.newBrowserCDPSession(), () => race(stage, page, order));
    const { scriptingMs, forcedLayouts } = readCosts(trace);
    const newElements = (await countElements(page)) - nodesAtStart;
    return [
      {
        name: "tower: scripts for an update of 24 rows, median",
        value: percentile(scriptingMs, 0.5),
        unit: "ms",
      },
      { name: "tower: likewise, 99th percentile", value: percentile(scriptingMs, 0.99), unit: "ms" },
      // A "1" in a gap has a cell of its own.
      { name: "tower: elements more than before", value: newElements, unit: "", limit: 2 * ROWS },
      {
        name: "tower: layouts that scripts asked for",
        value: forcedLayouts / (UPDATES / OVERTAKE_EVERY),
        unit: "an overtake",
        limit: 2,
      },
    ];
  } finally {
    await browser.close();
    await stage.stop();
  }
}

async function race(stage: Stage, page: Page, order: number[]): Promise<void> {
  for (let update = 0; update < UPDATES; update++) {
    if (isOvertake(update)) {
      const at = Math.floor(update / OVERTAKE_EVERY) % (ROWS - 1);
      order.splice(at, 2, order[at + 1]!, order[at]!);
    }
    const behind = (_: number, place: number) => ({ gapToLeader: (place - 1) * 1.5 + update / 10 });
    stage.send("LivePositions", runningOrder(order, {}, behind));
    await page.waitForTimeout(UPDATE_MS);
  }
}

const isOvertake = (update: number) => update % OVERTAKE_EVERY === OVERTAKE_EVERY - 1;

function countElements(page: Page): Promise<number> {
  return page.evaluate(() => document.querySelectorAll("*").length);
}
