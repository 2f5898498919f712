import { expect, test } from "vitest";
import type { Host } from "./host";
import { createSuccession } from "./succession";

test("however impatiently the demonstration is called for, there is one host at a time", async () => {
  const told: string[] = [];
  const pause = () => new Promise((resolve) => setTimeout(resolve));
  let bringSimulator = () => {};
  const tarvel = createSuccession({
    async open({ at = "the simulator", port = 8186 }) {
      await pause();
      told.push(`opens ${at}, ${port}`);
      return {
        panelAddress: `http://127.0.0.1:${port}/panel/`,
        hasCars: () => at === "race",
        showPanel: () => told.push("panel"),
        async stop() {
          await pause();
          told.push("ends");
        },
      } satisfies Host;
    },
    realSimulator: () => new Promise((resolve) => (bringSimulator = resolve)),
    log() {},
  });
  await tarvel.open({ port: 18_186 });
  await Promise.all([tarvel.grant("demonstrate"), tarvel.grant("demonstrate"), tarvel.grant("showPanel")]);
  expect(told.splice(0)).toEqual(["opens the simulator, 18186", "ends", "opens race, 18186"]);
  await tarvel.grant("demonstrate");
  bringSimulator();
  await pause();
  await tarvel.stop();
  expect(told).toEqual(["panel", "ends", "opens the simulator, 18186", "ends"]);
});
