import { afterEach, expect, test } from "vitest";
import { openStillGraphic } from "./support/graphic-page";
import type { OpenedPage } from "./support/host";
import { type Stage, startStage } from "./support/stage";

/** Shares of the lap at the usual circuit's first corners, and on the straight behind the second. */
const [TURN_1, BEHIND_IT, TURN_2, STRAIGHT] = [0.0905, 0.106, 0.1215, 0.145];
let stage: Stage;
afterEach(() => stage.stop());

async function openCorner(): Promise<OpenedPage> {
  stage = await startStage();
  stage.show("right", ["corner"]);
  stage.send("SessionInfo", { WeekendInfo: { TrackID: 9001, TrackNumTurns: 13 } });
  return openStillGraphic(stage, "/right.html?item=corner&target=game", { width: 480, height: 610 });
}

let seconds = 100;
const drive = (lapPct: number, more = {}) =>
  stage.send("Telemetry", {
    SessionNum: 2,
    SessionTime: seconds++,
    CamCarIdx: 1,
    CarIdxLapDistPct: [0.5, lapPct],
    ...more,
  });

/** Such as "is-entering 3 at 120". */
const shown = (page: OpenedPage) =>
  page.locator(".corner-graphic").evaluate((graphic) => {
    const phase = graphic.className.replace("corner-graphic", "").trim() || "stands";
    if (phase === "is-hidden") return phase;
    const at = Math.round(parseFloat((graphic as HTMLElement).style.getPropertyValue("--moved")));
    const label = graphic.querySelector("#cornerNumber")!.textContent;
    return phase === "stands" ? `${phase} ${label}` : `${phase} ${label} at ${at}`;
  });

const opacityOf = (page: OpenedPage) =>
  page.locator(".corner-stage").evaluate((stage) => getComputedStyle(stage).opacity);

test("a corner's number closes before the next one opens", async () => {
  const page = await openCorner();
  drive(TURN_1);
  await expect.poll(() => shown(page)).toBe("is-entering 1 at 0");
  await page.clock.runFor(500);
  expect(await shown(page)).toBe("stands 1");
  drive(TURN_2);
  await expect.poll(() => shown(page)).toBe("is-exiting 1 at 0");
  await page.clock.runFor(400);
  expect(await shown(page)).toMatch(/^is-entering 2 at \d\d?$/);
  await page.clock.runFor(500);
  expect(await shown(page)).toBe("stands 2");
  await page.clock.runFor(1200);
  drive(TURN_2, { CarIdxOnPitRoad: [false, true] });
  await expect.poll(() => shown(page)).toBe("is-exiting 2 at 0");
  await page.clock.runFor(400);
  expect(await shown(page)).toBe("is-hidden");
});

test.each([
  ["is through the corner sooner", {}],
  ["turns into the pits there", { CarIdxOnPitRoad: [false, true] }],
])("a number can be read, also where the car %s", async (_, more) => {
  const page = await openCorner();
  drive(TURN_1);
  await expect.poll(() => shown(page)).toBe("is-entering 1 at 0");
  await page.clock.runFor(500);
  drive(BEHIND_IT, more);
  // It arrives after that frame.
  stage.send("CornerConfig", { visible: true, opacity: 50 });
  await expect.poll(() => opacityOf(page)).toBe("0.5");
  expect(await shown(page)).toBe("stands 1");
  await page.clock.runFor(1200);
  drive(BEHIND_IT);
  await expect.poll(() => shown(page)).toBe("is-exiting 1 at 0");
});

test("a number stands while its car's connection falters", async () => {
  const page = await openCorner();
  drive(TURN_1);
  await expect.poll(() => shown(page)).toBe("is-entering 1 at 0");
  await page.clock.runFor(2000);
  drive(TURN_1);
  drive(-1);
  stage.send("CornerConfig", { visible: true, opacity: 50 });
  await expect.poll(() => opacityOf(page)).toBe("0.5");
  expect(await shown(page)).toBe("stands 1");
  drive(STRAIGHT);
  await expect.poll(() => shown(page)).toBe("is-exiting 1 at 0");
});

test("called up between two corners it shows the last one, for as long as it was asked to", async () => {
  const page = await openCorner();
  drive(STRAIGHT);
  stage.send("CornerPreview", { active: true, durationMs: 3000 });
  await expect.poll(() => shown(page)).toBe("is-entering 2 at 0");
  await page.clock.runFor(2500);
  expect(await shown(page)).toBe("stands 2");
  await page.clock.runFor(1000);
  expect(await shown(page)).toBe("is-hidden");
});

test("a page that is opened after it was called up waits for the circuit, and shows no made-up number", async () => {
  const page = await openCorner();
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const isAsked = page.waitForRequest(/trackmap/);
  await page.route(/trackmap/, (request) => isAnswered.then(() => request.continue()));
  stage.send("SessionInfo", { WeekendInfo: {} });
  stage.send("SessionInfo", { WeekendInfo: { TrackID: 9001, TrackNumTurns: 13 } });
  await isAsked;
  drive(STRAIGHT);
  stage.send("CornerPreview", { active: true, durationMs: 3000 });
  stage.send("CornerConfig", { visible: true, opacity: 50 });
  await expect.poll(() => opacityOf(page)).toBe("0.5");
  expect(await shown(page)).toBe("is-hidden");
  answer();
  await expect.poll(() => shown(page)).toBe("is-entering 2 at 0");
});

test("a replay shows the number as it came then, or at once where nobody noted it", async () => {
  const page = await openCorner();
  drive(TURN_1);
  await expect.poll(() => shown(page)).toBe("is-entering 1 at 0");
  const replay = (lapPct: number, corner?: object) =>
    stage.send("HighlightSnapshot", {
      _playbackClock: { paused: true, speed: 0 },
      _playbackTargets: { corner: true },
      _presentation: { corner },
      SessionNum: 2,
      SessionTime: seconds++,
      CamCarIdx: 1,
      CarIdxLapDistPct: [0.5, lapPct],
    });
  stage.send("PlaybackModeState", { corner: true });
  replay(TURN_1, { phase: "entering", currentLabel: "7", targetLabel: "7", transitionRemainingMs: 150 });
  await expect.poll(() => shown(page)).toBe("is-entering 7 at 300");
  replay(TURN_2);
  await expect.poll(() => shown(page)).toBe("stands 2");
  const unknown = { phase: "exiting" };
  replay(TURN_1, unknown);
  await expect.poll(() => shown(page)).toBe("stands 1");
  stage.send("CornerPreview", { label: "5" });
  await expect.poll(() => shown(page)).toBe("is-entering 5 at 0");
  replay(STRAIGHT);
  await expect.poll(() => shown(page)).toBe("is-hidden");
  stage.send("CornerPreview", { active: false });
  stage.send("PlaybackModeState", { corner: false });
  await expect.poll(() => shown(page)).toBe("is-entering 1 at 0");
});
