import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MirrorStatus } from "../contract/bridge";
import { type Host, startHost } from "../desktop/host/host";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { createOutsideBrowser } from "../desktop/host/windows/outside/outside-browser";
import {
  type AnyWindowPlan,
  type GameWindowPlan,
  NO_WINDOWS,
  type Windows,
} from "../desktop/host/windows/windows";
import { findBrowser, root } from "../workshop/setup.mjs";
import { type HostAddress, type OpenedPage, openBridge, openPage } from "./support/host";
import { type OutsideWorld, openOutsideWorld } from "./support/outside-world";

const CODE = "SECRET-c0de";

const dataFolder = mkdtempSync(join(tmpdir(), "tarvel-mirror-"));
const log: string[] = [];
let plans: readonly AnyWindowPlan[] = [];
const windows: Windows = { ...NO_WINDOWS, areAvailable: true, show: (next) => (plans = next) };
let world: OutsideWorld;
let host: Host;
let hostAddress: HostAddress;
let panel: Awaited<ReturnType<typeof openBridge>>;

beforeAll(async () => {
  world = await openOutsideWorld();
  const outsideBrowser = createOutsideBrowser({
    program: findBrowser()!,
    profileFolder: join(dataFolder, "outside-pages"),
    door: [new URL(world.dashboard).host],
  });
  host = await startHost({
    port: 0,
    simulator: createSimulatedWeekend({ at: "race" }),
    windows,
    outsideBrowser,
    chatService: world.chatService,
    programFolder: root,
    dataFolder,
    version: "",
    log: (line) => log.push(line),
  });
  hostAddress = { origin: new URL(host.panelAddress).origin, panelAddress: host.panelAddress };
  panel = await openBridge(hostAddress);
});
afterAll(async () => {
  await host?.stop();
  world.close();
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 20 });
});

const both = { game: true, obs: true };
const browserState = async () => (await panel.call("getBrowserStatus")).state;
const chatState = async () => (await panel.call("getStreamlabsStatus")).state;

/** As the host has it stand over the game. */
const browserWindow = () => plans.find(({ name }) => name === "browser") as GameWindowPlan | undefined;
/** What the page over the game has been told of the operator's mouse. */
const mouseUse = (overTheGame: OpenedPage) => overTheGame.locator("body").getAttribute("data-mouse");

/** What a viewer sees at this place, over black footage. */
async function colourAt(page: OpenedPage, x: number, y: number): Promise<string> {
  const picture = await page.screenshot({ clip: { x, y, width: 1, height: 1 }, omitBackground: true });
  return page.evaluate(async (source) => {
    const bytes = Uint8Array.from(atob(source), (character) => character.charCodeAt(0));
    const context = new OffscreenCanvas(1, 1).getContext("2d")!;
    context.drawImage(await createImageBitmap(new Blob([bytes])), 0, 0);
    return [...context.getImageData(0, 0, 1, 1).data].join();
  }, picture.toString("base64"));
}

test("a web page shows in the stream as it is, and takes the operator's mouse and keyboard", async () => {
  const size = { width: 960, height: 540 };
  const [inStream, overTheGame] = await Promise.all([
    openPage(hostAddress, "/browser.html?target=obs", size),
    openPage(hostAddress, "/browser.html?target=game", size),
  ]);
  const answer = await panel.call("setBrowserConfig", { url: world.dashboard, outputs: both });
  expect(answer).toMatchObject({ ok: true, browser: { url: world.dashboard, outputs: both } });
  await expect.poll(browserState).toBe("ready");
  await expect.poll(() => colourAt(inStream, 50, 50)).toBe("255,0,0,128");
  expect(await colourAt(inStream, 150, 150)).toBe("0,0,0,0");

  // Clicks are the game's until the operator says otherwise.
  expect(browserWindow()).toMatchObject({ takesInput: false, bounds: { x: 240, y: 120, ...size } });
  await overTheGame.mouse.click(50, 50);
  expect(await panel.call("setBrowserInteractive", true)).toEqual({ ok: true });
  await expect.poll(browserState).toBe("interactive");
  expect(browserWindow()).toMatchObject({ takesInput: true });
  expect(await colourAt(overTheGame, 50, 50)).not.toBe("0,255,0,255");
  // Viewers need not see what he types there.
  await expect.poll(() => colourAt(inStream, 50, 50)).toBe("0,0,0,0");

  await expect.poll(() => mouseUse(overTheGame)).toBe("usesPage");
  await overTheGame.mouse.click(50, 50);
  await overTheGame.mouse.click(300, 20);
  await overTheGame.keyboard.type("pit now");
  const endOfBar = () => colourAt(overTheGame, 76, 110);
  await expect.poll(endOfBar).toBe("0,255,0,255");
  await overTheGame.mouse.wheel(0, 100);
  await expect.poll(endOfBar).toBe("0,0,255,255");
  await panel.call("setBrowserInteractive", false);
  await expect.poll(() => colourAt(inStream, 50, 50)).toBe("0,255,0,255");

  // Nothing moves on the page any more, and the stream shows it again all the same.
  await panel.call("setBrowserConfig", { outputs: { game: true, obs: false } });
  await expect.poll(() => colourAt(inStream, 50, 50)).toBe("0,0,0,0");
  await panel.call("setBrowserConfig", { outputs: both });
  await expect.poll(() => colourAt(inStream, 50, 50)).toBe("0,255,0,255");

  // It has had time enough to ask for everything.
  expect(world.askedOfOwn).toEqual([]);
});

