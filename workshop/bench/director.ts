// What the Director Cut page costs each time the host has told it where the race stands: 64 cars and 300 moments.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startHost } from "../../desktop/host/host";
import { createSimulatedWeekend } from "../../desktop/host/simulator/simulated-weekend";
import { raceSnapshot } from "../../tests/support/director-host";
import { type Figure, launchBrowser, percentile } from "./measuring";

/**
 * Runs the real panel page against a simulated host, but answers its directorConsole requests
 * inside the page with prepared snapshots. The replaced WebSocket passes other requests on to the
 * host and notes how long the page works on each prepared answer. The page sets the pace by
 * asking; once 80 times are noted, benchDirector fetches them, drops the first eight and returns
 * the median and the 99th percentile.
 */
const ANSWERS = 80;
const MOMENTS = 300;

export async function benchDirector(): Promise<Figure[]> {
  const dataFolder = mkdtempSync(join(tmpdir(), "tarvel-bench-"));
  const host = await startHost({
    port: 0,
    simulator: createSimulatedWeekend({ at: "race" }),
    programFolder: process.cwd(),
    dataFolder,
    version: "bench",
    log: (line) => console.error(line),
  });
  const browser = await launchBrowser();
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
    // Turned into text beforehand, so making the snapshots costs nothing while the page is timed.
    // The race moves a quarter of a second per answer, from 3600 to 3619.75 s.
    const answers = Array.from({ length: ANSWERS }, (_, index) =>
      JSON.stringify({ ok: true, ...raceSnapshot(3600 + index / 4, MOMENTS) }),
    );
    // Has to precede goto: the page's own scripts must find the replaced WebSocket when they
    // connect.
    await page.addInitScript(answerAndMeasure, answers);
    await page.goto(host.panelAddress);
    await page.locator('[data-page="directorCut"]').click();
    await page.waitForFunction((count) => window.redrawMs.length >= count, ANSWERS, { timeout: 120_000 });
    // The first ones build the page.
    const times = (await page.evaluate(() => window.redrawMs)).slice(8);
    // With 72 times left, the 99th percentile is index 71, which is the slowest redraw of all.
    return [
      {
        name: "Director Cut: scripts for a redraw, median",
        value: percentile(times, 0.5),
        unit: "ms",
        limit: 4,
      },
      { name: "Director Cut: likewise, 99th percentile", value: percentile(times, 0.99), unit: "ms" },
    ];
  } finally {
    // The folder goes last, once the host that was given it has stopped.
    await browser.close();
    await host.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

declare global {
  interface Window {
    redrawMs: number[];
  }
}

/** Runs in the page. From an answer's arrival to the last of what it sets going, before the browser lays anything out. */
function answerAndMeasure(answers: readonly string[]): void {
  window.redrawMs = [];
  window.WebSocket = class extends WebSocket {
    override send(text: string): void {
      const { id, operation } = JSON.parse(text);
      if (operation !== "directorConsole") {
        super.send(text);
        return;
      }
      // The answer is JSON already and goes in unquoted, under the id of the request so that the
      // page can match them. The number of finished redraws picks it, starting over after 80.
      const data = `{"id":${id},"result":${answers[window.redrawMs.length % answers.length]}}`;
      const { port1, port2 } = new MessageChannel();
      // Replies in a later task, as a real socket would, so that send has returned before its
      // answer arrives.
      setTimeout(() => {
        const start = performance.now();
        port1.onmessage = () => window.redrawMs.push(performance.now() - start);
        // Posted before the handler runs, yet delivered only after it and the promise callbacks it
        // leaves behind, since a port message is a task of its own. The noted time therefore
        // covers those too.
        port2.postMessage(null);
        this.onmessage?.(new MessageEvent("message", { data }));
      });
    }
  };
}
