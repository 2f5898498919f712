// A maker of videos opens the recording of a league's race the day after: what came by itself that evening comes on it too, wherever he
// winds it.

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Graphic } from "./support/air-pages";
import { openBridge } from "./support/bridge";
import { holdTime } from "./support/evening";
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

  expect(await pass(160)).toEqual(PLANS.graphics);
  seek(130);
  expect(await pass(5)).toEqual(["championship"]);
  seek(112);
  expect(await pass(5)).toEqual(["raceresults"]);
  play(-1);
  expect(await pass(27)).toEqual([]);
  play(1);
  expect(await pass(60)).toEqual(["racewinner", "raceresults", "championship"]);
  panel.close();
  close();
});
