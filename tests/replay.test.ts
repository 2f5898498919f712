import { expect, test } from "vitest";
import type { HighlightSnapshot, InformationDisplay, RegionStateRecord } from "../contract/feed";
import type { Region } from "../contract/regions";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { openBridge, openFeed, openPage } from "./support/host";
import { startOwnHost } from "./support/own-host";

const QUALIFYING = 1;
const RACE = 2;
/** The lead changes a few seconds later. */
const BEGINNING_S = 526;

/** A race whose clock stands still until it is started, and a tower in the stream. */
async function openRace() {
  let startedMs = Number.POSITIVE_INFINITY;
  const clock = () => Math.max(0, performance.now() - startedMs);
  const simulator = createSimulatedWeekend({ at: `race+${BEGINNING_S}`, clock });
  const host = await startOwnHost(simulator);
  const towerSize = { width: 480, height: 1080 };
  const overTheGame = await openPage(host, "/left.html?target=game", towerSize);
  const inStream = await openPage(host, "/left.html?target=obs", towerSize);
  const tower = openFeed(host, "tower");

  return {
    host,
    simulator,
    panel: await openBridge(host),
    start() {
      startedMs = performance.now();
    },
    /** Where the simulator's picture stands from now on. */
    wind(session: number, toSeconds: number) {
      const sessionTimeMs = toSeconds * 1000;
      simulator.send({ kind: "replayToSessionTime", sessionNum: session, sessionTimeMs });
    },
    /** What the tower's page hears. */
    tower,
    replayedMoment: () => tower.last("HighlightSnapshot") as HighlightSnapshot | undefined,
    graphicsInPlace: (region: Region = "left") =>
      (tower.last("RegionState") as RegionStateRecord | undefined)?.regions[region].visible,
    /** What viewers see of it. */
    firstRow: () => inStream.frameLocator("iframe").locator(".list .row").first().innerText(),
    saysReplay: () => inStream.frameLocator("iframe").getByText("REPLAY").isVisible(),
    pageErrors: () => [...overTheGame.errors, ...inStream.errors],
  };
}

test("the left region follows the simulator's replay and comes back, the others only leave it the picture", async () => {
  const race = await openRace();
  const { host, simulator, panel, tower, replayedMoment, graphicsInPlace, firstRow } = race;
  const trackmap = openFeed(host, "trackmap");

  // The race is live, and gets another leader.
  await expect.poll(firstRow).toContain("Leader");
  const formerLeader = await firstRow();
  race.start();
  await expect.poll(firstRow).not.toBe(formerLeader);
  // What stands beside the name comes and goes meanwhile.
  const [place, name] = (await firstRow()).split("\n");
  const newLeader = `${place}\n${name}`;

  // The region is switched to the replay. Over the live picture that changes nothing.
  expect(await panel.call("setPlaybackMode", "left", true)).toMatchObject({
    ok: true,
    regions: { left: true },
  });
  expect(await firstRow()).toContain(newLeader);
  expect(replayedMoment()).toBeUndefined();

  // The simulator shows the former leader again, and so does the tower.
  simulator.send({ kind: "replaySpeed", speed: 0, slowMotion: false });
  race.wind(RACE, BEGINNING_S + 2);
  await expect.poll(replayedMoment).toBeTruthy();
  await expect.poll(() => replayedMoment()?._playbackClock).toEqual({ paused: true, speed: 0 });
  await expect.poll(firstRow).toBe(formerLeader);
  expect(replayedMoment()?.SessionTime).toBeCloseTo(BEGINNING_S + 2, 0);
  expect(graphicsInPlace()).toEqual(["standings"]);
  // The map has the live race, which is not that of the picture.
  expect(graphicsInPlace("trackmap")).toEqual([]);

  // The host was told of the race before its start, but never saw the qualifying.
  race.wind(RACE, 300);
  await expect.poll(() => replayedMoment()?.SessionTime).toBeCloseTo(300, 0);
  race.wind(QUALIFYING, 300);
  await expect.poll(graphicsInPlace).toEqual([]);

  // Switched back over a replay, the tower has the live order: it folds away and says what viewers see.
  expect(await panel.call("setPlaybackMode", "left", false)).toMatchObject({ regions: { left: false } });
  await expect.poll(graphicsInPlace).toEqual(["standings"]);
  expect(tower.last("TowerPreviewState")).toEqual({ collapsed: true });
  await expect.poll(race.saysReplay).toBe(true);
  expect(await panel.call("showOverlayNow", "standings")).toMatchObject({ code: "show.towerFolded" });

  // The picture is live again, and the tower with it.
  simulator.send({ kind: "replayToEnd" });
  await expect.poll(() => tower.last("TowerPreviewState")).toEqual({ collapsed: false });
  await expect.poll(firstRow).toContain(newLeader);
  expect(graphicsInPlace("trackmap")).toEqual(["trackmap"]);
  const kinds = tower.messages.map(({ event }) => event);
  expect(kinds.lastIndexOf("HighlightSnapshotEnd")).toBeLessThan(kinds.lastIndexOf("PlaybackModeState"));

  // The track map's region was never switched.
  expect(trackmap.last("Telemetry")).toBeTruthy();
  expect(trackmap.messages.filter(({ data }) => "_playbackTargets" in data)).toEqual([]);
  expect(race.pageErrors()).toEqual([]);
});

test("a card that was called up over a replay tells at once of the class that its region is limited to", async () => {
  const host = await startOwnHost(createSimulatedWeekend({ at: "race+900", areTeams: true }));
  const panel = await openBridge(host);
  const notices = openFeed(host, "information");
  const replayedTime = () =>
    (notices.last("HighlightSnapshot") as HighlightSnapshot | undefined)?.SessionTime;
  const leader = () => {
    const displays = notices.last("InformationDisplay")?.["displays"] as
      | InformationDisplay["displays"]
      | undefined;
    return displays?.newRaceLeader?.payload.number;
  };
  await panel.call("setPlaybackMode", "top", true);
  await panel.call("setInformationConfig", { items: { newRaceLeader: { duration: 30 } } });
  await panel.call("replayGoto", RACE, 800_000, null);
  await expect.poll(replayedTime).toBeGreaterThan(799);

  await panel.call("showOverlayNow", "newRaceLeader");
  await expect.poll(leader).toBe("7");
  await panel.call("setRegionConfig", "top", { classFilter: "playerClass" });
  await expect.poll(leader).toBe("10");
  await panel.call("setRegionConfig", "top", { classFilter: "all" });
  await expect.poll(leader).toBe("7");
});
