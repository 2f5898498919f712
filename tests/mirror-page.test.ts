import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { MirrorSettings } from "../contract/feed";
import { root } from "../workshop/setup.mjs";
import { alphaAt, currentBrowser, servePages, startPageHost } from "./support/page-host";

servePages({
  "/js/external-overlay-mirror.js": { entryPoints: [join(root, "public/js/external-overlay-mirror.ts")] },
});

const MIRROR = "external-browser";
const SETTINGS: MirrorSettings = {
  mirror: "browser",
  width: 400,
  height: 200,
  scale: 50,
  obsScale: 100,
  obsOpacity: 100,
  frameFormat: "image/png",
  held: false,
  obsEnabled: true,
  capturing: true,
};

test("an outside page's window is mirrored at its size in the stream, with its newest picture", async () => {
  const host = await startPageHost();
  const page = await currentBrowser().newPage({ viewport: { width: 960, height: 540 } });
  const pictures = await Promise.all([255, 10, 20, 30, 200].map((alpha) => pictureOf(page, alpha)));
  await page.addInitScript(countSlowDecodes);
  await page.goto(`http://127.0.0.1:${host.port}/browser.html?target=obs`);
  await expect.poll(() => host.clients()).toContain(MIRROR);
  const configure = (changes: Partial<MirrorSettings> = {}) =>
    host.tell(MIRROR, "ExternalOverlayConfig", { ...SETTINGS, ...changes });
  // Shown at 50 % over the game and at 100 % in the stream: twice the window's size.
  const insideCorner = [795, 395] as const;
  const outsideCorner = [805, 405] as const;
  const shown = () => alphaAt(page, [insideCorner, outsideCorner]);

  configure();
  configure({ mirror: "streamlabs", obsEnabled: false });
  for (const picture of pictures) host.sendPicture(MIRROR, picture);
  await expect.poll(shown).toEqual([200, 0]);
  expect(await page.title(), "decoded pictures").toBe("2");

  configure({ held: true });
  await expect.poll(shown).toEqual([0, 0]);
  configure();
  await expect.poll(shown).toEqual([200, 0]);

  // What was on the page when capturing ended must not flash up when it begins again.
  host.sendPicture(MIRROR, pictures[0]!);
  configure({ capturing: false });
  configure();
  await page.waitForTimeout(500);
  expect(await shown()).toEqual([0, 0]);
});

test("a mirrored page that stays open while Tarvel is updated is the new one from then on", async () => {
  const host = await startPageHost();
  const { port } = host;
  const page = await host.open("/browser.html");
  await expect.poll(() => host.clients()).toContain(MIRROR);
  await page.evaluate(() => {
    document.title = "open since yesterday";
  });
  await host.stop();
  const next = await startPageHost(port);
  await expect.poll(() => page.title()).toContain("Tarvel");
  await expect.poll(() => next.clients()).toEqual([MIRROR]);
});

/** Runs in the page: pictures take their time, and the title says how many were decoded. */
function countSlowDecodes(): void {
  const { decode } = HTMLImageElement.prototype;
  let decodes = 0;
  HTMLImageElement.prototype.decode = async function () {
    document.title = String(++decodes);
    await new Promise((resolve) => setTimeout(resolve, 300));
    return decode.call(this);
  };
}

async function pictureOf(page: Page, alpha: number): Promise<Buffer> {
  const source = await page.evaluate((opacity) => {
    const canvas = document.createElement("canvas");
    const context = canvas.getContext("2d")!;
    context.globalAlpha = opacity / 255;
    context.fillRect(0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/png");
  }, alpha);
  return Buffer.from(source.split(",")[1]!, "base64");
}
