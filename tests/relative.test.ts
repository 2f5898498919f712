import { afterEach, expect, test } from "vitest";
import type { LivePositionsRecord } from "../contract/positions";
import { openStillGraphic } from "./support/graphic-page";
import type { OpenedPage } from "./support/host";
import { driverList, type Stage, startStage } from "./support/stage";

let stage: Stage;
afterEach(() => stage.stop());

async function openBox(): Promise<OpenedPage> {
  stage = await startStage();
  stage.show("extra", ["relative"]);
  stage.send("SessionInfo", driverList(["Aino Lehtovaara", "Rafael Monteverde", "Xi Wu"]));
  stage.send("RelativeConfig", { aheadCount: 1, behindCount: 1, visible: true });
  return openStillGraphic(stage, "/extra.html?item=relative&target=game", { width: 300, height: 256 });
}

function order(camCarIdx: number, places: number[], targets?: Record<string, boolean>): LivePositionsRecord {
  const positions = places.map((lapDistPct, carIdx) => ({ carIdx, carClassId: 0, lapDistPct, estTime: 0 }));
  const meta = { camCarIdx, sessionNum: 2, sessionBestLapTime: 100 };
  return { positions, meta, _playbackTargets: targets } as unknown as LivePositionsRecord;
}

/** The rows that stand so much later. */
const after = (ms: number, page: OpenedPage) => async () => {
  await page.clock.runFor(ms);
  const rows = await page.locator(".relative-stage:not([hidden]) .relative-row").allInnerTexts();
  return rows.map((row) => row.replaceAll("\n", " "));
};

test("the box follows the camera once a second, and a replay's while that is shown", async () => {
  const page = await openBox();
  expect(await after(0, page)()).toEqual([]);
  stage.send("LivePositions", order(1, [0.52, 0.5, 0.49]));
  const first = ["1 LEHTOVAARA −2.000", "2 MONTEVERDE", "3 WU +1.000"];
  await expect.poll(after(20, page)).toEqual(first);

  // Nobody can read a gap that changes with every frame.
  stage.send("LivePositions", order(1, [0.53, 0.5, 0.49]));
  expect(await after(100, page)()).toEqual(first);
  expect(await after(1000, page)()).toEqual(["1 LEHTOVAARA −3.000", ...first.slice(1)]);

  stage.send("PlaybackModeState", { relative: true });
  stage.send("LivePositions", order(2, [0.3, 0.2, 0.1], { relative: true }));
  stage.send("LivePositions", order(0, [0.3, 0.2, 0.1], { trackmap: true }));
  await expect.poll(after(1000, page)).toEqual(["2 MONTEVERDE −10.000", "3 WU", ""]);
  stage.send("SessionRestart", {});
  await expect.poll(after(1000, page)).toEqual([]);
});
