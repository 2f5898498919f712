import { afterEach, expect, test } from "vitest";
import { CHAMPIONSHIP, POINTS_BY_ROUND, RACE_RESULTS } from "./support/championship-samples";
import { openGraphic } from "./support/graphic-page";
import type { OpenedPage } from "./support/host";
import { type Stage, startStage } from "./support/stage";

let stage: Stage;
afterEach(() => stage.stop());

async function openTable(
  item: "championship" | "raceresults" | "pointsbyround",
  size = { width: 960, height: 540 },
): Promise<OpenedPage> {
  stage = await startStage();
  stage.show("fullscreen", [item]);
  return openGraphic(stage, `/fullscreen.html?item=${item}&target=game`, size);
}

/** Stops the film there. */
const showAt = (page: OpenedPage, hook: string, content: object, elapsedMs: number) =>
  page.evaluate(`__${hook}Preview(${JSON.stringify({ ...content, elapsedMs, paused: true })})`);

test("a moment of the film looks the same, whatever was shown before it", async () => {
  const page = await openTable("raceresults");
  const pictures: string[] = [];
  for (const before of [500, 20_000]) {
    await showAt(page, "raceResults", RACE_RESULTS, before);
    await page.screenshot();
    await showAt(page, "raceResults", RACE_RESULTS, 12_300);
    // Flags are painted when their store has come.
    await page.waitForFunction(() =>
      [...document.querySelectorAll<HTMLImageElement>(".sm__flag-bitmap")].every(
        (flag) => flag.naturalWidth > 0,
      ),
    );
    pictures.push((await page.screenshot()).toString("base64"));
  }
  expect(pictures[0] === pictures[1]).toBe(true);
});

test.each([
  [960, 540],
  [800, 600],
  [1260, 540],
])("at the impact dots cover every pixel of %i × %i, and soon they are gone", async (width, height) => {
  const page = await openTable("championship", { width, height });
  await showAt(page, "championship", CHAMPIONSHIP, 4200);
  const uncovered = await page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>(".championship__dots")!;
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    return data.filter((value, at) => at % 4 === 3 && value < 255).length;
  });
  expect(uncovered).toBe(0);
  // From here on the film plays by itself, and would carry an empty canvas along.
  await showAt(page, "championship", CHAMPIONSHIP, 5000);
  expect(await page.locator(".championship__dots").isHidden()).toBe(true);
});

test("between the tables of two classes nothing of the first is left before their background", async () => {
  const page = await openTable("pointsbyround");
  const first = { ...POINTS_BY_ROUND, part: { at: 0, of: 2 }, durationMs: 15_000 };
  await showAt(page, "pointsByRound", first, 14_750);
  const opacity = (part: string) => page.locator(part).evaluate((shown) => getComputedStyle(shown).opacity);
  expect([await opacity(".standings-stage"), await opacity(".sm__scene")]).toEqual(["1", "0"]);
});

test("in a wide picture the large title leaves the logo its room", async () => {
  const page = await openTable("raceresults", { width: 1260, height: 540 });
  await showAt(
    page,
    "raceResults",
    { ...RACE_RESULTS, logo: "/assets/branding/tarvel-logo-light.png" },
    3000,
  );
  const logo = await page.locator(".sm__logo").boundingBox();
  const event = await page.locator(".sm__kicker").boundingBox();
  expect(event!.y - (logo!.y + logo!.height)).toBeGreaterThan(20);
});

test("a replay shows the table again as it was, and the live one is there afterwards", async () => {
  const page = await openTable("championship");
  const state = () => page.evaluate("__championshipState()") as Promise<Record<string, unknown>>;
  const leader = async () => (await state())["eventId"];
  stage.send("ChampionshipShow", { ...CHAMPIONSHIP, elapsedMs: 10_000 });
  await expect.poll(leader).toBe("championship-1");

  stage.send("PlaybackModeState", { championship: true });
  stage.send("HighlightSnapshot", {
    SessionNum: 2,
    SessionTime: 90,
    _playbackClock: { paused: true, speed: 0 },
    _playbackTargets: { championship: true },
    _presentation: { championship: { ...CHAMPIONSHIP, eventId: "earlier", elapsedMs: 30_000 } },
  });
  await expect.poll(state).toMatchObject({ eventId: "earlier", elapsedMs: 30_000, pageIndex: 1 });

  stage.send("PlaybackModeState", { championship: false });
  await expect.poll(leader).toBe("championship-1");
  expect((await state())["elapsedMs"]).toBeGreaterThan(10_000);
});

test("a table ends with its output, and one that was called up stays", async () => {
  const page = await openTable("championship");
  const isActive = () => page.evaluate("__championshipState().active");
  const switchOff = () => stage.send("ChampionshipConfig", { visible: false });
  stage.send("ChampionshipShow", CHAMPIONSHIP);
  await expect.poll(isActive).toBe(true);
  switchOff();
  await expect.poll(isActive).toBe(false);
  stage.send("ChampionshipShow", { ...CHAMPIONSHIP, eventId: "by hand", preview: true });
  await expect.poll(isActive).toBe(true);
  switchOff();
  // The page hears of everything in turn.
  stage.send("ChampionshipShow", { ...CHAMPIONSHIP, eventId: "by hand", preview: true, seriesName: "Newer" });
  await expect.poll(() => page.evaluate("__championshipState().seriesName")).toBe("Newer");
  expect(await page.evaluate("__championshipState().source")).toBe("preview");
});

