import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { type BuildOptions, build } from "esbuild";
import { type Browser, chromium, type Frame, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { FEED_PATH, type HostMessages, type MirrorSettings, type RegionConfigEntry } from "../contract/feed";
import { REGION_ITEMS, REGION_SIZES, REGIONS, type Region } from "../contract/regions";
import type { PanelAccess } from "../desktop/host/server/panel-access";
import { createRoutes } from "../desktop/host/server/routes";
import type { Sounds } from "../desktop/host/server/sounds";
import type { Tracks } from "../desktop/host/server/tracks";
import { findBrowser, root } from "../workshop/setup.mjs";

// Graphics that only say who they are, and keep what the region page tells them.
const GRAPHICS = `
import * as driverFlag from "./public/js/driver-flag";
import { connectWS } from "./public/js/ws-client";
import { startRegionPage } from "./public/js/common/region-page";
const graphic = (client) => ({
  markup: '<p style="margin: 0; width: 100px; height: 50px; background: #f01206">' + client + "</p>",
  styles: [],
  async load() {
    window.told = [];
    addEventListener("tarvel:region-visibility", (event) => window.told.push(event.detail));
    window.feed = connectWS({ client });
  },
});
const clients = ["tower", "standings", "information", "nametag", "poleposition", "laptiming"];
startRegionPage(Object.fromEntries(clients.map((client) => [client, graphic(client)])));
Object.assign(window, driverFlag);`;

const sounds = { find: async () => undefined } as unknown as Sounds;

const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 60_000, interval: 50 });

const scripts = new Map<string, string>();
let browser: Browser;
let host: Host;

beforeAll(async () => {
  const stdin = { contents: GRAPHICS, resolveDir: root };
  scripts.set("/js/region-app.js", await bundled({ stdin }));
  const entryPoints = [join(root, "public/js/external-overlay-mirror.ts")];
  scripts.set("/js/external-overlay-mirror.js", await bundled({ entryPoints }));
  browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
});
afterAll(() => browser.close());
afterEach(async () => {
  await Promise.all(browser.contexts().map((context) => context.close()));
  await host.stop();
});

async function bundled(source: BuildOptions): Promise<string> {
  const { outputFiles } = await build({ ...source, bundle: true, format: "esm", write: false });
  return outputFiles![0]!.text;
}

/** Serves the pages and greets them with what each region shows. */
class Host {
  readonly pages = new Map<WebSocket, string>();
  state: HostMessages["RegionState"] = regionState({});
  config: HostMessages["RegionConfig"] = regionConfig({});

  static async start(port = 0): Promise<Host> {
    // The real routes, since what a page may load depends on the policy that comes with it.
    const routes = createRoutes({
      programFolder: root,
      dataFolder: "",
      access: {} as PanelAccess,
      sounds,
      tracks: { isTrackAddress: () => false } as unknown as Tracks,
      showPanel() {},
    });
    const http = createServer((request, response) => {
      const url = new URL(request.url!, "http://localhost");
      const script = scripts.get(url.pathname);
      if (!script) return void routes(request, response, url);
      response.setHeader("Content-Type", "text/javascript");
      response.end(script);
    });
    const started = new Host(http);
    await new Promise<void>((resolve) => http.listen(port, "127.0.0.1", resolve));
    return started;
  }

  private constructor(private readonly http: ReturnType<typeof createServer>) {
    new WebSocketServer({ server: http }).on("connection", (socket, { url }) => {
      socket.on("close", () => this.pages.delete(socket));
      socket.on("message", (text) => {
        const { event, data } = JSON.parse(String(text));
        if (event !== "ClientReady") return;
        this.pages.set(socket, data.client);
        if (url !== FEED_PATH) return;
        tell(socket, "RegionConfig", this.config);
        tell(socket, "RegionState", this.state);
      });
    });
  }

  get port() {
    return (this.http.address() as AddressInfo).port;
  }

  show(state: HostMessages["RegionState"]) {
    this.state = state;
    for (const socket of this.pages.keys()) tell(socket, "RegionState", state);
  }

  configure(config: HostMessages["RegionConfig"]) {
    this.config = config;
    for (const socket of this.pages.keys()) tell(socket, "RegionConfig", config);
  }

  page(client: string): WebSocket | undefined {
    return [...this.pages].find(([, each]) => each === client)?.[0];
  }

  async open(path: string, width = 960, height = 540): Promise<Page> {
    const page = await browser.newPage({ viewport: { width, height } });
    page.on("pageerror", (error) => console.error(path, error));
    await page.goto(`http://127.0.0.1:${this.port}${path}`);
    return page;
  }

