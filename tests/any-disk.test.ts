// The last minutes of a race on a disk that fills, turns read-only, is unplugged, slow, or held and cut off by another program,
// while the host is killed again and again. Host and race run fifty times as fast as they would.

import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import type { LivePositionsRecord } from "../contract/positions";
import type { Telemetry } from "../contract/telemetry";
import { startHost } from "../desktop/host/host";
import { weekendMoment } from "../desktop/host/simulator/simulated-weekend";
import type { SimulatorListeners } from "../desktop/host/simulator/simulator";
import { randomFrom } from "../desktop/host/simulator/weekend/random";
import { root } from "../workshop/setup.mjs";
import { disk, TROUBLES, type Trouble, waited } from "./support/failing-disk";
import { openBridge, openFeed } from "./support/host";

vi.mock("node:fs/promises", async (original) => {
  const { failingPromises } = await import("./support/failing-disk");
  return failingPromises(await original());
});
vi.mock("node:fs", async (original) => {
  const { failingSync } = await import("./support/failing-disk");
  return failingSync(await original());
});
vi.mock("node:timers/promises", async (original) => ({
  ...(await original<typeof import("node:timers/promises")>()),
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)),
}));

/** The test itself sees the disk as it is. */
const { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, truncateSync } =
  await vi.importActual<typeof import("node:fs")>("node:fs");

const TIMES_AS_FAST = 50;
const realTimeout = setTimeout;
const pause = (ms: number) => new Promise((resolve) => realTimeout(resolve, ms));
beforeAll(() => {
  vi.stubGlobal("setTimeout", (act: () => void, ms = 0) => realTimeout(act, ms / TIMES_AS_FAST));
});

const RACE = 2;
const FROM_S = 2600;
const OVER_S = 3080;
const CARS = 8;
/** So many frames are packed together before they are kept, and here each is a second long. */
const MARGIN_S = 30;

const stops: (() => Promise<void>)[] = [];
afterEach(async () => {
  disk.trouble = undefined;
  await Promise.all(stops.splice(0).map((stop) => stop()));
});

async function openHost(folder: string) {
  let listeners: SimulatorListeners | undefined;
  let told = "";
  const simulator = {
    connected: true,
    start: (given: SimulatorListeners) => {
      listeners = given;
    },
    stop() {},
    send() {},
  };
  const lines: string[] = [];
  let league = 77;
  const host = await startHost({
    port: 0,
    simulator,
    programFolder: root,
    dataFolder: folder,
    version: "",
    log: (line) => lines.push(line),
  });
  const address = { origin: new URL(host.panelAddress).origin, panelAddress: host.panelAddress };
  const panel = await openBridge(address);
  const tower = openFeed(address, "tower");
  const stop = async () => {
    panel.close();
    tower.socket.close();
    await host.stop().catch(() => {});
    rmSync(folder, { recursive: true, force: true });
  };
  stops.push(stop);
  return {
    lines,
    stop,
    /** Joins an event of another league. */
    visit(other: number) {
      league = other;
    },
    frame(time: number, replay: Partial<Telemetry> = {}) {
      const { telemetry, sessionText } = weekendMoment(RACE, time, CARS);
      const text = sessionText
        .replace("LeagueID: 0", `LeagueID: ${league}`)
        .replace("SeasonID: 0", "SeasonID: 5")
        .replace(/SubSessionID: \d+/, `SubSessionID: ${1000 * league}`);
      const frame = { telemetry: { ...telemetry, SessionUniqueID: league, ...replay } };
      listeners!.onFrame(text === told ? frame : { ...frame, sessionText: text });
      told = text;
    },
    order: () => tower.last("LivePositions") as LivePositionsRecord | undefined,
    replayed: () => tower.last("HighlightSnapshot") as Telemetry | undefined,
    followReplay: () => panel.call("setPlaybackMode", "left", true),
    setDuration: (showDuration: number) => panel.call("setNametagConfig", { showDuration }),
    duration: async () => (await panel.call("getConfig")).nametag.showDuration,
    /** That of the season leaves with the next frame. */
    async troubles() {
      const { settings, race } = await panel.call("getTroubles");
      return { settings, race };
    },
    seasonProblem: async () => (await panel.call("getTroubles")).season,
  };
}

