// What the pages of the full-screen tables do alike: they turn what the host has to show into a film and keep it at its moment.

import type { DerivedSettings, HostMessages, TimedShow } from "../../contract/feed";
import type { RegionClientName } from "../../contract/regions";
import { wallClockMs } from "./common/wall-clock";
import { takeFlagStore } from "./driver-flag";
import { createShowing, type DrawnMoment, type Showing, type ShowingParts } from "./page/showing";
import { currentPresentation, openTimedCard, type StoredCard, storedMoment } from "./page/timed-card";
import type { MaybeClock, PlaybackClock } from "./playback-clock";
import { StandingsScreen, type StandingsView } from "./standings-screen";
import { dotsFlyMs, EXIT_MS } from "./standings-timeline";

export { ensureFlagsLoaded as loadFlags } from "./driver-flag";

const SHORTEST_MS = 15_000;
const USUAL_MS = 30_000;

type TableShow = TimedShow & Pick<StandingsView, "className" | "part">;

interface PresenterParts<Content> {
  stage: HTMLElement;
  /** Null where there is nothing to show. */
  view(content: Content): StandingsView | null;
  /** The film is laid out anew when this changes. */
  contentKey?(content: Content): string;
  minDurationMs?: number;
  defaultDurationMs?: number;
  /** As a race has. */
  mayHaveWinnerCard?: boolean;
}

interface StandingsPresenter<Content> {
  readonly screen: StandingsScreen;
  /** Ends what is on screen where there is nothing to show. The clock is that of a replay. */
  show(
    given: Partial<Content> & { paused?: boolean },
    source?: "natural" | "preview" | "playback",
    clock?: MaybeClock,
  ): void;
  stop(): void;
  /** As replays get it, too. */
  current(): StoredCard<Content>;
  /** Another graphic has the region: the film stands still until it is back. */
  setSuspended(isSuspended: boolean): void;
  readonly presentation: {
    payload: Content;
    source: Showing<Content>["source"];
    clock: PlaybackClock;
  } | null;
  /** Spares whoever has them another load. */
  setFlags(flags: DocumentFragment): void;
  dispose(): void;
}

/** `openShowing`: that of our own pages hears the host by itself. */
export function createStandingsPresenter<Content extends TableShow>(
  {
    stage,
    view: viewOf,
    contentKey = wholeContent,
    minDurationMs = SHORTEST_MS,
    defaultDurationMs = USUAL_MS,
    mayHaveWinnerCard = true,
  }: PresenterParts<Content>,
  openShowing: (film: ShowingParts<Content>) => Showing<Content> = createShowing,
): StandingsPresenter<Content> {
  const screen = new StandingsScreen(stage);
  let shown: Content | null = null;
  let built = "";
  let isPaused = false;
  let isSuspended = false;

  const showing = openShowing({
    enterMs: 0,
    // Pictures of the dots are drawn one by one. All else plays by itself.
    movesAgain: [dotsFlyMs(mayHaveWinnerCard)],
    leaveMs: EXIT_MS,
    identityOf: ({ eventId }) => eventId,
    draw,
  });

  function draw(moment: DrawnMoment<Content> | null): void {
    const content = moment?.content ?? null;
    if (content !== shown) {
      shown = content;
      const key = content ? [content.eventId, content.durationMs, contentKey(content)].join("|") : "";
      built = key === built || (content && build(content)) ? key : "";
    }
    screen.draw(built ? moment : null);
  }

  function build(content: Content): boolean {
    const view = viewOf(content);
    const { className, part, durationMs } = content;
    if (view) screen.build({ ...view, className, part }, durationMs);
    return view !== null;
  }

  function stop(): void {
    showing.end();
    showing.endReplay();
  }

  return {
    screen,

    show({ paused, ...given }, source = "natural", clock = null) {
      const durationMs = Math.max(minDurationMs, Number(given.durationMs) || defaultDurationMs);
      const elapsedMs = Math.max(0, Number(given.elapsedMs) || 0);
      const content = { ...given, durationMs, elapsedMs } as unknown as Content;
      if (!content.active || !viewOf(content)) {
        stop();
        return;
      }
      isPaused = paused === true;
      showing.hold(isPaused || isSuspended);
      if (source === "playback") {
        showing.replay(storedMoment(content, EXIT_MS), clock);
        return;
      }
      if (source === "natural") showing.endReplay();
      // It takes over from what the operator has called up, and doesn't run unseen beneath that.
      const byHand = source === "preview" || showing.source === "preview";
      showing.show(content, { forMs: durationMs - EXIT_MS, elapsedMs, byHand });
    },

    stop,
    dispose: stop,
    current: () => currentPresentation(showing.moment),

    setSuspended(isOther) {
      isSuspended = isOther;
      showing.hold(isPaused || isSuspended);
    },

    get presentation() {
      const { moment, source } = showing;
      if (!moment) return null;
      const { content: payload, speed } = moment;
      return { payload, source, clock: { paused: speed === 0, speed } };
    },

    setFlags: takeFlagStore,
  };
}

