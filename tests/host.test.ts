import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { BRIDGE_PATH, SOUND_PATH } from "../contract/bridge";
import type { LivePositions } from "../contract/positions";
import type { SessionInfoRecord } from "../contract/session-info";
import { SHOW_PANEL_PATH } from "../desktop/host/running-host.mjs";
import { safeDriverName } from "../public/js/driver-format-core";
import { type OpenedPage, openBridge, openFeed, openPage, type RunningHost, startHost } from "./support/host";

const folder = mkdtempSync(join(tmpdir(), "tarvel-host-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** The picture's first ten names from top to bottom are those that the host tells. */
async function expectRunningOrder(page: OpenedPage, host: RunningHost) {
  const { last } = openFeed(host, "tower");
  const told = () => {
    const { positions } = last("LivePositions") as unknown as LivePositions;
    const drivers = (last("SessionInfo") as SessionInfoRecord).DriverInfo!.Drivers!;
    const nameOf = (carIdx: number) =>
      safeDriverName(drivers.find((driver) => driver.CarIdx === carIdx)!.UserName);
    return positions.slice(0, 10).map(({ carIdx }) => nameOf(carIdx).toUpperCase());
  };
  const seen = async () => {
    const rows = await page
      .frameLocator("iframe")
      .locator(".row:visible")
      .evaluateAll((elements) =>
        elements.map((row) => [".pos-num", ".code"].map((part) => row.querySelector(part)!.textContent!)),
      );
    return rows.sort(([one], [other]) => Number(one) - Number(other)).map(([, surname]) => surname!);
  };
  const areTheSame = async () => {
    const surnames = await seen();
    return surnames.length >= 10 && told().every((name, place) => name.endsWith(surnames[place]!));
  };
  await expect.poll(areTheSame, { timeout: 30_000 }).toBe(true);
}

test("a source in the stream shows the race, and shows it again after the host was gone", async () => {
  const host = await startHost({ at: "race+1200" });
  const page = await openPage(host, "/left.html?target=obs", { width: 480, height: 1080 });
  await page.evaluate(() => Object.assign(window, { isStillOpen: true }));
  await expectRunningOrder(page, host);
  expect(page.errors).toEqual([]);

  await host.stop();
  const firstRow = page.frameLocator("iframe").locator(".row").first();
  await expect.poll(() => firstRow.isVisible()).toBe(false);
  await expectRunningOrder(
    page,
    await startHost({ at: "race+2400", port: Number(new URL(host.origin).port) }),
  );
  expect(await page.evaluate(() => "isStillOpen" in window)).toBe(true);
}, 90_000);

test("a page is greeted with the places first and the race last", async () => {
  const host = await startHost();
  const earlier = openFeed(host, "tower");
  // A host that has just started greets with less.
  await expect.poll(() => earlier.last("LivePositions")).toBeTruthy();
  const { messages, last } = openFeed(host, "tower");
  await expect.poll(() => last("LivePositions")).toBeTruthy();

  const kinds = [...new Set(messages.map(({ event }) => event))];
  expect(kinds.slice(0, 12)).toEqual([
    "ServerReady",
    "OverlaysHiddenState",
    "MiniclipPresentation",
    "RegionConfig",
    "RegionState",
    "TowerPreviewState",
    "TowerConfig",
    "TowerMode",
    "SessionInfo",
    "PlaybackModeState",
    "Telemetry",
    "LivePositions",
  ]);
  expect(messages.find(({ event }) => event === "Telemetry")?.data.CarIdxLapDistPct).toHaveLength(64);
});

test("a page that opens while its graphic is called up joins in for the rest of the time", async () => {
  const host = await startHost();
  const panel = await openBridge(host);
  await panel.call("setNametagConfig", { showDuration: 60 });
  const early = openFeed(host, "nametag");
  await expect.poll(() => early.last("LivePositions")).toBeTruthy();
  expect(await panel.call("showOverlayNow", "nametag")).toEqual({ ok: true, queued: false });
  await expect.poll(() => early.last("NametagRequest")).toBeTruthy();

  const late = openFeed(host, "nametag");
  const other = openFeed(host, "laptiming");
  await expect.poll(() => late.last("NametagRequest") && other.last("LivePositions")).toBeTruthy();
  const [full, rest] = [early, late].map(({ last }) => Number(last("NametagRequest")!["durationMs"]));
  expect(rest).toBeLessThan(full!);
  expect(early.messages.filter(({ event }) => event === "NametagRequest")).toHaveLength(1);
  expect(other.last("LaptimingPreview")).toBeUndefined();
});

test("a change reaches panel and pages, and is still there after a restart", async () => {
  const data = join(folder, "settings");
  const host = await startHost({ data });
  const tower = openFeed(host, "tower");
  const overTheGame = openFeed(host, "tower", "game");
  const nametag = openFeed(host, "nametag");
  const panel = await openBridge(host);
  await expect.poll(() => tower.last("TowerConfig") && nametag.last("NametagConfig")).toBeTruthy();
  const settingsOfNametag = nametag.messages.filter(({ event }) => event === "NametagConfig").length;

  expect(await panel.call("setTowerConfig", { maxDrivers: 12 })).toEqual({ ok: true });
  expect(panel.notices.at(-1)).toMatchObject({
    notice: "onConfigChange",
    payload: { standings: { towerMaxDrivers: 12 } },
  });
  await expect.poll(() => tower.last("TowerConfig")).toMatchObject({ maxDrivers: 12, visible: true });

  await panel.call("setRegionItemOutputs", "left", "standings", { game: true, obs: false });
  await panel.call("setRegionConfig", "left", { opacity: { obs: 40 } });
  await expect.poll(() => tower.last("TowerConfig")).toMatchObject({ visible: false, obsOpacity: 40 });
  expect(overTheGame.last("TowerConfig")).toMatchObject({ visible: true, opacity: 100 });
  expect(nametag.messages.filter(({ event }) => event === "NametagConfig")).toHaveLength(settingsOfNametag);

  const refusal = await panel.call("setTowerConfig", { maxDrivers: "many" });
  expect(refusal).toMatchObject({ ok: false, code: "config.invalidValue" });

  await host.stop();
  const again = await openBridge(await startHost({ data }));
  expect(await again.call("getConfig")).toMatchObject({
    standings: { towerMaxDrivers: 12 },
    regions: { left: { opacity: { game: 100, obs: 40 }, items: { standings: { game: true, obs: false } } } },
  });
});

test("only our own pages get in", async () => {
  const data = join(folder, "doors");
  mkdirSync(join(data, "logos", "series"), { recursive: true });
  writeFileSync(join(data, "logos", "series", "12.png"), "a logo");
  const host = await startHost({ data });
  const status = async (address: string, headers = {}) =>
    (await fetch(host.origin + address, { headers, redirect: "manual" })).status;

  expect(await status("/left.html")).toBe(200);
  expect(await status("/left.html", { Origin: "http://elsewhere.example" })).toBe(403);
  expect(await status("/logos/series/12")).toBe(200);
  expect(await status("/logos/series/13")).toBe(404);
  expect(await status("/..%2fpackage.json")).toBe(404);
  expect(await status("/%2e%2e/package.json")).toBe(404);
  expect(await status("/sounds/highlights")).toBe(404);
  expect(await status("/panel/")).toBe(403);
  expect(await status("/panel/?token=guess")).toBe(403);

  const refusalOf = (socket: WebSocket) => new Promise<Error>((resolve) => socket.once("error", resolve));
  const foreign = openFeed(host, "tower", "obs", "http://elsewhere.example");
  expect((await refusalOf(foreign.socket)).message).toContain("403");
  const withoutToken = new WebSocket(host.origin.replace("http", "ws") + BRIDGE_PATH, {
    origin: host.origin,
  });
  expect((await refusalOf(withoutToken)).message).toContain("403");

  const flood = openFeed(host, "tower");
  await expect.poll(() => flood.last("ServerReady")).toBeTruthy();
  const cutOff = new Promise((resolve) => flood.socket.once("close", resolve));
  flood.send({ event: "ClientLog", msg: "x".repeat(2_000_000) });
  expect(await cutOff).toBe(1009);
});

test("a circuit's record is served by its number alone, the operator's own first", async () => {
  const data = join(folder, "tracks");
  mkdirSync(join(data, "tracks"), { recursive: true });
  writeFileSync(join(data, "tracks", "77.json"), '{ "name": "Home" }');
  writeFileSync(join(data, "tracks", "secret.json"), '{ "name": "Secret" }');
  const host = await startHost({ data });
  const nameAt = async (address: string) => {
    const response = await fetch(host.origin + address);
    return response.ok ? (await response.json()).name : response.status;
  };
  for (const road of ["/api/trackmap/", "/data/tracks/"]) {
    expect(await nameAt(road + "9001")).toBe("Circuito de Valdoura");
    expect(await nameAt(road + "77")).toBe("Home");
    expect(await nameAt(road + "526")).toBe("Spa-Francorchamps");
    for (const unknown of ["78", "secret", "77.5", "-77", "..%2ftracks%2f77", "77%00", ""]) {
      expect(await nameAt(road + unknown)).toBe(404);
    }
  }
  const scenery = await fetch(`${host.origin}/data/track-scenery/526/background.svg`);
  expect(scenery.headers.get("Content-Type")).toContain("image/svg+xml");
});

test("a sound that the operator chose is served without its path", async () => {
  const host = await startHost();
  const panel = await openBridge(host);
  const intro = openFeed(host, "intro");
  const send = async (name: string, search = new URL(host.panelAddress).search) => {
    const address = new URL(SOUND_PATH + search, host.origin);
    address.searchParams.set("name", name);
    return fetch(address, { method: "POST", body: "music" });
  };
  expect((await send("My song.mp3", "")).status).toBe(405);
  expect(await (await send("notes.txt")).json()).toMatchObject({ ok: false, code: "sound.notAudio" });
  const answer = await panel.call("chooseIntroMusic", await (await send("../../My song.mp3")).json());
  if (!answer.ok) throw new Error(answer.code);
  expect(answer.filePath).toMatch(/^media\/\w+\/My song\.mp3$/);
  await panel.call("setIntroConfig", { musicPath: answer.filePath });

  await expect.poll(() => intro.last("IntroConfig")?.musicUrl).toMatch(/^\/sounds\/intro\?/);
  expect(JSON.stringify(intro.messages)).not.toContain("My song");
  const sound = await fetch(host.origin + intro.last("IntroConfig")!.musicUrl);
  expect([sound.headers.get("Content-Type"), await sound.text()]).toEqual(["audio/mpeg", "music"]);

  await panel.call("setIntroConfig", { musicPath: "/etc/passwd" });
  expect((await fetch(`${host.origin}/sounds/intro`)).status).toBe(404);
});

test("a port in use gives one clear sentence, and a Tarvel that has it opens its panel again", async () => {
  const stranger = createServer((_, response) => response.end("Hello"));
  await new Promise<void>((resolve) => stranger.listen(0, "127.0.0.1", resolve));
  const { port } = stranger.address() as AddressInfo;
  await expect(startHost({ port })).rejects.toThrow(new RegExp(`code 1: Port ${port} is in use: [^\n]+\n$`));
  stranger.close();

  const { origin } = await startHost();
  await expect(startHost({ port: Number(new URL(origin).port) })).rejects.toThrow(
    "code 0: Tarvel is running already",
  );
  const fromPage = { method: "POST", headers: { Origin: origin } };
  expect((await fetch(origin + SHOW_PANEL_PATH, fromPage)).status).toBe(405);
});
