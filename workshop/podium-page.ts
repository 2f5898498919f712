// The podium's player on a small page of its own, which stands still at any moment of the ceremony.

import type { Page } from "playwright-core";
import type { CeremonyContent, CeremonyDriver, PodiumPrepared, PodiumShow } from "../contract/feed";
import { carAddress } from "../public/js/car-picture";
import type { PlayerMessage, StateMessage } from "../public/podium/messages";

const ADDRESS = "/podium-page.html";
const PAGE = `<!doctype html><style>body { margin: 0; } iframe { width: 100vw; height: 100vh; border: 0; display: block; }</style>
  <iframe allow="autoplay"></iframe>`;

export interface StandingPodium {
  timing: PodiumPrepared["timing"];
  /** Resolves once the picture is drawn. */
  showAt(seconds: number): Promise<void>;
  /** The film runs from there until it is to stand again. */
  playFrom(seconds: number): Promise<void>;
  end(): Promise<void>;
  runtime<State>(): Promise<State>;
}

/** The page stands on one of the host's addresses already. */
export async function openPodium(page: Page, content: CeremonyContent): Promise<StandingPodium> {
  await page.route(`**${ADDRESS}`, (route) => route.fulfill({ contentType: "text/html", body: PAGE }));
  await page.goto(new URL(ADDRESS, page.url()).href);
  const state: PodiumShow = {
    ...{ active: true, visible: true, eventId: "still", preload: false, ready: true, paused: true },
    ...{ elapsedMs: 0, muted: true },
    ...content,
  };
  const post = (change: Partial<PodiumShow>) =>
    page.evaluate((message) => frames[0]!.postMessage(message, location.origin), {
      ...{ type: "podium-state", suspended: false, audio: false },
      state: { ...state, ...change },
    } satisfies StateMessage);
  const report = page.evaluate(
    (first) =>
      new Promise<Extract<PlayerMessage, { type: "podium-ready" }>>((resolve) => {
        addEventListener("message", ({ data }: MessageEvent<PlayerMessage>) => {
          if (data.type === "podium-child-ready") frames[0]!.postMessage(first, location.origin);
          else resolve(data);
        });
        document.querySelector("iframe")!.src = "/podium/player.html";
      }),
    { type: "podium-state", state, suspended: false, audio: false } satisfies StateMessage,
  );
  const { error, timing } = await report;
  if (error) throw new Error(`The podium can't be shown: ${error}`);
  const runtime = <State>() => page.frames()[1]!.evaluate<State>("__podiumRuntime()");
  return {
    timing,
    runtime,
    async showAt(seconds) {
      await post({ elapsedMs: seconds * 1000 });
      // Messages come in turn: once the player answers, it has drawn.
      await runtime();
    },
    playFrom: (seconds) => post({ elapsedMs: seconds * 1000, paused: false }),
    async end() {
      await post({ active: false });
      await runtime();
    },
  };
}

const driver = (
  rank: number,
  name: string,
  flairName: string,
  colors: readonly [string, string, string],
): CeremonyDriver => {
  const [color, accent, trim] = colors.map((hex) => `#${hex}`);
  const number = String(rank * 11);
  return {
    ...{ rank, name, flairName, number, color, accent, trim },
    carImage: carAddress({ kind: "gt", colors, number }, "podium"),
    ...[
      { x: 0, height: 1, handOnChest: true },
      { x: -2.2, height: 0.6 },
      { x: 2.2, height: 0.6 },
    ][rank - 1],
  };
};

export const CEREMONY: CeremonyContent = {
  drivers: [
    driver(1, "Tiago Vasconcelos", "Brazil", ["E8590C", "14161D", "ECEAE4"]),
    driver(2, "Callum Strathairn", "Scotland", ["16397E", "E6E4DE", "E6E4DE"]),
    driver(3, "Léa Montferrand", "France", ["C9C7C0", "0D6B66", "0D6B66"]),
  ],
  flagDrivers: ["Germany", "Italy", "Japan", "Ireland"].map((flairName, i) => ({
    ...{ rank: i + 4, name: flairName, flairName },
  })),
  seriesName: "Simulated Season",
  seriesLogo: "/assets/branding/tarvel-logo-light.png",
  ...{ track: "Spa-Francorchamps", countryName: "Belgium", date: "2026-09-20", round: 13 },
};
