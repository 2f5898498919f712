// What the live points card shows when: the official order, what each driver gains, the totals that count up, and the new order.
// Twice, if the driver on camera is not among the first four.

import type { LivePointsModel, LivePointsRow, LivePointsShow } from "../../../contract/feed";
import { isObject } from "../common/is-object";
import { numberIn } from "../common/session-document";
import { clamp, easeOut } from "../scene/numbers";

export const ENTER_MS = 550;
export const EXIT_MS = 350;
/** From the first four to those around the driver on camera. */
export const MOMENT_TRANSITION_MS = 520;
const ROW_FLIP_MS = 520;
/** A row comes once the card around it is there, and each one a little later than the one above. */
const ROW_ENTER = { afterMs: 120, nextMs: 45, lastsMs: 320 };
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
  beginsAtMs: number;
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

export function normalizeDuration(durationMs: number | undefined): number {
  const { least, most, usual } = LENGTH_MS;
  return Number.isFinite(durationMs) ? clamp(durationMs!, least, most) : usual;
}

/** Whoever calls one up from the console may leave anything out, or get it wrong. */
export function normalizePresentation(show: Partial<LivePointsShow>): LivePoints {
  const durationMs = normalizeDuration(show.durationMs);
  const countMs = clamp(finiteNumber(show.pointCountDurationMs, POINT_COUNT_MS), 1, LONGEST_COUNT_MS);
  const endsAt = durationMs - EXIT_MS;
  const switchAtMs = timelinePoint(
    show.momentSwitchMs,
    durationMs / 2,
    ENTER_MS + MOMENT_TRANSITION_MS,
    endsAt - countMs - MOMENT_TRANSITION_MS,
  );
  const [rows = [], topLive = rows] = [show.rows, show.topLiveRows].map(normalizeRows);
  const [localBase = [], localLive = []] = [show.localBaseRows, show.localRows].map(normalizeRows);
  const hasLocal = show.showLocalMoment === true && localBase.length > 0 && localLive.length > 0;
  const all = [...localLive, ...localBase, ...topLive, ...rows];
  const featured: Partial<LivePointsRow> = isObject(show.featured) ? show.featured : {};
  const mode = cleanText(show.mode, "RACE");
  return {
    title: cleanText(show.title, mode === "RACE" ? "Live Points" : "Championship"),
    mode,
    featured:
      Object.keys(featured).length > 0
        ? { ...featured, carNumber: cleanText(featured.carNumber) }
        : (all.find(({ isCamera }) => isCamera) ?? {}),
    top: {
      base: rows,
      live: topLive,
      ...timesOf(
        [show.topGainRevealMs, show.topCountStartMs, show.topReorderMs],
        switchAtMs * TOP_GAINS_AT,
        ENTER_MS,
        switchAtMs,
        countMs,
      ),
      beginsAtMs: 0,
    },
    switchAtMs: hasLocal ? switchAtMs : Number.POSITIVE_INFINITY,
    local: hasLocal
      ? {
          base: localBase,
          live: localLive,
          ...timesOf(
            [show.localGainRevealMs, show.localCountStartMs, show.localReorderMs],
            switchAtMs + (durationMs - switchAtMs) * LOCAL_GAINS_AT,
            switchAtMs + MOMENT_TRANSITION_MS,
            endsAt,
            countMs,
          ),
          beginsAtMs: switchAtMs,
        }
      : undefined,
  };
}

function normalizeRows(rows: unknown): LivePointsRow[] | undefined {
  return Array.isArray(rows) ? rows.slice(0, MAX_ROWS).map(normalizeRow) : undefined;
}

function normalizeRow(given: unknown, at: number): LivePointsRow {
  const row: Partial<LivePointsRow> = isObject(given) ? given : {};
  const { liveGain = null, projectedLiveGain = null } = row;
  const totalPoints = finiteNumber(row.totalPoints, 0);
  return {
    ...row,
    customerId: finiteNumber(row.customerId, 0),
    carIdx: finiteNumber(row.carIdx, -1),
    rank: finiteNumber(row.rank, at + 1),
    name: cleanText(row.name, "Driver"),
    flairName: cleanText(row.flairName),
    carNumber: cleanText(row.carNumber),
    isCamera: row.isCamera === true,
    basePoints: finiteNumber(row.basePoints, 0),
    totalPoints,
    liveGain: liveGain === null ? null : finiteNumber(liveGain, 0),
    projectedLiveGain: projectedLiveGain === null ? null : finiteNumber(projectedLiveGain, 0),
    projectedTotalPoints: finiteNumber(row.projectedTotalPoints, totalPoints),
  };
}

function finiteNumber(value: unknown, fallback: number): number {
  const number = numberIn(value);
  return Number.isNaN(number) ? fallback : number;
}

