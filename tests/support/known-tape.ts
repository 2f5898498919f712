// A known session as its saved replay tells it: with the results that were known when it was saved from the first second on, and with
// flags and places that never change.

import { createResultsSoFar } from "../../desktop/host/results-so-far";
import { withWholeLaps } from "../../desktop/host/simulator/lap-shares";
import { repaired } from "../../desktop/host/simulator/repairs";
import { lastWordOf } from "../../desktop/host/simulator/weekend/gaps";
import type { KnownTruth } from "./known-session";

const FRAMES_A_SECOND = 60;

/** What the host makes of each of its moments. */
export function openTape(truth: KnownTruth, savedAt: number) {
  const { WeekendInfo, ...others } = truth.documentAt(savedAt);
  const document = { ...others, WeekendInfo: { ...WeekendInfo, SimMode: "replay" } };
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
