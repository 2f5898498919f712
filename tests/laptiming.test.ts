import type { Locator } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import type { HighlightSnapshot, HostMessages, RegionStateRecord } from "../contract/feed";
import { createSimulatedWeekend } from "../desktop/host/simulator/simulated-weekend";
import { captureLapTimingPresentation } from "../public/js/laptiming/presentation";
import { type OpenedPage, openBridge, openFeed, openPage } from "./support/host";
import { type FollowedCards, followCards } from "./support/lap-cards";
import { startOwnHost } from "./support/own-host";
import { type Stage, startStage } from "./support/stage";

const QUALIFYING = 1;
const PATIENTLY = { timeout: 60_000 };
const SIZE = { width: 960, height: 220 };

const cleanUps: (() => unknown)[] = [];
afterEach(async () => {
  for (const cleanUp of cleanUps.splice(0).reverse()) await cleanUp();
});

/** Each card as a viewer reads it. */
const cards = (page: { locator(selector: string): Locator }) =>
  page.locator(".lt-card").evaluateAll((elements) =>
    elements.map((card) => {
      const shown = [".lt-pos", ".lt-name", ".primary:not(.slide-out)", ".slide-in", ".visible"];
      const texts = shown.flatMap((part) => card.querySelector<HTMLElement>(part)?.textContent || []);
      return texts.join(" ");
    }),
  );

async function openStage(moment: FollowedCards): Promise<[Stage, OpenedPage]> {
  const stage = await startStage();
  cleanUps.push(() => stage.stop());
  stage.show("bottom", ["laptiming"]);
  stage.send("SessionInfo", moment.session.document as HostMessages["SessionInfo"]);
  return [stage, await openPage(stage, "/bottom.html?item=laptiming&target=obs", SIZE)];
}

/** As the host sends it while the simulator's replay stands still. */
function replayed({ session, row, now }: FollowedCards, entryElapsedMs: number): HighlightSnapshot {
  const state = captureLapTimingPresentation(session, row, now);
  for (const [, visual] of state.cardVisuals) visual.entryElapsedMs = entryElapsedMs;
  return {
    ...session.telemetry,
    // A moment of its own for each picture.
    SessionTime: session.telemetry.SessionTime! + entryElapsedMs / 1e7,
    _playbackClock: { paused: true, speed: 0 },
    _playbackTargets: { laptiming: true },
    _presentation: { laptiming: state },
  } as HighlightSnapshot;
}

test("any moment can be drawn, in any order, and what stands still writes nothing", async () => {
  const moment = followCards(QUALIFYING, 299);
  const [stage, page] = await openStage(moment);
  const positions = { ...moment.host.positions(), _playbackTargets: { laptiming: true } };
  stage.send("PlaybackModeState", { laptiming: true });
  stage.send("LivePositions", positions);

  const look = () =>
    page.locator(".lt-card").evaluateAll((elements) =>
      elements.flatMap((card) => {
        const layers = [card, ...card.querySelectorAll(".lt-card__content, .lt-card__panel, .lt-timer-text")];
        return layers.map((layer) => {
          const { clipPath, opacity, transform } = getComputedStyle(layer);
          return [clipPath, opacity, transform].join(" ");
        });
      }),
    );
  const drawn = new Map<number, string[]>();
  for (const entryMs of [240, 480, 120, 240, 480]) {
    stage.send("HighlightSnapshot", replayed(moment, entryMs));
    await expect
      .poll(() => page.locator(`.lt-card[style*="--entry: ${entryMs};"]`).count(), PATIENTLY)
      .toBe(3);
    const picture = await look();
    expect(drawn.get(entryMs) ?? picture).toEqual(picture);
    drawn.set(entryMs, picture);
  }
  // Half-way the panel is there, and the content still opens.
  expect(drawn.get(240)![0]).toContain("polygon(45px 0px, 431px 0px, 321px 100%, -65px 100%)");
  expect(await cards(page)).toEqual(["2 STRATHEARN 1:16.8", "15 NØRSKOV 1:17.4", "26 WHITCOMBE 1:28.5"]);

  await page.evaluate(() => {
    const changed: string[] = [];
    Object.assign(window, { changed });
    new MutationObserver((records) => {
      for (const { type, attributeName } of records) changed.push(`${type} ${attributeName}`);
    }).observe(document.body, { attributes: true, characterData: true, childList: true, subtree: true });
  });
  stage.send("LivePositions", positions);
  await page.waitForTimeout(300);
  expect(await page.evaluate(() => (window as never as { changed: string[] }).changed)).toEqual([]);
});

