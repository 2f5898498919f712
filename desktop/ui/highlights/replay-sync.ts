// Moves the simulator's replay and its cameras. The host takes a request before the simulator has carried it out, so
// each step is over only once the replay's state shows its effect.

import type { BridgeApi, HostAnswer, ReplayState } from "../../../contract/bridge";
import type { Clock } from "./clock";
import { CAMERA_TARGETS, type PlaybackSample } from "./player-core";

type ReplayHost = Pick<
  BridgeApi,
  "replayState" | "replayGoto" | "replayCamera" | "replaySpeed" | "replayPause"
>;
/** What the host answered last, which may have been nothing yet. */
type ReadState = HostAnswer<ReplayState> | null;
type KnownState = { ok: true } & ReplayState;

export type WaitResult = { ok: true; state: KnownState } | { ok: false; timeout: true; state: ReadState };

export interface ReplayTarget {
  sessionNum: number;
  sessionTimeMS: number;
  frameNum: number | null;
  /** A number as text, or one of `CAMERA_TARGETS`. */
  carNum: string;
  cameraGroupNum: number | null;
  cameraGroupName: string;
}

export interface ClipWindow {
  sessionNum: number;
  /** Session seconds. */
  startTime: number;
  duration: number;
  /** Where the host ends the clip, if that is earlier. */
  endTime?: number;
}
export interface ClipProgress extends PlaybackSample {
  speed?: number;
}

/** Carries the host's own words, so that the player can show them. */
export type HostError = Error & { uiMessage?: unknown };

export type HighlightSync = ReturnType<typeof createHighlightSync>;

const SEEK_TOLERANCE_SECONDS = 0.35;
const SEEK_TOLERANCE_FRAMES = 6;
const FRAMES_PER_SECOND = 60;

