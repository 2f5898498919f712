// What the Highlights page knows: the reel and its player as the host tells of them, and what the operator has chosen here.

import type { CameraGroup } from "../../../contract/director";
import type {
  HighlightClip,
  HighlightMode,
  HighlightsStatus,
  ReelPlayer,
} from "../../../contract/highlights";
import type { PanelText } from "../../../contract/panel-text";
import { compareLapClips } from "../../highlight-player-core";
import type { StateText } from "../answers";

export interface PageState {
  /** How the clips on hand were cut. */
  mode: HighlightMode;
  /** As the host lists them. */
  clips: HighlightClip[];
  /** Of `clips`; -1 before the first list. */
  revision: number;
  player: ReelPlayer;
  /** What the player plays, or played last. */
  sequence: HighlightClip[];
  /** Until the player says something itself. */
  note: StateText;
  /** The host has refused what the operator asked for last. */
  isRefused: boolean;

  typeFilter: string;
  /** "all" or the key of a driver. */
  pilotFilter: string;
  cameraGroups: CameraGroup[];
  scanning: boolean;
  /** A scan has been asked for and not yet answered. */
  scanPreparing: boolean;
  scanRequestError: Partial<PanelText> | null;
  lastStatus: HighlightsStatus | null;
}

export const createPageState = (): PageState => ({
  mode: "extended",
  clips: [],
  revision: -1,
  player: { phase: "idle", sequenceId: -1, currentIdx: -1, clipElapsed: 0, speed: 1 },
  sequence: [],
  note: null,
  isRefused: false,
  typeFilter: "all",
  pilotFilter: "all",
  cameraGroups: [],
  scanning: false,
  scanPreparing: false,
  scanRequestError: null,
  lastStatus: null,
});

/** What timeline and progress show: the clips that play, or those that would. */
export function hlPlaybackQueue({ player, sequence, clips }: PageState): HighlightClip[] {
  if (sequence.length > 0 && player.phase !== "idle" && player.phase !== "error") return sequence;
  return clips.filter(({ included }) => included).sort(compareLapClips);
}

export const lengthOf = (clips: readonly HighlightClip[]): number =>
  clips.reduce((sum, { duration }) => sum + duration, 0);
