// Modules that pages of others stand on, too: each of these pages has nothing else of ours.

import { expect, test } from "vitest";
import { root } from "../workshop/setup.mjs";
import { servePages, startPageHost } from "./support/page-host";

const MODULES = `
import * as cards from "./public/js/laptiming/card-view";
Object.assign(window, cards);`;
servePages({ "/js/region-app.js": { stdin: { contents: MODULES, resolveDir: root } } });

type Modules = typeof import("../public/js/laptiming/card-view");

async function openPage(markup: string, ...styles: string[]) {
  const page = await (await startPageHost()).open("/extra.html");
  await page.waitForFunction("window.createLapTimingCard");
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