  async stop() {
    for (const socket of this.pages.keys()) socket.terminate();
    this.http.closeAllConnections();
    await new Promise((resolve) => this.http.close(resolve));
  }
}

function tell<Kind extends keyof HostMessages>(socket: WebSocket, event: Kind, data: HostMessages[Kind]) {
  socket.send(JSON.stringify({ event, data }));
}

function regionState(shown: Partial<Record<Region, string[]>>, status: "open" | "blocked-by-intro" = "open") {
  const region = (name: Region) => {
    const visible = shown[name] ?? [];
    const covered = visible.length > 0 ? REGION_ITEMS[name].filter((item) => !visible.includes(item)) : [];
    return { status, visible, manual: [], covered, enabled: {} };
  };
  return { regions: byRegion(region), enabled: {} };
}

function regionConfig(changes: Partial<RegionConfigEntry>) {
  const base = {
    visible: true,
    classFilter: "all",
    scale: 100,
    opacity: 100,
    alignX: "left",
    alignY: "top",
  } as const;
  return { regions: byRegion((name) => ({ ...base, ...REGION_SIZES[name], ...changes })) };
}

const byRegion = <Value>(make: (region: Region) => Value) =>
  Object.fromEntries(REGIONS.map((region) => [region, make(region)])) as Record<Region, Value>;

/** The frames whose graphic a viewer sees, by the name under which the region lists them. */
async function shownItems(page: Page): Promise<string[]> {
  const frames = await Promise.all(
    graphicFrames(page).map(async (frame) => {
      const opacity = await frame.evaluate(() => getComputedStyle(document.documentElement).opacity);
      const element = await frame.frameElement();
      return opacity === "1" && (await element.isVisible()) ? [await element.getAttribute("title")] : [];
    }),
  );
  return frames.flat() as string[];
}

const graphicFrames = (page: Page): Frame[] => page.frames().filter((frame) => frame.parentFrame());

const told = (page: Page, client: string) =>
  graphicFrames(page)
    .find((frame) => frame.url().includes(`item=${client}`))!
    .evaluate(() => (window as unknown as { told: unknown[] }).told.at(-1));

test("a region shows what the host lists, and nothing before", async () => {
  host = await Host.start();
  const page = await host.open("/bottom.html?target=obs");
  // The four graphics of this region's page and the page itself.
  await eventually(() => expect([...host.pages.values()].length).toBe(4));
  expect(await shownItems(page)).toEqual([]);
  expect(graphicFrames(page).every((frame) => frame.url().includes("target=obs"))).toBe(true);

  host.show(regionState({ bottom: ["nametag"] }));
  await eventually(async () => expect(await shownItems(page)).toEqual(["nametag"]));
  expect(await told(page, "nametag")).toEqual({ visible: true, suspended: false, active: true });
  expect(await told(page, "laptiming")).toEqual({ visible: false, suspended: true, active: false });

  host.show(regionState({ bottom: ["nametag"] }, "blocked-by-intro"));
  await eventually(async () => expect(await shownItems(page)).toEqual([]));
  expect(await told(page, "nametag")).toEqual({ visible: false, suspended: true, active: false });
});

test("each kind of notice has a frame of its own, and the tower one for its two names", async () => {
  host = await Host.start();
  host.state = regionState({ top: ["penalty"], left: ["standings"] });
  const top = await host.open("/top.html");
  await eventually(async () => expect(await shownItems(top)).toEqual(["penalty"]));
  expect(graphicFrames(top).length).toBe(6);
  const left = await host.open("/left.html");
  await eventually(async () => expect(await shownItems(left)).toEqual(["standings"]));
  expect(graphicFrames(left).length).toBe(1);
});

test("pinned graphics stand behind one another, and stay where they are", async () => {
  host = await Host.start();
  host.config = regionConfig({ alignY: "bottom" });
  host.state = regionState({ top: ["penalty", "lapsToGo"] });
  const page = await host.open("/top.html");
  const places = () =>
    page
      .locator("iframe")
      .evaluateAll((frames) =>
        Object.fromEntries(
          frames.map((each) => [each.getAttribute("title"), (each as HTMLElement).offsetTop]),
        ),
      );
  await eventually(async () => expect(await places()).toMatchObject({ penalty: 0, lapsToGo: -66 }));
  host.show(regionState({ top: ["lapsToGo", "offTrack", "fastestLap"] }));
  await eventually(async () =>
    expect(await places()).toMatchObject({ lapsToGo: -66, fastestLap: 0, offTrack: -132 }),
  );
  const grow = (frame: Element) =>
    frame.dispatchEvent(new CustomEvent("tarvel:graphic-height", { detail: 100 }));
  await page.locator("iframe[title=fastestLap]").evaluate(grow);
  await eventually(async () =>
    expect(await places()).toMatchObject({ fastestLap: 0, lapsToGo: -100, offTrack: -166 }),
  );
});

