import { afterEach, expect, test } from "vitest";
import type { NoticeDisplay } from "../contract/feed";
import { INFORMATION_KINDS, type InformationKind } from "../contract/regions";
import { SAMPLE_CARDS } from "../desktop/host/events/sample-cards";
import { openStillGraphic } from "./support/graphic-page";
import type { OpenedPage } from "./support/host";
import { type Stage, startStage } from "./support/stage";

let stage: Stage;
afterEach(() => stage.stop());

async function openNotices(kind: InformationKind): Promise<OpenedPage> {
  stage = await startStage();
  stage.show("top", INFORMATION_KINDS);
  const path = `/top.html?item=information&kind=${kind}&target=game`;
  return openStillGraphic(stage, path, { width: 960, height: 200 });
}

/** The card's texts, how far it has come, and whether it leaves. */
const cards = (page: OpenedPage) =>
  page.locator(".info-card").evaluateAll((all) =>
    all.map((card) => {
      const { textContent, classList, style } = card as HTMLElement;
      const shown = Math.round(Number.parseFloat(style.getPropertyValue("--shown")));
      return `${textContent} at ${shown}${classList.contains("hide") ? " leaving" : ""}`;
    }),
  );

function send<Kind extends InformationKind>(kind: Kind, display: Partial<NoticeDisplay<Kind>>): void {
  const notice = { id: "1", payload: SAMPLE_CARDS[kind], durationMs: 8000, ...display };
  stage.send("InformationDisplay", { displays: { [kind]: notice } });
}

test("a penalty turns its page at half time, and leaves when its time is over", async () => {
  const page = await openNotices("penalty");
  const startedAt = await page.evaluate(() => Date.now());
  const times = { startedAt, endsAt: startedAt + 8000 };
  send("penalty", times);
  const summary = "DRIVE-THROUGHPENALTYTeodorVASQUIN!!";
  await expect.poll(() => cards(page)).toEqual([`${summary} at 0`]);
  await page.clock.runFor(3000);
  // Another notice has come or gone, and the message says this one again.
  send("penalty", { ...times, payload: { ...SAMPLE_CARDS.penalty } });
  await page.clock.runFor(980);
  expect(await cards(page)).toEqual([expect.stringMatching(`^${summary} at 39`)]);

  await page.clock.runFor(100);
  const reason = "STEWARDS: DRIVE-THROUGH PENALTYVASQUIN - Speeding in the pit lane!!";
  expect(await cards(page)).toEqual([expect.stringMatching(`^${reason} at \\d\\d$`)]);
  await page.clock.runFor(4000);
  expect(await cards(page)).toEqual([expect.stringMatching(/ leaving$/)]);
  await page.clock.runFor(500);
  expect(await cards(page)).toEqual([]);
  // A page that hears of it too late shows nothing.
  send("penalty", { ...times, id: "2" });
  stage.send("InformationConfig", { visible: false });
  await expect.poll(() => page.locator(".info-hidden").count()).toBe(1);
  expect(await cards(page)).toEqual([]);
});

test("a page that opens in the middle of a notice joins by the host's time, though the PC has set its clock", async () => {
  const page = await openNotices("fastestLap");
  const anHourAgo = (await page.evaluate(() => Date.now())) - 3600_000;
  stage.send("ServerReady", { ready: true, keepAliveMs: 10_000, serverTime: anHourAgo });
  const startedAt = anHourAgo - 3000;
  send("fastestLap", { startedAt, endsAt: startedAt + 8000 });
  await expect.poll(() => cards(page)).toEqual([expect.stringMatching(/ at 3000$/)]);
  await page.clock.runFor(5100);
  expect(await cards(page)).toEqual([expect.stringMatching(/ leaving$/)]);
});

test("a replay shows the notice of its moment, and live ones stay out of it", async () => {
  const page = await openNotices("fastestLap");
  const live = { startedAt: await page.evaluate(() => Date.now()) };
  send("fastestLap", live);
  await expect.poll(() => cards(page)).toHaveLength(1);

  const payload = { ...SAMPLE_CARDS.fastestLap, name: "Xi Wu", lapTime: 59.9996 };
  const replay = { _playback: true, _playbackClock: { paused: true, speed: 0 }, id: "then", payload };
  stage.send("PlaybackModeState", { information: true });
  send("fastestLap", { ...replay, timelineElapsedMs: 250 });
  send("fastestLap", live);
  await expect.poll(() => cards(page)).toEqual(["FASTEST LAPXiWU0:59.999 at 250"]);
  send("fastestLap", { ...replay, timelineElapsedMs: 100 });
  await expect.poll(() => cards(page)).toEqual([expect.stringMatching(/at 100$/)]);
  send("fastestLap", { ...replay, timelineElapsedMs: 8100 });
  await expect.poll(() => cards(page)).toEqual([expect.stringMatching(/at 8100 leaving$/)]);
  stage.send("PlaybackModeState", { information: false });
  await expect.poll(() => cards(page)).toEqual([]);
  send("fastestLap", live);
  await expect.poll(() => cards(page)).toEqual([expect.stringMatching(/^FASTEST LAPTeodor/)]);
});

test.each(["penalty", "fastestLap", "offTrack"] as const)(
  "whoever has one name alone has it in the middle of his notice: %s",
  async (kind) => {
    const page = await openNotices(kind);
    send(kind, { payload: { ...SAMPLE_CARDS[kind], name: "Zico" } } as Partial<NoticeDisplay>);
    const name = page.locator(".info-card .info-last").first();
    await expect.poll(() => name.textContent()).toBe("ZICO");
    const heights = await name.evaluate((element) => {
      const middleOf = ({ top, bottom }: DOMRect) => (top + bottom) / 2;
      return [element, element.closest(".info-card")!].map((each) => middleOf(each.getBoundingClientRect()));
    });
    expect(heights[0]).toBeCloseTo(heights[1]!, 0);
  },
);

test("an incident tells its turn, as soon as somebody knows it", async () => {
  const page = await openNotices("offTrack");
  const turn = () => page.locator(".offtrack-turn").allTextContents();
  const { turn: _, ...sample } = SAMPLE_CARDS.offTrack;
  const happen = (id: string) => send("offTrack", { id, payload: { ...sample, trackId: 14, lapPct: 0.5 } });
  const record = "**/api/trackmap/14";
  await page.route(record, (route) => route.abort());
  const asked = page.waitForEvent("requestfailed");
  happen("1");
  await asked;
  await expect.poll(turn).toEqual([""]);

  await page.unroute(record);
  happen("2");
  await expect.poll(turn).toEqual([expect.stringMatching(/^TURN \d/)]);

  // Called off, it has no way out of its own.
  stage.send("InformationDisplay", { displays: {} });
  await expect.poll(turn).toEqual([]);
});
