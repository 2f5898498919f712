// Follows a session of the simulated weekend as an open page with lap timing cards does, but at once instead of in its
// own time: for tests, and for pictures of moments that take minutes to come about.

import type { TimelinePresentation } from "../../contract/feed";
import type { Telemetry } from "../../contract/telemetry";
import { pickFields, type TelemetryField } from "../../desktop/host/feed/telemetry-changes";
import { readSessionText } from "../../desktop/host/simulator/session-text";
import type { Circuit } from "../../desktop/host/simulator/weekend/circuit";
import { sessionDocument } from "../../desktop/host/simulator/weekend/document";
import { PLAYER_CAR_IDX } from "../../desktop/host/simulator/weekend/entries";
import { telemetryAt, type View } from "../../desktop/host/simulator/weekend/moment";
import { isLone } from "../../desktop/host/simulator/weekend/session";
import { shotAt } from "../../desktop/host/simulator/weekend/television";
import { publishedLaps } from "../../desktop/host/simulator/weekend/timesheet";
import { weekendOf } from "../../desktop/host/simulator/weekend/weekend";
import { createTiming, type Timing } from "../../desktop/host/timing/timing";
import { type CardRow, createCardRow, updateCards } from "../../public/js/laptiming/card-row";
import type { CardWishes } from "../../public/js/laptiming/card-selection";
import {
  applyPositions,
  applySessionInfo,
  type CardSession,
  createCardSession,
  measureAnew,
  noteHole,
  noteSession,
  takeRunningLaps,
  timeCars,
} from "../../public/js/laptiming/card-session";
import { captureLapTimingPresentation } from "../../public/js/laptiming/checkpoint";

export interface FollowedCards {
  session: CardSession;
  row: CardRow;
  /** What the host makes of the same frames. */
  host: Timing;
  /** Session seconds. */
  time: number;
  /** Presentation milliseconds. */
  now: number;
}

interface FollowOptions extends Partial<CardWishes> {
  cars?: number;
  /** Not where the weekend usually is. */
  circuit?: Circuit;
  /** The picture is that of the operator's own car, and of no other. */
  isFromSeat?: boolean;
  /** Session time at which somebody opens the page. */
  openedAtS?: number;
  /** From when until when the simulator shows a replay. */
  replayedS?: readonly [from: number, to: number];
  /** From when until when the page takes nothing in, though the host goes on. */
  sleptS?: readonly [from: number, to: number];
}

const FRAMES_PER_S = 16;

export function followCards(
  sessionNum: number,
  untilS: number,
  look: (cards: FollowedCards) => void = () => {},
  options: FollowOptions = {},
): FollowedCards {
  const { cars = 30, circuit, isFromSeat, openedAtS = 0, replayedS = [0, 0], sleptS = [0, 0] } = options;
  const weekend = weekendOf(cars, circuit);
  const record = weekend.session(sessionNum);
  const documentAt = (time: number) => readSessionText(sessionDocument(weekend, record, time, 1))!;
  let document = documentAt(0);
  let laps = 0;
  const cards = { session: createCardSession(), row: createCardRow(), host: createTiming(), time: 0, now: 0 };
  const { session, row, host } = cards;
  const all = {
    maxCards: 3,
    isManual: false,
    manualDrivers: [],
    carsByHand: null,
    ...options,
  };
  applySessionInfo(session, document, "all");
  for (let frame = 0; frame / FRAMES_PER_S <= untilS; frame++) {
    cards.time = frame / FRAMES_PER_S;
    if (cards.time > replayedS[0] && cards.time < replayedS[1]) continue;
    const telemetry = telemetryAt(record, cards.time, {
      CamCarIdx: isFromSeat ? PLAYER_CAR_IDX : shotAt(record, cards.time).carIdx,
      SessionUniqueID: 1,
    } as View);
    // Whoever drives alone hears of the others by their results. Everywhere else telemetry tells the same sooner.
    if (isLone(record) && publishedLaps(record, cards.time) !== laps) {
      laps = publishedLaps(record, cards.time);
      document = documentAt(cards.time);
      applySessionInfo(session, document, "all");
    }
    host.step(telemetry, document);
    if (cards.time < openedAtS || (cards.time > sleptS[0] && cards.time < sleptS[1])) continue;
    session.telemetry = pickFields(telemetry, Object.keys(telemetry) as TelemetryField[]) as Telemetry;
    noteSession(session, sessionNum);
    const hasHole = noteHole(session, {
      ...telemetry,
      _watchedSince: host.positions().meta.watchedSince,
    });
    if (hasHole) measureAnew(session, "all", null);
    cards.now = 1e9 + cards.time * 1000;
    timeCars(session, cards.now);
    if (cards.time === openedAtS || cards.time === sleptS[1]) {
      applyPositions(session, host.positions());
      takeRunningLaps(session, host.lapClocks());
    }
    updateCards(row, session, all, cards.now);
    applyPositions(session, host.positions());
    look(cards);
  }
  return cards;
}

/** What a page over the game would have said at each of these moments. */
export function storedCards(sessionNum: number, moments: readonly number[]): TimelinePresentation[] {
  const stored: TimelinePresentation[] = [];
  followCards(sessionNum, Math.max(0, ...moments), ({ session, row, time, now }) => {
    if (!moments.includes(time)) return;
    const state = structuredClone(captureLapTimingPresentation(session, row, now));
    stored.push({ overlay: "laptiming", sessionNum, sessionTime: time, state });
  });
  return stored;
}
