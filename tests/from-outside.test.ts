// Modules that pages of others stand on, too: each of these pages has nothing else of ours.

import { expect, test } from "vitest";
import type { PointsByRoundShow } from "../contract/feed";
import { root } from "../workshop/setup.mjs";
import { POINTS_BY_ROUND } from "./support/championship-samples";
import { servePages, startPageHost } from "./support/page-host";

const MODULES = `
import { noteBeginning } from "./public/js/common/begin-anew";
import * as cards from "./public/js/laptiming/card-view";
import * as rounds from "./public/js/pointsbyround-view";
import * as relative from "./public/js/relative/card";
import { standingsStage } from "./public/js/standings/stage";
import * as presenter from "./public/js/standings-presenter";
import * as screen from "./public/js/standings-screen";
noteBeginning();
Object.assign(window, cards, relative, rounds, presenter, screen, { standingsStage });`;
servePages({ "/js/region-app.js": { stdin: { contents: MODULES, resolveDir: root } } });

type Modules = typeof import("../public/js/laptiming/card-view") &
  typeof import("../public/js/pointsbyround-view") &
  typeof import("../public/js/relative/card") &
  typeof import("../public/js/standings/stage") &
  typeof import("../public/js/standings-presenter") &
  typeof import("../public/js/standings-screen");

async function openPage(markup: string, ...styles: string[]) {
  const page = await (await startPageHost()).open("/extra.html");
  await page.waitForFunction("window.standingsStage");
  await page.evaluate((html) => {
    document.body.innerHTML = html;
  }, markup);
  for (const url of styles) await page.addStyleTag({ url });
  return page;
}

test("a lap card has its first texts at once, rolls to others, and enters from any moment on", async () => {
  const page = await openPage(`<div class="lt-wrap"></div>`, "/css/laptiming.css");
  const seen = await page.evaluate(async () => {
    const modules = window as unknown as Modules;
    const card = modules.createLapTimingCard(document, 7);
    document.querySelector(".lt-wrap")!.append(card);
    const label = card.querySelector(".lt-sector-label")!;
    const write = (position: number, text: string) => {
      modules.setLapTimingPosition(card, position);
      modules.setLapTimingSectorLabel(card, label, text);
      return [card.querySelectorAll(".is-leaving").length, label.getAnimations().length];
    };
    const first = [write(4, "S1"), write(3, "S2")];
    modules.settleLapTimingCard(card);
    const then = [write(3, "S2"), write(2, "S3")];

    card.classList.add("entering");
    const cut = () => getComputedStyle(card).clipPath;
    modules.syncLapTimingEntry(card, 240, 0);
    const halfway = cut();
    modules.syncLapTimingEntry(card, 240, 2);
    await Promise.all(card.getAnimations().map(({ finished }) => finished));
    return { first, then, halfway, end: cut() };
  });
  expect(seen.first).toEqual([
    [0, 0],
    [0, 0],
  ]);
  expect(seen.then).toEqual([
    [0, 0],
    [1, 1],
  ]);
  expect(seen.halfway).toContain("431px 0px");
  expect(seen.end).toContain("486px 0px");
});

test("a relative box keeps its rows when it is told nonsense, fades, comes back and goes for good", async () => {
  const page = await openPage(`<div id="box"></div>`, "/css/motion-background.css", "/css/relative.css");
  const seen = await page.evaluate(async () => {
    const { createRelative } = window as unknown as Modules;
    const row = (carIdx: number, surname: string, seconds: number) => ({
      ...{ carIdx, surname, displayName: surname, position: carIdx, tyreLetter: "M", flairName: "Finland" },
      ...{ relativeSeconds: seconds, relativeDistance: seconds / 90 },
    });
    const snapshot = (referenceCarIdx: number) => ({
      ...{ referenceCarIdx, aheadCount: 1, behindCount: 1, nameMode: "surname" as const },
      drivers: [row(1, "Wu", -1.5), row(2, "Vasquin", 0)],
    });
    const host = document.getElementById("box")!;
    const box = await createRelative(host, snapshot(2));
    const texts = () =>
      [...host.querySelectorAll<HTMLElement>(".relative-row")].map(({ ariaLabel }) => ariaLabel);
    let refusal = "";
    try {
      box.update(snapshot(9));
    } catch (error) {
      refusal = String(error);
    }
    const rows = texts();
    const isHidden = () => box.element.classList.contains("is-hidden");
    box.hide();
    const hidden = [isHidden()];
    while (!isHidden()) await new Promise(requestAnimationFrame);
    box.show();
    hidden.push(isHidden());
    box.setPaused(true);
    const isPaused = host.querySelector(".relative-texture.is-paused") !== null;
    const { referenceIndex } = box.model;
    box.destroy();
    box.update(snapshot(2));
    return { refusal, rows, hidden, isPaused, referenceIndex, left: host.childElementCount };
  });
  expect(seen).toEqual({
    refusal: "TypeError: Piloto de referência ausente.",
    rows: ["P1, Wu, Finland, 1.500 segundos à frente", "P2, Vasquin, Finland, piloto em foco", null],
    hidden: [false, false],
    isPaused: true,
    referenceIndex: 1,
    left: 0,
  });
});

