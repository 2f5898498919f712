// Plays highlight clips one after the other through the simulator's replay: moves it to each clip, has the host run the
// graphics, follows the replay to the clip's end, and brings the simulator back to live after the last one.

import type { BridgeApi, HostAnswer } from "../../../contract/bridge";
import type { HighlightClip } from "../../../contract/highlights";
import type { Clock } from "./clock";
import {
  cameraAtOffset,
  clipLap,
  createPlaybackHealth,
  createTransitionGate,
  isFlashMode,
  lapGroupKey,
  shouldOverlapLap,
} from "./player-core";
import { clipStart, isOnAir, type PlayerPhase, type PlayerState, type StateText } from "./player-state";
import type { HighlightSync, HostError, ReplayTarget } from "./replay-sync";

export type PlayerHost = Pick<
  BridgeApi,
  | "highlightsValidatePlayback"
  | "hlPlaybackStart"
  | "hlPlaybackStop"
  | "hlPlaybackPause"
  | "hlPlaybackResume"
  | "hlPlaybackSeek"
  | "hlPlaybackSpeed"
  | "hlReturnLive"
  | "hlTransitionBegin"
  | "hlTransitionFinish"
  | "miniclipPresentation"
  | "previewTowerConfig"
  | "replayState"
>;

export interface PlayerParts {
  state: PlayerState;
  host: PlayerHost;
  replay: HighlightSync;
  clock: Clock;
  /** The operator's choice at this moment. */
  speed(): number;
  announcesLaps(): boolean;
  view: PlayerView;
}
/** Each draws what the state says. */
export interface PlayerView {
  showPhase(): void;
  showBusy(isBusy: boolean): void;
  showClip(clip: HighlightClip): void;
  showTimeline(): void;
  showProgress(): void;
}

interface PreparedClip {
  /** Seconds of the clip that had passed where the replay landed. */
  elapsed: number;
  /** Session seconds at which the clip ends. */
  endTime: number;
}

export type HighlightPlayer = ReturnType<typeof createHighlightPlayer>;

