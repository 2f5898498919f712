// What the opening film asks of a graphics card and of its page. There is no card here, so its work is counted instead of timed.

import type { Frame } from "playwright-core";
import { countGraphicsMemory, drawNothing, megabytesHeld } from "../../tests/support/graphics-memory";
import { type Stage, startStage } from "../../tests/support/stage";
import { type Figure, launchBrowser, percentile } from "./measuring";

/** Seconds of the film that have the most to draw, and how many calls each may take. */
const MOMENTS = [
  { part: "opening", seconds: [2.1], calls: 20 },
  { part: "globe", seconds: [10], calls: 20 },
  { part: "circuit", seconds: [26.8], calls: 40 },
  { part: "five tyres", seconds: [31.5, 37.5], calls: 80 },
] as const;
const MOST_TRIANGLES = 200_000;
const MOST_MEGABYTES = 150;
/** Between two films. */
const MOST_KEPT = 1;
const SCRIPTS_MS = 2;

const SESSION = {
  WeekendInfo: {
    SeriesID: 5,
    SeriesName: "Endurance Cup",
    TrackID: 341,
    TrackDisplayName: "Silverstone Circuit",
    TrackDisplayShortName: "Silverstone",
    TrackCity: "Silverstone",
    TrackCountryName: "United Kingdom",
    TrackNumTurns: 18,
    TrackLength: "5.89 km",
    TrackLatitude: "52.07 m",
    TrackLongitude: "-1.02 m",
    RaceWeek: 3,
    SeasonSchedule: Array.from({ length: 12 }, (_, i) => ({
      raceWeek: i,
      round: i + 1,
      trackId: i === 3 ? 341 : i + 1,
      shortName: `Venue ${i + 1}`,
      latitude: 52 - i * 7,
      longitude: -110 + i * 21,
    })),
  },
  DriverInfo: {
    DriverTires: ["Soft", "Medium", "Hard", "Intermediate", "Wet"].map((TireCompoundType, TireIndex) => ({
      TireIndex,
      TireCompoundType,
    })),
  },
};

interface Picture {
  ready: boolean;
  elapsedMs?: number;
  scene: { renderCalls: number; triangles: number } | null;
}

export async function benchIntro(): Promise<Figure[]> {
  const stage = await startStage();
  // Pages leave a host that has fallen silent, and without a graphics card some pictures take half a minute.
  const heartbeat = setInterval(() => stage.send("Ping", {}), 5000);
  const browser = await launchBrowser("--use-angle=swiftshader", "--enable-unsafe-swiftshader");
  try {
    stage.send("SessionInfo", SESSION as never);
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    page.setDefaultTimeout(600_000);
    await page.addInitScript(countGraphicsMemory);
    await page.addInitScript(timeFrames);
    await page.goto(`${stage.origin}/fullscreen.html?item=intro&target=obs`);
    const frame = page.mainFrame();
    await frame.waitForFunction(() => "__introState" in window);
    stage.show("fullscreen", ["intro"]);
    stage.send("RegionConfig", { regions: { fullscreen: { visible: true } } } as never);

    const figures: Figure[] = [];
    const figure = (what: string, value: number, unit: string, limit?: number) =>
      figures.push({ name: `opening film: ${what}`, value, unit, limit });
    const held: number[] = [];
    // Two parts at a time; then the glass circuit, the lens of the way out, and the tyres.
    for (const second of [1, 10, 20, 27.5, 30.3, 37, 48]) {
      await drawAt(stage, frame, second * 1000);
      // The next part's pictures come one after the other.
      await frame.waitForTimeout(2000);
      held.push(await frame.evaluate(megabytesHeld));
    }
    figure("graphics memory", Math.max(...held), "MB", MOST_MEGABYTES);
    // All else is the same in small pictures, which are drawn quickly also without a graphics card.
    await page.setViewportSize({ width: 480, height: 270 });
    const pictures: Picture[] = [];
    for (const { part, seconds, calls } of MOMENTS) {
      const drawn: Picture[] = [];
      for (const second of seconds) drawn.push(await drawAt(stage, frame, second * 1000));
      figure(`draw calls, ${part}`, Math.max(...drawn.map(({ scene }) => scene!.renderCalls)), "", calls);
      pictures.push(...drawn);
    }
    // Of pictures that follow one another: the first of a part also brings its things to the graphics card.
    const scriptsMs: number[] = [];
    for (const { seconds } of MOMENTS) {
      await drawAt(stage, frame, seconds[0] * 1000);
      await frame.evaluate(() => void frameTimes.splice(0));
      for (let step = 1; step <= 8; step++) await drawAt(stage, frame, seconds[0] * 1000 + 40 * step);
      scriptsMs.push(...(await frame.evaluate(() => frameTimes)));
    }
    const triangles = Math.max(...pictures.map(({ scene }) => scene!.triangles));
    figure("triangles", triangles, "", MOST_TRIANGLES);
    figure("scripts for a frame, median", percentile(scriptsMs, 0.5), "ms", SCRIPTS_MS);
    const timing = stage.heard.find(({ event }) => event === "IntroTiming") as {
      report?: Record<string, number>;
    };
    for (const [step, ms] of Object.entries(timing?.report ?? {})) {
      if (step.endsWith("Ms")) figure(`preparation, ${step.replace(/Ms$/, "")}`, ms, "ms");
    }
    for (const id of ["second", "third"]) await drawAt(stage, frame, 37_500, id);
    show(stage, 0, "none", false);
    await frame.waitForFunction(() => !(__introState() as { active: boolean }).active);
    figure("graphics memory after three of them", await frame.evaluate(megabytesHeld), "MB", MOST_KEPT);
    figure("longest task of its preparation, nothing drawn", await longestTask(stage), "ms");
    return figures;
  } finally {
    clearInterval(heartbeat);
    await browser.close();
    await stage.stop();
  }
}

