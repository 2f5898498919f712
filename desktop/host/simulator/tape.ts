// Where the simulator's replay stands, read off a frame. The simulator records all that happens on one tape; live is the
// tape's end.

import type { PlaybackClock } from "../../../contract/feed";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";

const FRAMES_A_SECOND = 60;
/** Live pictures may trail the end of the tape a little. */
const LIVE_FRAMES = 60;
/** While the frames tell of the live race, the replay's clock is further from theirs than this. */
const SAME_CLOCK_S = 0.25;
/** Both clocks may be read a tick or two apart, in which a fast replay has moved on. */
const TICKS_APART_S = 2 / FRAMES_A_SECOND;

/** The picture is a replay, whatever the cars of the frame do. */
export function isReplay({ ReplayFrameNumEnd }: Telemetry): boolean {
  return ReplayFrameNumEnd > LIVE_FRAMES;
}

/** The frame's cars are those of the replay: some simulators go on telling of the live race meanwhile, others don't. */
export function isOfTape(telemetry: Telemetry): boolean {
  const { SessionNum, SessionTime, ReplaySessionNum, ReplaySessionTime } = telemetry;
  const apartS = Math.abs(SessionTime - ReplaySessionTime);
  const mayBeApartS = SAME_CLOCK_S + Math.abs(playbackClock(telemetry).speed) * TICKS_APART_S;
  const hasReplayClock = SessionNum === ReplaySessionNum && apartS < mayBeApartS;
  return isReplay(telemetry) && hasReplayClock;
}

/** A saved replay ends where it ends; every other tape grows with the live race. */
export function isSavedReplay({ WeekendInfo }: SessionInfoRecord): boolean {
  return WeekendInfo?.SimMode === "replay";
}

export function playbackClock({ ReplayPlaySpeed, ReplayPlaySlowMotion }: Telemetry): PlaybackClock {
  // In slow motion the simulator counts how much slower than normal it plays: 1 is half speed, 2 a third.
  const speed = ReplayPlaySlowMotion && ReplayPlaySpeed > 0 ? 1 / (ReplayPlaySpeed + 1) : ReplayPlaySpeed;
  return { paused: speed === 0, speed };
}

/** Seconds between the replay's picture and the end of the tape. */
export function secondsBehind({ ReplayFrameNumEnd }: Telemetry): number {
  return ReplayFrameNumEnd / FRAMES_A_SECOND;
}
