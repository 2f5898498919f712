import { afterEach, expect, test } from "vitest";
import type { LivePositions, PositionsMeta } from "../contract/positions";
import { type OpenedPage, openPage } from "./support/host";
import { driverList, runningOrder, type Stage, startStage } from "./support/stage";

const DRIVERS = ["Ada Halvorsen", "Teo Moreira", "Eva Kovářová", "Jan de Witte", "Piet van der Berghe"];
const GRID = [0, 1, 2, 3, 4];

let stage: Stage;
afterEach(() => stage.stop());

/** Cars in this order, some of them right behind the one ahead. */
function race(
  order: readonly number[],
  close: readonly number[],
  meta: Partial<PositionsMeta> = {},
): LivePositions {
  return runningOrder(order, { camCarIdx: 2, ...meta }, (carIdx, place) => ({
    interval: place === 1 ? 0 : close.includes(carIdx) ? 0.5 + place / 100 : 3,
  }));
}

async function openTower(positions: LivePositions, names = DRIVERS, battleMaxCars = 2): Promise<OpenedPage> {
  stage = await startStage();
  stage.send("SessionInfo", driverList(names));
  stage.send("TowerConfig", { visible: true, battleEnabled: true, battleMaxCars });
  stage.send("LivePositions", positions);
  const page = await openPage(stage, "/left.html?item=tower&target=game", { width: 480, height: 1080 });
  await page.locator(".list > .row").first().waitFor();
  return page;
}

/** The tower from top to bottom; what belongs to the panel is indented. */
const read = (page: OpenedPage) =>
  page.evaluate(() => {
    const text = (element: Element, part: string) => element.querySelector(part)?.textContent;
    return [...document.querySelectorAll(".list > .row, .tower__battle-title, .tower__battle-content > *")]
      .filter((element) => element.textContent)
      .map((element) =>
        element.classList.contains("battle-driver-row")
          ? `  ${text(element, ".pos-num")} ${text(element, ".code")}`
          : element.matches(".row")
            ? `${text(element, ".pos-num")} ${text(element, ".code")}`
            : `  ${element.textContent}`,
      );
  });

test("a battle stands where its cars are, and survives what happens in it and around it", async () => {
  const page = await openTower(race(GRID, [2, 3]));
  await expect
    .poll(() => read(page))
    .toEqual([
      "1 HALVORSEN",
      "  BATTLE FOR 2ND",
      "  2 MOREIRA",
      "  +0.530",
      "  3 KOVÁŘOVÁ",
      "  +0.540",
      "  4 DE WITTE",
      "5 VAN DER BERGHE",
    ]);
  await page.evaluate(() => {
    const tower = document.getElementById("tower")!;
    const kept = [...document.querySelectorAll(".battle-gap, .battle-driver-row, .tower__battle")];
    Object.assign(window, { kept, opening: tower.getAnimations() });
  });

  // The leader drops behind the battle while its first two cars change over.
  stage.send("LivePositions", race([2, 1, 3, 0, 4], [1, 3]));
  await expect
    .poll(() => read(page))
    .toEqual([
      "  BATTLE FOR 1ST",
      "  1 KOVÁŘOVÁ",
      "  +0.520",
      "  2 MOREIRA",
      "  +0.530",
      "  3 DE WITTE",
      "4 HALVORSEN",
      "5 VAN DER BERGHE",
    ]);
  const { isKept, isStillOpening } = await page.evaluate(() => {
    const { kept, opening } = window as unknown as { kept: Element[]; opening: Animation[] };
    const now = document.getElementById("tower")!.getAnimations();
    return {
      isKept: kept.every((element) => element.isConnected),
      isStillOpening: opening.length > 0 && opening.every((animation) => now.includes(animation)),
    };
  });
  expect({ isKept, isStillOpening }).toEqual({ isKept: true, isStillOpening: true });

  stage.send("LivePositions", race([2, 1, 3, 0, 4], [1, 3], { sessionFlags: 8 }));
  await expect
    .poll(() => read(page))
    .toEqual(["1 KOVÁŘOVÁ", "2 MOREIRA", "3 DE WITTE", "4 HALVORSEN", "5 VAN DER BERGHE"]);
});

