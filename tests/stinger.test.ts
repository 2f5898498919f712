import { afterAll, beforeAll, expect, test } from "vitest";
import type { ReplayTransitionState } from "../contract/feed";
import { type OpenedPage, openPage } from "./support/host";
import { type Stage, startStage } from "./support/stage";

const PICTURE = "/assets/branding/tarvel-logo-light.png";
let stage: Stage;
let page: OpenedPage;
let lastId = 0;

beforeAll(async () => {
  stage = await startStage();
  page = await openPage(stage, "/fullscreen.html?target=obs");
});
afterAll(() => stage.stop());

/** A card that stands still at this moment. Returns what the page has said of it so far. */
function send(
  kind: ReplayTransitionState["kind"],
  holdMs: number,
  more: Partial<ReplayTransitionState> = {},
) {
  const id = ++lastId;
  stage.send("ReplayTransitionState", {
    id,
    kind,
    holdMs,
    active: true,
    phase: "enter",
    durationMs: 4000,
    coversMs: 75,
    enterAt: 1,
    exitAt: 0,
    serverTime: Date.now(),
    imageUrl: PICTURE,
    lap: 12,
    driver: { firstName: "Léo", surname: "Åkerhielm" },
    audio: { enabled: true, audioEnabled: false, audioUrl: "", audioMode: "both", volume: 70 },
    ...more,
  });
  return () =>
    stage.heard.find((message) => message.event === "ReplayTransitionReady" && message["id"] === id);
}

async function show(...card: Parameters<typeof send>) {
  const answer = send(...card);
  await expect.poll(answer).toBeTruthy();
  return answer()!;
}

test("a typeface that could not be loaded costs one card, and not all that follow", async () => {
  await page.route("**/fonts/**", (route) =>
    route.request().frame() === page.mainFrame() ? route.abort() : route.continue(),
  );
  expect(await show("lap", 2500)).toHaveProperty("error");
  await page.unroute("**/fonts/**");
  expect(await show("lap", 2500)).not.toHaveProperty("error");
});

/** The least and the most opaque pixel. */
const opacity = () =>
  page.locator("#replay-transition").evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    let least = 255;
    let most = 0;
    for (let at = 3; at < data.length; at += 4) {
      least = Math.min(least, data[at]!);
      most = Math.max(most, data[at]!);
    }
    return [least, most];
  });

const EMPTY = [0, 0];
const OPAQUE = [255, 255];
test.each<[ReplayTransitionState["kind"], number[], number[]]>([
  ["driver", [0, 1340], [75, 600, 1120]],
  ["start", [0, 1434], [75, 600, 1016]],
  ["live", [0, 1434], [75, 600, 1016]],
  ["lap", [183, 3534, 4000], [1050, 1200, 2500, 3140]],
  ["cut", [0, 400], [150, 170]],
])(
  "the %s card hides every pixel while the picture changes, and leaves none behind",
  async (kind, empty, opaque) => {
    for (const ms of empty) {
      await show(kind, ms);
      expect([ms, await opacity()]).toEqual([ms, EMPTY]);
    }
    for (const ms of opaque) {
      await show(kind, ms);
      expect([ms, await opacity()]).toEqual([ms, OPAQUE]);
    }
  },
);

/** How many pixels of this part of the card are as light as its letters. */
const lightPixels = (...part: [left: number, top: number, width: number, height: number]) =>
  page.locator("#replay-transition").evaluate((canvas: HTMLCanvasElement, part) => {
    const { data } = canvas.getContext("2d")!.getImageData(...part);
    return data.filter((_, at) => at % 4 === 0 && Math.min(...data.subarray(at, at + 3)) > 170).length;
  }, part);

test("a first name keeps the tails of its letters", async () => {
  await show("driver", 1000, { driver: { firstName: "gg", surname: "" } });
  // Their baseline lies at 684, and they end 60 pixels below.
  expect(await lightPixels(900, 734, 300, 20)).toBeGreaterThan(100);
});

test("a league's black logo has a light edge before the dark hall", async () => {
  const body = `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300"><circle cx="450" cy="150" r="140"/></svg>`;
  await page.route("**/black.svg", (route) => route.fulfill({ body, contentType: "image/svg+xml" }));
  await show("live", 1000, { imageUrl: "/black.svg" });
  expect(await lightPixels(500, 300, 920, 460)).toBeGreaterThan(2000);
});

test("the cuts of a reel are covered, though it takes the graphics off the picture", async () => {
  stage.send("MiniclipPresentation", { on: true, selective: false });
  await show("cut", 170);
  expect(await page.evaluate(() => getComputedStyle(document.documentElement).opacity)).toBe("1");
  stage.send("MiniclipPresentation", { on: false, selective: false });
});

/** A picture that comes when it is told to. */
async function holdBack(picture: string): Promise<() => void> {
  let deliver = () => {};
  const ordered = new Promise<void>((resolve) => {
    deliver = resolve;
  });
  await page.route(`**${picture}`, async (route) => {
    await ordered;
    await route.continue({ url: new URL(PICTURE, stage.origin).href });
  });
  return deliver;
}

test("a card that takes over from another leaves no gap, however long its picture takes", async () => {
  await show("cut", 170);
  const deliver = await holdBack("/slow.png");
  const driver = show("driver", 600, { imageUrl: "/slow.png" });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(await page.locator("#replay-transition").isVisible()).toBe(true);
  expect(await opacity()).toEqual(OPAQUE);
  deliver();
  expect(await driver).not.toHaveProperty("error");
  expect(await opacity()).toEqual(OPAQUE);
});

test("a card that is overtaken while it is prepared says nothing, and leaves the next one alone", async () => {
  const drawn = () =>
    page.locator("#replay-transition").evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());
  const deliver = await holdBack("/late.png");
  const overtaken = send("driver", 600, { imageUrl: "/late.png" });
  await page.waitForRequest("**/late.png");
  expect(await show("lap", 2500)).not.toHaveProperty("error");
  const next = await drawn();
  deliver();
  await page.waitForTimeout(500);
  expect(overtaken()).toBeUndefined();
  expect(await drawn()).toBe(next);
});

test("a card without its picture never shows, and says so; nor does one stay when the host is lost", async () => {
  const { error } = await show("driver", 600, { imageUrl: "/images/nobody.png" });
  expect(error).toBeTruthy();
  expect(await page.locator("#replay-transition").isVisible()).toBe(false);

  await show("driver", 600);
  expect(await page.locator("#replay-transition").isVisible()).toBe(true);
  await stage.stop();
  await expect.poll(() => page.locator("#replay-transition").isVisible()).toBe(false);
});
