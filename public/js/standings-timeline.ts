// When everything of a full-screen table happens, in milliseconds from its beginning: cards, a ring of dots that uncovers the
// scene behind them, perhaps a podium, the table and its pages, and the exit.

/** From the dots' start until they cover every pixel. */
export const DOTS_IMPACT_MS = 900;
export const WINNER_CARD_AT = 3000;
export const PODIUM_MS = 4600;
export const PAGE_OUT_MS = 400;
export const PAGE_GAP_MS = 130;
export const PAGE_IN_MS = 470;
/** The header's red band folds down to a rule. */
export const FOLD_AFTER_MS = 1250;
export const EXIT_MS = 520;

const TITLE_CARD_MS = 3300;
/** From the dots' start until the last of them is gone. */
const DOTS_MS = 1700;
const UNCOVERS_MS = 130;
const SETTLES_MS = 400;
const SHORTEST_TABLE_MS = 1000;
const TURN_MS = PAGE_OUT_MS + PAGE_GAP_MS + PAGE_IN_MS;

/** While the dots may be in the picture. A winner's card comes before them, and only some races have one. */
export function dotsFlyMs(mayHaveWinnerCard: boolean): readonly [fromMs: number, untilMs: number] {
  return [TITLE_CARD_MS, TITLE_CARD_MS + DOTS_MS + (mayHaveWinnerCard ? WINNER_CARD_AT : 0)];
}

export interface StandingsTimes {
  dotsAt: number;
  /** The scene is opening. */
  uncovered: number;
  podiumAt: number | null;
  /** Of the table. */
  start: number;
  fold: number;
  settled: number;
  /** When each page begins to leave, but for the last. */
  switches: number[];
  /** A page stands so long. */
  pageMs: number;
  end: number;
  total: number;
}

export interface StandingsShape {
  winnerCard?: boolean;
  podium?: boolean;
  pages?: number;
  durationMs: number;
}

/** A showing that is too short for its content gets the time it needs. */
export function standingsTimes(shape: StandingsShape): StandingsTimes {
  const { winnerCard = false, podium = false, durationMs } = shape;
  const pages = Math.max(1, Math.floor(shape.pages ?? 1) || 1);
  const dotsAt = TITLE_CARD_MS + (winnerCard ? WINNER_CARD_AT : 0);
  const impact = dotsAt + DOTS_IMPACT_MS;
  const uncovered = impact + UNCOVERS_MS;
  const start = uncovered + (podium ? PODIUM_MS : 0);
  const fold = start + FOLD_AFTER_MS;
  const settled = fold + SETTLES_MS;
  const end = Math.max(settled + SHORTEST_TABLE_MS, durationMs - EXIT_MS);
  const pageMs = Math.max(0, (end - settled - (pages - 1) * TURN_MS) / pages);
  return {
    dotsAt,
    uncovered,
    podiumAt: podium ? impact : null,
    start,
    fold,
    settled,
    switches: Array.from({ length: pages - 1 }, (_, page) => settled + pageMs * (page + 1) + TURN_MS * page),
    pageMs,
    end,
    total: end + EXIT_MS,
  };
}

/** Pages are counted from 0, and change in the middle of the gap between them. */
export function standingsPageAt({ switches }: StandingsTimes, elapsedMs: number): number {
  return switches.filter((leavesAt) => elapsedMs >= leavesAt + PAGE_OUT_MS + PAGE_GAP_MS / 2).length;
}
