import { expect, test } from "vitest";
import type { HighlightSnapshot, RegionStateRecord } from "../contract/feed";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { openBridge, openFeed, openPage } from "./support/host";
import { startOwnHost } from "./support/own-host";

const BEGINNING_S = 526;
const PATIENTLY = { timeout: 20_000 };

test("the left region follows the simulator's replay and comes back, the others never notice", async () => {
  let beganMs = Number.POSITIVE_INFINITY;
  const clock = () => Math.max(0, performance.now() - beganMs);
  const simulator = createSimulatedWeekend({ at: `race+${BEGINNING_S}`, clock });
  const host = await startOwnHost(simulator);
  const panel = await openBridge(host);
  const tower = openFeed(host, "tower");
  const trackmap = openFeed(host, "trackmap");
  const overTheGame = await openPage(host, "/left.html?target=game", { width: 480, height: 1080 });
  const inStream = await openPage(host, "/left.html?target=obs", { width: 480, height: 1080 });
  const leader = () => inStream.frameLocator("iframe").locator(".list .row").first().innerText();

  const seek = (sessionTime: number, sessionNum = 2) =>
    simulator.send({ kind: "replayToSessionTime", sessionNum, sessionTimeMs: sessionTime * 1000 });
  const replayed = () => tower.last("HighlightSnapshot") as HighlightSnapshot | undefined;
  const visible = () => (tower.last("RegionState") as RegionStateRecord | undefined)?.regions.left.visible;

  // Time stands still until the pages are there. The lead changes a few seconds later.
  await expect.poll(leader, PATIENTLY).toContain("Leader");
  const before = await leader();
  beganMs = performance.now();
  await expect.poll(leader, PATIENTLY).not.toBe(before);
  const after = await leader();

  expect(await panel.call("setPlaybackMode", "left", true)).toMatchObject({
    ok: true,
    regions: { left: true },
  });
  // Over the live picture the switch changes nothing.
  expect(await leader()).toBe(after);
  expect(replayed()).toBeUndefined();
  simulator.send({ kind: "replaySpeed", speed: 0, slowMotion: false });
  seek(BEGINNING_S + 2);
  await expect.poll(replayed, PATIENTLY).toBeTruthy();
  await expect.poll(() => replayed()?._playbackClock, PATIENTLY).toEqual({ paused: true, speed: 0 });
  await expect.poll(leader, PATIENTLY).toBe(before);
  expect(replayed()?.SessionTime).toBeCloseTo(BEGINNING_S + 2, 0);
  expect(visible()).toEqual(["standings"]);

  // The race before the host was started, which the simulated weekend told it, and a session that it never saw.
  seek(300);
  await expect.poll(() => replayed()?.SessionTime, PATIENTLY).toBeCloseTo(300, 0);
  seek(300, 1);
  await expect.poll(visible, PATIENTLY).toEqual([]);

  expect(await panel.call("setPlaybackMode", "left", false)).toMatchObject({ regions: { left: false } });
  await expect.poll(visible, PATIENTLY).toEqual(["standings"]);
  // The live order over a replay: the tower folds away and says what viewers see.
  expect(tower.last("TowerPreviewState")).toEqual({ collapsed: true });
  await expect.poll(() => inStream.frameLocator("iframe").getByText("REPLAY").isVisible()).toBe(true);
  simulator.send({ kind: "replayToEnd" });
  await expect.poll(() => tower.last("TowerPreviewState"), PATIENTLY).toEqual({ collapsed: false });
  // By now the tower may show something else than gaps beside the name.
  const [place, name] = after.split("\n");
  await expect.poll(leader, PATIENTLY).toContain(`${place}\n${name}`);
  const kinds = tower.messages.map(({ event }) => event);
  expect(kinds.lastIndexOf("HighlightSnapshotEnd")).toBeLessThan(kinds.lastIndexOf("PlaybackModeState"));

  expect(trackmap.last("Telemetry")).toBeTruthy();
  expect(trackmap.messages.filter(({ data }) => "_playbackTargets" in data)).toEqual([]);
  expect(overTheGame.errors.concat(inStream.errors)).toEqual([]);
}, 90_000);