test("a presenter keeps a table at its moment: live, held, in a replay and without anything to show", async () => {
  const page = await openPage("", "/css/motion-background.css", "/css/standings-screen.css");
  const seen = await page.evaluate((show) => {
    const modules = window as unknown as Modules;
    document.body.innerHTML = modules.standingsStage.markup;
    const stage = document.querySelector<HTMLElement>(".standings-stage")!;
    const presenter = modules.createStandingsPresenter<PointsByRoundShow>({
      stage,
      view: ({ rounds, drivers }) =>
        rounds
          ? {
              kind: "rounds",
              cardLines: ["POINTS"],
              series: "",
              scope: "",
              title: "",
              featuredTitle: "",
              rounds: { rounds, drivers },
            }
          : null,
    });
    const state = () => {
      const { active, durationMs, elapsedMs } = presenter.current() as PointsByRoundShow;
      const rows = stage.querySelectorAll(".points-by-round__row").length;
      const { source, clock } = presenter.presentation ?? {};
      return [active, durationMs, Math.floor((elapsedMs ?? 0) / 1000), source, clock?.speed, rows > 0];
    };
    presenter.show({ ...show, durationMs: 5000, elapsedMs: 8000 });
    const live = state();
    presenter.setSuspended(true);
    const held = state();
    presenter.setSuspended(false);
    presenter.show({ ...show, durationMs: 0, elapsedMs: 12_000 }, "playback", { paused: false, speed: 2 });
    const replayed = state();
    presenter.show({ active: true, eventId: "empty" });
    return { live, held, replayed, empty: state()[0], isOn: stage.classList.contains("is-on") };
  }, POINTS_BY_ROUND);
  expect(seen).toEqual({
    live: [true, 15_000, 8, "natural", 1, true],
    held: [true, 15_000, 8, "natural", 0, true],
    replayed: [true, 30_000, 12, "playback", 2, true],
    empty: false,
    isOn: false,
  });
});

test("the film of a table can be put to any moment, and plays on from there", async () => {
  const page = await openPage("", "/css/motion-background.css", "/css/standings-screen.css");
  const seen = await page.evaluate(async ({ rounds, drivers }) => {
    const modules = window as unknown as Modules;
    document.body.innerHTML = modules.standingsStage.markup;
    const screen = new modules.StandingsScreen(document.querySelector<HTMLElement>(".standings-stage")!);
    const texts = { cardLines: ["POINTS"], series: "", scope: "", title: "", featuredTitle: "" };
    screen.build({ kind: "rounds", ...texts, rounds: { rounds, drivers } }, 20_000);
    const row = document.querySelector(".points-by-round__row")!;
    const table = () => [screen.time(), screen.pageIndex(), getComputedStyle(row).clipPath];
    const at = (elapsedMs: number) => {
      screen.seek(elapsedMs, false);
      return table();
    };
    const stills = [at(-5), at(15_000), at(1000), at(99_999)];
    screen.seek(10_000, true, 4);
    while (screen.time() < 11_000) await new Promise(requestAnimationFrame);
    screen.hide();
    return [...stills, table()];
  }, POINTS_BY_ROUND);
  const closed = seen[0]![2];
  const open = seen[1]![2];
  expect(closed).not.toBe(open);
  expect(seen).toEqual([
    [0, 0, closed],
    [15_000, 0, open],
    [1000, 0, closed],
    [20_000, 0, open],
    [0, -1, "none"],
  ]);
});

test("a page that can't load the flags shows those that it is given", async () => {
  const page = await openPage(`<div id="driver"></div>`, "/css/standings-screen.css");
  await page.route("**/flags.html", (route) => route.abort());
  await page.evaluate((driver) => {
    const { renderFeatured } = window as unknown as Modules;
    const element = document.getElementById("driver")!;
    renderFeatured(element, driver);
    const flags = document.createElement("template");
    flags.innerHTML = `<i class="flag" FlairName="iRacing"><svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"></svg></i>`;
    renderFeatured(element, driver, flags.content);
  }, POINTS_BY_ROUND.featured);
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>("#driver img")!.src);
  expect(await page.locator("#driver").textContent()).toContain(POINTS_BY_ROUND.featured!.country);
});
