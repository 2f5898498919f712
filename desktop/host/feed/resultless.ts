// The session's document without its results. These change with every lap that anybody finishes, and each page that was told of it
// would read all its drivers once more, in the middle of a movement.

import type { SessionEntry, SessionInfoRecord } from "../../../contract/session-info";

const known = new WeakMap<SessionInfoRecord, SessionInfoRecord>();

export function withoutResults(session: SessionInfoRecord): SessionInfoRecord {
  const Sessions = session.SessionInfo?.Sessions;
  if (!Sessions) return session;
  const SessionInfo = { ...session.SessionInfo, Sessions: Sessions.map(withoutItsResults) };
  const rest = known.get(session) ?? { ...session, SessionInfo };
  known.set(session, rest);
  return rest;
}

function withoutItsResults(session: SessionEntry): SessionEntry {
  return Object.fromEntries(Object.entries(session).filter(([field]) => !field.startsWith("Results")));
}
