// Frames tell of the race a second before viewers see it there, for some spectators twenty. Here they wait for the picture, so that cars,
// clocks and news are those of the moment on screen. Camera and tape are told at once: what they say is the picture's already.

import { LONGEST_STEP_S, type Telemetry } from "../../../contract/telemetry";
import type { SimulatorFrame } from "./simulator";
import {
  asSeenNow,
  isInCar,
  isOfTape,
  isReplay,
  isSearching,
  pictureTime,
  playbackClock,
  secondsBehind,
} from "./tape";

export interface PictureFrames {
  /** The frame that the picture has reached; nothing while the simulator searches its tape. `isPlayed`: the host works the tape. */
  take(frame: SimulatorFrame, isPlayed?: boolean): SimulatorFrame | undefined;
  /** The simulator has gone. What viewers have yet to see of the race still counts. */
  end(): SimulatorFrame | undefined;
}

interface Held extends SimulatorFrame {
  /** Seconds that frames have told of by then, through all sessions. */
  at: number;
}

/** Between two frames, where their clock doesn't tell. */
const FRAME_S = 1 / 16;
/** Cars drive evenly as long as one frame leaves for each that comes. So much too late or too early is not to be seen. */
const LATE_S = 0.15;
const EARLY_S = 0.03;
/** The live picture is no further behind the end of the tape. */
const LATEST_PICTURE_S = 2;

export function createPictureFrames(): PictureFrames {
  /** The first one has left already, the others wait. */
  let held: Held[] = [];
  let pictureAt = createPictureFinder();
  let seen: Telemetry | undefined;
  let newest: Telemetry | undefined;
  let at = 0;
  let pictureLateS = 0;
  /** It came with a frame that nobody gets, and doesn't come a second time. */
  let unreadText: string | undefined;

  /** Hands on the frame at this place, and forgets those before it. */
  function leave(place: number): SimulatorFrame {
    const passed = held.splice(0, place);
    const { telemetry, sessionText = passed.findLast((one) => one.sessionText)?.sessionText } = held[0]!;
    delete held[0]!.sessionText;
    return {
      telemetry: telemetry === seen ? telemetry : asSeenNow(telemetry, seen!),
      ...(sessionText !== undefined && { sessionText }),
    };
  }

  /** The place of the frame that the picture has reached. */
  function reached(): number {
    const dueAt = at - pictureLateS;
    const aheadS = (held[1]?.at ?? dueAt) - dueAt;
    const isInTime = aheadS <= EARLY_S && aheadS >= -Math.min(LATE_S, pictureLateS);
    if (isInTime) return Math.min(1, held.length - 1);
    return Math.max(
      0,
      held.findLastIndex((one) => one.at <= dueAt + EARLY_S),
    );
  }

  return {
    take({ telemetry, sessionText = unreadText }, isPlayed = false) {
      unreadText = isSearching(telemetry) ? sessionText : undefined;
      if (isSearching(telemetry)) return undefined;
      at += newest ? secondsBetween(newest, telemetry) : 0;
      newest = telemetry;
      const wasOfTape = seen !== undefined && isOfTape(seen);
      seen = pictureAt(telemetry, isPlayed);
      pictureLateS = latenessOf(seen) ?? pictureLateS;
      held.push({ telemetry, at, ...(sessionText !== undefined && { sessionText }) });
      // Cars of then must not stand in for those of now.
      return leave(isOfTape(seen) === wasOfTape ? reached() : held.length - 1);
    },
    end() {
      const last = held.length > 1 ? leave(held.length - 1) : undefined;
      held = [];
      pictureAt = createPictureFinder();
      newest = seen = unreadText = undefined;
      pictureLateS = 0;
      return last;
    },
  };
}

function secondsBetween(before: Telemetry, now: Telemetry): number {
  const seconds = now.SessionTime - before.SessionTime;
  return now.SessionNum === before.SessionNum && seconds > 0 && seconds < LONGEST_STEP_S ? seconds : FRAME_S;
}

/** Seconds between the frame's cars and the picture at the live moment. A replay doesn't tell. */
function latenessOf(telemetry: Telemetry): number | undefined {
  if (isInCar(telemetry) || isOfTape(telemetry)) return 0;
  const { sessionNum, sessionTime } = pictureTime(telemetry);
  const seconds = telemetry.SessionTime - sessionTime;
  const isTold = sessionNum === telemetry.SessionNum && playbackClock(telemetry).speed === 1;
  const isLikely = seconds >= 0 && seconds <= secondsBehind(telemetry) + LATEST_PICTURE_S;
  return isTold && isLikely && !isReplay(telemetry) ? seconds : undefined;
}

/** Some frames look like a replay at which nobody looks: now and then a few, and for up to four seconds as a session begins. */
const DOUBT_S = 0.15;
const DOUBT_AFTER_START_S = 5;

/** Answers with the newest frame that says truly what the picture shows. */
function createPictureFinder(): (now: Telemetry, isPlayed: boolean) => Telemetry {
  let seen: Telemetry | undefined;
  let before: Telemetry | undefined;
  /** So much longer a replay has to last. */
  let doubtS = 0;

  return (now, isPlayed) => {
    if (before) doubtS -= secondsBetween(before, now);
    const wasLive = seen !== undefined && !isReplay(seen);
    if (wasLive && before?.SessionNum !== now.SessionNum) doubtS = DOUBT_AFTER_START_S;
    if (!isReplay(now)) doubtS = Math.max(doubtS, DOUBT_S);
    before = now;
    // The simulator looks for a moment on its tape, and the picture stands still until then.
    const isSought = !isInCar(now) && now.ReplaySessionNum < 0;
    // Cars that are those of the tape have no part in a live picture.
    const isDoubted = doubtS > 0 && !isPlayed && isReplay(now) && !isOfTape(now);
    if (!seen || !(isSought || isDoubted)) seen = now;
    return seen;
  };
}
