// How pictures are taken of what moves: it is set to one moment of its motion after the other, and the stills stand in rows.

import type { Frame, Page, WebSocketRoute } from "playwright-core";
import type { BridgeOperations, OperationName } from "../../contract/bridge";
import type { HostMessageKind, ReplayTransitionState } from "../../contract/feed";
import {
  INFORMATION_KINDS,
  type InformationKind,
  REGION_CLIENTS,
  type RegionClientName,
} from "../../contract/regions";
import { SAMPLE_CARDS } from "../../desktop/host/events/sample-cards";
import { lapTimingFlipPosition } from "../../public/js/laptiming/card-row";
import { LAP_TIMING_EXIT_MS } from "../../public/js/laptiming/card-selection";
import { LIVE_POINTS } from "../../tests/support/championship-samples";
import { CEREMONY, openPodium } from "../../tests/support/podium-page";

export interface Moment {
  name: string;
  /** Where the weekend begins, such as "race+1200". */
  at: string;
  address: string;
  /** Until the page shows what the picture is about. */
  waitMs?: number;
  prepare?: (call: Call, page: Page) => Promise<unknown>;
  /** Instead of one picture. */
  take?: (page: Page, call: Call, panelAddress: string) => Promise<Buffer>;
  /** Of the canvas; 1920 × 1080 by default. */
  size?: { width: number; height: number };
  /** The drivers have names that are hard on graphics. */
  hasAwkwardNames?: true;
  /** The second of the qualifying whose lap timing cards the replay shows. */
  cardsAt?: number;
}

interface Clip {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type Taking = Pick<Moment, "prepare" | "take">;

/** An operation of the control panel. */
export type Call = <Name extends OperationName>(
  operation: Name,
  ...given: Parameters<BridgeOperations[Name]>
) => Promise<void>;

export const PICTURE = { width: 1920, height: 1080 };
const TOWER_CLIP = { x: 0, y: 0, width: 280, height: 1080 };
export const BATTLES = { autoMode: false, battleEnabled: true, battleScope: "any" } as const;
/** Where the lap timing cards stand. */
const CARDS_CLIP = { x: 470, y: 944, width: 980, height: 130 };
const LIVE_POINTS_CLIP = { x: 470, y: 870, width: 980, height: 210 };
const NOTICE_CLIP = { x: 480, y: 0, width: 960, height: 72 };
const STANDING_CARD = {
  active: true,
  phase: "enter",
  kind: "driver",
  imageUrl: "/cars/front/gt_1769D2_E9E9EA_0B1F4D_3.png",
  driver: { firstName: "Aino", surname: "Lehtovaara" },
  durationMs: 4000,
  coversMs: 75,
  enterAt: 0,
  exitAt: 0,
  audio: { enabled: true, audioEnabled: false, audioUrl: "", audioMode: "both", volume: 0 },
} as const;

/** An overtake as a row of pictures. */
export async function overtake(page: Page): Promise<Buffer> {
  const frame = frameOf(page, "tower");
  await frame.locator(".pos-num--up").first().waitFor({ timeout: 60_000 });
  return motionRow(page, frame, [0, 60, 130, 220, 360, 700, 1500, 2840], TOWER_CLIP, 8);
}

/** Gaps make way for tyre ages, and names for codes. */
export async function columnsChange(page: Page, call: Call): Promise<Buffer> {
  const frame = frameOf(page, "tower");
  await frame.locator(".row").first().waitFor();
  // It is over in less time than a picture takes.
  await frame.evaluate(() => {
    const { animate } = Element.prototype;
    Element.prototype.animate = function (...motion) {
      const animation = animate.apply(this, motion);
      animation.pause();
      return animation;
    };
  });
  // A page that was too busy to draw in time shows no change that it has missed.
  for (let turn = 0; (await frame.locator(".row__before").count()) === 0; turn++) {
    await call("setTowerMode", turn % 2 === 0 ? "tyreAge" : "normal");
    await page.waitForTimeout(1500);
  }
  return motionRow(page, frame, [0, 80, 160, 240, 320, 420, 520, 640], TOWER_CLIP, 8);
}

/** A battle as it opens: the page's clock goes from one moment to the next, and takes the style's animations along. */
export async function battleEntering(page: Page, call: Call): Promise<Buffer> {
  const frame = frameOf(page, "tower");
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 1000);
  await call("setTowerConfig", BATTLES);
  while ((await frame.locator(".battle--active").count()) === 0) await page.clock.runFor(20);
  const pictures: Buffer[] = [];
  let last = 0;
  for (const moment of [0, 520, 700, 1080, 1300, 1450, 1650, 2000]) {
    await page.clock.runFor(moment - last);
    await frame.evaluate(
      ({ moment, step }) => {
        for (const animation of document.getAnimations()) {
          const isOpening =
            animation instanceof CSSAnimation && animation.animationName.startsWith("battle-");
          animation.pause();
          animation.currentTime = isOpening ? moment : Number(animation.currentTime) + step;
        }
      },
      { moment, step: moment - last },
    );
    last = moment;
    pictures.push(await page.screenshot({ clip: TOWER_CLIP }));
  }
  return inRows(page, pictures, TOWER_CLIP, pictures.length);
}

