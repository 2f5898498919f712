// What the 3D track map asks of a graphics card. There is none here, so its work is counted instead of timed.
import type { Browser } from "playwright-core";
import { countGraphicsMemory, megabytesHeld } from "../../tests/support/graphics-memory";
import { startMapStage } from "../trackmap3d";
import { type Figure, launchBrowser, percentile } from "./measuring";

interface Picture {
  name: string;
  address: string;
  limits: { calls: number; triangles: number; megabytes: number };
}

const PICTURES: readonly Picture[] = [
  {
    name: "a fight of 12, column, light",
    address: "track=341&cars=12&format=column&perf=light&time=15",
    limits: { calls: 200, triangles: 200_000, megabytes: 40 },
  },
  {
    // Half a mile, so that all of them are in sight and throw shadows.
    name: "64 cars, square, high",
    address: "track=33&cars=64&format=1:1&perf=high&time=15&zoom=full",
    limits: { calls: 1100, triangles: 600_000, megabytes: 230 },
  },
];
const TICKS = 15;

export async function benchTrackMap3d(): Promise<Figure[]> {
  const stage = await startMapStage();
  const browser = await launchBrowser("--use-angle=swiftshader", "--enable-unsafe-swiftshader");
  try {
    const figures: Figure[] = [];
    for (const picture of PICTURES) figures.push(...(await measurePicture(browser, stage.address, picture)));
    return figures;
  } finally {
    await browser.close();
    await stage.stop();
  }
}

async function measurePicture(browser: Browser, page: string, picture: Picture): Promise<Figure[]> {
  const { name, address, limits } = picture;
  const map = await browser.newPage({ viewport: { width: 900, height: 820 } });
  await map.addInitScript(countGraphicsMemory);
  // The map is driven by hand, and would only take the time away from that.
  await map.addInitScript(() => (window.requestAnimationFrame = () => 0));
  await map.goto(`${page}?embed&${address}`);
  await map.locator("body.ready").waitFor({ state: "attached", timeout: 300_000 });
  const { calls, triangles, ticks } = await map.evaluate((count) => {
    const hook = (window as unknown as { __trackMap3d: MapHook }).__trackMap3d;
    hook.advance(2);
    const frames = Array.from({ length: count }, () => hook.measure(1));
    return { ...frames.at(-1)!, ticks: frames.map(({ cpu }) => cpu) };
  }, TICKS);
  const megabytes = await map.evaluate(megabytesHeld);
  await map.close();
  const figure = (what: string, value: number, unit: string, limit: number): Figure => ({
    name: `3D map: ${name}, ${what}`,
    value,
    unit,
    limit,
  });
  return [
    figure("draw calls", calls, "", limits.calls),
    figure("triangles", triangles, "", limits.triangles),
    figure("graphics memory", megabytes, "MB", limits.megabytes),
    figure("scripts, median", percentile(ticks, 0.5), "ms", 5),
  ];
}

interface MapHook {
  advance(seconds: number): void;
  measure(frames: number): { cpu: number; calls: number; triangles: number };
}