function wholeContent(content: TimedShow): string {
  return JSON.stringify({ ...content, elapsedMs: 0, remainingMs: 0 });
}

// ---- Pages

type TableKind = "ChampionshipShow" | "RaceResultsShow" | "PointsByRoundShow";

interface StandingsPageParts<Kind extends TableKind>
  extends Omit<PresenterParts<HostMessages[Kind]>, "stage" | "contentKey"> {
  show: Kind;
  isLiveOnly?: true;
}

const NAMES = {
  ChampionshipShow: {
    settings: "ChampionshipConfig",
    preview: "__championshipPreview",
    state: "__championshipState",
  },
  RaceResultsShow: {
    settings: "RaceResultsConfig",
    preview: "__raceResultsPreview",
    state: "__raceResultsState",
  },
  PointsByRoundShow: {
    settings: "PointsByRoundConfig",
    preview: "__pointsByRoundPreview",
    state: "__pointsByRoundState",
  },
} as const;

export function openStandingsPage<Kind extends TableKind>(
  client: RegionClientName,
  { show, isLiveOnly, ...parts }: StandingsPageParts<Kind>,
): void {
  const { minDurationMs = SHORTEST_MS, defaultDurationMs = USUAL_MS } = parts;
  const stage = document.querySelector<HTMLElement>(".standings-stage")!;
  const names = NAMES[show];

  const presenter = createStandingsPresenter<HostMessages[Kind]>(
    { mayHaveWinnerCard: false, ...parts, stage },
    (film) =>
      openTimedCard(client, {
        ...film,
        show,
        isLiveOnly,
        waitsForRegion: true,
        lengthMs: { least: 0, most: Number.POSITIVE_INFINITY, usual: defaultDurationMs },
        // The tables of several classes share the time of one.
        read: (given) =>
          given.part ? given : { ...given, durationMs: Math.max(minDurationMs, given.durationMs) },
        hears: {
          [names.settings]({ visible }: Partial<DerivedSettings>) {
            // What somebody has called up shows all the same.
            if (visible === false && presenter.presentation?.source !== "preview") presenter.stop();
          },
        },
      }),
  );

  // Whoever judges the look, or looks for a fault, can bring any moment of the film on screen, and stop it there.
  Object.assign(window, {
    [names.preview](given: Parameters<typeof presenter.show>[0] = {}) {
      const source = isLiveOnly ? "natural" : "preview";
      presenter.show({ active: true, eventId: `preview-${wallClockMs()}`, ...given }, source);
    },
    [names.state]() {
      const state = presenter.current();
      return {
        ...state,
        source: presenter.presentation?.source,
        pageIndex: state.active ? presenter.screen.pageIndex() : -1,
        dense: stage.classList.contains("is-dense"),
      };
    },
  });
}
