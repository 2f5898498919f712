// What the live points card shows when: the official order, what each driver gains, the totals that count up, and the new order.
// Twice, if the driver on camera is not among the first four.

import type { LivePointsModel, LivePointsRow, LivePointsShow } from "../../../contract/feed";
import { clamp, easeOut } from "../scene/numbers";

export const ENTER_MS = 550;
export const EXIT_MS = 350;
/** From the first four to those around the driver on camera. */
export const MOMENT_TRANSITION_MS = 520;
const ROW_FLIP_MS = 520;
const GAIN_MS = 320;
const POINT_COUNT_MS = 690;
/** From the gains to the count, and from its end to the new order. */
const PAUSE_MS = 500;
/** From the gains to the new order. */
export const REVEAL_MS = 2 * PAUSE_MS + POINT_COUNT_MS + ROW_FLIP_MS;
/** Of drivers in each moment, as the card has room for. */
export const MAX_ROWS = 4;
const LONGEST_STEP_MS = 1000;

/** Where the host doesn't say when the gains come: shares of the first moment, and of the local one. */
const TOP_GAINS_AT = 0.55;
const LOCAL_GAINS_AT = 0.45;

export const LENGTH_MS = { least: 6000, most: 120_000, usual: 8000 };
const LONGEST_COUNT_MS = 5000;

/** One list of rows on its way from the official order to the live one. Times are those of the showing. */
export interface PointsMoment {
  base: readonly LivePointsRow[];
  live: readonly LivePointsRow[];
  gainsAtMs: number;
  countsAtMs: number;
  countMs: number;
  reordersAtMs: number;
  isLocal: boolean;
}

export interface LivePoints {
  title: string;
  mode: string;
  featured: Partial<LivePointsModel["featured"]>;
  top: PointsMoment;
  /** When the local moment takes over; never without one. */
  switchAtMs: number;
  local: PointsMoment | undefined;
}

export function normalizePresentation(show: Partial<LivePointsShow>): LivePoints {
  const durationMs = clamp(show.durationMs ?? LENGTH_MS.usual, LENGTH_MS.least, LENGTH_MS.most);
  const countMs = clamp(show.pointCountDurationMs ?? POINT_COUNT_MS, 1, LONGEST_COUNT_MS);
  const endsAt = durationMs - EXIT_MS;
  const switchAtMs = timelinePoint(
    show.momentSwitchMs ?? durationMs / 2,
    ENTER_MS + MOMENT_TRANSITION_MS,
    endsAt - countMs - MOMENT_TRANSITION_MS,
  );
  const [rows = [], topLive = rows] = [show.rows, show.topLiveRows].map(normalizeRows);
  const [localBase = [], localLive = []] = [show.localBaseRows, show.localRows].map(normalizeRows);
  const hasLocal = show.showLocalMoment === true && localBase.length > 0 && localLive.length > 0;
  const all = [...localLive, ...localBase, ...topLive, ...rows];
  const isOfficial = show.mode !== undefined && show.mode !== "RACE";
  return {
    title: show.title || (isOfficial ? "Championship" : "Live Points"),
    mode: show.mode ?? "RACE",
    featured: show.featured ?? all.find(({ isCamera }) => isCamera) ?? {},
    top: {
      base: rows,
      live: topLive,
      ...timesOf(
        [show.topGainRevealMs ?? switchAtMs * TOP_GAINS_AT, show.topCountStartMs, show.topReorderMs],
        ENTER_MS,
        switchAtMs,
        countMs,
      ),
      isLocal: false,
    },
    switchAtMs: hasLocal ? switchAtMs : Number.POSITIVE_INFINITY,
    local: hasLocal
      ? {
          base: localBase,
          live: localLive,
          ...timesOf(
            [
              show.localGainRevealMs ?? switchAtMs + (durationMs - switchAtMs) * LOCAL_GAINS_AT,
              show.localCountStartMs,
              show.localReorderMs,
            ],
            switchAtMs + MOMENT_TRANSITION_MS,
            endsAt,
            countMs,
          ),
          isLocal: true,
        }
      : undefined,
  };
}

function normalizeRows(rows: readonly LivePointsRow[] | undefined): LivePointsRow[] | undefined {
  return rows?.slice(0, MAX_ROWS).map((row, at) => ({ ...row, rank: row.rank ?? at + 1 }));
}

/** However late they are wanted, gains, count and new order come within the moment, one after the other. */
function timesOf(
  [gainsWantedMs, countWantedMs, orderWantedMs]: [number, number | undefined, number | undefined],
  fromMs: number,
  untilMs: number,
  countMs: number,
) {
  const gainsAtMs = timelinePoint(gainsWantedMs, fromMs, untilMs - 2 * PAUSE_MS - countMs);
  const countsFromMs = gainsAtMs + PAUSE_MS;
  const countsAtMs = timelinePoint(countWantedMs ?? countsFromMs, countsFromMs, untilMs - PAUSE_MS - countMs);
  const ordersFromMs = countsAtMs + countMs + PAUSE_MS;
  return {
    gainsAtMs,
    countsAtMs,
    countMs,
    reordersAtMs: timelinePoint(orderWantedMs ?? ordersFromMs, ordersFromMs, untilMs),
  };
}

