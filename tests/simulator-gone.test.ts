import { expect, test } from "vitest";
import { weekendMoment } from "../desktop/host/simulator/simulated-weekend";
import type { Simulator, SimulatorListeners } from "../desktop/host/simulator/simulator";
import { openBridge, openFeed } from "./support/host";
import { startOwnHost } from "./support/own-host";

test("when the simulator goes, its cars do not stand still on air for ever", async () => {
  let listeners!: SimulatorListeners;
  const simulator: Simulator = {
    connected: true,
    start: (given) => void (listeners = given),
    stop() {},
    send() {},
  };
  const { last } = openFeed(await startOwnHost(simulator), "tower");
  const carsOnAir = () => (last("LivePositions")?.positions as unknown[] | undefined)?.length;

  listeners.onFrame(weekendMoment(2, 1500));
  await expect.poll(carsOnAir).toBe(30);
  listeners.onConnection(false);
  await expect.poll(carsOnAir).toBe(0);
  expect(last("SessionRestart")).toBeDefined();

  listeners.onConnection(true);
  listeners.onFrame(weekendMoment(2, 1600));
  await expect.poll(carsOnAir).toBe(30);
});

test.each([
  ["without the simulator, of the simulated race", false, "show.noSimulator"],
  ["in a session that has no cars yet, to wait for them", true, "show.nothingToShow"],
])("whoever calls up a graphic hears, %s", async (_, connected, code) => {
  const panel = await openBridge(await startOwnHost({ connected, start() {}, stop() {}, send() {} }));
  expect(await panel.call("showOverlayNow", "championship")).toEqual({ ok: false, code });
});
