import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import type { HighlightSnapshot, ReelPresentation } from "../contract/feed";
import type { LivePositions } from "../contract/positions";
import { type Host, startHost } from "../desktop/host/host";
import {
  createSimulatedWeekend,
  type SimulatedWeekendOptions,
} from "../desktop/host/simulator/simulated-weekend";
import { root } from "../workshop/setup.mjs";
import { type HostAddress, openBridge, openFeed } from "./support";

const RACE = 2;
const PATIENTLY = { timeout: 20_000 };
let host: Host | undefined;
let dataFolder = "";
afterEach(async () => {
  await host?.stop();
  host = undefined;
  rmSync(dataFolder, { recursive: true, force: true });
});

/** In this process, since its simulator has to be of one kind or the other. */
async function open(options: SimulatedWeekendOptions) {
  dataFolder = mkdtempSync(join(tmpdir(), "tarvel-highlights-"));
  const simulator = createSimulatedWeekend(options);
  host = await startHost({ port: 0, simulator, programFolder: root, dataFolder, version: "", log: () => {} });
  const address: HostAddress = { origin: new URL(host.panelAddress).origin, panelAddress: host.panelAddress };
  const panel = await openBridge(address);
  const replay = async () => {
    const state = await panel.call("replayState");
    return state.ok ? state : undefined;
  };
  return { panel, replay, tower: openFeed(address, "tower") };
}

test.each([
  ["go on telling of the live race", false],
  ["tell of the replayed cars", true],
])(
  "a clip shows the race as it was, and lets nothing live through, while the simulator's frames %s",
  async (_, tellsOfReplay) => {
    const { panel, replay, tower } = await open({ at: "race+700", tellsOfReplay });
    await expect.poll(() => tower.last("LivePositions"), PATIENTLY).toBeTruthy();
    expect(await panel.call("highlightsGenerate", "miniclip")).toMatchObject({ ok: true });
    const list = await panel.call("highlightsGetClips");
    const clip = list.ok ? list.clips.find(({ type }) => type === "OVERTAKE")! : undefined!;
    const start = clip.sessionTime + clip.startOffset;

    expect(await panel.call("highlightsValidatePlayback", clip.id)).toEqual({ ok: true });
    await panel.call("miniclipPresentation", "start", "miniclip", true);
    await panel.call("replayPause");
    await panel.call("replayGoto", RACE, start * 1000, null);
    await expect.poll(async () => (await replay())?.sessionTime, PATIENTLY).toBeCloseTo(start, 0);
    const neighbours = { previous: null, next: null };
    const begun = tower.messages.length;
    expect(
      await panel.call("hlPlaybackStart", RACE, start, clip.duration, 1, true, clip.id, neighbours),
    ).toEqual({
      ok: true,
      endTime: start + clip.duration,
    });
    await panel.call("hlPlaybackResume");
    await panel.call("replaySpeed", 1);
    await panel.call("miniclipPresentation", "resume");
    const frame = () => tower.last("HighlightSnapshot") as HighlightSnapshot | undefined;
    await expect.poll(() => frame()?.SessionTime, PATIENTLY).toBeGreaterThan(start + 2);
    expect(frame()).not.toHaveProperty("_playbackTargets");
    expect(frame()?._highlightClip?.startTime).toBe(start);
    expect(tower.last("MiniclipPresentation")).toMatchObject({ on: true, active: true, paused: false });

    // The operator closes the panel in the middle of the reel.
    panel.close();
    await expect.poll(() => tower.last("HighlightSnapshotEnd"), PATIENTLY).toBeTruthy();
    const live = () => tower.last("LivePositions") as unknown as LivePositions;
    await expect.poll(() => live().meta.sessionTime, PATIENTLY).toBeGreaterThan(700);
    expect((tower.last("MiniclipPresentation") as unknown as ReelPresentation).on).toBe(false);
    const heard = tower.messages.slice(begun);
    const first = heard.findIndex(({ event }) => event === "HighlightSnapshot");
    const end = heard.findIndex(({ event }) => event === "HighlightSnapshotEnd");
    const orders = heard.slice(first, end).filter(({ event }) => event === "LivePositions");
    expect(orders.length).toBeGreaterThan(5);
    for (const { data } of orders) expect(data).toHaveProperty("_playbackTargets.standings", true);
  },
  60_000,
);

test("a saved replay is wound back without losing what was seen of it", async () => {
  const { panel, replay, tower } = await open({ at: "recording" });
  const order = () => tower.last("LivePositions") as unknown as LivePositions | undefined;
  const windTo = async (sessionTime: number) => {
    await panel.call("replayGoto", RACE, sessionTime * 1000, null);
    await expect.poll(async () => (await replay())?.sessionTime, PATIENTLY).toBeCloseTo(sessionTime, -0.5);
    await panel.call("hlPlaybackStop");
    await expect.poll(() => order()?.meta.sessionTime, PATIENTLY).toBeCloseTo(sessionTime, -0.5);
  };
  await expect.poll(() => order()?.meta.mode, PATIENTLY).toBe("PRACTICE");
  await windTo(1200);
  await expect.poll(() => order()?.meta.sessionTime, PATIENTLY).toBeGreaterThan(1203);
  const leader = order()?.positions[0]?.carIdx;
  await windTo(600);
  await panel.call("setPlaybackMode", "left", true);
  await windTo(1202);
  const frame = () => tower.last("HighlightSnapshot") as HighlightSnapshot | undefined;
  await expect.poll(() => frame()?.SessionTime, PATIENTLY).toBeGreaterThan(1201);
  expect(order()?.positions[0]?.carIdx).toBe(leader);
}, 60_000);
