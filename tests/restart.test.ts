import { cpSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { HighlightClip } from "../contract/highlights";
import type { LivePositionsRecord } from "../contract/positions";
import type { Telemetry } from "../contract/telemetry";
import { weekendMoment } from "../desktop/host/simulator/simulated-weekend";
import { type HostAddress, openBridge, openFeed } from "./support/host";
import { newDataFolder, SimulatorByHand, startOwnHost } from "./support/own-host";

const RACE = 2;
const KILLED_AT = 1500;
const BACK_AT = 1512;
const SHOWN_AT = 1400;

/** A host beside a simulator that only knows the present, and drives minutes in seconds. */
async function openHost(dataFolder: string) {
  const simulator = new SimulatorByHand();
  const address = await startOwnHost(simulator, dataFolder);
  const drive = (from: number, until: number, replay: Partial<Telemetry> = {}) => {
    for (let time = from; time < until; time += 0.2) {
      const { telemetry, sessionText } = weekendMoment(RACE, time);
      const isNew = time === from || Math.floor(time / 5) !== Math.floor((time - 0.2) / 5);
      const frame = { telemetry: { ...telemetry, ...replay } };
      simulator.listeners.onFrame(isNew ? { ...frame, sessionText } : frame);
    }
  };
  return { address, drive };
}

async function orderOf(address: HostAddress): Promise<LivePositionsRecord> {
  const { last, socket } = openFeed(address, "tower");
  const order = () => last("LivePositions") as unknown as LivePositionsRecord | undefined;
  // A host that takes a race up again shows no cars until it is done.
  await expect.poll(() => order()?.positions.length).toBeGreaterThan(0);
  socket.close();
  return order()!;
}

async function clipsIn(panel: Awaited<ReturnType<typeof openBridge>>): Promise<HighlightClip[]> {
  const list = await panel.call("highlightsGetClips");
  return list.ok ? list.clips.filter(({ included }) => included) : [];
}

/** Resolves when the host has written down some more of the race, and is done with it. */
async function nextSaving(folder: string): Promise<void> {
  const files = () => readdirSync(folder, { recursive: true, encoding: "utf8" });
  const races = () => files().filter((name) => name.endsWith(".race1"));
  const bytes = () => races().reduce((sum, name) => sum + statSync(join(folder, name)).size, 0);
  const before = bytes();
  await expect.poll(bytes).not.toBe(before);
  // After minutes in seconds it is written in many pieces.
  let size = 0;
  while (size !== bytes()) {
    size = bytes();
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
}

/** What a killed host leaves behind, in a folder of its own. */
async function copyOfDisk(folder: string): Promise<string> {
  // The first time it may still be an earlier moment.
  await nextSaving(folder);
  await nextSaving(folder);
  const copy = newDataFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}

function expectSameRace(after: LivePositionsRecord, before: LivePositionsRecord): void {
  const known = ({ positions }: LivePositionsRecord) =>
    positions.map(({ carIdx, pos, pitStops, tyreAge, bestLapTime, lastLapTime, lapsComplete }) => ({
      carIdx,
      pos,
      pitStops,
      tyreAge,
      bestLapTime,
      lastLapTime,
      lapsComplete,
    }));
  expect(known(after)).toEqual(known(before));
  // How evenly a car drove while nobody looked is not known to a tenth.
  after.positions.forEach(({ gapToLeader = -1, interval = -1 }, place) => {
    expect(gapToLeader).toBeCloseTo(before.positions[place]!.gapToLeader ?? -1, 0);
    expect(interval).toBeCloseTo(before.positions[place]!.interval ?? -1, 0);
  });
  const bestLapsOf = ({ sectorData }: LivePositionsRecord) =>
    Object.values(sectorData!.cars).flatMap(({ bestLapSectors }) => bestLapSectors ?? []);
  bestLapsOf(after).forEach((time, at) => {
    expect(time).toBeCloseTo(bestLapsOf(before)[at]!, 3);
  });
}

test("a host that was killed in the middle of a race goes on where it was", async () => {
  const folder = newDataFolder();
  const host = await openHost(folder);
  host.drive(0, SHOWN_AT);
  const page = openFeed(host.address, "tower", "game");
  await expect.poll(() => page.last("LivePositions")).toBeTruthy();
  const shownThen = { shownRows: 12 };
  page.send({
    event: "TimelinePresentation",
    data: { overlay: "tower", sessionNum: RACE, sessionTime: SHOWN_AT, state: shownThen },
  });
  host.drive(SHOWN_AT, KILLED_AT);
  const operator = await openBridge(host.address);
  await expect.poll(() => operator.call("highlightsGenerate", "miniclip")).toMatchObject({ ok: true });
  const [first, second] = await clipsIn(operator);
  await operator.call("highlightsToggleClip", first!.id, false);
  await operator.call("highlightsUpdateClipCamera", second!.id, "Chopper");
  const reel = await clipsIn(operator);

  // One host goes on as if nothing had happened, the other was gone for some seconds.
  const restarted = await openHost(await copyOfDisk(folder));
  host.drive(KILLED_AT, BACK_AT + 5);
  restarted.drive(BACK_AT, BACK_AT + 5);
  const [before, after] = await Promise.all([orderOf(host.address), orderOf(restarted.address)]);
  expectSameRace(after, before);

  // It still knows what the operator has made of the reel, and what the tower showed before.
  const panel = await openBridge(restarted.address);
  expect(await clipsIn(panel)).toEqual(reel);
  await panel.call("setPlaybackMode", "left", true);
  const tower = openFeed(restarted.address, "tower");
  await expect.poll(() => tower.last("LivePositions")).toBeTruthy();
  restarted.drive(BACK_AT + 5, BACK_AT + 5.1, {
    IsReplayPlaying: true,
    ReplaySessionNum: RACE,
    ReplaySessionTime: SHOWN_AT,
    ReplayFrameNumEnd: 60 * (BACK_AT - SHOWN_AT),
  });
  await expect.poll(() => tower.last("HighlightSnapshot")).toMatchObject({ SessionTime: SHOWN_AT });
  expect(tower.last("LivePositions")).toMatchObject({ _presentation: { tower: shownThen } });
});
