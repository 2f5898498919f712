import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { INCLUDED_SOUNDS } from "../contract/configuration";
import type { Region, RegionItem } from "../contract/regions";
import { type OpenedPage, openPanel, type RunningHost, startHost } from "./support/host";

const folder = mkdtempSync(join(tmpdir(), "tarvel-panel-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

let host: RunningHost;
// Two windows on the same host, as an operator and a helper would have them.
let mine: OpenedPage;
let theirs: OpenedPage;
beforeAll(async () => {
  host = await startHost();
  [mine, theirs] = await Promise.all([openPanel(host), openPanel(host)]);
});

async function showSettings(region: Region, item: RegionItem, ...panels: OpenedPage[]): Promise<void> {
  for (const panel of panels) {
    await panel.locator(`.nav-item[data-page="${region}"]`).click();
    const button = panel.locator(`.overlay-order-item[data-key="${item}"] .overlay-config-btn`);
    if ((await button.getAttribute("aria-expanded")) !== "true") await button.click();
  }
}
async function openSettings(running: RunningHost, region: Region, item: RegionItem): Promise<OpenedPage> {
  const panel = await openPanel(running);
  await showSettings(region, item, panel);
  return panel;
}

const storedDuration = (panel: OpenedPage) =>
  panel.evaluate(async () => (await window.api.getConfig()).standings.towerDuration);
const isOn = (panel: OpenedPage, toggle: string) => panel.locator(toggle).getAttribute("aria-pressed");

test("a change is stored, and still there after a restart", async () => {
  const first = await startHost({ data: folder });
  const before = await openSettings(first, "left", "standings");
  expect(await isOn(before, "#toggleTowerAuto")).toBe("true");
  await before.locator("#toggleTowerAuto").click();
  await before.locator("#inputStandingsMaxDrivers").fill("99");
  await before.locator("#inputStandingsMaxDrivers").press("Enter");
  expect(await before.locator("#inputStandingsMaxDrivers").inputValue()).toBe("64");
  await before.locator("#sliderTowerDuration").press("ArrowRight");
  await before.locator("#selectTowerGapMode").selectOption("both");
  await before.locator("#inputTowerGapCycleValue").waitFor();
  // The slider's value leaves once it has rested.
  await expect.poll(() => storedDuration(before)).toBe(11);
  expect(before.errors).toEqual([]);
  await first.stop();

  const after = await openSettings(await startHost({ data: folder }), "left", "standings");
  expect(await isOn(after, "#toggleTowerAuto")).toBe("false");
  expect(await after.locator("#inputStandingsMaxDrivers").inputValue()).toBe("64");
  expect(await after.locator("#valTowerDuration").textContent()).toBe("11s");
  expect(await after.locator("#inputTowerGapCycleValue").isVisible()).toBe(true);
});

test.each(["highlights", "directorCut", "left"])("the panel opens again on the page %s", async (name) => {
  const item = theirs.locator(`.nav-item[data-page="${name}"]`);
  await item.click();
  await theirs.reload();
  await theirs.locator("body:not(.starting)").waitFor();
  expect(await item.getAttribute("aria-current")).toBe("page");
  expect(theirs.errors).toEqual([]);
});

test("two panels show each other's changes, and neither keeps what the host refused", async () => {
  await showSettings("left", "standings", mine, theirs);
  await mine.locator("#btnTowerPit").click();
  await theirs.locator("#btnTowerPit[aria-pressed=true]").waitFor();
  await theirs.locator("#btnTowerPit").click();
  await mine.locator("#btnTowerPit[aria-pressed=false]").waitFor();

  const list = mine.locator("#selectTowerGapMode");
  await list.evaluate((select: HTMLSelectElement) => select.add(new Option("sideways", "sideways")));
  await list.selectOption("sideways");
  await expect.poll(() => list.inputValue()).toBe("leader");
  expect(await theirs.locator("#selectTowerGapMode").inputValue()).toBe("leader");
});

test("a slider stays under the operator's hand while others change the settings", async () => {
  await showSettings("left", "standings", mine, theirs);
  const slider = mine.locator("#sliderTowerDuration");
  const { width, height } = (await slider.boundingBox())!;
  await slider.hover({ position: { x: width - 4, y: height / 2 } });
  await mine.mouse.down();
  // Each hand's value leaves once it has rested, and the last one counts.
  await expect.poll(() => storedDuration(mine)).toBe(30);
  await theirs.locator("#sliderTowerDuration").fill("5");
  await expect.poll(() => storedDuration(mine)).toBe(5);
  await theirs.locator("#toggleTowerSpectators").click();
  await mine.locator("#toggleTowerSpectators[aria-pressed=true]").waitFor();
  expect(await slider.inputValue()).toBe("30");
  await mine.mouse.up();
  await theirs.locator("#toggleTowerSpectators").click();
  await expect.poll(() => slider.inputValue()).toBe("5");
});

test("a number stays as it is when the page is scrolled with the pointer on it", async () => {
  await showSettings("left", "standings", mine);
  const laps = mine.locator("#inputTyreInterval");
  await laps.click();
  const scrolled = () => mine.locator("#pages").evaluate((pages) => pages.scrollTop);
  const before = await scrolled();
  // The drawer may still be on its way into sight, or have been there from the start.
  await mine.mouse.wheel(0, before > 0 ? -200 : 200);
  await expect.poll(scrolled).not.toBe(before);
  expect(await laps.inputValue()).toBe("5");
});

test("the drivers of the lap timing cards outlive their mode and follow other panels", async () => {
  await showSettings("bottom", "laptiming", mine);
  const slots = (panel: OpenedPage) => panel.locator("#ltSlotBar .slot-num").allTextContents();
  await mine.locator("#toggleLtAutoMode").click();
  for (const place of [0, 1, 2]) await mine.locator(".lt-drv-card").nth(place).click();
  const chosen = await slots(mine);
  expect(chosen).toHaveLength(3);
  await mine.locator(".lt-slot").nth(2).dragTo(mine.locator(".lt-slot").nth(0));
  const ordered = [chosen[2], chosen[0], chosen[1]];
  await expect.poll(() => slots(mine)).toEqual(ordered);
  await mine.locator("#toggleLtAutoMode").click();

  // Opened in automatic mode, where the list is out of sight.
  await theirs.reload();
  await showSettings("bottom", "laptiming", theirs);
  await theirs.locator("#toggleLtAutoMode").click();
  await theirs.locator(".slot-x").nth(1).click();
  await expect.poll(() => slots(mine)).toEqual([ordered[0], ordered[2]]);
});

test("a shortcut is the key that was pressed, and a refused wheel capture says why", async () => {
  await showSettings("bottom", "last4laps", mine);
  const stored = () => mine.evaluate(async () => (await window.api.getConfig()).last4laps.nextShortcut);
  const status = mine.locator("#last4ShortcutStatus");
  const field = mine.locator("#inputLast4NextShortcut");
  await field.press("Control+Shift+F9");
  await expect.poll(stored).toBe("Ctrl+Shift+F9");
  expect(await field.inputValue()).toBe("Ctrl+Shift+F9");
  await field.press("Backspace");
  await status.getByText("Shortcut removed.").waitFor();
  expect(await stored()).toBe("");

  await mine.locator("#btnLast4NextWheel").click();
  await status.getByText("wheel").waitFor();
  await mine.locator("#btnLast4NextWheel:enabled").getByText("Capture wheel button").waitFor();
});

test("another language reaches every text, in every panel", async () => {
  const choose = async (language: string, trackMap: string) => {
    await mine.locator("[data-language-select]").selectOption(language);
    for (const page of [mine, theirs]) await page.getByText(trackMap, { exact: true }).first().waitFor();
  };
  // Whoever tries this a second time may find the other language.
  await choose("en-US", "Track Map 3D");
  await showSettings("trackmap3d", "trackmap3d", mine, theirs);
  await mine.locator("#sliderTm3dZoom").fill("0");
  await expect.poll(() => mine.locator("#valTm3dZoom").textContent()).toBe("whole track");

  await choose("pt-BR", "Mapa da pista 3D");
  await expect.poll(() => mine.locator("#valTm3dZoom").textContent()).toBe("pista inteira");
  await expect.poll(() => mine.locator("#sdkLabel").textContent()).toBe("Corrida simulada");
  expect(await mine.locator("html").getAttribute("lang")).toBe("pt-BR");
  // A key that no catalogue holds shows itself.
  expect(await mine.locator("body").innerText()).not.toMatch(/\b(overlays|regions|common)\.\w/);

  await choose("en-US", "Track Map 3D");
});

test("a file that is no settings file changes nothing; an exported one brings everything back", async () => {
  await showSettings("extra", "relative", mine);
  const cars = mine.locator("#inputRelativeAhead");
  const setCars = async (count: string) => {
    await cars.fill(count);
    await cars.press("Enter");
  };
  const importFile = async (content: string | Buffer) => {
    const choice = mine.waitForEvent("filechooser");
    await mine.locator("#btnImport").click();
    const file = { name: "settings.json", mimeType: "application/json", buffer: Buffer.from(content) };
    await (await choice).setFiles(file);
  };

  await setCars("7");
  const exported = mine.waitForEvent("download");
  await mine.locator("#btnExport").click();
  const settings = readFileSync(await (await exported).path());
  await setCars("2");

  await importFile("not settings at all");
  await mine.getByRole("alert").getByText("Could not read the file").waitFor();
  expect(await cars.inputValue()).toBe("2");

  await importFile(settings);
  await mine.getByRole("alert").getByText("Config imported.").waitFor();
  expect(await cars.inputValue()).toBe("7");
  expect(mine.errors).toEqual([]);
});

test("a chosen sound goes to the host, which says why it takes no other file", async () => {
  await showSettings("fullscreen", "intro", mine);
  const choose = async (name: string, buffer: Buffer) => {
    const choice = mine.waitForEvent("filechooser");
    await mine.locator("#btnIntroChooseMusic").click();
    await (await choice).setFiles({ name, mimeType: "audio/mpeg", buffer });
  };
  const sound = readFileSync("assets/audio/replay-transition.mp3");
  const refusal = mine.getByRole("alert").getByText("Choose an audio file");
  for (const [name, content] of [
    ["notes.txt", sound],
    ["notes.mp3", Buffer.from("sound")],
  ] as const) {
    await choose(name, content);
    await refusal.waitFor();
    await mine.evaluate(() => document.querySelector("#notice")!.toggleAttribute("hidden", true));
  }
  await choose("Grid walk.mp3", sound);
  const path = mine.locator("#inputIntroMusicPath");
  await expect.poll(() => path.inputValue()).toBe("Grid walk.mp3");
  await mine.locator("#btnIntroDefaultMusic").click();
  await expect.poll(() => path.inputValue()).toBe("assets/audio/intro.mp3");
});

test("the sounds that come with the program can be played, and last as long as what they go with", async () => {
  await mine.evaluate(async ({ intro, transition, reel }) => {
    await window.api.setIntroConfig({ musicPath: intro });
    await window.api.setReplayConfig({ audioPath: transition });
    const { miniclip } = (await window.api.getConfig()).highlights;
    await window.api.setHighlightsConfig({ miniclip: { ...miniclip, audioPath: reel } });
  }, INCLUDED_SOUNDS);
  const secondsOf = (role: string) =>
    mine.evaluate(async (address) => {
      const data = await (await fetch(address)).arrayBuffer();
      return (await new OfflineAudioContext(2, 1, 44_100).decodeAudioData(data)).duration;
    }, `/sounds/${role}`);
  expect(await secondsOf("intro")).toBeGreaterThan(54.7);
  expect(await secondsOf("replay")).toBeCloseTo(1.5, 0);
  expect(await secondsOf("miniclip")).toBeGreaterThan(59);
});

test("the panel says that the host is gone, and that a new start has a new address", async () => {
  const first = await startHost();
  const panel = await openSettings(first, "left", "standings");
  await first.stop();
  await panel.getByRole("alert").getByText("not answering").waitFor();
  expect(await panel.locator("#pages[inert], .sidebar[inert]").count()).toBe(2);

  await startHost({ port: Number(new URL(first.origin).port) });
  await panel.getByRole("alert").getByText("started again").waitFor();
});

test("what is pressed while the host hangs is refused, and does not happen later", async () => {
  const hanging = await startHost();
  const panel = await openPanel(hanging);
  await panel.locator('.nav-item[data-page="top"]').click();
  const inStream = panel.locator('[data-key="penalty"] .overlay-output-btn[data-target="obs"]');
  const showNow = panel.locator('[data-key="penalty"] .overlay-show-now-btn');
  hanging.hang(true);
  await inStream.click();
  await showNow.click();
  await panel.getByRole("alert").getByText("not answering").waitFor();
  await panel.getByText("nothing has changed").waitFor();
  expect(await inStream.getAttribute("aria-pressed")).toBe("true");
  const late = await panel.context().newPage();
  await late.goto(hanging.panelAddress);
  await late.getByText("not answering").waitFor();

  hanging.hang(false);
  await late.locator('.nav-item[aria-current="page"]').waitFor();
  await panel.locator("#notice").waitFor({ state: "hidden" });
  const { items } = await panel.evaluate(async () => (await window.api.getConfig()).regions.top);
  expect(items["penalty"]).toEqual({ game: true, obs: true });
  expect(await panel.evaluate(() => window.api.getAirTimes())).toEqual({});
});
