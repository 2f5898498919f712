// What the buttons of the highlights player do, in whatever phase it is. Each of these is one action of the player.

import type { HighlightClip } from "../../../contract/highlights";
import { accepted, clamp, failure, frameAt, type HighlightPlayer, type PlayerParts } from "./player";
import { cameraAtOffset, compareLapClips, isFlashMode, shouldContinueSequence } from "./player-core";
import { clipStart, isOnAir, lengthOf, shownQueue } from "./player-state";

export function createTransport(player: HighlightPlayer, parts: PlayerParts) {
  const { state, host, replay, speed, view } = parts;

  const copyOf = (clips: readonly HighlightClip[]) => structuredClone([...clips]);
  const currentClip = () => state.sequence[state.currentIdx];

  /** Goes on with the clip that played last, if it still belongs to the reel. */
  function takeFreshSequence(): void {
    state.sequence = copyOf(state.playback);
    state.currentIdx = Math.max(0, indexOf(state.currentClipId));
  }
  const indexOf = (clipId: string | null) => state.sequence.findIndex(({ id }) => id === clipId);

  /** As the button means it when it is pressed. */
  async function playOrPause(): Promise<void> {
    if (state.phase === "playing") await pause();
    else if (state.phase === "paused") await resume();
    else if (state.phase === "ended") await restart();
    else await playCurrent();
  }

  async function playCurrent(): Promise<void> {
    if (state.playback.length === 0) return;
    if (state.sequence.length === 0 || !isOnAir(state)) {
      state.presentedLapKey = null;
      takeFreshSequence();
    }
    await player.playClipAt(currentClip() ? state.currentIdx : 0, 0, true);
  }

  async function playSingle(clip: HighlightClip): Promise<void> {
    if (state.scanning) return;
    await player.stopReel();
    state.presentedLapKey = null;
    const isInReel = state.playback.some(({ id }) => id === clip.id);
    state.sequence = copyOf(isInReel ? state.playback : [...state.playback, clip]).sort(compareLapClips);
    await player.playClipAt(indexOf(clip.id), 0, false);
  }

  async function restart(): Promise<void> {
    if (state.playback.length === 0) return;
    await player.stopReel();
    state.presentedLapKey = null;
    state.sequence = copyOf(state.playback);
    await player.playClipAt(0, 0, state.sequence.length > 1);
  }

  async function pause(): Promise<void> {
    state.savedAutoPlay = state.autoPlay;
    state.autoPlay = false;
    player.moveOn();
    try {
      // The graphics stop too, even when the replay does not.
      const [paused] = await Promise.allSettled([replay.pause()]);
      await accepted(host.hlPlaybackPause());
      if (paused.status === "rejected") throw paused.reason;
      showPausedAt(paused.value.state);
      if (state.miniActive) await player.reel("pause");
      player.setPhase("paused");
    } catch (error) {
      await player.giveUp(failure("highlights.pauseFailed", error));
    }
  }

  function showPausedAt(read: Parameters<typeof replay.clipProgress>[0]): void {
    const clip = currentClip();
    if (!clip) return;
    const { sessionNum, duration } = clip;
    const bounds = { sessionNum, startTime: clipStart(clip), duration, endTime: state.activeEndTime };
    const progress = replay.clipProgress(read, bounds);
    if (progress.valid) state.clipElapsed = progress.elapsed;
    view.showProgress();
  }

  async function resume(): Promise<void> {
    const clip = currentClip();
    if (!clip) return;
    try {
      // A clip that was jumped to in the pause may open another lap.
      await player.withLapTransition(clip, () => {});
      state.autoPlay = state.savedAutoPlay;
      player.setPhase("playing");
      player.follow(clip);
    } catch (error) {
      await player.giveUp(failure("highlights.resumeFailed", error));
    }
  }

  async function jump(by: number): Promise<void> {
    if (state.playback.length === 0 && state.sequence.length === 0) return;
    const startPaused = state.phase === "paused";
    const goesOn = shouldContinueSequence(state);
    if (state.sequence.length === 0 || !isOnAir(state)) takeFreshSequence();
    const index = clamp(state.currentIdx + by, 0, state.sequence.length - 1);
    await player.playClipAt(index, 0, goesOn, { startPaused });
  }

  async function seekBy(seconds: number): Promise<void> {
    const clip = currentClip();
    if (state.scanning || !clip) return;
    const isPlaying = state.phase === "playing";
    const goesOn = shouldContinueSequence(state);
    const target = clamp(state.clipElapsed + seconds, 0, clip.duration);
    if (target === clip.duration) {
      const hasNext = goesOn && state.currentIdx + 1 < state.sequence.length;
      if (hasNext) return player.playClipAt(state.currentIdx + 1, 0, true, { startPaused: !isPlaying });
      state.clipElapsed = clip.duration;
      return player.finish();
    }
    // Nothing is open any more: the clip begins anew, and waits there.
    if (!isOnAir(state)) return player.playClipAt(state.currentIdx, target, goesOn, { startPaused: true });
    player.moveOn();
    try {
      await replay.pause();
      await accepted(host.hlPlaybackPause());
      const { sessionNum, duration } = clip;
      const targetMs = Math.round((clipStart(clip) + target) * 1000);
      const landed = await replay.seek(sessionNum, targetMs, frameAt(clip, target));
      const { sessionTime } = landed.state;
      if (!Number.isFinite(sessionTime)) throw new Error("replay-position-unconfirmed");
      const elapsed = clamp(sessionTime - clipStart(clip), 0, duration);
      await accepted(host.hlPlaybackSeek(sessionNum, sessionTime, Math.max(0, duration - elapsed)));
      state.clipElapsed = elapsed;
      if (isFlashMode(clip.mode)) {
        const { index, cameraGroup, cameraGroupNum } = cameraAtOffset(clip, elapsed);
        await replay.camera(clip.carNum, cameraGroupNum, cameraGroup);
        state.cameraCutIndex = index;
      }
      view.showProgress();
      if (isPlaying) {
        await player.startHeldClip();
        state.autoPlay = goesOn;
        player.setPhase("playing");
        player.follow(clip);
      } else {
        state.savedAutoPlay = goesOn;
        player.setPhase("paused");
      }
    } catch (error) {
      await player.giveUp(failure("highlights.seekFailed", error));
    }
  }

  /** To a share of the whole timeline. */
  async function seekTo(share: number): Promise<void> {
    if (state.scanning || shownQueue(state).length === 0) return;
    if (state.sequence.length === 0 || !isOnAir(state)) state.sequence = copyOf(state.playback);
    const startPaused = state.phase === "paused";
    const goesOn = shouldContinueSequence(state);
    const target = clamp(share || 0, 0, 1) * lengthOf(state.sequence);
    let before = 0;
    for (const [index, { duration }] of state.sequence.entries()) {
      if (before + duration > target) {
        return player.playClipAt(index, target - before, goesOn, { startPaused });
      }
      before += duration;
    }
    const last = state.sequence.length - 1;
    const almostOver = Math.max(0, (state.sequence[last]?.duration ?? 0) - 0.05);
    await player.playClipAt(last, almostOver, false, { startPaused });
  }

  async function changeSpeed(): Promise<void> {
    try {
      if (state.phase === "playing") await replay.play(speed());
      const hasClip = state.currentIdx >= 0 && ["playing", "paused"].includes(state.phase);
      if (hasClip) await accepted(host.hlPlaybackSpeed(speed()));
    } catch (error) {
      const text = failure("highlights.speedFailed", error);
      await player.stop();
      player.setPhase("error", text);
    }
  }

  return { playOrPause, playSingle, restart, jump, seekBy, seekTo, changeSpeed };
}
