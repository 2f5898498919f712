import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type OpenedPage, openPanel, type RunningHost, startHost } from "./support";

const folder = mkdtempSync(join(tmpdir(), "tarvel-panel-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

let host: RunningHost;
beforeAll(async () => {
  host = await startHost();
});

/** Opens a region's page with the settings of its first graphic. */
async function openAt(running: RunningHost, page: string): Promise<OpenedPage> {
  const panel = await openPanel(running);
  await panel.locator(`.nav-item[data-page="${page}"]`).click();
  await panel.locator(".page.visible .overlay-config-btn").first().click();
  return panel;
}

const isOn = (panel: OpenedPage, toggle: string) => panel.locator(toggle).getAttribute("aria-pressed");

test("a change is stored, and still there after a restart", async () => {
  const first = await startHost({ data: folder });
  const before = await openAt(first, "left");
  expect(await isOn(before, "#toggleTowerAuto")).toBe("true");
  await before.locator("#toggleTowerAuto").click();
  await before.locator("#inputStandingsMaxDrivers").fill("99");
  await before.locator("#inputStandingsMaxDrivers").press("Enter");
  expect(await before.locator("#inputStandingsMaxDrivers").inputValue()).toBe("64");
  await before.locator("#sliderTowerDuration").press("ArrowRight");
  await before.locator("#selectTowerGapMode").selectOption("both");
  await before.locator("#inputTowerGapCycleValue").waitFor();
  // The slider's value leaves once it has rested.
  await before.waitForFunction(async () => (await window.api.getConfig()).standings.towerDuration === 11);
  expect(before.errors).toEqual([]);
  await first.stop();

  const after = await openAt(await startHost({ data: folder }), "left");
  expect(await isOn(after, "#toggleTowerAuto")).toBe("false");
  expect(await after.locator("#inputStandingsMaxDrivers").inputValue()).toBe("64");
  expect(await after.locator("#valTowerDuration").textContent()).toBe("11s");
  expect(await after.locator("#inputTowerGapCycleValue").isVisible()).toBe(true);
});

test("two panels show each other's changes, and neither keeps what the host refused", async () => {
  const [mine, theirs] = await Promise.all([openAt(host, "left"), openAt(host, "left")]);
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

test("another language reaches every text, in every panel", async () => {
  const [mine, theirs] = await Promise.all([openAt(host, "trackmap3d"), openAt(host, "trackmap3d")]);
  await mine.locator("#sliderTm3dZoom").fill("0");
  expect(await mine.locator("#valTm3dZoom").textContent()).toBe("whole track");

  await mine.locator("[data-language-select]").selectOption("pt-BR");
  await theirs.getByText("Mapa da pista 3D").first().waitFor();
  expect(await mine.locator("#valTm3dZoom").textContent()).toBe("pista inteira");
  expect(await mine.locator("#sdkLabel").textContent()).toMatch(/^iRacing (des)?conectado$/);
  expect(await mine.locator("html").getAttribute("lang")).toBe("pt-BR");
  // A key that no catalogue holds shows itself.
  expect(await mine.locator("body").innerText()).not.toMatch(/\b(overlays|regions|common)\.\w/);

  await theirs.locator("[data-language-select]").selectOption("en-US");
  await mine.getByText("Track Map 3D").first().waitFor();
});

test("a file that is no settings file changes nothing; an exported one brings everything back", async () => {
  const panel = await openAt(host, "extra");
  const cars = panel.locator("#inputRelativeAhead");
  const setCars = async (count: string) => {
    await cars.fill(count);
    await cars.press("Enter");
  };
  const importFile = async (content: string | Buffer) => {
    const choice = panel.waitForEvent("filechooser");
    await panel.locator("#btnImport").click();
    const file = { name: "settings.json", mimeType: "application/json", buffer: Buffer.from(content) };
    await (await choice).setFiles(file);
  };

  await setCars("7");
  const exported = panel.waitForEvent("download");
  await panel.locator("#btnExport").click();
  const settings = readFileSync(await (await exported).path());
  await setCars("2");

  await importFile("not settings at all");
  await panel.getByRole("alert").getByText("Could not read the file").waitFor();
  expect(await cars.inputValue()).toBe("2");

  await importFile(settings);
  await expect.poll(() => cars.inputValue()).toBe("7");
  expect(panel.errors).toEqual([]);
});

test("the panel says that the host is gone, and that a new start has a new address", async () => {
  const first = await startHost();
  const panel = await openAt(first, "left");
  await first.stop();
  await panel.getByRole("alert").getByText("not answering").waitFor();
  expect(await panel.locator("#pages").getAttribute("inert")).not.toBeNull();

  await startHost({ port: Number(new URL(first.origin).port) });
  await panel.getByRole("alert").getByText("started again").waitFor();
});
