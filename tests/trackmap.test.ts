/*
 * Drives the track map page through a stage that sends it feed messages, then judges the result by
 * the pixels of its canvas and the attributes of its SVG. Each test opens the map with a magenta
 * car, sends live or replayed lap shares, and polls until the dot lies where the same outline,
 * measured here, puts that share. The stage is shared by the senders, so openMap has to run before
 * them; it is stopped after each test.
 */
import { readFileSync } from "node:fs";
import { afterEach, expect, test } from "vitest";
import type { HostMessages } from "../contract/feed";
import { measureOutline } from "../public/js/common/track-outline";
import { type OpenedPage, openPage } from "./support/host";
import { runningOrder, type Stage, startStage } from "./support/stage";

const TRACK_ID = 9001;
const OTHER_TRACK_ID = 100;
const WINDOW = { width: 1000, height: 1000 };
/** The first car's colour, which nothing else on the map has. */
const MAGENTA = "ff00ff";

let stage: Stage;
afterEach(() => stage.stop());

const sendSession = (TrackID: number, colour: string) =>
  stage.send("SessionInfo", {
    WeekendInfo: { TrackID },
    DriverInfo: { Drivers: [{ CarIdx: 0, UserName: "Ada Halvorsen", CarDesignStr: `0,${colour}` }] },
  });
/**
 * Live frames and replay frames differ in message type, so both can be sent side by side with
 * different lap shares.
 */
const live = (SessionTime: number, lapPct: number) =>
  stage.send("Telemetry", { SessionNum: 2, SessionTime, CarIdxLapDistPct: [lapPct] });
const replay = (SessionTime: number, lapPct: number) =>
  stage.send("HighlightSnapshot", {
    _playbackClock: { paused: true, speed: 0 },
    _playbackTargets: { trackmap: true },
    SessionNum: 2,
    SessionTime,
    CarIdxLapDistPct: [lapPct],
  });

async function openMap(): Promise<OpenedPage> {
  stage = await startStage();
  stage.show("trackmap", ["trackmap"]);
  sendSession(TRACK_ID, MAGENTA);
  const page = await openPage(stage, "/trackmap.html?item=trackmap&target=obs", WINDOW);
  // The border gets its path only once the circuit is loaded, so tests start with a drawn track.
  await page.locator("#track-border[d]").waitFor({ state: "attached" });
  return page;
}

const pathOf = (trackId: number): string =>
  JSON.parse(readFileSync(`public/data/tracks/${trackId}.json`, "utf8")).path;
const outline = measureOutline(pathOf(TRACK_ID))!;

/**
 * A thousand samples around the lap stand in for the exact bounds of the circuit.
 */
const points = Array.from({ length: 1000 }, (_, i) => outline.pointAt(i / 1000));
const [left, right] = [Math.min(...points.map(({ x }) => x)), Math.max(...points.map(({ x }) => x))];
const [top, bottom] = [Math.min(...points.map(({ y }) => y)), Math.max(...points.map(({ y }) => y))];

/**
 * Where on the page a share of the lap lies: the circuit is as wide as the page but for its margin. Of the room above and
 * below it, the share `above` lies above it.
 */
function onPage(lapPct: number, above = 0.5): { x: number; y: number } {
  // For the 1000 pixel window the margin is about 55.6, which leaves about 888.9 for the circuit's
  // width.
  const margin = WINDOW.width / 18;
  const scale = (WINDOW.width - 2 * margin) / (right - left);
  const room = WINDOW.height - 2 * margin - (bottom - top) * scale;
  const { x, y } = outline.pointAt(lapPct);
  return { x: margin + (x - left) * scale, y: margin + room * above + (y - top) * scale };
}

/** The middle and the size of the magenta dot, as a viewer sees it. */
const findDot = (page: OpenedPage) =>
  page.evaluate(() => {
    const canvas = document.querySelector("canvas")!;
    const { width, height } = canvas;
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, width, height);
    let [area, x, y] = [0, 0, 0];
    for (let i = 0; i < data.length; i += 4) {
      // Tolerates blended edge pixels, yet rejects colours with much green or little red or blue.
      if (data[i]! < 220 || data[i + 1]! > 60 || data[i + 2]! < 220) continue;
      area++;
      // Four bytes make a pixel: in a canvas 1000 wide, i = 10000 is pixel 2500, at x 500 and y 2.
      x += (i / 4) % width;
      y += Math.floor(i / 4 / width);
    }
    // Gives 0 when no pixel matched. Otherwise the sums become a mean position, and the radius
    // follows from the area of a disc.
    return area && { x: x / area, y: y / area, radius: Math.sqrt(area / Math.PI) };
  });

async function expectDotAt(page: OpenedPage, lapPct: number, above?: number): Promise<void> {
  const { x, y } = onPage(lapPct, above);
  await expect
    .poll(async () => {
      // Without a dot the text fails the numeric matcher, so polling goes on until one appears in
      // the right place.
      const dot = await findDot(page);
      return dot ? Math.hypot(dot.x - x, dot.y - y) : "no dot";
    })
    .toBeLessThan(2);
}

