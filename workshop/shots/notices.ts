// Notices at the top of the picture: how each comes and goes, and with names that hardly fit.

import type { HostMessageKind } from "../../contract/feed";
import { INFORMATION_KINDS, type InformationKind } from "../../contract/regions";
import { SAMPLE_CARDS } from "../../desktop/host/events/sample-cards";
import { green, inRace, type Moment, region, type Taking } from "./moment";
import { frameOf, hearFeeds, inRows } from "./takes";

const NOTICE_CLIP = { x: 480, y: 0, width: 960, height: 72 };
const LONG_NAME = {
  name: "Konstantinos Papadimitropoulos-Åkerhielm",
  flairName: "Greece",
  colors: { primary: "#D0101C", secondary: "#E8E8F0", tertiary: null },
  number: "199",
};
const SHORT_NAME = {
  name: "Xi Wu",
  flairName: "China",
  colors: { primary: "#FFD400", secondary: null, tertiary: null },
  number: "7",
};
const NOTICE_MOMENTS = [60, 140, 220, 320, 450, 600, 700, 820, 950, 1100, 7060, 7200, 7320, 7420];
/** It comes later, and leaves within its time. */
const OFF_TRACK_MOMENTS = [580, 640, 700, 760, 820, 880, 960, 1080, 5800, 5860, 6840, 6900];

const STANDING_NOTICES: Parameters<typeof notices>[0] = [
  ["fastestLap", 3000],
  ["fastestLap", 3000, { ...LONG_NAME, lapTime: 125.999 }],
  ["newRaceLeader", 3000, SHORT_NAME],
  ["newRaceLeader", 3000, LONG_NAME],
  ["penalty", 3000],
  ["penalty", 6000],
  ["penalty", 3000, { ...SHORT_NAME, explained: false }],
  ["penalty", 3000, { ...LONG_NAME, detail: { bottomLine: "DISQUALIFIED" } }],
  ["offTrack", 3000, { ...SHORT_NAME, incident: "spin" }],
  ["offTrack", 3000, { ...LONG_NAME, incident: "crash", turn: "12A" }],
  ["lapsToGo", 3100],
  ["lapsToGo", 3400, { text: "LAST LAP" }],
  ["drsEnable", 3000],
  ["offTrack", 6200],
];

export const NOTICES: readonly Moment[] = [
  { name: "notices-standing", at: inRace(green + 500), address: region("top"), ...notices(STANDING_NOTICES) },
  ...INFORMATION_KINDS.map((kind) => ({
    name: `notices-motion-${kind}`,
    at: inRace(green + 500),
    address: region("top"),
    ...notices((kind === "offTrack" ? OFF_TRACK_MOMENTS : NOTICE_MOMENTS).map((ms) => [kind, ms])),
  })),
];

/** Notices at these moments of their time, as a replay that stands still would show them. */
function notices(shown: readonly [kind: InformationKind, elapsedMs: number, payload?: object][]): Taking {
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
