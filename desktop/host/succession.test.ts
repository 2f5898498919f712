import { expect, test } from "vitest";
import type { Host } from "./host";
import { createSuccession } from "./succession";

const pause = () => new Promise((resolve) => setTimeout(resolve));

/** Tells what happens to its hosts. The demonstration always has cars. */
function startTarvel(isRacing = false) {
  const told: string[] = [];
  let bringSimulator = () => {};
  const tarvel = createSuccession({
    async open({ at = "the simulator", port = 8186 }) {
      await pause();
      told.push(`opens ${at}, ${port}`);
      return {
        panelAddress: `http://127.0.0.1:${port}/panel/`,
        hasCars: () => isRacing || at === "race",
        showPanel: (newerVersion = "") => told.push(`panel ${newerVersion}`.trim()),
        async stop() {
          await pause();
          told.push("ends");
        },
      } satisfies Host;
    },
    realSimulator: () => new Promise((resolve) => (bringSimulator = resolve)),
    version: "1.9.0",
    quit: () => told.push("quits"),
    log() {},
  });
  return { tarvel, told, bringSimulator: () => bringSimulator() };
}

test("however impatiently the demonstration is called for, there is one host at a time", async () => {
  const { tarvel, told, bringSimulator } = startTarvel();
  await tarvel.open({ port: 18_186 });
  const wishes = ["demonstrate", "demonstrate", "showPanel"] as const;
  await Promise.all(wishes.map((wish) => tarvel.grant(wish, "1.9.0")));
  expect(told.splice(0)).toEqual(["opens the simulator, 18186", "ends", "opens race, 18186"]);
  await tarvel.grant("demonstrate", "1.9.0");
  bringSimulator();
  await pause();
  await tarvel.stop();
  expect(told).toEqual(["panel", "ends", "opens the simulator, 18186", "ends"]);
});

test.each<[string, string, [waiting: string, inRace: string, demonstrating: string]]>([
  ["a newer one takes over, but no race off the air", "1.10.0", ["quits", "panel 1.10.0", "quits"]],
  ["the same one shows the panel", "1.9.0", ["panel", "panel", "panel"]],
  ["so does an older one", "1.8.12", ["panel", "panel", "panel"]],
  ["and one that says no version", "", ["panel", "panel", "panel"]],
  ["or none that there can be", "2", ["panel", "panel", "panel"]],
])("of versions that are started beside it, %s", async (_, itsVersion, [waiting, inRace, demonstrating]) => {
  for (const [race, isRacing, expected] of [
    [{}, false, waiting],
    [{}, true, inRace],
    [{ at: "race" }, false, demonstrating],
  ] as const) {
    const { tarvel, told } = startTarvel(isRacing);
    await tarvel.open(race);
    void tarvel.grant("showPanel", itsVersion);
    await pause();
    expect(told.slice(1)).toEqual([expected]);
  }
});

test("two double clicks at once, and the newer version is the one that runs", async () => {
  const { tarvel, told } = startTarvel();
  void tarvel.open({});
  void tarvel.grant("showPanel", "1.10.0");
  await expect.poll(() => told).toEqual(["opens the simulator, 8186", "quits"]);
});