export function createHighlightSync(host: ReplayHost, clock: Clock) {
  const readState = (): Promise<ReadState> => host.replayState().catch(() => null);

  async function waitForState(
    isReached: (state: KnownState) => boolean,
    options: { timeoutMs?: number; intervalMs?: number } = {},
  ): Promise<WaitResult> {
    const timeoutMs = Math.max(250, Number(options.timeoutMs) || 3000);
    const intervalMs = Math.max(20, Number(options.intervalMs) || 50);
    const deadline = clock.now() + timeoutMs;
    let state: ReadState = null;
    // A read that never answers would hold up the player for good.
    const isLate = clock.wait(timeoutMs).then(() => "late" as const);
    while (clock.now() < deadline) {
      const read = await Promise.race([readState(), isLate]);
      if (read === "late") break;
      state = read;
      if (state?.ok && isReached(state)) return { ok: true, state };
      await clock.wait(intervalMs);
    }
    return { ok: false, timeout: true, state };
  }

  async function reach(
    step: string,
    isReached: (state: KnownState) => boolean,
    timeoutMs = 3000,
  ): Promise<Extract<WaitResult, { ok: true }>> {
    const result = await waitForState(isReached, { timeoutMs });
    if (!result.ok) throw new Error(`${step}-timeout`);
    return result;
  }

  async function seek(sessionNum: number, sessionTimeMs: number, frameNum: number | null) {
    checkAnswer("replay-seek", await host.replayGoto(sessionNum, sessionTimeMs, frameNum));
    return reach("replay-seek", (state) => {
      if (state.sessionNum !== sessionNum) return false;
      return frameNum === null
        ? Math.abs(state.sessionTime - sessionTimeMs / 1000) <= SEEK_TOLERANCE_SECONDS
        : Math.abs(state.frameNum - frameNum) <= SEEK_TOLERANCE_FRAMES;
    });
  }

  async function camera(carNum: string, groupNum: number | null, groupName: string) {
    const answer = await host.replayCamera(carNum, groupNum, groupName);
    checkAnswer("replay-camera", answer);
    const { groupNum: chosen, carIdx } = answer as { groupNum?: number; carIdx?: number };
    const group = Number.isFinite(chosen) ? chosen : groupNum;
    if (!Number.isFinite(group)) throw new Error("replay-camera: no camera group was named");
    // Which car leads may change while we wait for it.
    const isOneCar = !CAMERA_TARGETS.includes(String(carNum).trim().toLowerCase());
    const car = isOneCar && Number.isFinite(carIdx) && carIdx! >= 0 ? carIdx : undefined;
    return reach(
      "replay-camera",
      (state) => state.camGroupNumber === group && (car === undefined || state.camCarIdx === car),
      2000,
    );
  }

  async function play(speed?: number) {
    const wanted = playSpeed(speed);
    checkAnswer("replay-play", await host.replaySpeed(wanted));
    return reach("replay-play", (state) => isSpeed(state, wanted));
  }

  async function pause() {
    checkAnswer("replay-pause", await host.replayPause());
    return reach("replay-pause", (state) => state.speed === 0);
  }

  /** Leaves the replay paused on the wanted picture. */
  async function prepare(target: ReplayTarget) {
    await pause();
    const landed = await seek(target.sessionNum, target.sessionTimeMS, target.frameNum);
    return namesCamera(target)
      ? camera(target.carNum, target.cameraGroupNum, target.cameraGroupName)
      : landed;
  }

  /**
   * For cuts between short scenes: lands a little early and already running, and does not wait for the camera. Whoever calls
   * this awaits `camera` in the answer.
   */
  async function prepareFast(target: ReplayTarget & { leadMs?: number; speed?: number }) {
    const startedAt = clock.now();
    const { sessionNum, sessionTimeMS, frameNum } = target;
    const leadMs = Math.max(0, Number(target.leadMs) || 0);
    const speed = playSpeed(target.speed);
    const time = sessionTimeMS / 1000;
    const earliest = time - leadMs / 1000 - SEEK_TOLERANCE_SECONDS;
    const leadFrame = frameNum === null ? null : Math.round(frameNum - (leadMs / 1000) * FRAMES_PER_SECOND);

    const now = await readState();
    const isSpeedReady = now?.ok === true && now.sessionNum === sessionNum && isSpeed(now, speed);
    const cameraSwitch: Promise<unknown> = namesCamera(target)
      ? camera(target.carNum, target.cameraGroupNum, target.cameraGroupName)
      : Promise.resolve({ ok: true });
    // When the seek fails nobody is left to hear of the camera.
    cameraSwitch.catch(() => {});

    if (isSpeedReady && now.sessionTime >= earliest && now.sessionTime <= time + 0.25) {
      return { state: now, camera: cameraSwitch, timings: { seekMs: 0, skipped: true } };
    }

    const [moved, sped] = await Promise.all([
      host.replayGoto(sessionNum, Math.round(sessionTimeMS - leadMs), leadFrame, {
        afterSeconds: Math.round(leadMs + 1000) / 1000,
        timeoutMs: 1500,
      }),
      isSpeedReady ? null : host.replaySpeed(speed),
    ]);
    checkAnswer("replay-seek", moved);
    checkAnswer("replay-speed", sped);
    const { state } = await reach("replay-seek", (state) => {
      if (state.sessionNum !== sessionNum || !(state.speed > 0)) return false;
      return leadFrame === null
        ? state.sessionTime >= earliest && state.sessionTime <= time + 1
        : state.frameNum >= leadFrame - SEEK_TOLERANCE_FRAMES &&
            state.frameNum <= frameNum! + FRAMES_PER_SECOND;
    });
    return { state, camera: cameraSwitch, timings: { seekMs: clock.now() - startedAt, skipped: false } };
  }

  return Object.freeze({ camera, clipProgress, pause, play, prepare, prepareFast, seek, waitForState });
}

export function clipProgress(state: ReadState | undefined, clip: ClipWindow): ClipProgress {
  const duration = Math.max(0, Number(clip?.duration) || 0);
  const start = clip?.startTime;
  const end = Math.min(start + duration, Number.isFinite(clip?.endTime) ? clip.endTime! : Infinity);
  const isClips =
    state?.ok === true &&
    Number.isFinite(start) &&
    Number.isFinite(state.sessionTime) &&
    (!Number.isFinite(clip.sessionNum) || clip.sessionNum === state.sessionNum);
  if (!isClips) return { valid: false, elapsed: 0, finished: false, paused: true };
  const speed = Math.max(0, Number(state.speed) || 0);
  return {
    valid: true,
    elapsed: Math.min(Math.max(state.sessionTime - start, 0), duration),
    finished: state.sessionTime >= end,
    paused: speed === 0,
    speed,
  };
}

const playSpeed = (speed: unknown) => Math.max(0.1, Number(speed) || 1);
const isSpeed = (state: ReplayState, speed: number) => Math.abs(state.speed - speed) <= 0.05;
const namesCamera = ({ cameraGroupNum, cameraGroupName }: ReplayTarget) =>
  (cameraGroupNum ?? null) !== null || Boolean(cameraGroupName);

function checkAnswer(step: string, answer: HostAnswer | null | undefined): void {
  if (answer?.ok !== false) return;
  const error: HostError = new Error(`${step}-rejected: ${answer.code ?? answer.error ?? "refused"}`);
  if (answer.code) error.uiMessage = answer;
  throw error;
}