/** Without a graphics card, a picture takes a second. So the map is told how far to go. */
export async function map3dStanding(page: Page, size: { width: number; height: number }): Promise<Buffer> {
  const frame = frameOf(page, "trackmap3d");
  await frame.locator("body.ready").waitFor({ state: "attached", timeout: 180_000 });
  const advance = (seconds: number) =>
    frame.evaluate((time) => {
      (window as unknown as { __trackMap3d: { advance(seconds: number): void } }).__trackMap3d.advance(time);
    }, seconds);
  // The cars' speeds are known after some samples.
  for (let second = 0; second < 4; second++) {
    await advance(1);
    await page.waitForTimeout(1000);
  }
  await advance(0.2);
  return page.screenshot({ clip: { x: PICTURE.width - size.width, y: 0, ...size } });
}

export async function mapWithHazard(page: Page): Promise<Buffer> {
  await frameOf(page, "trackmap").locator("#track-hazards path").first().waitFor({ timeout: 60_000 });
  await page.waitForTimeout(300);
  return page.screenshot();
}

/** Cars on their way, as fast as pictures can be taken but no faster than this. */
export async function glideRow(page: Page, clip: Clip): Promise<Buffer> {
  const pictures: Buffer[] = [];
  for (let picture = 0; picture < 24; picture++) {
    pictures.push(await page.screenshot({ clip }));
    await page.waitForTimeout(250);
  }
  return inRows(page, pictures, clip, 6);
}

export async function tagStanding(page: Page): Promise<Buffer> {
  await frameOf(page, "nametag").locator(".nametag.show").waitFor({ timeout: 60_000 });
  await page.waitForTimeout(1500);
  return page.screenshot();
}

/** The feeds of so many pages, to tell them what the host would not. They do not hear it say things of this kind. */
function hearFeeds(client: RegionClientName | "region-app", pages: number, unheard?: HostMessageKind) {
  const found: WebSocketRoute[] = [];
  let complete: (feeds: WebSocketRoute[]) => void;
  const feeds = new Promise<WebSocketRoute[]>((resolve) => {
    complete = resolve;
  });
  const prepare = (_: Call, page: Page) =>
    page.routeWebSocket(/./, (socket) => {
      const host = socket.connectToServer();
      socket.onMessage((message) => {
        host.send(message);
        if (!String(message).includes(`"client":"${client}"`) || found.includes(socket)) return;
        if (unheard) {
          host.onMessage((told) => {
            if (!String(told).startsWith(`{"event":"${unheard}"`)) socket.send(told);
          });
        }
        if (found.push(socket) === pages) complete(found);
      });
    });
  return { prepare, feeds };
}

/** The live points card at these moments of its time. */
export function livePoints(moments: readonly Partial<typeof LIVE_POINTS>[]): Taking {
  const states = moments.map((moment) => ({ ...LIVE_POINTS, ...moment }));
  return storedCards("livepoints", "#livePointsCard", states, LIVE_POINTS_CLIP, 3);
}