test("a region has the same share of any canvas, dims each graphic once and leaves the picture behind it free", async () => {
  host = await Host.start();
  host.state = regionState({ bottom: ["poleposition", "nametag"] });
  host.config = regionConfig({ scale: 200, opacity: 40, alignX: "center", alignY: "bottom" });
  const page = await host.open("/bottom.html", 960, 540);
  await eventually(async () => expect((await shownItems(page)).length).toBe(2));

  const frame = page.locator("iframe[title=nametag]");
  // At half the size of 1080 lines, and twice as large as usual.
  expect(await frame.boundingBox()).toEqual({ x: 0, y: 320, width: 960, height: 220 });
  const opacities = await page
    .locator("iframe")
    .evaluateAll((frames) =>
      frames.map((each) => [each.getAttribute("title"), getComputedStyle(each).opacity]),
    );
  expect(Object.fromEntries(opacities)).toEqual({ poleposition: "0.4", nametag: "1", laptiming: "1" });

  await page.setViewportSize({ width: 2400, height: 600 });
  await eventually(async () =>
    expect(await frame.boundingBox()).toEqual({ x: 240, y: 160, width: 1920, height: 440 }),
  );
  const alpha = await alphaAt(page, [
    [250, 170],
    [1000, 500],
    [100, 100],
  ]);
  expect(alpha).toEqual([255, 0, 0]);
});

test("pages outlive the host: hidden while it is away, back without a reload", async () => {
  host = await Host.start();
  host.state = regionState({ left: ["standings"] });
  const page = await host.open("/left.html");
  await eventually(async () => expect(await shownItems(page)).toEqual(["standings"]));
  const { port } = host;
  await host.stop();
  await eventually(async () => expect(await shownItems(page)).toEqual([]));
  host = await Host.start(port);
  host.state = regionState({ left: ["standings"] });
  await eventually(async () => expect(await shownItems(page)).toEqual(["standings"]));
});

test("a page that was not drawn for a while wakes up with the present, not with what it missed", async () => {
  host = await Host.start();
  host.state = regionState({ left: ["standings"] });
  const source = await openSource(`http://127.0.0.1:${host.port}/left.html`);
  const root = `document.querySelector("iframe").contentDocument.documentElement`;
  const opacity = `getComputedStyle(${root}).opacity`;
  await eventually(async () => expect(await source.evaluate(opacity)).toBe("1"));
  await source.evaluate(`addEventListener("visibilitychange", () => requestAnimationFrame(() => {
    if (!document.hidden) document.title = "woke with " + ${opacity};
  }))`);

  await source.sleep();
  await eventually(async () => expect(await source.evaluate("document.hidden")).toBe(true));
  host.show(regionState({}, "blocked-by-intro"));
  const hidden = `${root}.classList.contains("overlay-region-hidden")`;
  await eventually(async () => expect(await source.evaluate(hidden)).toBe(true));
  await source.wake();
  await eventually(async () => expect(await source.evaluate("document.title")).toBe("woke with 0"));
  await source.close();
});

/** A page as the streaming software has it, hidden while no scene shows it: Playwright keeps its own pages awake. */
async function openSource(address: string) {
  const session = await browser.newBrowserCDPSession();
  const { browserContextId } = await session.send("Target.createBrowserContext");
  const { targetId } = await session.send("Target.createTarget", { url: address, browserContextId });
  const { sessionId } = await session.send("Target.attachToTarget", { targetId });
  let lastId = 0;
  return {
    async evaluate(expression: string): Promise<unknown> {
      const id = ++lastId;
      const answered = new Promise<string>((resolve) => {
        session.on("Target.receivedMessageFromTarget", ({ message }) => {
          if (JSON.parse(message).id === id) resolve(message);
        });
      });
      const message = JSON.stringify({ id, method: "Runtime.evaluate", params: { expression } });
      await session.send("Target.sendMessageToTarget", { sessionId, message });
      return JSON.parse(await answered).result.result.value;
    },
    async sleep() {
      const other = await session.send("Target.createTarget", { url: "about:blank", browserContextId });
      await session.send("Target.activateTarget", other);
    },
    wake: () => session.send("Target.activateTarget", { targetId }),
    close: () => session.send("Target.disposeBrowserContext", { browserContextId }),
  };
}

