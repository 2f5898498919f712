// The simulator's replay and cameras, in the steps in which a highlight clip goes on air. Each resolves once frames show it, or
// fails with what the operator is told.

import type { HostAnswer, Refusal } from "../../../contract/bridge";
import type { HighlightClip, ReelPlayer } from "../../../contract/highlights";
import type { PanelText } from "../../../contract/panel-text";
import type { Position } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { type Telemetry, TRACK_SURFACES } from "../../../contract/telemetry";
import { cameraAtOffset } from "../../highlight-player-core";
import { driversOf } from "../drivers";
import { isSavedReplay, playbackClock } from "../simulator/tape";
import { type Command, LEADER, type ReplayControls, type ReplayDesk } from "./desk";
import { startOf } from "./replayed-clip";

export interface ClipTape {
  /** Fails while somebody else works the replay. */
  take(): void;
  /** To this second of the clip, seen through its camera. At speed 0 it stands still there. */
  windTo(clip: HighlightClip, offsetS: number, speed: number, failure: string): Promise<void>;
  pointCamera(clip: HighlightClip, offsetS: number): Promise<void>;
  setSpeed(speed: number, failure: string): Promise<void>;
  /** To the car that was on air before, or to whoever leads of those still driving. */
  returnToLive(before: LiveShot | undefined): Promise<void>;
}

/** What viewers saw before the reel. */
export type LiveShot = Pick<Telemetry, "CamCarIdx" | "CamGroupNumber">;

export interface ClipTapeParts {
  desk: ReplayDesk;
  session(): SessionInfoRecord;
  /** The live race, the leader first. */
  liveOrder(): readonly Pick<Position, "carIdx">[];
  newest(): Telemetry;
}

export type PlayerText = NonNullable<ReelPlayer["text"]>;

/** Ends playing with a text for the operator. */
export class PlayerFault extends Error {
  constructor(readonly text: PlayerText) {
    super(JSON.stringify(text));
  }
}

export function createClipTape({ desk, session, liveOrder, newest }: ClipTapeParts): ClipTape {
  function controls(): ReplayControls {
    const taken = desk.take("player");
    if (!taken.ok) throw new PlayerFault({ message: messageOf(taken) });
    return taken.controls;
  }

  const setSpeed = (speed: number, failure: string) => reached(controls().setSpeed(speed), failure);

  async function pointCamera({ carNum, ...clip }: HighlightClip, offsetS: number): Promise<void> {
    const { cameraGroup, cameraGroupNum } = cameraAtOffset(clip, offsetS);
    const shot = { car: carNum || LEADER, group: cameraGroupNum, groupName: cameraGroup };
    await reached(controls().pointCamera(shot), "highlights.playerFailed");
  }

  /** The simulator would leave the camera on the last clip's car. */
  async function lookAtRace({ CamCarIdx, CamGroupNumber: group }: LiveShot): Promise<void> {
    const { CarIdxTrackSurface: surfaces } = newest();
    const isDriving = (carIdx: number) =>
      surfaces[carIdx] === TRACK_SURFACES.OnTrack || surfaces[carIdx] === TRACK_SURFACES.OffTrack;
    const cars = [CamCarIdx, ...liveOrder().map(({ carIdx }) => carIdx)];
    const car = driversOf(session()).get(cars.find(isDriving) ?? CamCarIdx)?.carNumber;
    // Live it is, whatever the camera does.
    if (car !== undefined) await controls().pointCamera({ car, group });
  }

  return {
    take: () => void controls(),
    async windTo(clip, offsetS, speed, failure) {
      const { seek } = controls();
      const sessionTimeMs = Math.round((startOf(clip) + offsetS) * 1000);
      await Promise.all([
        reached(seek({ sessionNum: clip.sessionNum, sessionTimeMs }), failure),
        speed === 0 && setSpeed(0, failure),
        pointCamera(clip, offsetS),
      ]);
      // At the live moment no replay runs faster than life, or slower.
      if (playbackClock(newest()).speed !== speed) await setSpeed(speed, failure);
    },
    pointCamera,
    setSpeed,
    async returnToLive(before) {
      await reached(controls().returnToLive(), "highlights.liveFailed");
      if (before && !isSavedReplay(session())) await lookAtRace(before);
    },
  };
}

/** The desk only says that nothing happened; the operator wants to know what did not. */
async function reached(command: Command, key: string): Promise<void> {
  const answer: HostAnswer = await command;
  if (answer.ok) return;
  throw new PlayerFault(answer.code === "replay.notReached" ? { key } : { message: messageOf(answer) });
}

function messageOf({ code = "replay.notReached", params }: Refusal): PanelText {
  return params ? { code, params } : { code };
}