/** A card in these states, as a replay that stands still would show it. */
export function storedCards(
  client: "livepoints" | "last4laps" | "poleposition" | "racewinner",
  card: string,
  states: readonly object[],
  clip: Clip,
  columns: number,
): Taking {
  const { prepare, feeds } = hearFeeds(client, 1);
  const { region } = REGION_CLIENTS[client];
  return {
    async prepare(call, page) {
      await prepare(call, page);
      if (region === "bottom") {
        await call("setRegionItemOutputs", "bottom", "nametag", { game: false, obs: false });
      }
    },
    async take(page) {
      const [socket] = await feeds;
      const tell = (event: HostMessageKind, data: object) => socket!.send(JSON.stringify({ event, data }));
      const frame = frameOf(page, client);
      const pictures: Buffer[] = [];
      for (const state of states) {
        const isSeen = (selector: string) =>
          getComputedStyle(document.documentElement).opacity === "1" &&
          document.querySelector(`${selector}.show`) !== null;
        // The host takes the region back whenever something else in it changes.
        do {
          tell("RegionState", { regions: { [region]: { status: "open", visible: [client], enabled: {} } } });
          tell("HighlightSnapshot", {
            _playbackClock: { paused: true, speed: 0 },
            _presentation: { [client]: state },
          });
          await page.waitForTimeout(pictures.length === 0 ? 1500 : 200);
        } while (!(await frame.evaluate(isSeen, card)));
        pictures.push(await page.screenshot({ clip }));
      }
      return inRows(page, pictures, clip, columns);
    },
  };
}

/** The opening film, as a replay that stands still at one moment of it after the other. */
export function introFilm(
  seconds: readonly number[],
  size: { width: number; height: number },
  columns: number,
): Taking {
  const { prepare, feeds } = hearFeeds("intro", 1, "RegionState");
  return {
    prepare,
    async take(page) {
      await page.setViewportSize(size);
      const [socket] = await feeds;
      const tell = (event: HostMessageKind, data: object) => socket!.send(JSON.stringify({ event, data }));
      const frame = frameOf(page, "intro");
      const pictures: Buffer[] = [];
      let elapsedMs = 0;
      const show = () => {
        tell("RegionState", { regions: { fullscreen: { status: "open", visible: ["intro"], enabled: {} } } });
        tell("HighlightSnapshot", {
          _playbackClock: { paused: true, speed: 0 },
          _presentation: { intro: { active: true, eventId: "shots", elapsedMs } },
        });
      };
      // The replay takes its session over from the live one, which has to be there.
      await frame.waitForFunction(
        () =>
          "__introState" in window && (__introState() as { model: { trackId: number } }).model.trackId > 0,
      );
      for (const second of seconds) {
        elapsedMs = second * 1000;
        show();
        await frame.waitForFunction(
          (ms) => {
            const { ready, elapsedMs } = __introState() as { ready: boolean; elapsedMs: number };
            return ready && Math.abs(elapsedMs - ms) < 1;
          },
          elapsedMs,
          { polling: 100, timeout: 300_000 },
        );
        // Two frames later the canvas has it.
        await frame.evaluate(
          () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
        );
        pictures.push(await page.screenshot({ timeout: 120_000 }));
      }
      return inRows(page, pictures, size, columns);
    },
  };
}

/** The film that closes it, which stands still by itself. */
export function podiumFilm(
  seconds: readonly number[],
  size: { width: number; height: number },
  columns: number,
): Taking {
  return {
    async take(page) {
      await page.setViewportSize(size);
      const podium = await openPodium(page, CEREMONY);
      const pictures: Buffer[] = [];
      for (const second of seconds) {
        await podium.showAt(second);
        pictures.push(await page.screenshot({ timeout: 180_000 }));
      }
      return inRows(page, pictures, size, columns);
    },
  };
}