type Host = Awaited<ReturnType<typeof openHost>>;

async function showCars(host: Host, time: number): Promise<void> {
  await expect
    .poll(
      () => {
        host.frame(time);
        return host.order()?.positions.length;
      },
      { timeout: 30_000 },
    )
    .toBeGreaterThan(0);
}

function seasonIn(folder: string) {
  const path = join(folder, "seasons", "league-77-5.json");
  return existsSync(path) ? JSON.parse(readFileSync(path, "utf8")).races : undefined;
}

const newFolder = () => mkdtempSync(join(tmpdir(), "tarvel-any-disk-"));

/** What a host writes that has only seen the finish. */
async function wholeSeason() {
  const folder = newFolder();
  const host = await openHost(folder);
  await showCars(host, OVER_S - 1);
  await expect
    .poll(() => {
      host.frame(OVER_S);
      return seasonIn(folder)?.length;
    })
    .toBe(1);
  return seasonIn(folder);
}

async function raceOn(seed: number): Promise<void> {
  const random = randomFrom(seed);
  const between = (from: number, until: number) => from + random() * (until - from);
  const story: string[] = [];
  // How often the host asks its disk depends on the machine, and must not change the story.
  Object.assign(disk, { folder: newFolder(), random: randomFrom(seed), trouble: undefined });
  let host = await openHost(disk.folder);
  let killedAt = FROM_S;
  /** Stretches of the race that no disk can have: it was cut off there, or the host was killed before it could write. */
  const lost: [from: number, until: number][] = [];
  let keptUntil = FROM_S;
  /** What the operator has set since settings were surely saved, the latest last. A host that is killed may go back to any of it. */
  let durations = [6];
  let isKilled = false;

  function turn(trouble: Trouble | undefined, time: number): void {
    if (disk.trouble === "unplugged") disk.pluggedIn++;
    disk.trouble = trouble;
    story.push(`${Math.round(time)} ${trouble ?? "well"}`);
  }

  async function killAndStart(time: number): Promise<void> {
    const killed = host;
    const copy = newFolder();
    cpSync(disk.folder, copy, { recursive: true });
    disk.folder = copy;
    story.push(`${Math.round(time)} killed`);
    lost.push([keptUntil, time]);
    isKilled = true;
    host = await openHost(copy);
    await showCars(host, time);
    await killed.stop();
    waited.splice(0);
  }

  function cutOff(time: number): void {
    const races = join(disk.folder, "races");
    for (const name of existsSync(races) ? readdirSync(races) : []) {
      const path = join(races, name);
      if (random() < 0.5) continue;
      truncateSync(path, Math.floor(random() * statSync(path).size));
      story.push(`${Math.round(time)} ${name} cut off`);
      lost.push([FROM_S, time]);
    }
  }

  /** Whatever was seen by now is on disk after two savings: the first may have begun before. */
  async function waitForSavings(time: number): Promise<void> {
    const size = () => statSync(join(disk.folder, "races", "77000.race1"), { throwIfNoEntry: false })?.size;
    for (let saving = 0; saving < 2; saving++) {
      const before = size();
      await expect.poll(size, { timeout: 20_000 }).not.toBe(before);
    }
    keptUntil = time;
  }

  async function changeSettings(): Promise<void> {
    const next = Math.round(between(1, 60));
    durations.push(next);
    await host.setDuration(next);
  }

  async function expectKeptSettings(): Promise<void> {
    const now = await host.duration();
    expect(isKilled ? durations : durations.slice(-1), "seconds of the name tag").toContain(now);
    durations = [now];
    isKilled = false;
  }

  async function expectKeptReplay(time: number): Promise<void> {
    await host.followReplay();
    for (let then = FROM_S + MARGIN_S; then < keptUntil - MARGIN_S; then += 15) {
      if (lost.some(([from, until]) => then > from - MARGIN_S && then < until + MARGIN_S)) continue;
      const replay = {
        IsReplayPlaying: true,
        ReplaySessionNum: RACE,
        ReplaySessionTime: then,
        ReplayFrameNumEnd: 6000,
      };
      const isShown = () => {
        host.frame(time, replay);
        return host.replayed()?.SessionTime;
      };
      await expect.poll(isShown, { timeout: 5000, message: `replay of ${then}` }).toBeCloseTo(then, 0);
    }
  }

  try {
    await showCars(host, FROM_S);
    let time = FROM_S;
    const drive = async (seconds: number) => {
      for (const until = time + seconds; time < until; time++) {
        host.frame(time);
        await pause(1000 / TIMES_AS_FAST);
      }
    };
    while (time < OVER_S) {
      turn(TROUBLES[Math.floor(random() * TROUBLES.length)], time);
      await drive(between(5, 40));
      if (random() < 0.5) await changeSettings();
      if (time - killedAt > 100) {
        killedAt = time;
        await killAndStart(time);
        await drive(10);
      }
      const isTold = ["full", "readOnly", "unplugged"].includes(disk.trouble!);
      if (isTold) await expect.poll(host.troubles, { timeout: 20_000 }).not.toEqual({});
      if (random() < 0.3) cutOff(time);
      if (random() < 0.3) continue;
      turn(undefined, time);
      await drive(between(5, 30));
      await expect.poll(host.troubles, { timeout: 20_000 }).toEqual({});
      await waitForSavings(time);
      await expectKeptSettings();
    }
    turn(undefined, time);
    const isWritten = async () => {
      host.frame(time);
      return [await host.troubles(), await host.seasonProblem(), seasonIn(disk.folder)?.length];
    };
    await expect.poll(isWritten, { timeout: 20_000 }).toEqual([{}, undefined, 1]);
    expect(seasonIn(disk.folder)).toEqual(await wholeSeason());
    expect(waited).toEqual([]);

    await waitForSavings(time);
    await expectKeptSettings();
    await killAndStart(time);
    await expectKeptReplay(time);
    await expectKeptSettings();
  } catch (error) {
    (error as Error).message =
      `Seed ${seed} (${story.join(", ")}): ${(error as Error).message}\n${host.lines.join("\n")}`;
    throw error;
  }
}

test("whoever joins an event of another league sees its cars, also while the disk doesn't answer", async () => {
  Object.assign(disk, { folder: newFolder(), random: () => 0, trouble: undefined });
  const host = await openHost(disk.folder);
  await showCars(host, FROM_S);
  await expect
    .poll(() => existsSync(join(disk.folder, "races", "77000.race1")), { timeout: 20_000 })
    .toBe(true);
  waited.splice(0);
  disk.trouble = "hung";
  host.visit(78);
  const isOnAir = () => {
    host.frame(FROM_S + 100);
    return host.order()?.meta.sessionTime;
  };
  await expect.poll(isOnAir).toBe(FROM_S + 100);
  expect(waited).toEqual([]);
  disk.trouble = undefined;
  await expect
    .poll(() => existsSync(join(disk.folder, "seasons", "league-78-5.json")), { timeout: 20_000 })
    .toBe(true);
});

// Always the same stories, so that a verdict is about the change. Another SEED, or more RUNS, search further.
const { SEED = 1, RUNS = 2 } = process.env;

test.each(Array.from({ length: Number(RUNS) }, (_, at) => Number(SEED) + at))(
  "any disk keeps the race on air and in its season: %i",
  raceOn,
);