test("cards come on air by themselves, by hand, and again in a replay", async () => {
  const simulator = createSimulatedWeekend({ at: "qualify+226" });
  const host = await startOwnHost(simulator);
  const panel = await openBridge(host);
  const feed = openFeed(host, "laptiming");
  const region = () => (feed.last("RegionState") as RegionStateRecord | undefined)?.regions.bottom;
  const overTheGame = await openPage(host, "/bottom.html?target=game");
  const inStream = await openPage(host, "/bottom.html?target=obs");
  const onAir = (page: OpenedPage) => cards(page.frameLocator('iframe[title="laptiming"]'));
  const now = () => Number(feed.last("Telemetry")?.["SessionTime"]);

  // A PC whose clock is set back an hour, again and again.
  await overTheGame.addInitScript(() => {
    const now = Date.now;
    Date.now = () => now() - 3_600_000 * Math.floor(performance.now() / 500);
  });
  await overTheGame.reload();
  await expect.poll(async () => (await onAir(overTheGame)).length, PATIENTLY).toBeGreaterThanOrEqual(3);
  const entering = overTheGame.frameLocator('iframe[title="laptiming"]').locator(".entering");
  await expect.poll(() => entering.count(), PATIENTLY).toBe(0);
  let replayedTime = 0;
  inStream.on("websocket", (socket) =>
    socket.on("framereceived", ({ payload }) => {
      const { event, data } = JSON.parse(String(payload));
      if (event === "HighlightSnapshot") replayedTime = data.SessionTime;
    }),
  );
  // A source that is switched on later joins the page over the game, and need not wait for a whole lap.
  await inStream.reload();
  await expect.poll(async () => (await onAir(inStream)).length, PATIENTLY).toBeGreaterThanOrEqual(3);
  await expect.poll(() => region()?.visible, PATIENTLY).toEqual(["laptiming"]);
  const moment = now();

  expect(await panel.call("showOverlayNow", "laptiming")).toMatchObject({ ok: true });
  // What is left of its six seconds when the message goes out.
  const preview = { previewDurationMs: expect.any(Number) };
  await expect.poll(() => feed.last("LaptimingPreview"), PATIENTLY).toEqual(preview);
  await expect.poll(now, PATIENTLY).toBeGreaterThan(moment + 3);

  expect(await panel.call("setPlaybackMode", "bottom", true)).toMatchObject({ ok: true });
  simulator.send({ kind: "replaySpeed", speed: 0, slowMotion: false });
  const replayed = async (sessionTime: number) => {
    simulator.send({
      kind: "replayToSessionTime",
      sessionNum: QUALIFYING,
      sessionTimeMs: sessionTime * 1000,
    });
    await expect.poll(() => replayedTime, PATIENTLY).toBeCloseTo(sessionTime, 1);
    return onAir(inStream);
  };
  const first = await replayed(moment);
  expect(first.length).toBeGreaterThanOrEqual(3);
  expect(await replayed(moment - 2)).not.toEqual(first);
  expect(await replayed(moment)).toEqual(first);

  await panel.call("setPlaybackMode", "bottom", false);
  await expect.poll(() => onAir(inStream), PATIENTLY).not.toEqual(first);
  expect(overTheGame.errors.concat(inStream.errors)).toEqual([]);
});
