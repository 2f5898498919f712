// The end of a race as viewers see it: the simulator says "chequered" long before anybody is home.

import { expect, test } from "vitest";
import type { LivePositionsRecord } from "../contract/positions";
import { SESSION_FLAG_BITS, SESSION_STATES, type Telemetry, UNLIMITED_LAPS } from "../contract/telemetry";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import type { Simulator, SimulatorFrame } from "../desktop/host/simulator/simulator";
import { TICKS_PER_SECOND } from "../desktop/host/simulator/weekend/moment";
import { weekendOf } from "../desktop/host/simulator/weekend/weekend";
import { openFeed, openPage } from "./support/host";
import { startOwnHost } from "./support/own-host";

const { wonAt = 0 } = weekendOf(30).session(2);
/** Most of a lap before the winner comes home. */
const TIME_IS_UP_AT = wonAt - 75;
/** A busy machine has opened its pages by the time that he does. */
const BEGINS_AT = Math.round(wonAt) - 45;

/** The same race, but against the clock. */
function againstTheClock(simulator: Simulator): Simulator {
  const timed = (telemetry: Telemetry): Telemetry => {
    const isTimeUp = telemetry.SessionTime >= TIME_IS_UP_AT;
    const isLate = isTimeUp && telemetry.SessionState === SESSION_STATES.racing;
    return {
      ...telemetry,
      SessionLapsTotal: UNLIMITED_LAPS,
      SessionLapsRemainEx: UNLIMITED_LAPS,
      SessionTimeRemain: Math.max(0, TIME_IS_UP_AT - telemetry.SessionTime),
      SessionState: isLate ? SESSION_STATES.checkered : telemetry.SessionState,
      SessionFlags: isLate ? SESSION_FLAG_BITS.checkered : telemetry.SessionFlags,
    };
  };
  const frame = ({ telemetry, ...rest }: SimulatorFrame) => ({ ...rest, telemetry: timed(telemetry) });
  const { record, frames } = simulator.sessionSoFar!();
  return {
    get connected() {
      return simulator.connected;
    },
    start: ({ onFrame, onConnection }) =>
      simulator.start({ onFrame: (next) => onFrame(frame(next)), onConnection }),
    stop: () => simulator.stop(),
    send: (command) => simulator.send(command),
    sessionSoFar: () => ({ record, frames: [...frames].map(timed) }),
    seasonBefore: () => simulator.seasonBefore!(),
  };
}

test("a race against the clock is over when its winner crosses the line, and each place with its car", async () => {
  const simulator = againstTheClock(createSimulatedWeekend({ at: `race+${BEGINS_AT}` }));
  const host = await startOwnHost(simulator);
  const feed = openFeed(host, "tower");
  const page = await openPage(host, "/left.html?target=obs", { width: 480, height: 1080 });
  const tower = page.frameLocator("iframe").first();
  const line = () => tower.locator("#lap").textContent();
  await expect.poll(line).toBe("FINAL LAP");
  expect((feed.last("LivePositions") as unknown as LivePositionsRecord).meta.sessionState).toBe(5);

  await expect.poll(line).toBe("RACE FINISHED");
  await expect.poll(() => tower.locator(".row.finished").count()).toBeGreaterThan(3);
  const orders = feed.messages.filter(({ event }) => event === "LivePositions").map(({ data }) => data);
  for (const { meta, positions } of orders as unknown as LivePositionsRecord[]) {
    const home = positions.filter(({ isFinished }) => isFinished);
    expect(meta.isCheckered).toBe(home.length > 0);
    // The simulator places its cars once a tick, and he may not be over the line in this one.
    const isJustNow = meta.sessionTime >= wonAt && meta.sessionTime < wonAt + 1 / TICKS_PER_SECOND;
    if (!isJustNow) expect(meta.isCheckered).toBe(meta.sessionTime > wonAt);
    // Whoever is home stands before all who are still under way on the same lap.
    expect(positions.slice(0, Math.min(3, home.length)).every(({ isFinished }) => isFinished)).toBe(true);
  }
  expect(page.errors).toEqual([]);
});
