// Cards that come when something has happened: stops, corners, pole position, the winner and live points.

import type { Page } from "playwright-core";
import type { RegionClientName } from "../../contract/regions";
import { carImageUrl } from "../../public/js/common/car-picture";
import { LIVE_POINTS } from "../../tests/support/championship-samples";
import { caution, chequered, green, inRace, type Moment, region, type Taking } from "./moment";
import { frameOf, showingRow, storedCards } from "./takes";

export const WINNER_CLIP = { x: 1430, y: 800, width: 490, height: 280 };
const WINNER_ENTERS = [80, 200, 350, 500, 700, 900, 1150, 1400, 1700, 2400];
const WINNER_LEAVES = [200, 450, 650, 850];
const WINNER = {
  ...{ active: true, durationMs: 20_000, elapsedMs: 5000, remainingMs: 15_000 },
  driver: {
    carIdx: 1,
    name: "Joost van der Meulen",
    firstName: "Joost",
    lastName: "van der Meulen",
    flairName: "Netherlands",
    colors: { primary: "#E30613", secondary: "#FFFFFF", tertiary: null },
  },
};
export const POLE_CLIP = { x: 470, y: 940, width: 980, height: 140 };
const POLE_MOMENTS = [120, 300, 500, 700, 950, 2000, 12_800, 14_200, 14_800, 18_000];
const PIT_CLIP = { x: 1700, y: 730, width: 220, height: 350 };
const LIVE_POINTS_CLIP = { x: 470, y: 870, width: 980, height: 210 };
/** Through both moments of the card. */
const LIVE_POINTS_MOMENTS = [
  80, 200, 350, 700, 880, 1000, 1500, 1800, 2550, 2650, 2800, 3300, 4080, 4180, 4300, 4600, 4950, 5600, 6550,
  6700, 7300, 7750, 7850, 7950,
];
const LONG_ROWS = LIVE_POINTS.rows!.map((row, at) => ({
  ...row,
  name: ["Konstantinos Papadimitropoulos", "Mateo Quiroga-Ibáñez", "Jia Wu", "Björn Åkerhielm"][at]!,
  totalPoints: [1250, 1249, 8, 0][at]!,
  basePoints: [1250, 1249, 8, 0][at]!,
}));

/** A car may cover none of its own number, however long that is and whatever stands on its tail. */
const NUMBERED = ["3", "44", "07", "100", "244", "888"].map((carNumber, at) => {
  const CarScreenName = ["Proto", "GT3", "Formula", "GT3", "Proto", "Stock Car"][at];
  const CarDesignStr = ["0,0a6cff,f4f6fb", "0,e30613,ffffff", "0,16b364,111111"][at % 3];
  return {
    carNumber,
    carImageUrl: carImageUrl({ CarScreenName, CarDesignStr, CarNumber: carNumber }),
  };
});

const STANDING_POINTS: readonly Partial<typeof LIVE_POINTS>[] = [
  { elapsedMs: 3500 },
  { elapsedMs: 7500 },
  { elapsedMs: 700, rows: LONG_ROWS },
  {
    elapsedMs: 5000,
    mode: "OFFICIAL",
    title: "Championship · Proto",
    showLocalMoment: false,
    rows: LIVE_POINTS.rows!,
    topLiveRows: LIVE_POINTS.rows!,
  },
  { elapsedMs: 3500, featured: { ...LIVE_POINTS.featured!, carNumber: "199", carImageUrl: "" } },
  { elapsedMs: 3500, featured: { ...LIVE_POINTS.featured!, carNumber: "7" } },
  ...NUMBERED.map((car) => ({ elapsedMs: 3500, featured: { ...LIVE_POINTS.featured!, ...car } })),
];

export const CARDS: readonly Moment[] = [
  {
    name: "pitstop-lane",
    at: inRace(caution + 45),
    address: region("right"),
    waitMs: 12_000,
    take: pitCards,
  },
  {
    name: "pitstop-motion",
    at: inRace(caution + 45),
    address: region("right"),
    take: (page) => showingRow(page, "pitstop", ".pit-card", PIT_CLIP),
  },
  {
    name: "corner",
    at: inRace(green + 500),
    address: region("right"),
    take: calledUp("corner"),
  },
  {
    name: "racewinner-motion",
    at: inRace(chequered - 6),
    address: region("right"),
    take: (page) =>
      showingRow(page, "racewinner", ".race-winner-card", WINNER_CLIP, WINNER_ENTERS, WINNER_LEAVES),
  },
  {
    name: "racewinner-standing",
    at: inRace(green + 500),
    address: region("right"),
    ...storedCards(
      "racewinner",
      ".race-winner-card",
      NUMBERED.map((car, at) => ({
        ...WINNER,
        driver: { ...WINNER.driver, ...car },
        eventId: `winner-${at}`,
      })),
      WINNER_CLIP,
    ),
  },
  {
    name: "poleposition-motion",
    at: "qualify+830",
    address: region("bottom"),
    prepare: (call) => call("showOverlayNow", "poleposition"),
    take: (page) =>
      showingRow(page, "poleposition", "#pole-position-card", POLE_CLIP, POLE_MOMENTS, [150, 300], 2),
  },
  {
    name: "livepoints-motion",
    at: inRace(green + 500),
    address: region("bottom"),
    ...livePoints(LIVE_POINTS_MOMENTS.map((elapsedMs) => ({ elapsedMs }))),
  },
  {
    name: "livepoints-standing",
    at: inRace(green + 500),
    address: region("bottom"),
    ...livePoints(STANDING_POINTS),
  },
];

/** On a busy machine the race runs on while the page loads and its picture is taken, and nobody may be in the pits by then. */
async function pitCards(page: Page): Promise<Buffer> {
  const card = frameOf(page, "pitstop").locator(".pit-card.show").first();
  let picture: Buffer;
  do {
    await card.waitFor({ timeout: 120_000 });
    picture = await page.screenshot();
  } while (!(await card.isVisible()));
  return picture;
}

/** Cards stand for a few seconds only, so the page has to be there before. */
function calledUp(item: RegionClientName): Moment["take"] {
  return async (page, call) => {
    await call("showOverlayNow", item);
    const isSeen = () => getComputedStyle(document.documentElement).opacity === "1";
    await frameOf(page, item).waitForFunction(isSeen);
    await page.waitForTimeout(1500);
    return page.screenshot();
  };
}

/** The live points card at these moments of its time. */
function livePoints(moments: readonly Partial<typeof LIVE_POINTS>[]): Taking {
  const states = moments.map((moment) => ({ ...LIVE_POINTS, ...moment }));
  return storedCards("livepoints", "#livePointsCard", states, LIVE_POINTS_CLIP);
}
