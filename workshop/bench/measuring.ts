// What all measurements share: how a figure is told, and how the browser's own record of a page is read.

import { type Browser, type CDPSession, chromium } from "playwright-core";
import { findBrowser } from "../setup.mjs";

export interface Figure {
  name: string;
  value: number;
  unit: string;
  limit?: number;
}

export const percentile = (values: readonly number[], share: number) =>
  values.toSorted((one, other) => one - other)[Math.floor(values.length * share)] ?? Number.NaN;

export function launchBrowser(...more: string[]): Promise<Browser> {
  return chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox", ...more] });
}

/** One entry of the browser's own record; times in microseconds. */
export interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  ts: number;
  dur?: number;
  tdur?: number;
  args?: { beginData?: { stackTrace?: unknown[] }; data?: { url?: string } };
}

export async function recordTrace(session: CDPSession, run: () => Promise<void>): Promise<TraceEvent[]> {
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

/** Scripting time of each update, without the layouts in it, which the page would need anyway. */
export function readCosts(events: readonly TraceEvent[]): { scriptingMs: number[]; forcedLayouts: number } {
  const received = events.find(({ name }) => name === "WebSocketReceive");
  const scriptingMs: number[] = [];
  let forcedLayouts = 0;
  let scriptEndsAt = 0;
  const ofPage = events.filter(({ pid, tid }) => pid === received?.pid && tid === received.tid);
  for (const { name, ts, dur = 0, tdur = dur, args } of ofPage.sort((one, other) => one.ts - other.ts)) {
    if (name === "WebSocketReceive") scriptingMs.push(0);
    const update = scriptingMs.length - 1;
    if (update < 0) continue;
    const isInScript = ts < scriptEndsAt;
    // A function that another one called is counted with it.
    if (name === "FunctionCall" && !isInScript) {
      scriptingMs[update]! += tdur / 1000;
      scriptEndsAt = ts + dur;
    }
    if (isInScript && (name === "Layout" || name === "UpdateLayoutTree")) scriptingMs[update]! -= tdur / 1000;
    if (name === "Layout" && args?.beginData?.stackTrace) forcedLayouts += 1;
  }
  return { scriptingMs, forcedLayouts };
}
