// What the ceremony asks of a graphics card and of its page. There is no card here, so its work is counted instead of timed, and
// nothing is drawn: that would take minutes.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { startHost } from "../../desktop/host/host";
import { createSimulatedWeekend } from "../../desktop/host/simulator/simulated-weekend";
import { type BlockId, SHOTS } from "../../public/broadcast/podium-cinematic/timeline";
import { countGraphicsMemory, drawNothing, megabytesHeld } from "../../tests/support/graphics-memory";
import { CEREMONY, openPodium, prepareFilm, type StandingPodium } from "../../tests/support/podium-page";
import { type Figure, launchBrowser, percentile, recordTrace, type TraceEvent } from "./measuring";

/** For each picture, shadows left out. */
const LIMITS: Readonly<Record<BlockId, { calls: number; triangles: number }>> = {
  cars: { calls: 120, triangles: 200_000 },
  champagne: { calls: 120, triangles: 200_000 },
  room: { calls: 200, triangles: 600_000 },
  podium: { calls: 350, triangles: 1_500_000 },
};
const MOST_MEGABYTES = 350;
/** Whatever takes longer is seen in the graphics that show meanwhile. */
const TASK_MS = 50;
const SCRIPTS_MS = 3;
/** Seconds of the film from which it runs for a moment: two close to the drivers, two over the whole crowd. */
const PLAYED = [9.5, 20, 25, 43];
const PLAYED_MS = 2500;

interface Work {
  calls: number;
  triangles: number;
}

export async function benchPodium(): Promise<Figure[]> {
  const dataFolder = mkdtempSync(join(tmpdir(), "tarvel-bench-"));
  const host = await startHost({
    port: 0,
    programFolder: process.cwd(),
    dataFolder,
    version: "0",
    log: () => {},
    simulator: createSimulatedWeekend({ at: "practice+60" }),
  });
  const browser = await launchBrowser("--use-angle=swiftshader", "--enable-unsafe-swiftshader");
  try {
    return await measureFilm(browser, new URL("/podium/player.html", host.panelAddress).href);
  } finally {
    await browser.close();
    await host.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

async function measureFilm(browser: Browser, address: string): Promise<Figure[]> {
  const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
  page.setDefaultTimeout(600_000);
  await prepareFilm(page, countGraphicsMemory, drawNothing, countSceneWork);
  await page.goto(address);
  let podium!: StandingPodium;
  const preparation = await recordTrace(await browser.newBrowserCDPSession(), async () => {
    podium = await openPodium(page, CEREMONY);
  });
  const film = page.workers()[0]!;

  const figures: Figure[] = [];
  const figure = (what: string, value: number, unit: string, limit?: number) =>
    figures.push({ name: `podium: ${what}`, value, unit, limit });
  const player = preparation.find(({ args }) => args?.data?.url?.endsWith("/podium/player.js"));
  const tasks = preparation.filter(
    ({ name, pid, tid }) => name === "RunTask" && pid === player?.pid && tid === player.tid,
  );
  figure("longest task of the page while it prepares", Math.max(...tasks.map(scriptingMs)), "ms", TASK_MS);
  for (const [step, ms] of Object.entries(podium.timing))
    figure(`preparation, ${step.replace(/Ms$/, "")}`, ms, "ms");

  const works = new Map<BlockId, Work[]>();
  for (const { scene, start, end } of SHOTS) {
    for (const share of [0.05, 0.5, 0.95]) {
      await film.evaluate(() => Object.assign(graphicsWork, { calls: 0, triangles: 0 }));
      await podium.showAt(start + share * (end - start));
      works.set(scene, [...(works.get(scene) ?? []), await film.evaluate(() => graphicsWork)]);
    }
  }
  for (const [scene, drawn] of works) {
    const { calls, triangles } = LIMITS[scene];
    figure(`draw calls, ${scene}`, Math.max(...drawn.map((work) => work.calls)), "", calls);
    figure(`triangles, ${scene}`, Math.max(...drawn.map((work) => work.triangles)), "", triangles);
  }

  const played = await recordTrace(await browser.newBrowserCDPSession(), async () => {
    for (const seconds of PLAYED) {
      await podium.playFrom(seconds);
      await page.waitForTimeout(PLAYED_MS);
    }
  });
  // The display has more pictures than the film, and those cost next to nothing.
  const framesMs = played.filter(({ name }) => name === "FireAnimationFrame").map(scriptingMs);
  const drawnMs = framesMs.filter((ms) => ms > 0.3);
  figure("scripts for a frame, median", percentile(drawnMs, 0.5), "ms", SCRIPTS_MS);
  figure("scripts for a frame, 99th percentile", percentile(drawnMs, 0.99), "ms");
  figure("graphics memory", await film.evaluate(megabytesHeld), "MB", MOST_MEGABYTES);
  await podium.end();
  // Four single pixels are the library's own, and go with the page.
  figure("graphics memory after the film", Math.floor(await film.evaluate(megabytesHeld)), "MB", 0);
  return figures;
}

/** Without the time in which the page waited for the drawing, or for others on this machine. */
function scriptingMs({ dur = 0, tdur = dur }: TraceEvent): number {
  return tdur / 1000;
}

declare global {
  /** Of all scenes that were drawn since it was set to nothing. */
  var graphicsWork: Work;
}

/** Runs in the film's worker. Scenes are drawn into a target with samples, and shadows aren't. */
function countSceneWork(): void {
  const work = { calls: 0, triangles: 0 };
  Object.assign(globalThis, { graphicsWork: work });
  const calls = WebGL2RenderingContext.prototype as unknown as Record<string, (...given: never[]) => unknown>;
  const ofScenes = new WeakSet<object>();
  let target: object | null = null;
  const { bindFramebuffer, framebufferRenderbuffer } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.bindFramebuffer = function (kind, framebuffer) {
    target = framebuffer;
    bindFramebuffer.call(this, kind, framebuffer);
  };
  WebGL2RenderingContext.prototype.framebufferRenderbuffer = function (kind, attachment, ...rest) {
    if (attachment === WebGL2RenderingContext.COLOR_ATTACHMENT0 && target) ofScenes.add(target);
    framebufferRenderbuffer.call(this, kind, attachment, ...rest);
  };
  const count = (mode: number, corners: number, copies = 1) => {
    if (!target || !ofScenes.has(target)) return;
    work.calls += 1;
    if (mode === WebGL2RenderingContext.TRIANGLES) work.triangles += (corners / 3) * copies;
  };
  Object.assign(calls, {
    drawArrays: (mode: number, _first: number, corners: number) => count(mode, corners),
    drawElements: (mode: number, corners: number) => count(mode, corners),
    drawArraysInstanced: (mode: number, _first: number, corners: number, copies: number) =>
      count(mode, corners, copies),
    drawElementsInstanced: (...[mode, corners, , , copies]: [number, number, number, number, number]) =>
      count(mode, corners, copies),
  });
}