test("a car glides over the start line without ever going back, and stands when the feed does", async () => {
  const page = await openMap();
  // The line lies on a straight from left to right. The dots drawn there are noted, up to a little behind it.
  const line = onPage(0).x;
  await page.evaluate((end) => {
    const places: number[] = [];
    Object.assign(window, { places });
    const { arc } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.arc = function (x, ...rest) {
      // Noting ends with the first dot at or past the end, so later parts of the lap, where x may
      // fall again, cannot disturb the order.
      if ((places.at(-1) ?? 0) < end) places.push(x);
      return arc.call(this, x, ...rest);
    };
  }, line + 40);
  const places = () => page.evaluate(() => (window as never as { places: number[] }).places);

  const began = performance.now();
  const drive = setInterval(() => {
    const SessionTime = (performance.now() - began) / 1000;
    // One lap takes 60 seconds, so the line is reached after 1.8 seconds; there the share wraps
    // from just under 1 to 0.
    live(SessionTime, (0.97 + SessionTime / 60) % 1);
  }, 60);
  await expect.poll(async () => (await places()).at(-1)).toBeGreaterThan(line + 40);
  clearInterval(drive);
  const drawn = await places();
  expect(drawn[0]).toBeLessThan(line);
  // Equal neighbours pass, a step backwards does not.
  expect(drawn).toEqual(drawn.toSorted((one, other) => one - other));

  const stands = async () => {
    const before = await findDot(page);
    await page.waitForTimeout(300);
    return JSON.stringify(await findDot(page)) === JSON.stringify(before);
  };
  // Polled because the dot may still be moving for a while after the last frame.
  await expect.poll(stands).toBe(true);
});

test("a paused replay shows each moment at once, and the live race afterwards", async () => {
  const page = await openMap();
  live(800, 0.3);
  await expectDotAt(page, 0.3);

  stage.send("PlaybackModeState", { trackmap: true });
  replay(500, 0.62);
  await expectDotAt(page, 0.62);
  // This live frame must not pull the dot away from the replay.
  live(801, 0.31);
  replay(500.5, 0.63);
  await expectDotAt(page, 0.63);
  // Goes back in time, from 500.5 to 498, and the dot has to follow.
  replay(498, 0.6);
  await expectDotAt(page, 0.6);

  // Sent before the replay ends, so the map has to return to a live place it received meanwhile.
  live(802, 0.32);
  stage.send("PlaybackModeState", { trackmap: false });
  await expectDotAt(page, 0.32);
});

test("a session document that comes during a replay waits for its end", async () => {
  const page = await openMap();
  live(800, 0.3);
  stage.send("PlaybackModeState", { trackmap: true });
  replay(500, 0.62);
  await expectDotAt(page, 0.62);
  sendSession(OTHER_TRACK_ID, "00ff00");
  replay(500.5, 0.63);
  // Seeing this later frame drawn gives the held session time to show an effect before the border
  // is checked.
  await expectDotAt(page, 0.63);
  expect(await page.locator("#track-border").getAttribute("d")).toBe(pathOf(TRACK_ID));

  stage.send("PlaybackModeState", { trackmap: false });
  await expect.poll(() => page.locator("#track-border").getAttribute("d")).toBe(pathOf(OTHER_TRACK_ID));
  // The new session paints the car green, so no magenta may remain.
  await expect.poll(() => findDot(page)).toBe(0);
});

test("the map follows race control, the operator and the size of its window", async () => {
  const page = await openMap();
  live(800, 0.3);
  await expectDotAt(page, 0.3);
  const placeRegion = (alignY: string) =>
    stage.send("RegionConfig", {
      regions: { trackmap: { alignX: "right", alignY } },
    } as unknown as HostMessages["RegionConfig"]);
  placeRegion("bottom");
  // Aligned to the bottom, all spare height lies above the circuit; at the top, none does.
  await expectDotAt(page, 0.3, 1);
  placeRegion("top");
  await expectDotAt(page, 0.3, 0);
  const hazards = (...places: number[]) => ({
    active: true,
    explicitYellow: false,
    hazards: places.map((lapDistPct, carIdx) => ({ carIdx, lapDistPct, since: 0, isSudden: true })),
  });
  // Counts the pieces of each current stretch, since every M in a path starts a new one.
  const stretches = () =>
    page
      .locator("#track-hazards path:not(.is-over)")
      .evaluateAll((paths) => paths.map((path) => path.getAttribute("d")!.match(/M/g)!.length));
  // The first lies across the line and has two pieces; the third is part of the second.
  stage.send("LivePositions", runningOrder([0], { trackHazard: hazards(0.99, 0.5, 0.51) }));
  await expect.poll(stretches).toEqual([2, 1]);
  stage.send("LivePositions", runningOrder([0], {}));
  // Counts ended stretches too, so they must be removed and not just marked as over.
  await expect.poll(() => page.locator("#track-hazards path").count()).toBe(0);

  const large = await findDot(page);
  await page.setViewportSize({ width: 500, height: 500 });
  const shrinking = async () => {
    const small = await findDot(page);
    return large && small ? large.radius / small.radius : 0;
  };
  // Halving the window should halve the radius; with 0 digits, ratios less than 0.5 away from 2
  // pass. A missing dot gives 0 and keeps the poll waiting.
  await expect.poll(shrinking).toBeCloseTo(2, 0);

  stage.send("TrackMapConfig", { visible: false });
  await expect.poll(() => findDot(page)).toBe(0);
  stage.send("TrackMapConfig", { visible: true, obsOpacity: 40 });
  // The opacity is a style on the container, which leaves the canvas pixels read here unchanged,
  // so the colour limits still hold at 40 percent.
  await expect.poll(() => findDot(page)).toBeTruthy();
  expect(await page.locator("#trackmap-container").getAttribute("style")).toContain("opacity: 0.4");
});
