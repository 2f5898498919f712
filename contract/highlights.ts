// The clips of a highlight reel, as the host cuts them and the control panel lists and plays them.

import type { PanelText } from "./panel-text";

/** The whole race with all graphics, a reel of a minute, or every moment in a few seconds each. */
export type HighlightMode = "extended" | "miniclip" | "dynamic";
export const HIGHLIGHT_MODES: readonly HighlightMode[] = Object.freeze(["extended", "miniclip", "dynamic"]);
/** So many times its own speed, a race may be scanned for them. */
export const SCAN_SPEEDS: readonly number[] = Object.freeze([1, 2, 4, 8, 12, 16]);

/** What a clip is about. */
export const CLIP_EVENT_TYPES = Object.freeze([
  "START",
  "RESTART",
  "OVERTAKE",
  "INCIDENT",
  "YELLOW",
  "FINISH",
] as const);
export type ClipEventType = (typeof CLIP_EVENT_TYPES)[number];
/** The short reels show the start in scenes of their own. */
export type ClipType = ClipEventType | "START_TV1" | "START_CHOPPER" | "START_GYRO";

/** `subject`: the car that the clip is about. `other`: the one that it passed. `involved`: everybody else. */
export type ClipRole = "subject" | "other" | "involved";

export interface ClipParticipant {
  carIdx: number;
  carNum: string;
  name: string;
  role: ClipRole;
  /** In the race, once the moment was over. */
  position: number | null;
}

/** One moment of the race within a clip. */
export interface ClipEvent {
  type: ClipEventType;
  /** Session seconds. */
  sessionTime: number;
  /** The one that the leader was driving, from 1. */
  lap: number;
  /** The place of the car that it is about. */
  position: number | null;
  participants: ClipParticipant[];
}

export interface CameraCut {
  /** Seconds from the start of the clip. */
  at: number;
  cameraGroup: string;
  cameraGroupNum: number | null;
}

export interface HighlightClip {
  /** Stays the same when the reel is built once more in the same mode. */
  id: string;
  mode: HighlightMode;
  type: ClipType;
  label: PanelText;
  /** Says more than the label. */
  description: PanelText;
  /** Part of the reel; the other clips are only listed. */
  included: boolean;
  sessionNum: number;
  /** Session seconds of the clip's moment. */
  sessionTime: number;
  /** Where the clip begins, in seconds from its moment. */
  startOffset: number;
  /** Seconds. */
  duration: number;
  /** Always null: a tape that drops its beginning counts its frames anew, while session time stays right. */
  frameNum: number | null;
  /** The car that the camera follows. */
  carNum: string;
  cameraGroup: string;
  /** Null while the simulator lists no such group. */
  cameraGroupNum: number | null;
  /** Later cameras of the clip, in order. */
  cameraCuts: CameraCut[];
  /** Without doubles, the subject first. */
  participants: ClipParticipant[];
  /** First the one that the clip is about. */
  events: ClipEvent[];
}

export interface HighlightsStatus {
  /** `active`: a race is recorded. `ready`: a reel has been cut. */
  status: "idle" | "active" | "scanning" | "ready";
  /** While a scan runs. */
  scanPhase?: "locating-end" | "locating-start" | "scanning";
  scanSpeed?: number;
  eventCount: number;
  clipCount: number;
  /** Grows with every change of the clips, also across a restart of the host. */
  revision: number;
  playable: boolean;
  /** Why the clips can't be played now. */
  reason?: PanelText;
  /** Why the last scan stopped. */
  scanError?: PanelText;
  /** Of the included clips. */
  totalSeconds: number;
  /** Moments that a reel can be cut from. */
  buildCount: number;
}

export interface ClipList {
  clips: HighlightClip[];
  revision: number;
}

export type PlayerPhase = "idle" | "loading" | "playing" | "paused" | "ended" | "error";

/** The reel that plays, or played last. Every panel shows the same. */
export interface ReelPlayer {
  phase: PlayerPhase;
  /** In place of the phase's own text: one of the panel's, or the host's words. */
  text?: { key: string } | { message: PanelText };
  /** Another one whenever other clips are to be played. */
  sequenceId: number;
  /** The clip on air, within the sequence; -1 for none. */
  currentIdx: number;
  /** Seconds of it. */
  clipElapsed: number;
  speed: number;
}

/** Without a clip, the reel goes on with the one that played last. */
export interface PlayRequest {
  /** This one alone, also if it is not part of the reel. */
  clipId?: string;
  /** From the reel's beginning. */
  again?: boolean;
}

export type SeekRequest =
  | { clips: -1 | 1 }
  /** Never out of the clip backwards. */
  | { seconds: number }
  /** Of the whole reel, from 0 to 1. */
  | { share: number };

/** How scripts say it that know where a clip lies: from this session second on, so many seconds of it. */
export type TapePart = [sessionNum: number, sessionTime: number, seconds: number];