export function createHighlightPlayer({
  state,
  host,
  replay,
  clock,
  speed,
  announcesLaps,
  view,
}: PlayerParts) {
  const gate = createTransitionGate(view.showBusy);
  let endMonitor = () => {};

  /** One action at a time; false when it was dropped because another one runs. */
  async function run(action: () => unknown): Promise<boolean> {
    const answer = await gate.run(async () => {
      try {
        await action();
      } catch (error) {
        if (state.miniActive) await endOnAir();
        setPhase("error", failure("highlights.playerFailed", error));
      }
    });
    return answer.accepted;
  }

  function setPhase(phase: PlayerPhase, text: StateText = null): void {
    state.phase = phase;
    state.stateText = text;
    view.showPhase();
  }

  /** What was begun before this no longer counts. */
  function moveOn(): void {
    state.generation++;
    endMonitor();
  }

  async function reel(command: string, mode?: string, isNoStart?: boolean): Promise<void> {
    const answer = await accepted(host.miniclipPresentation(command, mode, isNoStart));
    state.miniActive = answer.active === true;
  }
  const stopReel = async () => {
    if (state.miniActive) await reel("stop");
  };

  const previewTower = (collapsed: boolean) => host.previewTowerConfig({ collapsed }).catch(() => {});

  /** Whatever went wrong, nothing goes on playing on air. */
  async function endOnAir(): Promise<void> {
    await Promise.allSettled([replay.pause(), host.hlPlaybackStop(), stopReel()]);
    await previewTower(false);
  }

  async function giveUp(text: StateText): Promise<void> {
    state.autoPlay = state.savedAutoPlay = false;
    moveOn();
    await endOnAir();
    setPhase("error", text);
  }

  // Preparing a clip

  function replayTarget(clip: HighlightClip, offset: number): ReplayTarget {
    const { cameraGroup, cameraGroupNum } = cameraAtOffset(clip, offset);
    return {
      sessionNum: clip.sessionNum,
      sessionTimeMS: Math.round((clipStart(clip) + offset) * 1000),
      frameNum: frameAt(clip, offset),
      carNum: clip.carNum,
      cameraGroupNum,
      cameraGroupName: cameraGroup,
    };
  }

  /** Answers none when the clip does not play; the phase then says why. */
  async function prepare(
    clip: HighlightClip,
    offset: number,
    startPaused: boolean,
  ): Promise<PreparedClip | null> {
    if (state.scanning) return null;
    const permission = await host.highlightsValidatePlayback(clip.id);
    if (!permission?.ok) {
      state.autoPlay = false;
      setPhase("error", { message: permission });
      return null;
    }
    setPhase("loading");
    const isFlash = isFlashMode(clip.mode);
    const followsScene = isFlash && state.miniActive;
    try {
      if (!isFlash) await stopReel();
      else if (!state.miniActive) await reel("start", clip.mode, !clip.type.startsWith("START"));
      state.cameraCutIndex = cameraAtOffset(clip, offset).index;
      if (followsScene && !startPaused) {
        try {
          return await cutTo(clip, offset);
        } catch (error) {
          console.warn("[highlights] A fast cut failed, and is made again with care:", error);
        }
      }
      const startedAt = clock.now();
      const prepared = await withLapTransition(clip, () => standAt(clip, offset), !startPaused);
      logCut(clip, { path: "careful", totalMs: clock.now() - startedAt });
      return prepared;
    } catch (error) {
      console.error("[highlights] Playback synchronization failed:", error);
      await giveUp(hostText(error) ?? { key: "highlights.playbackFailed" });
      return null;
    }
  }

  /** The replay waits on the clip's picture, and the graphics stand there with it. */
  async function standAt(clip: HighlightClip, offset: number): Promise<PreparedClip> {
    await host.hlPlaybackStop(true);
    const landed = await replay.prepare(replayTarget(clip, offset));
    const prepared = await startOnHost(clip, landed.state.sessionTime, true);
    await previewTower(clip.mode === "extended" && clip.type.startsWith("START"));
    return prepared;
  }

  /** From one short scene to the next, while the replay runs on. */
  async function cutTo(clip: HighlightClip, offset: number): Promise<PreparedClip> {
    const startedAt = clock.now();
    await host.hlPlaybackStop(true);
    const target = { ...replayTarget(clip, offset), leadMs: state.cutLeadMs, speed: speed() };
    const { state: landed, camera, timings } = await replay.prepareFast(target);
    const prepared = await startOnHost(clip, landed.sessionTime, false);
    if (state.miniActive) await reel("resume");
    const runsAt = clock.now();
    await camera;
    if (!timings.skipped) state.cutLeadMs = learnedLead(state.cutLeadMs, timings.seekMs);
    logCut(clip, {
      path: timings.skipped ? "running on" : "seek",
      seekMs: timings.seekMs,
      cameraMs: clock.now() - runsAt,
      totalMs: clock.now() - startedAt,
    });
    return prepared;
  }

  async function startOnHost(clip: HighlightClip, landedAt: number, isHeld: boolean): Promise<PreparedClip> {
    if (!Number.isFinite(landedAt)) throw new Error("replay-position-unconfirmed");
    const elapsed = clamp(landedAt - clipStart(clip), 0, clip.duration);
    const remaining = Math.max(0, clipStart(clip) + clip.duration - landedAt);
    const place = state.sequence.findIndex(({ id }) => id === clip.id);
    const neighbours = {
      previous: state.sequence[place - 1]?.id ?? null,
      next: (state.autoPlay && state.sequence[place + 1]?.id) || null,
    };
    const answer = await accepted(
      host.hlPlaybackStart(clip.sessionNum, landedAt, remaining, speed(), isHeld, clip.id, neighbours),
    );
    const { endTime } = answer as { endTime?: number };
    return { elapsed, endTime: endTime || landedAt + remaining };
  }

  /**
   * A card opens each lap of an extended reel, and the replay moves while it covers the picture. Its end starts the clip;
   * without a card, we do. A clip that is not to run yet has neither.
   */
  async function withLapTransition<Result>(
    clip: HighlightClip,
    work: () => Promise<Result> | Result,
    startsClip = true,
  ): Promise<Result> {
    if (!startsClip) return work();
    const key = lapGroupKey(clip);
    const isDue = !isFlashMode(clip.mode) && key !== null && key !== state.presentedLapKey && announcesLaps();
    let result: Result;
    if (isDue) {
      const { id } = await accepted(host.hlTransitionBegin(clipLap(clip)!));
      try {
        result = await work();
        await accepted(host.hlTransitionFinish(id));
      } catch (error) {
        await host.hlTransitionFinish(id, true).catch(() => {});
        throw error;
      }
    } else {
      result = await work();
      await startHeldClip();
    }
    state.presentedLapKey = key;
    return result;
  }

  async function startHeldClip(): Promise<void> {
    await accepted(host.hlPlaybackResume());
    await Promise.all([replay.play(speed()), state.miniActive ? reel("resume") : null]);
  }

  // From clip to clip

  async function playClipAt(
    index: number,
    offset = 0,
    autoPlay = state.autoPlay,
    { startPaused = false } = {},
  ): Promise<void> {
    if (state.scanning) return;
    const clip = state.sequence[index];
    if (!clip) return finish();
    moveOn();
    state.autoPlay = autoPlay;
    state.currentIdx = index;
    state.currentClipId = clip.id;
    state.clipElapsed = clamp(offset || 0, 0, clip.duration);
    const prepared = await prepare(clip, state.clipElapsed, startPaused);
    if (!prepared) return;
    state.clipElapsed = prepared.elapsed;
    state.activeEndTime = prepared.endTime;
    view.showClip(clip);
    if (startPaused) {
      state.savedAutoPlay = autoPlay;
      state.autoPlay = false;
      setPhase("paused");
    } else {
      setPhase("playing");
      follow(clip);
    }
    view.showTimeline();
    view.showProgress();
  }

  /** Watches the replay while the clip plays. */
  function follow(clip: HighlightClip): void {
    moveOn();
    const { generation } = state;
    const isCurrent = () => state.generation === generation;
    const start = clipStart(clip);
    const health = createPlaybackHealth({ maxInvalidSamples: 6, stallTimeoutMs: 3000 });
    let hasRecovered = false;
    let isLooking = false;

    async function look(): Promise<void> {
      const read = await host.replayState();
      if (!isCurrent()) return;
      const { sessionNum, duration } = clip;
      const endTime = state.activeEndTime;
      const progress = replay.clipProgress(read, { sessionNum, startTime: start, duration, endTime });
      if (read?.ok && read.playing === false && !progress.finished) {
        await run(() => failClip(clip, generation, { key: "highlights.replayInterrupted" }));
        return;
      }
      // A replay that stands still has stalled, whoever paused it.
      const seen = health.observe({ ...progress, paused: false }, clock.now());
      if (progress.valid) {
        state.clipElapsed = progress.elapsed;
        view.showProgress();
      }
      const opensNextLap = shouldOverlapLap({
        current: clip,
        next: state.autoPlay ? state.sequence[state.currentIdx + 1] : null,
        remaining: Math.min(duration, endTime - start) - progress.elapsed,
        speed: progress.speed ?? 0,
        enabled: !isFlashMode(clip.mode) && announcesLaps(),
      });
      if (opensNextLap || seen.status === "finished") {
        await run(() => completeClip(clip, generation));
        return;
      }
      if (progress.valid && cameraAtOffset(clip, progress.elapsed).index !== state.cameraCutIndex) {
        await run(() => changeCamera(clip, progress.elapsed, generation));
        return;
      }
      if (seen.failed) {
        console.warn("[highlights] The replay does not move on:", seen.reason);
        await recover({ key: "highlights.replayStalled" });
      }
    }

    async function recover(text: StateText): Promise<void> {
      if (hasRecovered) {
        await run(() => failClip(clip, generation, text));
        return;
      }
      hasRecovered = await run(async () => {
        if (!isCurrent() || state.phase !== "playing") return;
        try {
          await replay.play(speed());
          health.reset();
        } catch {
          await failClip(clip, generation, text);
        }
      });
    }

    async function tick(): Promise<void> {
      if (!isCurrent() || isLooking || gate.busy || state.phase !== "playing") return;
      isLooking = true;
      try {
        await look();
      } catch (error) {
        if (isCurrent() && health.observe(null, clock.now()).failed) {
          await recover(failure("highlights.playerFailed", error));
        }
      } finally {
        isLooking = false;
      }
    }

    endMonitor = clock.every(isFlashMode(clip.mode) ? 50 : 150, tick);
    tick();
  }

  async function changeCamera(clip: HighlightClip, elapsed: number, generation: number): Promise<void> {
    const { index, cameraGroup, cameraGroupNum } = cameraAtOffset(clip, elapsed);
    try {
      await replay.camera(clip.carNum, cameraGroupNum, cameraGroup);
      state.cameraCutIndex = index;
    } catch (error) {
      await failClip(clip, generation, failure("highlights.playerFailed", error));
    }
  }

  const isStillPlaying = (clip: HighlightClip, generation: number) =>
    state.generation === generation && state.currentClipId === clip.id;

  async function completeClip(clip: HighlightClip, generation: number): Promise<void> {
    if (!isStillPlaying(clip, generation)) return;
    state.clipElapsed = clip.duration;
    view.showProgress();
    const hasNext = state.autoPlay && state.currentIdx + 1 < state.sequence.length;
    if (hasNext) await playClipAt(state.currentIdx + 1, 0, true);
    else await finish();
  }

  async function failClip(clip: HighlightClip, generation: number, text: StateText): Promise<void> {
    if (!isStillPlaying(clip, generation)) return;
    await stop();
    setPhase("error", text);
  }

  async function finish(): Promise<void> {
    state.autoPlay = state.savedAutoPlay = false;
    moveOn();
    setPhase("loading", { key: "highlights.player.returningLive" });
    let trouble: StateText = null;
    try {
      if (state.miniActive) await reel("pause");
      await accepted(host.hlReturnLive());
    } catch (error) {
      trouble = failure("highlights.liveFailed", error);
    }
    await Promise.allSettled([host.hlPlaybackStop(), stopReel()]);
    await previewTower(false);
    view.showProgress();
    if (trouble) setPhase("error", trouble);
    else setPhase("ended", { key: "highlights.player.endedLive" });
  }

  /** The clip stays the current one, so that the next play begins with it. */
  async function stop(): Promise<void> {
    // With nothing of ours on air, a pause would freeze the live picture.
    const isReplayShown = isOnAir(state);
    await stopReel();
    state.presentedLapKey = null;
    state.autoPlay = false;
    moveOn();
    if (isReplayShown) {
      await replay.pause().catch((error) => console.warn("[highlights] The replay did not pause:", error));
    }
    await host.hlPlaybackStop(false);
    await previewTower(false);
    setPhase("idle");
  }

  return {
    run,
    setPhase,
    moveOn,
    reel,
    stopReel,
    giveUp,
    withLapTransition,
    startHeldClip,
    playClipAt,
    follow,
    finish,
    stop,
    get isBusy(): boolean {
      return gate.busy;
    },
  };
}

/** Turns a refusal into an error that carries the host's words. */
export async function accepted<Extra>(pending: Promise<HostAnswer<Extra>>): Promise<{ ok: true } & Extra> {
  const answer = await pending;
  if (answer?.ok === true) return answer;
  const error: HostError = new Error(answer?.error ?? answer?.code ?? "The host refused");
  error.uiMessage = answer ?? {};
  throw error;
}

export function hostText(error: unknown): StateText {
  const message = (error as HostError | undefined)?.uiMessage;
  return message ? { message } : null;
}

/** What the operator reads about it; the log keeps the rest. */
export function failure(key: string, error: unknown): StateText {
  console.error(`[highlights] ${key}:`, error);
  return hostText(error) ?? { key };
}

export const frameAt = ({ frameNum }: HighlightClip, offset: number): number | null =>
  frameNum === null ? null : Math.round(frameNum + offset * 60);

export const learnedLead = (leadMs: number, seekMs: number): number =>
  clamp(Math.round(0.7 * leadMs + 0.3 * seekMs), 0, 1000);

function logCut({ mode }: HighlightClip, timings: Record<string, string | number>): void {
  console.info("[highlights] cut timing", { mode, ...timings });
}

export const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);
