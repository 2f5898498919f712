import { expect, test } from "vitest";
import type { InformationDisplay } from "../contract/feed";
import { weekendMoment } from "../desktop/host/simulator/simulated-weekend";
import { openBridge, openFeed } from "./support/host";
import { SimulatorByHand, startOwnHost } from "./support/own-host";

test("when the simulator goes, its cars do not stand still on air for ever", async () => {
  const simulator = new SimulatorByHand();
  const { last } = openFeed(await startOwnHost(simulator), "tower");
  const carsOnAir = () => (last("LivePositions")?.positions as unknown[] | undefined)?.length;

  simulator.listeners.onFrame(weekendMoment(2, 1500));
  await expect.poll(carsOnAir).toBe(30);
  simulator.listeners.onConnection(false);
  await expect.poll(carsOnAir).toBe(0);
  expect(last("SessionRestart")).toBeDefined();

  simulator.listeners.onConnection(true);
  simulator.listeners.onFrame(weekendMoment(2, 1600));
  await expect.poll(carsOnAir).toBe(30);
});

test.each([
  ["without the simulator, of the simulated race", false, "show.noSimulator"],
  ["in a session that has no cars yet, to wait for them", true, "show.nothingToShow"],
])("whoever calls up a graphic hears, %s", async (_, connected, code) => {
  const panel = await openBridge(await startOwnHost(new SimulatorByHand(connected)));
  expect(await panel.call("showOverlayNow", "championship")).toEqual({ ok: false, code });
});

test("a notice that is tried out without the simulator stays for as long as its slider says by now", async () => {
  const host = await startOwnHost(new SimulatorByHand(false));
  const panel = await openBridge(host);
  const { last } = openFeed(host, "information");
  const staysMs = () =>
    (last("InformationDisplay") as InformationDisplay | undefined)?.displays.fastestLap?.durationMs;
  await expect.poll(() => last("InformationDisplay")).toBeDefined();
  expect(await panel.call("showOverlayNow", "fastestLap")).toMatchObject({ ok: true });
  await expect.poll(staysMs).toBe(6000);
  await panel.call("setInformationConfig", { items: { fastestLap: { enabled: true, duration: 12 } } });
  // Later it leaves.
  await expect.poll(staysMs, { timeout: 3000 }).toBe(12_000);
});
