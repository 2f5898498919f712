// Turns telemetry into the running order. The session follows its cars frame by frame; records for the graphics are
// written only when somebody asks for them.

import type { LapClock, LivePositions } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import { limitToClass } from "./class-order";
import type { PitVisit } from "./pit-visit";
import { EMPTY_RECORD, knowledgeOf, writeRecord } from "./record";
import { beginSession, stepSession, type TimedSession, takeDocument } from "./timed-session";

export interface Timing {
  /** Takes one frame in; call it for every frame, since gaps come from a history of all of them. */
  step(telemetry: Telemetry, session: SessionInfoRecord): void;
  /** The order at the last frame. */
  positions(): LivePositions;
  /** The same with one class alone: places from 1, gaps and laps measured within it. */
  positionsOfClass(carClassId: number): LivePositions;
  /** Where each car stands in its lap, for replays. */
  lapClocks(): Record<number, LapClock>;
  /** The last one of each car that has been through the pit lane. They go on changing until the car has left it. */
  pitVisits(): PitVisit[];
  /** No cars until the next frame. What they did counts on if that still belongs to their session. */
  pause(): void;
  /** A new event: nothing of the old one counts any more. */
  reset(): void;
}

export function createTiming(): Timing {
  let session: TimedSession | undefined;
  let record: LivePositions | undefined;
  const classRecords = new Map<number, LivePositions>();

  const positions = () => (record ??= session ? writeRecord(session) : EMPTY_RECORD);

  return {
    step(frame, document) {
      const isContinued = session && isSameSession(session.frame, frame);
      if (!session || !isContinued) session = beginSession(frame, document, session?.mode);
      else if (document !== session.document) takeDocument(session, document);
      stepSession(session, frame);
      record = undefined;
      classRecords.clear();
    },
    positions,
    positionsOfClass(carClassId) {
      const known = classRecords.get(carClassId);
      if (known) return known;
      const limited = limitToClass(positions(), carClassId, session && knowledgeOf(session));
      classRecords.set(carClassId, limited);
      return limited;
    },
    lapClocks: () => (session ? session.sectors.clocks(session.order) : {}),
    pitVisits: () => session?.order.flatMap(({ pitVisit }) => pitVisit ?? []) ?? [],
    pause() {
      record = EMPTY_RECORD;
      classRecords.clear();
    },
    reset() {
      session = record = undefined;
      classRecords.clear();
    },
  };
}

function isSameSession(before: Telemetry, frame: Telemetry): boolean {
  return (
    frame.SessionNum === before.SessionNum &&
    frame.SessionUniqueID === before.SessionUniqueID &&
    // A restarted session keeps its number.
    frame.SessionTime > before.SessionTime - 1
  );
}