test("however many cars fight, the tower ends within the picture, with whole rows", async () => {
  const field = Array.from({ length: 30 }, (_, carIdx) => carIdx);
  const names = field.map((carIdx) => `Max Driver${String.fromCharCode(65 + carIdx)}`);
  const page = await openTower(race(field, [1, 2, 3, 4, 5, 6], { camCarIdx: 3 }), names, 3);
  const visible = () =>
    page.locator(".list .row").evaluateAll((rows) => {
      const tall = rows.map((row) => row.getBoundingClientRect()).filter(({ height }) => height > 0.5);
      return {
        rows: tall.length,
        lowest: Math.min(...tall.map(({ height }) => height)),
        bottom: Math.ceil(tall.at(-1)!.bottom),
      };
    });
  // The title, seven cars and six gaps leave room for nine other rows.
  await expect.poll(visible).toMatchObject({ rows: 16, lowest: 30 });
  expect((await visible()).bottom).toBeLessThanOrEqual(1080);

  stage.send("LivePositions", race(field, [], { camCarIdx: 3, sessionFlags: 8 }));
  await expect.poll(visible).toMatchObject({ rows: 24 });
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
  const show = (battle: object) =>
    stage.send("LivePositions", {
      ...race(GRID, [2]),
      _playbackTargets: { standings: true },
      _presentation: {
        tower: { towerMode: "normal", battle: { selected: [1, 2], referenceCarIdx: 2, ...battle } },
      },
    });
  /** Title, gap box and row in pixels, then how far the light bands and the slit before the number are open. */
  const look = () =>
    page.evaluate(() => {
      const height = (part: string) => document.querySelector<HTMLElement>(part)?.offsetHeight ?? 0;
      const style = (part: string, name: string) => {
        const element = document.querySelector(part);
        return element ? Number(getComputedStyle(element).getPropertyValue(name)) : 0;
      };
      return [
        height(".tower__battle-title"),
        height(".battle-gap"),
        height(".list > .row"),
        style(".battle-driver-row", "--battle-band"),
        style(".battle-gap-value", "--battle-slit"),
      ];
    });
  const entering = (elapsedMs: number) => ({ active: true, elapsedMs });
  const leaving = (elapsedMs: number) => ({ exiting: true, exitRemainingMs: 1400 - elapsedMs });
  const moments: [string, object, unknown[]][] = [
    ["before the panel opens", entering(1000), [0, 0, 37, 1, 0]],
    ["before the bands", entering(400), [0, 0, 37, 0, 0]],
    ["open, without numbers", entering(1399), [expect.closeTo(46, -1), expect.closeTo(67, -1), 31, 1, 0]],
    ["standing", entering(2000), [46, 67, 31, 1, 1]],
    ["opening again, as the operator steps back", entering(1000), [0, 0, 37, 1, 0]],
    ["leaving", leaving(0), [46, 67, 31, 1, 1]],
    ["folded", leaving(700), [0, 0, 37, 1, 0]],
    ["after the bands", leaving(1380), [0, 0, 37, 0, 0]],
    ["standing once more", entering(2000), [46, 67, 31, 1, 1]],
    ["gone", { selected: [] }, [0, 0, 37, 0, 0]],
  ];
  for (const [moment, battle, shown] of moments) {
    show(battle);
    await expect.poll(look, { message: moment }).toEqual(shown);
  }

  show(entering(1500));
  await expect.poll(() => page.locator(".battle-gap").count()).toBe(1);
  stage.send("PlaybackModeState", { standings: false });
  stage.send("LivePositions", race(GRID, [3]));
  await expect
    .poll(() => read(page))
    .toEqual([
      "1 HALVORSEN",
      "2 MOREIRA",
      "  BATTLE FOR 3RD",
      "  3 KOVÁŘOVÁ",
      "  +0.540",
      "  4 DE WITTE",
      "5 VAN DER BERGHE",
    ]);
  const isOpen = () =>
    page.locator(".battle-gap").evaluate((box) => (box as HTMLElement).offsetHeight === 67);
  await expect.poll(isOpen).toBe(true);
});
