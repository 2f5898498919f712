// The podium's player on a small page of its own, which stands still at any moment of the ceremony.

import type { Page } from "playwright-core";
import type { CeremonyContent, CeremonyDriver, PodiumPrepared, PodiumState } from "../../contract/feed";
import { type CarKind, carAddress } from "../../public/js/common/car-picture";
import type { PlayerMessage, StateMessage } from "../../public/podium/messages";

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

/** Scripts that run where the film is drawn, before it is: a page's own scripts don't reach its workers. */
export async function prepareFilm(page: Page, ...scripts: (() => void)[]): Promise<void> {
  await page.route("**/podium/film-worker.js", async (route) => {
    const response = await route.fetch();
    const first = scripts.map((script) => `(${script})();`).join("\n");
    await route.fulfill({ response, body: `${first}\n${await response.text()}` });
  });
}

/** The page stands on one of the host's addresses already. */
export async function openPodium(page: Page, content: CeremonyContent): Promise<StandingPodium> {
  await page.route(`**${ADDRESS}`, (route) => route.fulfill({ contentType: "text/html", body: PAGE }));
  await page.goto(new URL(ADDRESS, page.url()).href);
  const state: PodiumState = {
    active: true,
    visible: true,
    eventId: "still",
    preload: false,
    ready: true,
    paused: true,
    elapsedMs: 0,
    muted: true,
    ...content,
  };
  const post = (change: Partial<PodiumState>) =>
    page.evaluate((message) => frames[0]!.postMessage(message, location.origin), {
      type: "podium-state",
      suspended: false,
      audio: true,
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
    { type: "podium-state", state, suspended: false, audio: true } satisfies StateMessage,
  );
  const { error, timing } = await report;
  if (error) throw new Error(`The podium can't be shown: ${error}`);
  const player = page.frames()[1]!;
  const runtime = <State>() => player.evaluate<State>("__podiumRuntime()");
  return {
    timing,
    runtime,
    async showAt(seconds) {
      await post({ elapsedMs: seconds * 1000 });
      await player.waitForFunction((wanted) => {
        const { shownAt, hasRenderer } = __podiumRuntime() as {
          shownAt: number | null;
          hasRenderer: boolean;
        };
        return !hasRenderer || (shownAt !== null && Math.abs(shownAt - wanted) < 1e-6);
      }, seconds);
    },
    playFrom: (seconds) => post({ elapsedMs: seconds * 1000, paused: false }),
    async end() {
      await post({ active: false });
      await runtime();
    },
  };
}

export const ceremonyDriver = (
  rank: number,
  name: string,
  flairName: string,
  number: string,
  colors: readonly [string, string, string],
  kind: CarKind = "prototype",
): CeremonyDriver => {
  const [color, accent, trim] = colors.map((hex) => `#${hex}`);
  return {
    rank,
    name,
    flairName,
    number,
    color,
    accent,
    trim,
    carImage: carAddress({ kind, colors, number }, "podium"),
    ...[
      { x: 0, height: 1, handOnChest: true },
      { x: -2.2, height: 0.6 },
      { x: 2.2, height: 0.6 },
    ][rank - 1],
  };
};

/** By their countries alone. */
export function behindThem(...countries: string[]): CeremonyContent["flagDrivers"] {
  return countries.map((flairName, i) => ({ rank: i + 4, name: flairName, flairName }));
}

/** As after the simulated race, whose winner has an anthem. */
export const CEREMONY: CeremonyContent = {
  drivers: [
    ceremonyDriver(1, "Kenji Morikawa", "Japan", "51", ["E8E8EE", "D6002A", "111111"]),
    ceremonyDriver(2, "Callum Strathearn", "Scotland", "44", ["1D4FA3", "FFFFFF", "8AD1FF"]),
    ceremonyDriver(3, "Léa Fontvieille", "France", "27", ["5B2DD6", "FFFFFF", "FF4F7B"]),
  ],
  flagDrivers: behindThem("Türkiye", "Portugal", "Netherlands", "Nigeria", "Finland", "Ukraine"),
  seriesName: "Simulated Season",
  seriesLogo: "/assets/branding/tarvel-logo-light.png",
  track: "Spa-Francorchamps",
  countryName: "Belgium",
  date: "2026-09-20",
  round: 13,
};
