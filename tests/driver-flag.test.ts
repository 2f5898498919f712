import { expect, test } from "vitest";
import { root } from "../workshop/setup.mjs";
import { servePages, startPageHost } from "./support/page-host";

const FLAGS = `
import { noteBeginning } from "./public/js/common/begin-anew";
import * as driverFlag from "./public/js/driver-flag";
noteBeginning();
Object.assign(window, driverFlag);`;
servePages({ "/js/region-app.js": { stdin: { contents: FLAGS, resolveDir: root } } });

test("a slot shows the driver's flag, or the simulator's for a flair nobody knows", async () => {
  const page = await (await startPageHost()).open("/extra.html");
  const shown = await page.evaluate(async () => {
    const { ensureFlagsLoaded, setDriverFlag } =
      window as unknown as typeof import("../public/js/driver-flag");
    const store = await ensureFlagsLoaded();
    const slot = document.createElement("span");
    const show = (flair: string | undefined, root: ParentNode = store) => {
      const before = slot.firstChild;
      const isShown = setDriverFlag(slot, flair, root);
      const { flair: asked, flagName } = slot.dataset;
      return [isShown, asked, flagName, slot.firstChild !== before, slot.querySelectorAll("svg").length];
    };
    const beforeLoading = show("Brazil", document.createDocumentFragment());
    const flairs = [undefined, "Brazil", "Brazil", "brazil", "brazil", "Saint Pierre & Miquelon", 'a"] *'];
    const results = flairs.map((flair) => show(flair));
    slot.replaceChildren();
    return [beforeLoading, ...results, show('a"] *')];
  });
  // Whether it shows one, which was asked for, which it is, whether it was drawn anew, and how many there are.
  expect(shown).toEqual([
    [false, undefined, undefined, false, 0],
    [true, "iRacing", "iRacing", true, 1],
    [true, "Brazil", "Brazil", true, 1],
    [true, "Brazil", "Brazil", false, 1],
    [true, "brazil", "iRacing", true, 1],
    [true, "brazil", "iRacing", false, 1],
    [true, "Saint Pierre & Miquelon", "Saint Pierre & Miquelon", true, 1],
    [true, 'a"] *', "iRacing", true, 1],
    [true, 'a"] *', "iRacing", true, 1],
  ]);
});
