// A maker of videos opens the recording of a league's race the day after: what came by itself that evening comes on it too, wherever he
// winds it.

import fc from "fast-check";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Graphic } from "./support/air-pages";
import { openBridge } from "./support/bridge";
import { holdTime } from "./support/evening-time";
import { openTapeEvening } from "./support/tape-evening";

beforeEach(holdTime);
afterEach(() => vi.useRealTimers());

const DRIVERS = ["Driver Bxx", "Driver Axx", "Driver Cxx"];
const PLANS = {
  recording: {
    eventId: 9000,
    lastsS: 300,
    session: {
      ...({ name: "RACE", type: "Race", laps: 4, onGridS: 10 } as const),
      // The second one takes the lead on the third lap.
      cars: [[21], [21.4, 21.2, 20], [23]].map((lapTimes, at) => ({ lapTimes, behind: 0.004 * (at + 1) })),
    },
  },
  graphics: ["newRaceLeader", "racewinner", "raceresults", "championship"] as Graphic[],
  settings: {
    raceresults: { startAfter: "racewinner", sessionFilter: { RACE: true }, showDuration: 10 },
    championship: { startAfter: "raceresults", sessionFilter: { RACE: true }, showDuration: 10 },
  },
  season: { races: [{ event: 9000, session: 0, round: 1, track: "Interlagos", drivers: DRIVERS }] },
};

const END = 160;

test.each([
  ["the graphics are live", false],
  ["they follow the simulator's replay", true],
])("all comes on a recording as it did on the evening, while %s", async (_, isPlayback) => {
  const { host, pass, send, close } = await openTapeEvening(PLANS);
  const seek = (second: number) =>
    send({ kind: "replayToSessionTime", sessionNum: 0, sessionTimeMs: second * 1000 });
  const play = (speed: number) => send({ kind: "replaySpeed", speed, slowMotion: false });
  const panel = await openBridge(host);
  for (const region of ["top", "right", "fullscreen"] as const)
    void panel.call("setPlaybackMode", region, isPlayback);

  expect(await pass(END)).toEqual(PLANS.graphics);
  seek(130);
  expect(await pass(5)).toEqual(["championship"]);
  seek(112);
  expect(await pass(5)).toEqual(["raceresults"]);
  play(-1);
  expect(await pass(27)).toEqual([]);
  play(1);
  expect(await pass(60)).toEqual(["racewinner", "raceresults", "championship"]);
  panel.close();
  await close();
});

/** On another way there, the same table may come some seconds earlier, and those that he has jumped over take their time first. */
const EARLIER_S = 4;
const LATER_S = 30;

const winding = fc.record({
  to: fc.integer({ min: 0, max: END }),
  speed: fc.constantFrom(1, 1, 4, 16, 0, -1, -8),
  seconds: fc.integer({ min: 1, max: 20 }),
});

/** The second of each, where nobody winds it. */
const cameAt = new Map<string, number>();

test("wherever he winds it, all that is still to come from there comes once, in its order", async () => {
  const property = fc.asyncProperty(fc.array(winding, { maxLength: 5 }), winding, async (windings, last) => {
    const { pass, send, close } = await openTapeEvening(PLANS);
    const wind = (second: number, speed: number) => {
      send({ kind: "replaySpeed", speed, slowMotion: false });
      send({ kind: "replayToSessionTime", sessionNum: 0, sessionTimeMs: second * 1000 });
    };
    if (cameAt.size === 0)
      for (let second = 0; second < END; second++) for (const item of await pass(1)) cameAt.set(item, second);
    expect([...cameAt.keys()]).toEqual(PLANS.graphics);

    for (const { to, speed, seconds } of windings) {
      wind(to, speed);
      const came = await pass(seconds);
      if (speed < 0) expect(came).toEqual([]);
    }
    wind(last.to, 1);
    const came = await pass(END + LATER_S - last.to);
    const isStillToCome = (item: string) => cameAt.get(item)! > last.to + EARLIER_S;
    expect(PLANS.graphics.filter((item) => isStillToCome(item) || came.includes(item))).toEqual(came);
    await close();
  });
  // Always the same ways, so that a verdict is about the change. Another SEED, or more RUNS, search further.
  const { SEED = 1, RUNS = 6 } = process.env;
  await fc.assert(property, { seed: Number(SEED), numRuns: Number(RUNS) });
});
