// What the operator has chosen on the Director Cut page, and what the page knows of the host.

import type { DirectorSnapshot } from "../../../contract/director";
import type { StateText } from "../answers";
import type { CameraMix } from "./camera-mix";
import type { MomentFilter } from "./console-core";
import { NOTHING_KNOWN } from "./console-core";

export interface ConsoleState {
  snapshot: DirectorSnapshot;
  /** The host is at work on a request. */
  isBusy: boolean;
  /** It did not tell where the race stands when it was last asked. */
  isLost: boolean;
  carIdx: number | null;
  camera: string;
  speed: number;
  /** The automatic director may work on a replay as if it were live. */
  playback: boolean;
  mix: CameraMix;
  moments: MomentFilter;
  /** Chosen for single moments, by their id. */
  momentCameras: Map<string, string>;
  message: { text: StateText; isError: boolean };
}

export function createConsoleState(): ConsoleState {
  return {
    snapshot: NOTHING_KNOWN,
    isBusy: false,
    isLost: false,
    carIdx: null,
    camera: "",
    speed: 1,
    playback: false,
    mix: {},
    moments: { type: "all", search: "", page: 1 },
    momentCameras: new Map(),
    message: { text: null, isError: false },
  };
}

export const hasSnapshot = ({ snapshot }: ConsoleState): boolean => snapshot !== NOTHING_KNOWN;

/** What viewers see of the simulator: nothing while it is away. */
export function airOf({ snapshot: { connected, replay } }: ConsoleState): "live" | "replay" | "none" {
  if (!connected) return "none";
  return replay.onAir ? "replay" : "live";
}

export const canCommand = ({ snapshot, isBusy, isLost }: ConsoleState): boolean =>
  !isBusy && !isLost && snapshot.available && !snapshot.locked;

/** A part of the page, which shows the state whenever it is told to. */
export interface View {
  element: HTMLElement;
  draw(state: ConsoleState): void;
}
