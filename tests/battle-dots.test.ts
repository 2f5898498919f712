import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { bundleForPage } from "../workshop/bundle.mjs";
import { findBrowser } from "../workshop/setup.mjs";

type Dots = typeof import("../public/js/tower/battle-dots-renderer");

const GAP_BOX = `
<style>
  @keyframes open { from { opacity: 0 } to { opacity: 1 } }
  .battle-gap { position: relative; width: 272px; height: 67px }
  .battle-gap--enter .battle-gap-value { display: block; animation: open 2000ms linear both }
</style>
<div class="battle-gap battle-gap--enter" data-dots-pending="1"
  style="--battle-left-color: #ff0000; --battle-right-color: #0000ff">
  <canvas></canvas><span class="battle-gap-value">+0.734</span>
</div>`;

let script: string;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  script = await bundleForPage({
    entryPoints: ["public/js/tower/battle-dots-renderer.ts"],
    globalName: "dots",
  });
  browser = await chromium.launch({ executablePath: findBrowser(), args: ["--no-sandbox"] });
});
afterAll(() => browser.close());

beforeEach(async () => {
  page = await browser.newPage();
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(1000);
  await page.setContent(GAP_BOX);
  await page.addScriptTag({ content: script });
});
afterEach(() => page.close());

const start = (name: keyof Dots, options?: object | number) =>
  page.evaluate(
    ([name, options]) =>
      (window as unknown as { dots: Dots }).dots[name as "startBattleDotsAnimation"](
        document.querySelector<HTMLElement>(".battle-gap"),
        options as number,
      ),
    [name, options],
  );

/** What a viewer sees of the box, and the time its cloud has come to. */
const look = () =>
  page.evaluate(() => {
    const box = document.querySelector<HTMLElement>(".battle-gap")!;
    const canvas = box.querySelector("canvas")!;
    const pixels = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data;
    return {
      hasDust: pixels.some((value) => value > 0),
      isOpening: box.classList.contains("battle-gap--enter"),
      elapsedMs: Math.round((window as unknown as { dots: Dots }).dots.captureBattleDotsAnimation(box)),
    };
  });

test("dust bursts while the number opens, once for each mark, and runs backwards at the exit", async () => {
  await start("startBattleDotsAnimation");
  await page.clock.runFor(1200);
  expect(await look()).toMatchObject({ hasDust: false, isOpening: true });
  await page.clock.runFor(200);
  expect(await look()).toMatchObject({ hasDust: true, isOpening: true });
  await page.clock.runFor(650);
  expect(await look()).toEqual({ hasDust: false, isOpening: false, elapsedMs: 2000 });

  await start("startBattleDotsAnimation", 1300);
  expect(await look()).toMatchObject({ hasDust: false });

  await page.evaluate(() => {
    document.querySelector<HTMLElement>(".battle-gap")!.dataset["dotsExitPending"] = "1";
  });
  await start("startBattleDotsExitAnimation");
  await page.clock.runFor(400);
  expect(await look()).toMatchObject({ hasDust: true });
  await page.clock.runFor(250);
  expect(await look()).toMatchObject({ hasDust: false });
});

test("replayed dust stands still with the replay, and waits for its next frame", async () => {
  const replay = { elapsedMs: 1300, playback: true };
  await start("startBattleDotsAnimation", { ...replay, clock: { paused: true, speed: 0 } });
  await page.clock.runFor(3000);
  expect(await look()).toEqual({ hasDust: true, isOpening: true, elapsedMs: 1300 });

  await page.evaluate(() => {
    document.querySelector<HTMLElement>(".battle-gap")!.dataset["dotsPending"] = "1";
  });
  await start("startBattleDotsAnimation", { ...replay, clock: { paused: false, speed: 1 } });
  await page.clock.runFor(3000);
  expect(await look()).toEqual({ hasDust: true, isOpening: true, elapsedMs: 1800 });
});

test("a number that is already opening is placed anew, not pushed on by its age", async () => {
  const openedMs = await page.evaluate(async () => {
    const box = document.querySelector<HTMLElement>(".battle-gap")!;
    const { startBattleDotsAnimation } = (window as unknown as { dots: Dots }).dots;
    const openingNumber = () => box.querySelector(".battle-gap-value")!.getAnimations()[0];
    const opening = openingNumber();
    await opening!.ready;
    opening!.currentTime = 700;
    startBattleDotsAnimation(box, { elapsedMs: 900, clock: { paused: true, speed: 0 } });
    return openingNumber()!.effect!.getComputedTiming().progress! * 2000;
  });
  expect(openedMs).toBeCloseTo(900);
});

test("viewers who asked for less motion see the number at once", async () => {
  await page.emulateMedia({ reducedMotion: "reduce" });
  await start("startBattleDotsAnimation", 1300);
  expect(await look()).toMatchObject({ hasDust: false, isOpening: false });
});
