// What the smaller graphics cost their pages while they are on screen.
import type { Page } from "playwright-core";
import type { PitCard } from "../../contract/feed";
import type { Region } from "../../contract/regions";
import { SAMPLE_CARDS, SAMPLE_PIT_CARD } from "../../desktop/host/events/sample-cards";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import { weekendMoment } from "../../desktop/host/simulator/simulated-weekend";
import { runningOrder, type Stage, startStage } from "../../tests/support/stage";
import { type Figure, launchBrowser, percentile, readCosts, recordTrace } from "./measuring";
import { CARS, RACE } from "./process-talk";

/**
 * Measures four small graphics in one browser, one after another, and returns five figures. The
 * inner trace of benchCards opens a page for a graphic, lets it settle, records the browser while
 * a callback sends messages through the stage, and closes the page. Two graphics are fed by follow
 * with a moving race, the other two by messages put together on the spot. The recorded events then
 * become medians in milliseconds, or a count of pictures.
 */
const BEGINNING_S = 600;
const MESSAGE_MS = 62;

type Trace = Awaited<ReturnType<typeof recordTrace>>;

export async function benchCards(): Promise<Figure[]> {
  const stage = await startStage();
  const browser = await launchBrowser();
  const { sessionText } = weekendMoment(RACE, BEGINNING_S, CARS);
  stage.send("SessionInfo", readSessionText(sessionText)!);

  async function trace(region: Region, item: string, run: (page: Page) => Promise<void>): Promise<Trace> {
    // The stage wants the bare kind: "information&kind=offTrack" gives ["offTrack"], while
    // "relative" has nothing to split and stays ["relative"].
    stage.show(region, item.split("&kind=").slice(-1));
    const page = await browser.newPage({ viewport: { width: 960, height: 1080 } });
    await page.goto(`${stage.origin}/${region}.html?item=${item}&target=obs`);
    // Loading and the first layout should be over before recording starts, or they would count as
    // costs of the messages.
    await page.waitForTimeout(1000);
    const events = await recordTrace(await browser.newBrowserCDPSession(), () => run(page));
    await page.close();
    return events;
  }

  try {
    // Each trace is awaited before the next begins, because the recording covers the whole browser
    // and another open page would mix its events in.
    const relative = await trace("extra", "relative", (page) => follow(stage, page, 20_000));
    const corner = await trace("right", "corner", (page) => follow(stage, page, 5000));
    const pitstop = await trace("right", "pitstop", async (page) => {
      const lane: Partial<PitCard> = { phase: "lane", pitLaneSeconds: 10 };
      const cards = [0, 1, 2].map((slot) => ({ ...SAMPLE_PIT_CARD, ...lane, id: String(slot), slot }));
      for (let ms = 0; ms < 4000; ms += 2 * MESSAGE_MS) {
        // The lane time grows with each message, 10, 10.124, 10.248 and so on, so the three cards
        // have something new to show each time.
        stage.send("PitstopShow", {
          cards: cards.map((card) => ({ ...card, pitLaneSeconds: 10 + ms / 1000 })),
        });
        await page.waitForTimeout(2 * MESSAGE_MS);
      }
    });
    const offTrack = await trace("top", "information&kind=offTrack", async (page) => {
      const startedAt = Date.now();
      const notice = { id: "1", payload: SAMPLE_CARDS.offTrack, durationMs: 5000 };
      stage.send("InformationDisplay", {
        displays: { offTrack: { ...notice, startedAt, endsAt: startedAt + 5000 } },
      });
      await page.waitForTimeout(5500);
    });
    return [
      median("relative: scripts for a redraw of 31 rows, median", 2, costs(relative, "TimerFire")),
      median("corner: scripts for a message, median", 0.5, readCosts(corner).scriptingMs),
      median("pit stop: scripts for a picture, 3 cards, median", 0.5, costs(pitstop, "FireAnimationFrame")),
      median("off track: scripts for a picture, median", 2, costs(offTrack, "FireAnimationFrame")),
      { name: "off track: pictures while it only stands", value: idlePictures(offTrack), unit: "", limit: 1 },
    ];
  } finally {
    await browser.close();
    await stage.stop();
  }
}

/** The race as the host tells of it. */
async function follow(stage: Stage, page: Page, forMs: number): Promise<void> {
  stage.send("RelativeConfig", { aheadCount: 15, behindCount: 15, visible: true });
  for (let ms = 0; ms < forMs; ms += MESSAGE_MS) {
    const { telemetry } = weekendMoment(RACE, BEGINNING_S + ms / 1000, CARS);
    const { SessionNum, SessionTime, CamCarIdx, CarIdxLapDistPct, CarIdxPosition } = telemetry;
    // Cars without a position are left out: positions [0, 3, 1] give the car indexes [1, 2].
    const order = CarIdxPosition.flatMap((position, carIdx) => (position > 0 ? [carIdx] : []));
    const onTrack = (carIdx: number) => ({ lapDistPct: CarIdxLapDistPct[carIdx]! });
    stage.send("LivePositions", runningOrder(order, { camCarIdx: CamCarIdx }, onTrack));
    stage.send("Telemetry", { SessionNum, SessionTime, CamCarIdx, CarIdxLapDistPct });
    await page.waitForTimeout(MESSAGE_MS);
  }
}

/**
 * Thread time is preferred, as it leaves out waiting; without it the whole duration counts, and
 * without either 0. Trace times are microseconds, so 1500 becomes 1.5 ms.
 */
function costs(trace: Trace, name: string): number[] {
  return trace.filter((event) => event.name === name).map(({ dur = 0, tdur = dur }) => tdur / 1000);
}

function median(name: string, limit: number, costsMs: number[]): Figure {
  return { name, value: percentile(costsMs, 0.5), unit: "ms", limit };
}

/** Between its coming and its leaving. */
function idlePictures(trace: Trace): number {
  const pictures = trace.filter(({ name }) => name === "FireAnimationFrame").map(({ ts }) => ts / 1000);
  const beganAt = Math.min(...pictures);
  // Counts from 1.3 to 3.6 s after the first picture, which keeps clear of both movements of a
  // notice lasting 5 s. With no pictures at all, beganAt is Infinity and the count 0.
  return pictures.filter((at) => at > beganAt + 1300 && at < beganAt + 3600).length;
}
