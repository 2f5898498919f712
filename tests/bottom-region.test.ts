import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { RegionStateRecord } from "../contract/feed";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { type OpenedPage, openBridge, openFeed, openPage } from "./support/host";
import { startOwnHost } from "./support/own-host";

const PATIENTLY = { timeout: 60_000 };
const TV_CAMERA = 11;

/** The graphics that a viewer sees. */
async function shown(page: OpenedPage): Promise<string[]> {
  const frames = page.frames().filter((frame) => frame.parentFrame());
  const items = frames.map(async (frame) => {
    const isSeen = await frame.evaluate(() => getComputedStyle(document.documentElement).opacity === "1");
    return isSeen ? [new URL(frame.url()).searchParams.get("item")!] : [];
  });
  return (await Promise.all(items)).flat().sort();
}

test("lap cards and name tag share their place as the operator says, and nothing flickers between them", async () => {
  // Qualifying: there are always lap cards. It stands still once they show, so that only the camera moves.
  let clockMs = 0;
  const simulator = createSimulatedWeekend({ at: "qualify+560", clock: () => clockMs });
  const host = await startOwnHost(simulator);
  const panel = await openBridge(host);
  const page = await openPage(host, "/bottom.html?target=obs", { width: 960, height: 220 });
  const card = page.frameLocator("iframe[title=nametag]").locator("#nametag");
  const lookAt = (carNumber: string) => {
    simulator.send({ kind: "camera", carNumber, group: TV_CAMERA });
    clockMs += 150;
  };
  const lapCard = page.frameLocator("iframe[title=laptiming]").locator(".lt-card");
  const switchTag = (isOn: boolean) =>
    panel.call("setRegionItemOutputs", "bottom", "nametag", { game: isOn, obs: isOn });
  await switchTag(false);
  const time = setInterval(() => (clockMs += 100), 100);
  await expect.poll(() => lapCard.count(), PATIENTLY).toBe(3);
  clearInterval(time);
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["laptiming"]);
  const states = openFeed(host, "nametag");

  // The cards come first, so the tag waits until the order is another one.
  await switchTag(true);
  lookAt("14");
  await panel.call("setLayoutConfig", "bottom", { order: ["nametag", "laptiming"] });
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["nametag"]);
  expect(await card.textContent()).toContain("VAN DER MEULEN");
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["laptiming"]);

  await panel.call("setLaptimingConfig", { maxCards: 2 });
  await panel.call("setLayoutConfig", "bottom", { order: [], fixed: { nametag: true, laptiming: true } });
  lookAt("18");
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["laptiming", "nametag"]);
  const rects = (cards: Locator) =>
    cards.evaluateAll((elements) => elements.map((element) => element.getBoundingClientRect().toJSON()));
  // Right above the cards, and as wide as they are together.
  await expect
    .poll(async () => {
      const [tag] = await rects(card);
      const [first, second] = await rects(lapCard);
      const isAbove = tag.bottom < first.top;
      return [isAbove, Math.round(tag.left - first.left), Math.round(tag.right - second.right)].join();
    }, PATIENTLY)
    .toBe("true,0,0");
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["laptiming"]);

  await panel.call("setLayoutConfig", "bottom", { fixed: {} });
  lookAt("3");
  expect(await panel.call("showOverlayNow", "nametag")).toEqual({ ok: true, queued: false });
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["nametag"]);
  await expect.poll(() => shown(page), PATIENTLY).toEqual(["laptiming"]);

  const turns = states.messages
    .filter(({ event }) => event === "RegionState")
    .map(({ data }) => (data as unknown as RegionStateRecord).regions.bottom.visible.join(" and "));
  expect(turns.filter((turn, index) => turn !== turns[index - 1])).toEqual([
    "laptiming",
    "nametag",
    "laptiming",
    "laptiming and nametag",
    "laptiming",
    "nametag",
    // The lap cards come back as soon as the tag has gone, whose place is kept for a moment longer.
    "laptiming and nametag",
    "laptiming",
  ]);
  expect(page.errors).toEqual([]);
});
