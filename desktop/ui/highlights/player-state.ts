// What the highlights player and its page know. Both read and write this one record.

import type { CameraGroup, HostMessage } from "../../../contract/bridge";
import type { HighlightClip, HighlightMode, HighlightsStatus } from "../../../contract/highlights";
import { compareLapClips } from "./player-core";

export type PlayerPhase = "idle" | "loading" | "playing" | "paused" | "ended" | "error";

/** Stands in the player's line in place of the phase's own text: a text of the panel, or the host's words. */
export type StateText = { key: string; params?: Record<string, unknown> } | { message: unknown } | null;

export interface PlayerState {
  /** How the clips on hand were cut. */
  mode: HighlightMode;
  /** As the host lists them. */
  clips: HighlightClip[];
  /** The included ones, in race order. */
  playback: HighlightClip[];
  /** A copy of `playback` from when it began to play: what the operator changes meanwhile waits for the next time. */
  sequence: HighlightClip[];
  /** In `sequence`; -1 for none. */
  currentIdx: number;
  currentClipId: string | null;
  phase: PlayerPhase;
  stateText: StateText;
  /** Go on with the next clip. */
  autoPlay: boolean;
  /** `autoPlay` for after the pause. */
  savedAutoPlay: boolean;
  /** Seconds of the current clip. */
  clipElapsed: number;
  /** Session seconds at which the host ends the current clip. */
  activeEndTime: number;
  /** Goes up whenever playback takes another turn. What was begun before that no longer counts. */
  generation: number;
  /** The lap that was announced last. */
  presentedLapKey: string | null;
  /** The camera cut in force; -1 for the clip's own camera. */
  cameraCutIndex: number;
  /** The host runs a short reel with its soundtrack. */
  miniActive: boolean;
  /** How much earlier a fast cut has to begin, learned from each of them. */
  cutLeadMs: number;

  typeFilter: string;
  /** "all" or the key of a driver. */
  pilotFilter: string;
  cameraGroups: CameraGroup[];
  /** Of `clips`; -1 before the first list. */
  revision: number;
  scanning: boolean;
  /** A scan has been asked for and not yet answered. */
  scanPreparing: boolean;
  scanRequestError: Partial<HostMessage> | null;
  lastStatus: HighlightsStatus | null;
}

export const createPlayerState = (): PlayerState => ({
  mode: "extended",
  clips: [],
  playback: [],
  sequence: [],
  currentIdx: -1,
  currentClipId: null,
  phase: "idle",
  stateText: null,
  autoPlay: false,
  savedAutoPlay: false,
  clipElapsed: 0,
  activeEndTime: Number.NaN,
  generation: 0,
  presentedLapKey: null,
  cameraCutIndex: -1,
  miniActive: false,
  cutLeadMs: 300,
  typeFilter: "all",
  pilotFilter: "all",
  cameraGroups: [],
  revision: -1,
  scanning: false,
  scanPreparing: false,
  scanRequestError: null,
  lastStatus: null,
});

export const clipStart = (clip: HighlightClip): number => clip.sessionTime + clip.startOffset;

export const lengthOf = (clips: readonly HighlightClip[]): number =>
  clips.reduce((sum, { duration }) => sum + duration, 0);

/** Keeps `playback` in step with the list. */
export function takeClips(state: PlayerState, clips: HighlightClip[] | undefined): void {
  state.clips = clips ?? [];
  state.playback = state.clips.filter(({ included }) => included).sort(compareLapClips);
}

/** What timeline and progress show: the clips that play, or those that would. */
export function shownQueue({ phase, sequence, playback }: PlayerState): HighlightClip[] {
  return sequence.length > 0 && phase !== "idle" && phase !== "error" ? sequence : playback;
}

/** The stream shows the replay. */
export const isOnAir = ({ phase }: PlayerState): boolean => ["loading", "playing", "paused"].includes(phase);

export function forgetSequence(state: PlayerState): void {
  state.sequence = [];
  state.currentIdx = -1;
  state.currentClipId = null;
}
