import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { RegionStateRecord } from "../contract/feed";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { type OpenedPage, openBridge, openFeed, openPage } from "./support/host";
import { startOwnHost } from "./support/own-host";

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

/** From left to right. */
const rectsOf = (cards: Locator) =>
  cards.evaluateAll((elements) =>
    elements
      .map((element) => element.getBoundingClientRect().toJSON())
      .sort((one, other) => one.left - other.left),
  );

const pixelsApart = (one: number, other: number) => Math.abs(Math.round(one - other));

/** In a qualifying there are always lap cards. It stands still once they show, so that only the camera moves. */
async function openQualifying() {
  let clockMs = 0;
  const simulator = createSimulatedWeekend({ at: "qualify+560", clock: () => clockMs });
  const host = await startOwnHost(simulator);
  const panel = await openBridge(host);
  const page = await openPage(host, "/bottom.html?target=obs", { width: 960, height: 220 });
  const lapCards = page.frameLocator("iframe[title=laptiming]").locator(".lt-card");
  const nameTag = page.frameLocator("iframe[title=nametag]").locator("#nametag");
  const switchTag = (isOn: boolean) =>
    panel.call("setRegionItemOutputs", "bottom", "nametag", { game: isOn, obs: isOn });

  await switchTag(false);
  const time = setInterval(() => (clockMs += 100), 100);
  await expect.poll(() => lapCards.count()).toBe(3);
  clearInterval(time);

  return {
    host,
    panel,
    page,
    lapCards,
    nameTag,
    switchTag,
    lookAt(carNumber: string) {
      simulator.send({ kind: "camera", carNumber, group: TV_CAMERA });
      clockMs += 150;
    },
  };
}

test("lap cards and name tag share their place as the operator says, and nothing flickers between them", async () => {
  const { host, panel, page, lapCards, nameTag, switchTag, lookAt } = await openQualifying();
  const expectShown = (...graphics: string[]) => expect.poll(() => shown(page)).toEqual(graphics);
  await expectShown("laptiming");
  const feed = openFeed(host, "nametag");

  // The cards come first, so the tag waits until the order is another one.
  await switchTag(true);
  lookAt("14");
  await panel.call("setLayoutConfig", "bottom", { order: ["nametag", "laptiming"] });
  await expectShown("nametag");
  expect(await nameTag.textContent()).toContain("VAN DER MEULEN");
  await expectShown("laptiming");

  // Both may stay: the tag stands right above the cards.
  await panel.call("setLayoutConfig", "bottom", { order: [], fixed: { nametag: true, laptiming: true } });
  lookAt("18");
  await expectShown("laptiming", "nametag");
  const placeOfTag = async () => {
    const [tag] = await rectsOf(nameTag);
    const cards = await rectsOf(lapCards);
    return pixelsApart(tag.bottom, cards[0].top);
  };
  await expect.poll(placeOfTag).toBe(9);
  await expectShown("laptiming");

  // "Show now" takes the place of the cards, for as long as the tag stays.
  await panel.call("setLayoutConfig", "bottom", { fixed: {} });
  lookAt("3");
  expect(await panel.call("showOverlayNow", "nametag")).toEqual({ ok: true, queued: false });
  await expectShown("nametag");
  await expectShown("laptiming");

  const turns = feed.messages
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
