// What the 3D track map asks of a graphics card. There is none here, so its work is counted instead of timed.
import type { Browser } from "playwright-core";
import { type Figure, launchBrowser, percentile } from "./bench-tower";
import { startMapStage } from "./trackmap3d";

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
  const { calls, triangles, ticks, bytes } = await map.evaluate((count) => {
    const hook = (window as unknown as { __trackMap3d: MapHook }).__trackMap3d;
    hook.advance(2);
    const frames = Array.from({ length: count }, () => hook.measure(1));
    const { graphicsMemory } = window as unknown as { graphicsMemory: Map<object, number> };
    const bytes = [...graphicsMemory.values()].reduce((sum, size) => sum + size, 0);
    return { ...frames.at(-1)!, ticks: frames.map(({ cpu }) => cpu), bytes };
  }, TICKS);
  await map.close();
  const figure = (what: string, value: number, unit: string, limit: number): Figure => ({
    name: `3D map: ${name}, ${what}`,
    ...{ value, unit, limit },
  });
  return [
    figure("draw calls", calls, "", limits.calls),
    figure("triangles", triangles, "", limits.triangles),
    figure("graphics memory", bytes / 2 ** 20, "MB", limits.megabytes),
    figure("scripts, median", percentile(ticks, 0.5), "ms", 5),
  ];
}

interface MapHook {
  advance(seconds: number): void;
  measure(frames: number): { cpu: number; calls: number; triangles: number };
}

/** Runs in the page: adds up what it asks of WebGL for textures and render buffers. */
function countGraphicsMemory(): void {
  const sizes = new Map<object, number>();
  Object.assign(window, { graphicsMemory: sizes });
  const WIDE_FORMATS = new Map([
    [WebGL2RenderingContext.RGBA16F, 8],
    [WebGL2RenderingContext.RGBA32F, 16],
    [WebGL2RenderingContext.R8, 1],
  ]);
  const bytesOf = (format: number) => WIDE_FORMATS.get(format as never) ?? 4;
  const bound = new Map<string, object | null>();
  const calls = WebGL2RenderingContext.prototype as unknown as Record<string, (...given: never[]) => unknown>;
  const watch = (name: string, note: (...given: never[]) => void) => {
    const call = calls[name]!;
    calls[name] = function (this: unknown, ...given) {
      note(...given);
      return call.apply(this, given);
    };
  };
  const add = (target: unknown, bytes: number, isMore = false) => {
    const object = bound.get(String(target));
    if (object) sizes.set(object, bytes + (isMore ? (sizes.get(object) ?? 0) : 0));
  };
  const CUBE_SIDES = WebGL2RenderingContext.TEXTURE_CUBE_MAP_POSITIVE_X;
  for (const kind of ["Texture", "Renderbuffer"]) {
    watch(`bind${kind}`, (target: number, object: object | null) => bound.set(String(target), object));
    watch(`delete${kind}`, (object: object) => sizes.delete(object));
  }
  watch("texStorage2D", (target: number, levels: number, format: number, width: number, height: number) =>
    add(target, width * height * bytesOf(format) * (levels > 1 ? 4 / 3 : 1)),
  );
  watch("texImage2D", (target: number, _level: number, format: number, width: number, height: number) => {
    const isSide = target >= CUBE_SIDES && target < CUBE_SIDES + 6;
    if (typeof height !== "number" || typeof width !== "number") return;
    add(isSide ? WebGL2RenderingContext.TEXTURE_CUBE_MAP : target, width * height * bytesOf(format), isSide);
  });
  watch("renderbufferStorage", (target: number, format: number, width: number, height: number) =>
    add(target, width * height * bytesOf(format)),
  );
  watch(
    "renderbufferStorageMultisample",
    (target: number, samples: number, format: number, width: number, height: number) =>
      add(target, width * height * bytesOf(format) * Math.max(1, samples)),
  );
}
