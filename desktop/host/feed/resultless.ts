// The session's document without its results. These change with every lap that anybody finishes, and each page that was told of it
// would read all its drivers once more, in the middle of a movement.

import type { SessionEntry, SessionInfoRecord } from "../../../contract/session-info";

const known = new WeakMap<SessionInfoRecord, SessionInfoRecord>();

export function withoutResults(session: SessionInfoRecord): SessionInfoRecord {
  const rest = known.get(session) ?? stripped(session);
  known.set(session, rest);
  return rest;
}

function stripped(session: SessionInfoRecord): SessionInfoRecord {
  const Sessions = session.SessionInfo?.Sessions?.map(withoutItsResults);
  return Sessions ? { ...session, SessionInfo: { ...session.SessionInfo, Sessions } } : session;
}

function withoutItsResults(session: SessionEntry): SessionEntry {
  return Object.fromEntries(Object.entries(session).filter(([field]) => !field.startsWith("Results")));
}