/** Notices at these moments of their time, as a replay that stands still would show them. */
export function notices(
  shown: readonly [kind: InformationKind, elapsedMs: number, payload?: object][],
): Taking {
  const { prepare, feeds } = hearFeeds("information", INFORMATION_KINDS.length);
  return {
    prepare,
    async take(page) {
      const sockets = await feeds;
      const tell = (event: HostMessageKind, data: object) => {
        for (const socket of sockets) socket.send(JSON.stringify({ event, data }));
      };
      const top = { status: "open", visible: INFORMATION_KINDS, enabled: {} };
      const pictures: Buffer[] = [];
      for (const [kind, timelineElapsedMs, payload] of shown) {
        const clock = { _playback: true, _playbackClock: { paused: true, speed: 0 }, timelineElapsedMs };
        const notice = { id: pictures.length, durationMs: 7000, ...clock };
        const displays = { [kind]: { ...notice, payload: { ...SAMPLE_CARDS[kind], ...payload } } };
        const isShown = () =>
          frameOf(page, `information&kind=${kind}`).evaluate(() => {
            const isVisible = getComputedStyle(document.documentElement).opacity === "1";
            return isVisible && document.querySelector(".info-card") !== null;
          });
        // The host tells them otherwise whenever a region changes.
        do {
          tell("PlaybackModeState", { information: true });
          tell("RegionState", { regions: { top } });
          tell("InformationDisplay", { displays });
          await page.waitForTimeout(250);
        } while (!(await isShown()));
        pictures.push(await page.screenshot({ clip: NOTICE_CLIP }));
      }
      return inRows(page, pictures, NOTICE_CLIP, 2);
    },
  };
}

/** The card over a change of picture. It runs to a point that the host chooses, so any moment can be that point. */
export function stingers(
  moments: readonly number[],
  cards: readonly Partial<ReplayTransitionState>[],
): Taking {
  const { prepare, feeds } = hearFeeds("region-app", 1);
  return {
    prepare,
    async take(page) {
      const size = { width: 960, height: 540 };
      await page.setViewportSize(size);
      const [socket] = await feeds;
      const pictures: Buffer[] = [];
      for (const [id, card] of cards.entries()) {
        for (const holdMs of moments) {
          const data: ReplayTransitionState = {
            ...STANDING_CARD,
            id,
            holdMs,
            serverTime: Date.now(),
            ...card,
          };
          if (card.kind !== "driver") data.imageUrl = "/assets/branding/tarvel-logo-light.png";
          socket!.send(JSON.stringify({ event: "ReplayTransitionState", data }));
          await page.locator("#replay-transition").waitFor();
          pictures.push(await page.screenshot());
        }
      }
      return inRows(page, pictures, size, cards.length > 1 ? moments.length : 4);
    },
  };
}

/** Pages of the full-screen tables bring any moment of their film on screen, and stop it there. */
export function tableFilm(
  table: "Championship" | "RaceResults" | "PointsByRound",
  moments: readonly number[],
  size = { width: 960, height: 540 },
): Taking {
  const item = table.toLowerCase();
  const hook = `__${table[0]!.toLowerCase()}${table.slice(1)}`;
  return {
    // Taking the pictures takes its time.
    prepare: (call) => call(`set${table}Config`, { showDuration: 300 }),
    async take(page, call) {
      await page.setViewportSize(size);
      await call("showOverlayNow", item);
      const frame = frameOf(page, item);
      await frame.locator(".standings-stage.is-on").waitFor({ timeout: 60_000 });
      const content = await frame.evaluate(`${hook}State()`);
      const pictures: Buffer[] = [];
      for (const elapsedMs of moments) {
        const shown = { ...(content as object), elapsedMs, durationMs: 40_000, paused: true };
        await frame.evaluate(`${hook}Preview(${JSON.stringify(shown)})`);
        pictures.push(await page.screenshot());
      }
      return inRows(page, pictures, size, Math.min(4, moments.length));
    },
  };
}

/** What the styles of the three cards say at that many milliseconds. */
type CardMotion = (ms: number) => Record<string, number>[];

/** The third card comes in, and the other two make room for it. */
export function enter(ms: number): ReturnType<CardMotion> {
  const left = [0, 389].map((px) => ({ "--left": lapTimingFlipPosition(px + 194.5, px, ms) }));
  return [...left, { "--entry": ms }];
}

/** The first card leaves, and the others stand in the middle from then on. */
export function closeUp(ms: number): ReturnType<CardMotion> {
  const left = [389, 778].map((px) => ({ "--left": lapTimingFlipPosition(px, px - 194.5, ms) }));
  return [{ "--exit": Math.min(LAP_TIMING_EXIT_MS, ms) }, ...left];
}

