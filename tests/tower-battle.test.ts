import { afterEach, expect, test } from "vitest";
import type { LivePositionsRecord, PositionsMeta } from "../contract/positions";
import { SESSION_FLAG_BITS } from "../contract/telemetry";
import { type OpenedPage, openPage } from "./support/host";
import { driverList, runningOrder, type Stage, startStage } from "./support/stage";

// Car 0 is that of the first one, and so on. The camera follows car 2.
const DRIVERS = ["Ada Halvorsen", "Teo Moreira", "Eva Kovářová", "Jan de Witte", "Piet van der Berghe"];
const GRID = [0, 1, 2, 3, 4];
const UNDER_YELLOW = { sessionFlags: SESSION_FLAG_BITS.yellow };

let stage: Stage;
afterEach(() => stage.stop());

/** The cars in `fighting` are right behind the one ahead of them, the others three seconds. */
function race(
  order: readonly number[],
  fighting: readonly number[],
  meta: Partial<PositionsMeta> = {},
): LivePositionsRecord {
  const gapAhead = (carIdx: number, place: number) => {
    if (place === 1) return 0;
    // Each gap says at which place it is.
    return fighting.includes(carIdx) ? 0.5 + place / 100 : 3;
  };
  return runningOrder(order, { camCarIdx: 2, ...meta }, (carIdx, place) => ({
    interval: gapAhead(carIdx, place),
  }));
}

async function openTower(
  positions: LivePositionsRecord,
  { names = DRIVERS, rivalsOnASide = 2 } = {},
): Promise<OpenedPage> {
  stage = await startStage();
  stage.send("SessionInfo", driverList(names));
  stage.send("TowerConfig", { visible: true, battleEnabled: true, battleMaxCars: rivalsOnASide });
  stage.send("LivePositions", positions);
  const page = await openPage(stage, "/left.html?item=tower&target=game", { width: 480, height: 1080 });
  await page.locator(".list > .row").first().waitFor();
  return page;
}

/** Reads the tower from top to bottom; what belongs to the battle's panel is indented. */
async function expectTower(page: OpenedPage, lines: readonly string[]): Promise<void> {
  const read = () =>
    page.evaluate(() => {
      const textOf = (line: Element) => {
        if (!line.matches(".row")) return `  ${line.textContent}`;
        const [place, name] = [".pos-num", ".code"].map((part) => line.querySelector(part)?.textContent);
        return line.matches(".battle-driver-row") ? `  ${place} ${name}` : `${place} ${name}`;
      };
      const parts = document.querySelectorAll(
        ".list > .row, .tower__battle-title, .tower__battle-content > *",
      );
      return [...parts].filter(({ textContent }) => textContent).map(textOf);
    });
  await expect.poll(read).toEqual(lines);
}

const widthOfFirstGap = (page: OpenedPage) =>
  page
    .locator(".battle-gap-value")
    .first()
    .evaluate((value) => {
      const written = document.createRange();
      written.selectNodeContents(value);
      return written.getBoundingClientRect().width;
    });

test("a battle stands where its cars are, and survives what happens in it and around it", async () => {
  const page = await openTower(race(GRID, [2, 3]));
  await expectTower(page, [
    "1 HALVORSEN",
    "  BATTLE FOR 2ND",
    "  2 MOREIRA",
    "  +0.530",
    "  3 KOVÁŘOVÁ",
    "  +0.540",
    "  4 DE WITTE",
    "5 VAN DER BERGHE",
  ]);
  const gapWidth = await widthOfFirstGap(page);
  await page.evaluate(() => {
    const panel = [...document.querySelectorAll(".battle-gap, .battle-driver-row, .tower__battle")];
    const running = document.getElementById("tower")!.getAnimations();
    // The tower itself may still be on its way into the picture.
    const opening = running.filter((animation) => !(animation instanceof CSSTransition));
    Object.assign(window, { before: { panel, opening } });
  });

  // The leader drops behind the battle while its first two cars change over.
  stage.send("LivePositions", race([2, 1, 3, 0, 4], [1, 3]));
  await expectTower(page, [
    "  BATTLE FOR 1ST",
    "  1 KOVÁŘOVÁ",
    "  +0.520",
    "  2 MOREIRA",
    "  +0.530",
    "  3 DE WITTE",
    "4 HALVORSEN",
    "5 VAN DER BERGHE",
  ]);
  expect(await widthOfFirstGap(page), "digits of one width").toBeCloseTo(gapWidth, 1);
  const survived = await page.evaluate(() => {
    const { before } = window as unknown as { before: { panel: Element[]; opening: Animation[] } };
    const now = document.getElementById("tower")!.getAnimations();
    return {
      panel: before.panel.every((element) => element.isConnected),
      opening: before.opening.length > 0 && before.opening.every((animation) => now.includes(animation)),
    };
  });
  expect(survived).toEqual({ panel: true, opening: true });

  stage.send("LivePositions", race([2, 1, 3, 0, 4], [1, 3], UNDER_YELLOW));
  await expectTower(page, ["1 KOVÁŘOVÁ", "2 MOREIRA", "3 DE WITTE", "4 HALVORSEN", "5 VAN DER BERGHE"]);
});

