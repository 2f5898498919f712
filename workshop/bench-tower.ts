// What an update costs the tower's page: 24 rows in a race, with every gap running on. Updates come faster here than
// on air, to save time.
import { type CDPSession, chromium, type Page } from "playwright-core";
import { findBrowser } from "./setup.mjs";
import { driverList, runningOrder, startTowerStage, type TowerStage } from "./tower-stage";

const ROWS = 24;
const UPDATES = 300;
/** Every so many updates two cars change place. */
const OVERTAKE_EVERY = 10;
/** Long enough for the frame that draws an update. */
const UPDATE_MS = 50;

export interface TowerCosts {
  /** Time of the page's thread that an update's scripts took, without what other programs took from it. */
  scriptingMs: { median: number; p99: number };
  /** Nodes that stay, over all updates: rows are never rebuilt. */
  createdNodes: number;
  /** Layouts that a script asked for, at worst: moving rows asks once where they stand now. */
  forcedLayouts: { steady: number; overtake: number };
}

export async function benchTower(): Promise<TowerCosts> {
  const stage = await startTowerStage();
  const browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
  try {
    const order = Array.from({ length: ROWS }, (_, carIdx) => carIdx);
    const names = order.map((carIdx) => `Max ${"HALVORSENGARCIA".slice(carIdx % 9)}`);
    stage.send("SessionInfo", driverList(names));
    stage.send("LivePositions", runningOrder(order));
    const page = await browser.newPage({ viewport: { width: 480, height: 1080 } });
    await page.goto(`${stage.origin}/left.html?item=tower&target=obs`);
    const lastRow = page.locator(".list > .row").nth(ROWS - 1);
    await lastRow.waitFor();

    const nodesAtStart = await countNodes(page);
    const trace = await recordTrace(await browser.newBrowserCDPSession(), () => race(stage, page, order));
    return { ...readCosts(trace), createdNodes: (await countNodes(page)) - nodesAtStart };
  } finally {
    await browser.close();
    await stage.stop();
  }
}

async function race(stage: TowerStage, page: Page, order: number[]): Promise<void> {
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

function countNodes(page: Page): Promise<number> {
  return page.evaluate(() => document.querySelectorAll("*").length);
}

/** One entry of the browser's own record; times in microseconds. */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  ts: number;
  dur?: number;
  tdur?: number;
  args?: { beginData?: { stackTrace?: unknown[] } };
}

async function recordTrace(session: CDPSession, run: () => Promise<void>): Promise<TraceEvent[]> {
  const events: TraceEvent[] = [];
  session.on("Tracing.dataCollected", ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  await session.send("Tracing.start", {
    transferMode: "ReportEvents",
    traceConfig: {
      includedCategories: [
        "devtools.timeline",
        "disabled-by-default-devtools.timeline",
        "disabled-by-default-devtools.timeline.stack",
      ],
    },
  });
  await run();
  const complete = new Promise((resolve) => session.once("Tracing.tracingComplete", resolve));
  await session.send("Tracing.end");
  await complete;
  return events;
}

function readCosts(events: readonly TraceEvent[]): Pick<TowerCosts, "scriptingMs" | "forcedLayouts"> {
  const received = events.find(({ name }) => name === "WebSocketReceive");
  const scripting: number[] = [];
  const forced: number[] = [];
  let scriptEndsAt = 0;
  const ofPage = events.filter(({ pid, tid }) => pid === received?.pid && tid === received.tid);
  for (const { name, ts, dur = 0, tdur = dur, args } of ofPage.sort((one, other) => one.ts - other.ts)) {
    if (name === "WebSocketReceive") {
      scripting.push(0);
      forced.push(0);
    }
    const update = scripting.length - 1;
    if (update < 0) continue;
    // A function that another one called is counted with it.
    if (name === "FunctionCall" && ts >= scriptEndsAt) {
      scripting[update]! += tdur / 1000;
      scriptEndsAt = ts + dur;
    }
    if (name === "Layout" && args?.beginData?.stackTrace) forced[update]! += 1;
  }
  const worst = (counts: number[]) => Math.max(...counts);
  const sorted = [...scripting].sort((one, other) => one - other);
  const share = (part: number) => sorted[Math.floor((sorted.length - 1) * part)]!;
  return {
    scriptingMs: { median: share(0.5), p99: share(0.99) },
    forcedLayouts: {
      steady: worst(forced.filter((_, update) => !isOvertake(update))),
      overtake: worst(forced.filter((_, update) => isOvertake(update))),
    },
  };
}