/** Lap timing cards take the moment of every motion from their styles, so a copy of them can be set to any. */
export async function cardsMoving(page: Page, motion: CardMotion): Promise<Buffer> {
  const frame = frameOf(page, "laptiming");
  await frame.locator(".lt-card").nth(2).waitFor({ timeout: 60_000 });
  await frame.locator("#lt-wrap").evaluate((wrap) => wrap.replaceWith(wrap.cloneNode(true)));
  const pictures: Buffer[] = [];
  for (const ms of [0, 60, 120, 180, 240, 300, 360, 400]) {
    await frame.locator(".lt-card").evaluateAll((cards, styles) => {
      for (const [place, card] of cards.entries()) {
        card.classList.toggle("entering", "--entry" in styles[place]!);
        card.classList.toggle("exiting", "--exit" in styles[place]!);
        for (const [name, value] of Object.entries(styles[place]!)) {
          (card as HTMLElement).style.setProperty(name, String(value));
        }
      }
    }, motion(ms));
    pictures.push(await page.screenshot({ clip: CARDS_CLIP }));
  }
  return inRows(page, pictures, CARDS_CLIP, 1);
}

/**
 * The cards of a graphic as they come and as they leave. Their motions take the moment from two variables, so a copy of them
 * can be set to any.
 */
export async function showingRow(
  page: Page,
  item: string,
  cards: string,
  clip: Clip,
  shownMs: readonly number[] = [0, 60, 120, 200, 280, 380, 500, 700],
  leavingMs: readonly number[] = [60, 120, 200, 280],
  columns = 6,
): Promise<Buffer> {
  const frame = frameOf(page, item);
  await frame.locator(`${cards}.show`).first().waitFor({ timeout: 120_000 });
  await frame.locator("body").evaluate((body) => {
    for (const part of [...body.children]) part.replaceWith(part.cloneNode(true));
  });
  const pictures: Buffer[] = [];
  const still = shownMs.at(-1)!;
  for (const [shown, leaving] of [...shownMs.map((ms) => [ms]), ...leavingMs.map((ms) => [still, ms])]) {
    await frame.locator(cards).evaluateAll(
      (copies, [shown, leaving]) => {
        for (const card of copies as HTMLElement[]) {
          card.classList.toggle("hide", leaving !== undefined);
          card.style.setProperty("--shown", `${shown}ms`);
          card.style.setProperty("--leaving", `${leaving ?? 0}ms`);
        }
      },
      [shown, leaving],
    );
    pictures.push(await page.screenshot({ clip }));
  }
  return inRows(page, pictures, clip, columns);
}

export function frameOf(page: Page, item: string): Frame {
  return page.frames().find((each) => each.url().includes(`item=${item}`))!;
}

/** Animations are stopped and set to one moment after the other. */
async function motionRow(
  page: Page,
  frame: Frame,
  moments: readonly number[],
  clip: Clip,
  columns: number,
): Promise<Buffer> {
  const pictures: Buffer[] = [];
  for (const moment of moments) {
    await frame.evaluate((time) => {
      for (const animation of document.getAnimations()) {
        animation.pause();
        if (!(animation instanceof CSSTransition)) animation.currentTime = time;
      }
    }, moment);
    pictures.push(await page.screenshot({ clip }));
  }
  return inRows(page, pictures, clip, columns);
}

export async function inRows(
  page: Page,
  pictures: readonly Buffer[],
  { width, height }: { width: number; height: number },
  columns: number,
): Promise<Buffer> {
  const size = { width: columns * width, height: Math.ceil(pictures.length / columns) * height };
  const strip = await page.context().browser()!.newPage({ viewport: size });
  const images = pictures.map((picture) => `<img src="data:image/png;base64,${picture.toString("base64")}">`);
  await strip.setContent(
    `<body style="margin: 0; display: grid; grid-template-columns: repeat(${columns}, 1fr)">${images.join("")}`,
  );
  const row = await strip.screenshot();
  await strip.close();
  return row;
}