test("a page at home shows when it was typed, and no page gets there by itself", async () => {
  const outOfReach = [
    [`${world.dashboard}redirect`, "browser.blockedAddress"],
    [hostAddress.origin, "browser.blockedAddress"],
    [hostAddress.origin.replace("127.0.0.1", "localhost"), "browser.blockedAddress"],
    [`${world.dashboard}missing`, "browser.loadFailed"],
    ["http://localhost:1/", "browser.loadFailed"],
  ] as const;
  for (const [url, code] of outOfReach) {
    expect(await panel.call("setBrowserConfig", { url, outputs: both })).toMatchObject({ ok: true });
    await expect.poll(() => panel.call("getBrowserStatus")).toEqual({ state: "error", code });
  }
  expect(world.askedOfOwn).toEqual([]);
  await panel.call("setBrowserConfig", { url: world.operatorsOwn, outputs: both });
  await expect.poll(browserState).toBe("ready");
  expect(world.askedOfOwn).toContain("/");
});

test("an address that is there already loads once more", async () => {
  await panel.call("setBrowserConfig", { url: world.operatorsOwn, outputs: both });
  await expect.poll(browserState).toBe("ready");
  const timesLoaded = () => world.askedOfOwn.filter((path) => path === "/").length;
  const before = timesLoaded();
  await panel.call("setBrowserConfig", { url: world.operatorsOwn, outputs: both });
  await expect.poll(timesLoaded).toBe(before + 1);
  // Anything else about it leaves the page as it is.
  await panel.call("setBrowserConfig", { outputs: { game: true, obs: false } });
  expect(timesLoaded()).toBe(before + 1);
});

test("a page that crashes or hangs comes back by itself", async () => {
  await panel.call("setBrowserConfig", { url: world.dashboard, outputs: both });
  await expect.poll(browserState).toBe("ready");
  let seen = panel.notices.length;
  const states = () =>
    panel.notices
      .slice(seen)
      .filter(({ notice }) => notice === "onBrowserStatus")
      .map(({ payload }) => (payload as MirrorStatus).state);
  for (const id of rendererProcesses()) process.kill(id, "SIGKILL");
  await expect.poll(states).toEqual(["recovering", "ready"]);

  seen = panel.notices.length;
  await panel.call("setBrowserConfig", { url: `${world.dashboard}hangs-once` });
  await expect.poll(states).toEqual(["loading", "ready", "recovering", "ready"]);
});

/** Of the browser that this test started. */
function rendererProcesses(): number[] {
  const commandLine = (id: string) => {
    try {
      return readFileSync(`/proc/${id}/cmdline`, "utf8");
    } catch {
      return "";
    }
  };
  return readdirSync("/proc")
    .filter((id) => /^\d+$/.test(id) && commandLine(id).includes("--type=renderer"))
    .filter((id) => commandLine(id).includes(dataFolder))
    .map(Number);
}

test("a page on which something moves takes every size that it is given", async () => {
  await panel.call("setBrowserConfig", { url: `${world.dashboard}moves`, outputs: both });
  const inStream = await openPage(hostAddress, "/browser.html?target=obs", { width: 960, height: 540 });
  const size = () =>
    inStream
      .locator("img")
      .evaluate((picture: HTMLImageElement) => [picture.naturalWidth, picture.naturalHeight]);
  await expect.poll(size).toEqual([960, 540]);
  // Sooner or later the browser is just taking a picture.
  for (let width = 300; width < 900; width += 50) {
    await panel.call("setBrowserConfig", { width, height: 400 });
    await inStream.waitForTimeout(width % 130);
    await panel.call("setBrowserConfig", { width, height: 300 });
    await expect.poll(size).toEqual([width, 300]);
  }
  await panel.call("setBrowserConfig", { width: 960, height: 540 });
});