/** Scripts only: without a graphics card, a single picture takes longer than all of them. */
async function longestTask(stage: Stage): Promise<number> {
  const browser = await launchBrowser("--use-angle=swiftshader", "--enable-unsafe-swiftshader");
  try {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    page.setDefaultTimeout(600_000);
    await page.addInitScript(drawNothing);
    await page.addInitScript(watchLongTasks);
    await page.goto(`${stage.origin}/fullscreen.html?item=intro&target=obs`);
    await page.waitForFunction(() => "__introState" in window);
    await drawAt(stage, page.mainFrame(), 1000, "measured");
    return await page.evaluate(() => Math.max(0, ...longTasks));
  } finally {
    await browser.close();
  }
}

/** As a replay that stands still. */
function show(stage: Stage, elapsedMs: number, eventId: string, active = true): void {
  stage.send("HighlightSnapshot", {
    _playbackClock: { paused: true, speed: 0 },
    _presentation: { intro: { active, eventId, elapsedMs } },
  });
}

async function drawAt(stage: Stage, frame: Frame, elapsedMs: number, eventId = "bench"): Promise<Picture> {
  show(stage, elapsedMs, eventId);
  await frame.waitForFunction(
    ([id, ms]) => {
      const film = __introState() as Picture & { eventId: string };
      return film.ready && film.eventId === id && Math.abs(film.elapsedMs! - ms) < 1;
    },
    [eventId, elapsedMs] as const,
    { polling: 100 },
  );
  // The canvas has it two frames later.
  return frame.evaluate(
    () =>
      new Promise((done) =>
        requestAnimationFrame(() => requestAnimationFrame(() => done(__introState() as never))),
      ),
  );
}

declare global {
  var frameTimes: number[];
  var longTasks: number[];
}

/** Runs in the page. */
function watchLongTasks(): void {
  window.longTasks = [];
  new PerformanceObserver((list) => {
    longTasks.push(...list.getEntries().map(({ duration }) => duration));
  }).observe({ type: "longtask", buffered: true });
}

/** Runs in the page: how long its scripts take for each frame. */
function timeFrames(): void {
  const next = window.requestAnimationFrame;
  window.frameTimes = [];
  window.requestAnimationFrame = (draw) =>
    next((now) => {
      const beganAt = performance.now();
      draw(now);
      const ms = performance.now() - beganAt;
      // Callbacks that only look at the clock are no frames.
      if (ms > 0.2) frameTimes.push(ms);
    });
}
