// What the pages of the full-screen tables do alike: they turn what the host has to show into a film and keep it at its moment.

import type { HostMessages } from "../../contract/feed";
import type { RegionClientName } from "../../contract/regions";
import { wallClockMs } from "./common/wall-clock";
import type { DrawnMoment } from "./page/showing";
import { openTimedCard } from "./page/timed-card";
import { createStandingsScreen, type StandingsView } from "./standings-screen";
import { dotsFlyMs, EXIT_MS } from "./standings-timeline";

type TableKind = "ChampionshipShow" | "RaceResultsShow" | "PointsByRoundShow";

interface StandingsPageParts<Kind extends TableKind> {
  show: Kind;
  /** Null where there is nothing to show. */
  viewOf(content: HostMessages[Kind]): StandingsView | null;
  mayHaveWinnerCard?: boolean;
  isLiveOnly?: true;
}

const CONSOLE_NAMES: Record<TableKind, { preview: string; state: string }> = {
  ChampionshipShow: { preview: "__championshipPreview", state: "__championshipState" },
  RaceResultsShow: { preview: "__raceResultsPreview", state: "__raceResultsState" },
  PointsByRoundShow: { preview: "__pointsByRoundPreview", state: "__pointsByRoundState" },
};

export function openStandingsPage<Kind extends TableKind>(
  client: RegionClientName,
  { show, viewOf, mayHaveWinnerCard = false, isLiveOnly }: StandingsPageParts<Kind>,
): void {
  type Content = HostMessages[Kind];
  const stage = document.querySelector<HTMLElement>(".standings-stage")!;
  const screen = createStandingsScreen(stage);
  let shown: Content | null = null;
  let built = "";

  function draw(moment: DrawnMoment<Content> | null): void {
    const content = moment?.content ?? null;
    if (content !== shown) {
      shown = content;
      const key = content ? JSON.stringify({ ...content, elapsedMs: 0, remainingMs: 0 }) : "";
      const view = content && key !== built ? viewOf(content) : null;
      if (content && view) {
        const { className, part, durationMs } = content;
        screen.build({ ...view, className, part }, durationMs);
      }
      built = key;
    }
    screen.draw(moment);
  }

  const showing = openTimedCard(client, {
    show,
    enterMs: 0,
    // Pictures of the dots are drawn one by one. All else plays by itself.
    movesAgain: [dotsFlyMs(mayHaveWinnerCard)],
    leaveMs: EXIT_MS,
    draw,
    isLiveOnly,
  });

  // Whoever judges the look, or looks for a fault, can bring any moment of the film on screen, and stop it there.
  const { preview, state } = CONSOLE_NAMES[show];
  Object.assign(window, {
    [preview](given: Partial<Content> & { paused?: boolean }) {
      const defaults = {
        active: true,
        eventId: `preview-${wallClockMs()}`,
        durationMs: 40_000,
        elapsedMs: 0,
      };
      const { paused, ...rest } = given;
      const content = { ...defaults, ...rest } as unknown as Content;
      const { durationMs, elapsedMs } = content;
      showing.hold(paused === true);
      showing.show(content, { forMs: durationMs - EXIT_MS, elapsedMs, byHand: true });
    },
    [state]() {
      const { moment, source } = showing;
      if (!moment) return { active: false, pageIndex: -1 };
      const { content, elapsedMs } = moment;
      const remainingMs = Math.max(0, content.durationMs - elapsedMs);
      const pageIndex = screen.pageAt(elapsedMs);
      const dense = stage.classList.contains("is-dense");
      return { ...content, source, elapsedMs, remainingMs, pageIndex, dense };
    },
  });
}
