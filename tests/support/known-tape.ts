// A known session as its saved replay tells it: with the results that were known when it was saved from the first second on, and with
// flags and places that never change.

import { createResultsSoFar } from "../../desktop/host/results-so-far";
import { withWholeLaps } from "../../desktop/host/simulator/lap-shares";
import { repaired } from "../../desktop/host/simulator/repairs";
import { lastWordOf } from "../../desktop/host/simulator/weekend/gaps";
import type { KnownTruth } from "./known-session";

const FRAMES_A_SECOND = 60;
const NO_LAP = 99;

/** What the host makes of each of its moments. */
export function openTape(truth: KnownTruth, savedAt: number) {
  const { WeekendInfo, SessionInfo, DriverInfo } = truth.documentAt(savedAt);
  const [race] = SessionInfo!.Sessions!;
  const rows = race!.ResultsPositions ?? [];
  // Whoever came has a row, also without a lap.
  const others = DriverInfo!.Drivers!.flatMap(({ CarIdx }) =>
    rows.some((row) => row.CarIdx === CarIdx) ? [] : [{ CarIdx, LapsComplete: 0, Lap: NO_LAP, Time: -1 }],
  );
  const results = [...rows, ...others].map((row, at) => ({ ...row, Position: at + 1 }));
  const document = {
    WeekendInfo: { ...WeekendInfo, SimMode: "replay" },
    SessionInfo: { Sessions: [{ ...race, ResultsPositions: results }] },
    DriverInfo,
  };
  const lastWord = lastWordOf(truth.telemetryAt(savedAt));
  const soFar = createResultsSoFar();

  return (time: number) => {
    const told = {
      ...truth.telemetryAt(time),
      ...lastWord,
      IsOnTrack: false,
      IsReplayPlaying: true,
      ReplaySessionNum: 0,
      ReplaySessionTime: time,
      ReplayPlaySpeed: 1,
      ReplayPlaySlowMotion: false,
      ReplayFrameNum: time * FRAMES_A_SECOND,
      ReplayFrameNumEnd: (savedAt - time) * FRAMES_A_SECOND,
    };
    return { telemetry: repaired(withWholeLaps(told), document), document: soFar(document, told) };
  };
}