test("however many cars fight, the tower ends within the picture, with whole rows", async () => {
  const field = Array.from({ length: 30 }, (_, carIdx) => carIdx);
  const names = field.map((carIdx) => `Max Driver${String.fromCharCode(65 + carIdx)}`);
  const page = await openTower(race(field, [1, 2, 3, 4, 5, 6], { camCarIdx: 3 }), {
    names,
    rivalsOnASide: 3,
  });
  const visibleRows = () =>
    page.locator(".list .row").evaluateAll((rows) => {
      const visible = rows.map((row) => row.getBoundingClientRect()).filter(({ height }) => height > 0.5);
      return {
        count: visible.length,
        lowestHeight: Math.min(...visible.map(({ height }) => height)),
        bottom: Math.ceil(visible.at(-1)!.bottom),
      };
    });
  // The title, seven cars and six gaps leave room for nine other rows.
  await expect.poll(visibleRows).toMatchObject({ count: 16, lowestHeight: 30 });
  expect((await visibleRows()).bottom).toBeLessThanOrEqual(1080);

  stage.send("LivePositions", race(field, [], { camCarIdx: 3, ...UNDER_YELLOW }));
  await expect.poll(visibleRows).toMatchObject({ count: 24 });
});

/** Heights in pixels, and how far the light bands and the slit before the gap are open. */
interface PanelLook {
  title: number;
  gapBox: number;
  listRow: number;
  bands: number;
  slit: number;
}

const NO_PANEL: PanelLook = { title: 0, gapBox: 0, listRow: 37, bands: 0, slit: 0 };
const ONLY_BANDS: PanelLook = { ...NO_PANEL, bands: 1 };
const STANDING: PanelLook = { title: 46, gapBox: 67, listRow: 31, bands: 1, slit: 1 };
const ALMOST_OPEN: PanelLook = {
  ...STANDING,
  title: expect.closeTo(STANDING.title, -1),
  gapBox: expect.closeTo(STANDING.gapBox, -1),
  slit: 0,
};

const lookOfPanel = (page: OpenedPage) =>
  page.evaluate((): PanelLook => {
    const height = (part: string) => document.querySelector<HTMLElement>(part)?.offsetHeight ?? 0;
    const variable = (part: string, name: string) => {
      const element = document.querySelector(part);
      return element ? Number(getComputedStyle(element).getPropertyValue(name)) : 0;
    };
    return {
      title: height(".tower__battle-title"),
      gapBox: height(".battle-gap"),
      listRow: height(".list > .row"),
      bands: variable(".battle-driver-row", "--battle-band"),
      slit: variable(".battle-gap-value", "--battle-slit"),
    };
  });

test("a replay shows a battle as far open as it was, and live the next one opens", async () => {
  const page = await openTower(race(GRID, []));
  stage.send("PlaybackModeState", { standings: true });
  stage.send("HighlightSnapshot", {
    _playbackClock: { paused: true, speed: 0 },
    _playbackTargets: { standings: true },
    SessionNum: 2,
    SessionState: 4,
  });
  const replay = (stored: object, fighting = [2]) => {
    const battle = { selected: [1, 2], referenceCarIdx: 2, ...stored };
    stage.send("LivePositions", {
      ...race(GRID, fighting),
      _playbackTargets: { standings: true },
      _presentation: { tower: { towerMode: "normal", battle } },
    });
  };
  const entering = (elapsedMs: number) => ({ active: true, elapsedMs });
  const leaving = (elapsedMs: number) => ({ exiting: true, exitRemainingMs: 1400 - elapsedMs });

  const moments: [moment: string, stored: object, look: PanelLook][] = [
    ["before the panel opens", entering(1000), ONLY_BANDS],
    ["before the bands", entering(400), NO_PANEL],
    ["open, without numbers", entering(1399), ALMOST_OPEN],
    ["standing", entering(2000), STANDING],
    ["opening again, as the operator steps back", entering(1000), ONLY_BANDS],
    ["leaving", leaving(0), STANDING],
    ["folded", leaving(700), ONLY_BANDS],
    ["after the bands", leaving(1380), NO_PANEL],
    ["standing once more", entering(2000), STANDING],
  ];
  for (const [moment, stored, look] of moments) {
    replay(stored);
    await expect.poll(() => lookOfPanel(page), { message: moment }).toEqual(look);
  }
  replay({ selected: [] }, []);
  await expect.poll(() => lookOfPanel(page), { message: "another moment, without one" }).toEqual(NO_PANEL);

  replay(entering(1500));
  await expect.poll(() => page.locator(".battle-gap").count()).toBe(1);
  stage.send("PlaybackModeState", { standings: false });
  stage.send("LivePositions", race(GRID, [3]));
  await expectTower(page, [
    "1 HALVORSEN",
    "2 MOREIRA",
    "  BATTLE FOR 3RD",
    "  3 KOVÁŘOVÁ",
    "  +0.540",
    "  4 DE WITTE",
    "5 VAN DER BERGHE",
  ]);
  await expect.poll(() => lookOfPanel(page)).toMatchObject({ gapBox: STANDING.gapBox });
});