export interface DrawnRow {
  key: string;
  row: LivePointsRow;
  /** From 0, and on the way between two. Rows that come or go do so from beyond the nearer end. */
  place: number;
  total: number;
  gain: number | null;
  /** How far the gain has come out, 0 to 1. */
  gainShown: number;
  /** He passes in front of the others. */
  climbs: boolean;
  /** 1 while he crosses another one, and 0 at rest. */
  lifted: number;
  /** 1 in the middle of a change of his points, and 0 at rest. */
  pulse: number;
}

export function rowsAt(moment: PointsMoment, elapsedMs: number): DrawnRow[] {
  const { base, live, gainsAtMs, countsAtMs, countMs, reordersAtMs, isLocal } = moment;
  const moved = easeOut((elapsedMs - reordersAtMs) / ROW_FLIP_MS);
  const counted = easeOut((elapsedMs - countsAtMs) / countMs);
  const gainShown = easeOut((elapsedMs - gainsAtMs) / GAIN_MS);
  const baseAt = new Map(base.map((row, at) => [keyOf(row), at]));
  const liveAt = new Map(live.map((row, at) => [keyOf(row), at]));
  const beyond = (at: number) => (isLocal && at < MAX_ROWS / 2 ? -1 : MAX_ROWS);
  const newcomers = live.filter((row) => !baseAt.has(keyOf(row)));
  return [...base, ...newcomers].flatMap((row) => {
    const key = keyOf(row);
    // Whoever leaves these rows makes way at once.
    if (moved > 0 && !liveAt.has(key)) return [];
    const from = baseAt.get(key) ?? beyond(liveAt.get(key) ?? 0);
    const to = liveAt.get(key) ?? beyond(from);
    const place = from + (to - from) * moved;
    if (place <= -1 || place >= MAX_ROWS) return [];
    const now = live[liveAt.get(key) ?? -1];
    const gain = now ? now.liveGain : (row.projectedLiveGain ?? null);
    const total = now?.totalPoints ?? row.projectedTotalPoints ?? row.totalPoints;
    const before = row.basePoints;
    // From the first tenth of his way to the last.
    const lifted = to === from ? 0 : Math.min(1, 12 * moved * (1 - moved));
    // Half points stand at both ends, and don't flicker on the way.
    const between = Math.trunc(before + (total - before) * counted);
    const shown = counted === 0 ? before : counted === 1 ? total : between;
    const pulse = total === before ? 0 : pulseAt((elapsedMs - countsAtMs) / countMs);
    return [{ key, row, place, total: shown, gain, gainShown, climbs: to < from, lifted, pulse }];
  });
}

function pulseAt(share: number): number {
  return share > 0 && share < 1 ? Math.sin(Math.PI * share) : 0;
}

/** The rows of one picture after the other. A pass in the middle of the card moves them, too. */
export function createRowMotion(): (moment: PointsMoment, elapsedMs: number) => DrawnRow[] {
  let last: { moment: PointsMoment; elapsedMs: number; rows: readonly DrawnRow[] } | undefined;
  let before = new Map<string, DrawnRow>();
  let changedAtMs = Number.NEGATIVE_INFINITY;

  return (moment, elapsedMs) => {
    const stepMs = last ? elapsedMs - last.elapsedMs : Number.NaN;
    // Whoever jumps to another moment, or to another card, finds it as it was.
    if (!(stepMs >= 0 && stepMs < LONGEST_STEP_MS)) changedAtMs = Number.NEGATIVE_INFINITY;
    else if (moment !== last!.moment && JSON.stringify(moment) !== JSON.stringify(last!.moment)) {
      before = new Map(last!.rows.map((row) => [row.key, row]));
      changedAtMs = elapsedMs;
    }
    const corrected = easeOut((elapsedMs - changedAtMs) / ROW_FLIP_MS);
    const rows = rowsAt(moment, elapsedMs).map((row) => {
      const from = before.get(row.key);
      if (!from || corrected === 1) return row;
      const total = Math.round(from.total + (row.total - from.total) * corrected);
      const isNews = from.total !== row.total || from.gain !== row.gain;
      const pulse = isNews ? pulseAt((elapsedMs - changedAtMs) / ROW_FLIP_MS) : row.pulse;
      return { ...row, total, pulse, place: from.place + (row.place - from.place) * corrected };
    });
    last = { moment, elapsedMs, rows };
    return rows;
  };
}

/** They stay where they are while the drivers change places. */
export function ranksAt({ base, live, reordersAtMs }: PointsMoment, elapsedMs: number): number[] {
  return (elapsedMs < reordersAtMs + ROW_FLIP_MS / 4 ? base : live).map(({ rank }) => rank);
}

export function keyOf({ customerId, carIdx, name }: LivePointsRow): string {
  return customerId > 0 ? `customer ${customerId}` : `car ${carIdx} ${name}`;
}

export function gainText(gain: number | null): string {
  if (gain === null) return "";
  return gain < 0 ? String(gain) : `+${gain}`;
}

/** In an empty window, its beginning. */
function timelinePoint(wanted: number, low: number, high: number): number {
  return clamp(wanted, low, Math.max(low, high));
}
