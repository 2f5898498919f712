// What the film is about: the session that its page follows.

import { today } from "../common/wall-clock";
import type { Race } from "../page/race-source";
import { buildIntroSessionModel, type IntroSessionModel } from "./session-model";

export function sessionOf({ sessionInfo, positions, frame }: Race): IntroSessionModel {
  const { mode, sessionTimeTotal } = positions?.meta ?? {};
  return buildIntroSessionModel(sessionInfo ?? undefined, {
    year: today().getFullYear(),
    sessionMode: mode,
    sessionNum: frame.SessionNum ?? positions?.meta.sessionNum,
    sessionTimeTotal: sessionTimeTotal || frame.SessionTimeTotal,
  });
}
