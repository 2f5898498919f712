// What the film is about: the session that its page follows, and the light there.

import { today } from "../common/wall-clock";
import type { Race } from "../page/race-source";
import { overcastOf, type SessionLight } from "./session-light";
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

/** A clear afternoon, as long as nobody says. */
export function skyOf({ frame, sessionInfo }: Race): SessionLight {
  const { SessionTimeOfDay: seconds } = frame;
  return {
    hour: Number.isFinite(seconds) ? Math.round((seconds! / 3600) * 4) / 4 : 15,
    overcast: overcastOf(sessionInfo?.WeekendInfo?.["TrackSkies"]),
  };
}