test.each([
  ["championship", "championship"],
  ["raceresults", "raceResults"],
  ["pointsbyround", "pointsByRound"],
] as const)("from the console, %s without anything to show shows nothing", async (item, hook) => {
  const page = await openTable(item);
  await page.evaluate(`__${hook}Preview()`);
  expect(await page.evaluate(`__${hook}State()`)).toMatchObject({ active: false, pageIndex: -1 });
  expect(await page.locator(".standings-stage.is-on").count()).toBe(0);
});

const NAMED = { name: "Ann Berg" };
test.each([
  ["championship", "championship", { pages: [[NAMED]] }],
  ["raceresults", "raceResults", { pages: [[NAMED]] }],
  ["pointsbyround", "pointsByRound", { rounds: [{ track: "Spa" }], drivers: [NAMED] }],
] as const)("from the console, %s may hold names alone", async (item, hook, content) => {
  const page = await openTable(item);
  await showAt(page, hook, content, 12_000);
  const text = await page.locator(".standings-stage.is-on").textContent();
  expect(text).toContain("BERG");
  expect(text).not.toMatch(/undefined|null|NaN/);
});

test("the console moves points by round that were called up by hand", async () => {
  const page = await openTable("pointsbyround");
  const state = () => page.evaluate("__pointsByRoundState()");
  stage.send("PointsByRoundShow", { ...POINTS_BY_ROUND, preview: true });
  await expect.poll(state).toMatchObject({ active: true });
  await showAt(page, "pointsByRound", POINTS_BY_ROUND, 9000);
  expect(await state()).toMatchObject({ elapsedMs: 9000 });
});

test("points by round go on as they are during a replay", async () => {
  const page = await openTable("pointsbyround");
  const series = () => page.evaluate("__pointsByRoundState().seriesName");
  stage.send("PointsByRoundShow", POINTS_BY_ROUND);
  await expect.poll(series).toBe(POINTS_BY_ROUND.seriesName);
  stage.send("PlaybackModeState", { pointsbyround: true });
  stage.send("PointsByRoundShow", { ...POINTS_BY_ROUND, seriesName: "Told after the replay began" });
  await expect.poll(series).toBe("Told after the replay began");
});

test("a place without anybody leaves its row empty", async () => {
  const page = await openTable("championship");
  const [leader, second] = CHAMPIONSHIP.pages![0]!;
  await showAt(page, "championship", { ...CHAMPIONSHIP, pages: [[leader, null, second]] }, 15_000);
  const rows = page.locator(".championship__row");
  expect(await rows.evaluateAll((all) => all.map((row) => getComputedStyle(row).visibility))).toEqual([
    "visible",
    "hidden",
    "visible",
  ]);
});

test("a driver has all his first names, and a text stands for a car without a picture", async () => {
  const page = await openTable("championship");
  const featured = {
    ...CHAMPIONSHIP.featured!,
    name: "Juan Pablo de la Vega",
    carImageUrl: "/no-such-car.png",
  };
  await showAt(page, "championship", { ...CHAMPIONSHIP, featured }, 15_000);
  const name = page.locator(".championship__featured-name > *");
  expect((await name.allTextContents()).slice(0, 2)).toEqual(["Juan Pablo", "DE\u00A0LA\u00A0VEGA"]);
  expect(await page.locator(".championship__car-unavailable").isVisible()).toBe(true);
});

test("six columns of points have room for whole surnames, if need be without flags", async () => {
  const page = await openTable("pointsbyround", { width: 1920, height: 1080 });
  const names = ["Ann Papadimitropoulos", "Mateo Quiroga-Ibáñez", "Joost van der Meulen", "Jia Wu"];
  const head = async (count: number) => {
    const drivers = [...names, "Ann Berg", "Ben Berg"]
      .slice(-count)
      .map((name) => ({ ...POINTS_BY_ROUND.drivers![0]!, name }));
    await showAt(page, "pointsByRound", { ...POINTS_BY_ROUND, drivers }, 15_000);
    const flags = page.locator(".points-by-round__driver img").first();
    return [await page.locator(".points-by-round__name").allTextContents(), await flags.isVisible()];
  };
  expect(await head(3)).toEqual([["WU", "A. BERG", "B. BERG"], true]);
  const whole = ["PAPADIMITROPOULOS", "QUIROGA-IBÁÑEZ", "VAN DER MEULEN", "WU", "A. BERG", "B. BERG"];
  expect(await head(6)).toEqual([whole, false]);
});

test("the film plays by itself, from the podium to the table", async () => {
  const page = await openTable("raceresults");
  const table = () =>
    page.locator("[data-part=table]").evaluate((table) => getComputedStyle(table).visibility);
  // Long enough to be seen on a busy machine.
  stage.send("RaceResultsShow", { ...RACE_RESULTS, durationMs: 120_000, elapsedMs: 9000 });
  await expect.poll(table).toBe("visible");
});