function cleanText(value: unknown, fallback = ""): string {
  const isText = typeof value === "string" || typeof value === "number";
  return isText ? String(value) || fallback : fallback;
}

/** However late they are wanted, gains, count and new order come within the moment, one after the other. */
function timesOf(
  [gainsWantedMs, countWantedMs, orderWantedMs]: (number | undefined)[],
  gainsUsualMs: number,
  fromMs: number,
  untilMs: number,
  countMs: number,
) {
  const gainsAtMs = timelinePoint(gainsWantedMs, gainsUsualMs, fromMs, untilMs - 2 * PAUSE_MS - countMs);
  const countsFromMs = gainsAtMs + PAUSE_MS;
  const countsAtMs = timelinePoint(countWantedMs, countsFromMs, countsFromMs, untilMs - PAUSE_MS - countMs);
  const ordersFromMs = countsAtMs + countMs + PAUSE_MS;
  return {
    gainsAtMs,
    countsAtMs,
    countMs,
    reordersAtMs: timelinePoint(orderWantedMs, ordersFromMs, ordersFromMs, untilMs),
  };
}

type Stage = "base" | "reveal" | "count" | "wait" | "total";

/** What a moment's rows show: the official order, the gains, the count, its totals, and the live order at last. */
export function phaseStage(
  { gainsAtMs, countsAtMs, countMs, reordersAtMs }: PointsMoment,
  elapsedMs: number,
): Stage {
  if (elapsedMs < gainsAtMs) return "base";
  if (elapsedMs < countsAtMs) return "reveal";
  if (elapsedMs < countsAtMs + countMs) return "count";
  return elapsedMs < reordersAtMs ? "wait" : "total";
}

export interface DrawnRow {
  key: string;
  row: LivePointsRow;
  rank: number;
  /** From 0, and on the way between two. */
  place: number;
  /** How far the row has come, 0 to 1. */
  entered: number;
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
  const { base, live, gainsAtMs, countsAtMs, countMs, reordersAtMs, beginsAtMs } = moment;
  const moved = easeOut((elapsedMs - reordersAtMs) / ROW_FLIP_MS);
  const counted = easeOut((elapsedMs - countsAtMs) / countMs);
  const gainShown = easeOut((elapsedMs - gainsAtMs) / GAIN_MS);
  const baseAt = new Map(base.map((row, at) => [keyOf(row), at]));
  const liveAt = new Map(live.map((row, at) => [keyOf(row), at]));
  // Whoever comes into these rows or leaves them does so with the new order.
  return (phaseStage(moment, elapsedMs) === "total" ? live : base).map((row, at) => {
    const key = keyOf(row);
    const from = baseAt.get(key) ?? at;
    const place = from + (at - from) * moved;
    const comesAtMs = baseAt.has(key)
      ? beginsAtMs + ROW_ENTER.afterMs + ROW_ENTER.nextMs * from
      : reordersAtMs;
    const now = live[liveAt.get(key) ?? -1];
    const gain = now ? now.liveGain : (row.projectedLiveGain ?? null);
    const total = now?.totalPoints ?? row.projectedTotalPoints ?? row.totalPoints;
    const before = row.basePoints;
    // From the first tenth of his way to the last.
    const lifted = at === from ? 0 : Math.min(1, 12 * moved * (1 - moved));
    return {
      key,
      row,
      rank: row.rank,
      place,
      entered: easeOut((elapsedMs - comesAtMs) / ROW_ENTER.lastsMs),
      total: countedTo(total, before, counted),
      gain,
      gainShown,
      climbs: at < from,
      lifted,
      pulse: total === before ? 0 : pulseAt((elapsedMs - countsAtMs) / countMs),
    };
  });
}

/** In whole steps, so that half points don't flicker on the way. Points have two decimals at most. */
function countedTo(total: number, from: number, share: number): number {
  const counted = from + Math.trunc((total - from) * share);
  return share === 1 ? total : Math.round(100 * counted) / 100;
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
      const total = countedTo(row.total, from.total, corrected);
      const isNews = from.total !== row.total || from.gain !== row.gain;
      const pulse = isNews ? pulseAt((elapsedMs - changedAtMs) / ROW_FLIP_MS) : row.pulse;
      return { ...row, total, pulse, place: from.place + (row.place - from.place) * corrected };
    });
    last = { moment, elapsedMs, rows };
    return rows;
  };
}

function keyOf({ customerId, carIdx, name }: LivePointsRow): string {
  return customerId > 0 ? `customer ${customerId}` : `car ${carIdx} ${name}`;
}

export function gainText(gain: number | null): string {
  if (gain === null) return "";
  return gain < 0 ? String(gain) : `+${gain}`;
}

/** In an empty window, its beginning. */
function timelinePoint(wanted: unknown, usual: number, low: number, high: number): number {
  return clamp(finiteNumber(wanted, usual), low, Math.max(low, high));
}