test("the chat shows in the operator's colours, with sample messages to place it by", async () => {
  const code = ` ${CODE} `;
  const outputs = { game: false, obs: true };
  const preview = () => panel.call("showStreamlabsPreview");
  expect(await preview()).toMatchObject({ code: "streamlabs.previewNeedsCode" });
  await panel.call("setStreamlabsConfig", { code: "nobodys", outputs });
  expect(await preview()).toMatchObject({ code: "streamlabs.loadFailed" });
  const answer = await panel.call("setStreamlabsConfig", { code, outputs, backgroundColor: "#102030" });
  expect(answer).toMatchObject({ ok: true, streamlabs: { code: CODE } });
  expect(await preview()).toEqual({ ok: true });
  expect(await chatState()).toBe("preview");
  const inStream = await openPage(hostAddress, "/streamlabs.html?target=obs", { width: 280, height: 760 });
  await expect.poll(() => colourAt(inStream, 270, 755)).toBe("16,32,48,255");
  expect(await colourAt(inStream, 270, 5)).toBe("0,0,0,0");
  // They leave again, and the page is as empty as the chat.
  await expect.poll(chatState).toBe("ready");
  await expect.poll(() => colourAt(inStream, 270, 755)).toBe("0,0,0,0");
  expect(log.join()).not.toContain(CODE);
  expect(world.askedOfOwn).not.toContain("/chat");
});

test("the window is dragged over the game and stays where it was left", async () => {
  await panel.call("setBrowserConfig", { url: world.dashboard, outputs: both });
  const overTheGame = await openPage(hostAddress, "/browser.html?target=game", { width: 960, height: 540 });
  expect(await panel.call("enterBrowserDragMode")).toEqual({ ok: true });
  await expect.poll(() => mouseUse(overTheGame)).toBe("movesWindow");
  await overTheGame.mouse.move(100, 100);
  await overTheGame.mouse.down();
  await overTheGame.mouse.move(160, 130, { steps: 4 });
  await overTheGame.mouse.up();
  await expect.poll(() => browserWindow()?.bounds).toMatchObject({ x: 300, y: 150 });
  await panel.call("finishBrowserDragMode");
  expect((await panel.call("getConfig")).browser).toMatchObject({ posX: 300, posY: 150 });
  expect(browserWindow()?.bounds).toMatchObject({ x: 300, y: 150 });
});

test("whoever closes the panel gives the mouse back to the game", async () => {
  await panel.call("setBrowserConfig", { url: world.dashboard, outputs: both });
  for (const use of ["enterBrowserDragMode", "setBrowserInteractive"] as const) {
    await panel.call(use, true);
    expect(browserWindow()).toMatchObject({ takesInput: true });
    panel.close();
    await expect.poll(() => browserWindow()?.takesInput).toBe(false);
    panel = await openBridge(hostAddress);
  }
});

test("what cannot be done is refused with its reason, and changes nothing", async () => {
  await panel.call("setBrowserConfig", { url: "", outputs: { game: false, obs: false } });
  const before = (await panel.call("getConfig")).browser;
  const load = (url: string) => panel.call("setBrowserConfig", { url, outputs: both });
  const refusals = {
    "browser.urlRequired": () => load("  "),
    "browser.invalidUrl": () => load("https://exa mple"),
    "browser.unsupportedProtocol": () => load("file:///etc/passwd"),
    "browser.credentialsInUrl": () => load("https://me:secret@example.com"),
    "browser.urlTooLong": () => load("a".repeat(3000)),
    "browser.invalidConfig": () => panel.call("setBrowserConfig", { width: "wide" as never }),
    "browser.notOpen": () => panel.call("reloadBrowser"),
    "streamlabs.invalidCode": () => panel.call("setStreamlabsConfig", { code: "../../login" }),
    "streamlabs.moveNeedsGame": () => panel.call("enterStreamlabsDragMode"),
  };
  for (const [code, ask] of Object.entries(refusals))
    expect(await ask(), code).toMatchObject({ ok: false, code });
  expect((await panel.call("getConfig")).browser).toEqual(before);
  expect(await browserState()).toBe("hidden");

  // An address needs an output to be of use, and the same one may be stored without.
  await panel.call("setBrowserConfig", { url: "example.com/a b" });
  expect((await panel.call("getConfig")).browser.url).toBe("https://example.com/a%20b");
  expect(await panel.call("reloadBrowser")).toMatchObject({ code: "browser.activateFirst" });
  expect(await panel.call("setBrowserInteractive", true)).toMatchObject({
    code: "browser.interactNeedsGame",
  });
});
