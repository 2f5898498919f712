// A host that only serves pages and says what shows: for tests of the pages that hold graphics, whatever the graphics are.

import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { BuildOptions } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { FEED_PATH, type HostMessages, type RegionConfigEntry } from "../../contract/feed";
import { REGION_ITEMS, REGION_PREVIEW_DIMENSIONS, REGIONS, type Region } from "../../contract/regions";
import type { PanelAccess } from "../../desktop/host/server/panel-access";
import { createRoutes } from "../../desktop/host/server/routes";
import type { Sounds } from "../../desktop/host/server/sounds";
import type { Tracks } from "../../desktop/host/server/tracks";
import { bundleForPage } from "../../workshop/bundle.mjs";
import { findBrowser, root } from "../../workshop/setup.mjs";

interface PageHost {
  readonly port: number;
  /** What pages are told from now on, and when they open. */
  show(state: HostMessages["RegionState"]): void;
  configure(config: HostMessages["RegionConfig"]): void;
  /** Every page and graphic that has said who it is. */
  clients(): string[];
  tell<Kind extends keyof HostMessages>(client: string, event: Kind, data: HostMessages[Kind]): void;
  sendPicture(client: string, picture: Buffer): void;
  open(path: string, size?: { width: number; height: number }): Promise<Page>;
  stop(): Promise<void>;
}

let browser: Browser;
const scripts = new Map<string, string>();
const hosts = new Set<PageHost>();

/** Call it once in a test file. `pageScripts` are built in place of those that the pages ask for, by their address. */
export function servePages(pageScripts: Record<string, BuildOptions>): void {
  beforeAll(async () => {
    for (const [address, source] of Object.entries(pageScripts))
      scripts.set(address, await bundleForPage(source));
    browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
  });
  afterEach(async () => {
    await Promise.all(browser.contexts().map((context) => context.close()));
    await Promise.all([...hosts].map((host) => host.stop()));
  });
  afterAll(() => browser.close());
}

/** The one that opens the tests' pages. */
export const currentBrowser = (): Browser => browser;

export async function startPageHost(port = 0): Promise<PageHost> {
  const sockets = new Map<WebSocket, string>();
  let state: HostMessages["RegionState"] = regionState({});
  let config: HostMessages["RegionConfig"] = regionConfig({});
  const server = createPageServer();
  await new Promise<void>((resolve) => server.listen(port, "127.0.0.1", resolve));

  new WebSocketServer({ server }).on("connection", (socket, { url }) => {
    socket.on("close", () => sockets.delete(socket));
    socket.on("message", (text) => {
      const { event, data } = JSON.parse(String(text));
      if (event !== "ClientReady") return;
      sockets.set(socket, data.client);
      if (url !== FEED_PATH) return;
      send(socket, "RegionConfig", config);
      send(socket, "RegionState", state);
    });
  });

  const socketOf = (client: string) => [...sockets].find(([, each]) => each === client)![0];
  const host: PageHost = {
    get port() {
      return (server.address() as AddressInfo).port;
    },
    show(next) {
      state = next;
      for (const socket of sockets.keys()) send(socket, "RegionState", state);
    },
    configure(next) {
      config = next;
      for (const socket of sockets.keys()) send(socket, "RegionConfig", config);
    },
    clients: () => [...sockets.values()],
    tell: (client, event, data) => send(socketOf(client), event, data),
    sendPicture: (client, picture) => socketOf(client).send(picture),
    async open(path, size = { width: 960, height: 540 }) {
      const page = await browser.newPage({ viewport: size });
      page.on("pageerror", (error) => console.error(path, error));
      await page.goto(`http://127.0.0.1:${host.port}${path}`);
      return page;
    },
    async stop() {
      if (!hosts.delete(host)) return;
      for (const socket of sockets.keys()) socket.terminate();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  hosts.add(host);
  return host;
}

/** With the real routes, since what a page may load depends on the policy that comes with it. */
function createPageServer(): Server {
  const routes = createRoutes({
    programFolder: root,
    dataFolder: "",
    access: {} as PanelAccess,
    sounds: { find: async () => undefined } as unknown as Sounds,
    tracks: { isTrackAddress: () => false } as unknown as Tracks,
  });
  return createServer((request, response) => {
    const url = new URL(request.url!, "http://localhost");
    const script = scripts.get(url.pathname);
    // A host that ends takes the answers along that are on their way.
    if (!script) return void routes(request, response, url).catch(() => response.destroy());
    response.setHeader("Content-Type", "text/javascript");
    response.end(script);
  });
}

function send<Kind extends keyof HostMessages>(socket: WebSocket, event: Kind, data: HostMessages[Kind]) {
  socket.send(JSON.stringify({ event, data }));
}

export function regionState(
  shown: Partial<Record<Region, string[]>>,
  status: "open" | "blocked-by-intro" = "open",
) {
  const region = (name: Region) => {
    const visible = shown[name] ?? [];
    const covered = visible.length > 0 ? REGION_ITEMS[name].filter((item) => !visible.includes(item)) : [];
    return { status, visible, manual: [], covered, enabled: {} };
  };
  return { regions: byRegion(region), enabled: {} };
}

export function regionConfig(changes: Partial<RegionConfigEntry>) {
  const base = {
    visible: true,
    classFilter: "all",
    scale: 100,
    opacity: 100,
    alignX: "left",
    alignY: "top",
  } as const;
  return { regions: byRegion((name) => ({ ...base, ...REGION_PREVIEW_DIMENSIONS[name], ...changes })) };
}

const byRegion = <Value>(make: (region: Region) => Value) =>
  Object.fromEntries(REGIONS.map((region) => [region, make(region)])) as Record<Region, Value>;

/** How much of the picture behind the page is covered at these points, from 0 to 255. */
export async function alphaAt(
  page: Page,
  points: readonly (readonly [x: number, y: number])[],
): Promise<number[]> {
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