test("a slot shows the driver's flag, or the simulator's for a flair nobody knows", async () => {
  host = await Host.start();
  const page = await host.open("/extra.html");
  const shown = await page.evaluate(async () => {
    const { loadFlagStore, setDriverFlag } = window as unknown as typeof import("../public/js/driver-flag");
    const store = await loadFlagStore();
    const slot = document.createElement("span");
    const show = (flair: string | undefined, root: ParentNode = store) => {
      const before = slot.firstChild;
      const isShown = setDriverFlag(slot, flair, root);
      const { flair: asked, flagName } = slot.dataset;
      return [isShown, asked, flagName, slot.firstChild !== before, slot.querySelectorAll("svg").length];
    };
    const beforeLoading = show("Brazil", document.createDocumentFragment());
    const flairs = [undefined, "Brazil", "Brazil", "brazil", "brazil", "Saint Pierre & Miquelon", 'a"] *'];
    const results = flairs.map((flair) => show(flair));
    slot.replaceChildren();
    return [beforeLoading, ...results, show('a"] *')];
  });
  expect(shown).toEqual([
    [false, undefined, undefined, false, 0],
    [true, "iRacing", "iRacing", true, 1],
    [true, "Brazil", "Brazil", true, 1],
    [true, "Brazil", "Brazil", false, 1],
    [true, "brazil", "iRacing", true, 1],
    [true, "brazil", "iRacing", false, 1],
    [true, "Saint Pierre & Miquelon", "Saint Pierre & Miquelon", true, 1],
    [true, 'a"] *', "iRacing", true, 1],
    [true, 'a"] *', "iRacing", true, 1],
  ]);
});

test("an outside page's window is mirrored at its size in the stream, with its newest picture", async () => {
  host = await Host.start();
  const page = await browser.newPage({ viewport: { width: 960, height: 540 } });
  const frame = (alpha: number) => picture(page, alpha);
  const frames = await Promise.all([255, 10, 20, 30, 200].map(frame));
  await page.addInitScript(() => {
    const { decode } = HTMLImageElement.prototype;
    let decodes = 0;
    HTMLImageElement.prototype.decode = async function () {
      document.title = String(++decodes);
      await new Promise((resolve) => setTimeout(resolve, 300));
      return decode.call(this);
    };
  });
  await page.goto(`http://127.0.0.1:${host.port}/browser.html?target=obs`);
  await eventually(() => expect(host.page("external-browser")).toBeDefined());
  const socket = host.page("external-browser")!;
  const settings: MirrorSettings = {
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
  const shown = () =>
    alphaAt(page, [
      [795, 395],
      [805, 405],
    ]);

  tell(socket, "ExternalOverlayConfig", settings);
  tell(socket, "ExternalOverlayConfig", { ...settings, mirror: "streamlabs", obsEnabled: false });
  for (const each of frames) socket.send(each);
  // Shown at 50 % over the game and at 100 % in the stream: twice the window's size.
  await eventually(async () => expect(await shown()).toEqual([200, 0]));
  expect(await page.title(), "decoded pictures").toBe("2");

  tell(socket, "ExternalOverlayConfig", { ...settings, held: true });
  await eventually(async () => expect(await shown()).toEqual([0, 0]));
  tell(socket, "ExternalOverlayConfig", settings);
  await eventually(async () => expect(await shown()).toEqual([200, 0]));

  // What was on the page when capturing ended must not flash up when it begins again.
  socket.send(frames[0]!);
  tell(socket, "ExternalOverlayConfig", { ...settings, capturing: false });
  tell(socket, "ExternalOverlayConfig", settings);
  await page.waitForTimeout(500);
  expect(await shown()).toEqual([0, 0]);
});

async function picture(page: Page, alpha: number): Promise<Buffer> {
  const source = await page.evaluate((opacity) => {
    const canvas = document.createElement("canvas");
    const context = canvas.getContext("2d")!;
    context.globalAlpha = opacity / 255;
    context.fillRect(0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/png");
  }, alpha);
  return Buffer.from(source.split(",")[1]!, "base64");
}

async function alphaAt(page: Page, points: [x: number, y: number][]): Promise<number[]> {
  const screenshot = await page.screenshot({ omitBackground: true });
  return page.evaluate(
    async ([source, at]) => {
      const bytes = Uint8Array.from(atob(source), (character) => character.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes]));
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      context.drawImage(bitmap, 0, 0);
      return at.map(([x, y]) => context.getImageData(x, y, 1, 1).data[3]!);
    },
    [screenshot.toString("base64"), points] as const,
  );
}
