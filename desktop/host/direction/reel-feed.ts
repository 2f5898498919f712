// A short highlights reel as its pages hear of it: which graphics it takes off the picture, and how far its music is.

import type { Configuration } from "../../../contract/configuration";
import type { ReelPresentation } from "../../../contract/feed";
import type { HighlightMode } from "../../../contract/highlights";
import type { Audience } from "../feed/audience";
import type { Feed } from "../feed/feed";
import { soundAddress } from "../server/sounds";

/** One run of it, from its first scene to its last. */
export interface ReelRun {
  id: number;
  mode: Exclude<HighlightMode, "extended">;
  /** Until the first scene is there, the graphics are still those of the live race, and the music waits. */
  hasScene: boolean;
  /** Of the music, before `sinceMs`. */
  playedMs: number;
  /** Undefined while it waits. */
  sinceMs?: number | undefined;
  endsAtMs: number;
}

export interface ReelFeed {
  /** Undefined when there is none. */
  show(run: ReelRun | undefined): void;
}

export function newRun(id: number, mode: ReelRun["mode"]): ReelRun {
  return { id, mode, hasScene: false, playedMs: 0, endsAtMs: Number.POSITIVE_INFINITY };
}

/** Also with every further scene: the music plays on then. `leftMs`: until the reel is over. */
export function runOn(run: ReelRun, leftMs: number, nowMs: number): ReelRun {
  return { ...run, sinceMs: run.sinceMs ?? nowMs, endsAtMs: nowMs + leftMs };
}

export function pauseRun(run: ReelRun, nowMs: number): ReelRun {
  return { ...run, playedMs: playedUntil(run, nowMs), sinceMs: undefined };
}

/** Until the first scene is there, the graphics are still those of the live race. */
export function isSelective({ mode, hasScene }: ReelRun, { highlights }: Configuration): boolean {
  return mode === "dynamic" && highlights.dynamic.graphics && hasScene;
}

export function createReelFeed(
  feed: Feed,
  tape: { reel?: ReelRun | undefined },
  config: () => Configuration,
): ReelFeed {
  function presentation({ sounds }: Pick<Audience, "sounds">): ReelPresentation {
    if (!tape.reel) return { on: false, selective: false };
    const { id, mode, sinceMs, endsAtMs } = tape.reel;
    const { highlights } = config();
    const { audioEnabled } = highlights[mode];
    const volume = sounds?.includes("reel") ? highlights[mode].volume : 0;
    const nowMs = performance.now();
    return {
      on: true,
      selective: isSelective(tape.reel, config()),
      id,
      active: true,
      paused: sinceMs === undefined,
      elapsedMs: Math.round(playedUntil(tape.reel, nowMs)),
      leftMs: Math.max(0, Math.round(endsAtMs - nowMs)),
      audio: { audioEnabled, audioUrl: soundAddress(config(), mode), volume },
    };
  }

  feed.keep("MiniclipPresentation", presentation);

  return {
    show(run) {
      if (run === tape.reel) return;
      tape.reel = run;
      feed.refresh("MiniclipPresentation");
    },
  };
}

function playedUntil({ playedMs, sinceMs }: ReelRun, nowMs: number): number {
  return playedMs + (sinceMs === undefined ? 0 : nowMs - sinceMs);
}
