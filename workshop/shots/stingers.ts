// The cards over a change of picture.

import type { ReplayTransitionState } from "../../contract/feed";
import { green, inRace, type Moment, region, type Taking } from "./moment";
import { hearFeeds, inRows } from "./takes";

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
const DRIVER_CARD = [40, 90, 160, 230, 330, 500, 800, 1100, 1160, 1210, 1260, 1320];
const LOGO_CARD = [40, 90, 130, 200, 300, 500, 800, 1000, 1120, 1200, 1280, 1400];
const LAP_CARD = [
  250, 400, 550, 700, 800, 900, 1000, 1100, 1180, 1340, 1450, 1660, 1740, 1900, 2000, 2500, 3080, 3150, 3250,
  3330, 3400, 3450, 3490, 3520,
];
const LONG_DRIVER = { firstName: "Konstantinos", surname: "Papadimitropoulos-Åkerhielm" };
const SHORT_DRIVER = { firstName: "Jörg", surname: "Wu" };

const stinger = (name: string, ...what: Parameters<typeof stingers>): Moment => ({
  name: `stinger-${name}`,
  at: inRace(green + 500),
  address: region("fullscreen"),
  ...stingers(...what),
});

export const STINGERS: readonly Moment[] = [
  stinger("driver", DRIVER_CARD, [{ kind: "driver" }]),
  stinger("start", LOGO_CARD, [{ kind: "start" }]),
  stinger("live", LOGO_CARD, [{ kind: "live" }]),
  stinger("cut", [30, 80, 150, 170, 230, 290, 340, 380], [{ kind: "cut" }]),
  stinger("lap", LAP_CARD, [{ kind: "lap", lap: 12 }]),
  stinger(
    "names",
    [200, 400, 1000],
    [LONG_DRIVER, SHORT_DRIVER].map((driver) => ({ kind: "driver", driver })),
  ),
  stinger(
    "laps",
    [1120, 1400, 2500],
    [7, 20, 128].map((lap) => ({ kind: "lap", lap })),
  ),
];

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
      return inRows(page, pictures, size, cards.length > 1 ? moments.length : Math.min(4, moments.length));
    },
  };
}
