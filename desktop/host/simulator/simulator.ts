// The port to the simulator. The real one and the simulated race weekend both stand behind it.

import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import type { Season } from "../results/season";

/** About 16 frames a second. Never have them closer than 20 ms: pages could not measure a car's speed. */
export const FRAME_MS = 62;

export interface SimulatorFrame {
  /** A full record of the live moment; where the replay stands is in its `Replay…` values. */
  telemetry: Telemetry;
  /** The session document, as text, on the first frame and whenever it has changed. */
  sessionText?: string;
}

/** Commands return nothing, as in the real simulator: only later telemetry shows whether one took effect. */
export type SimulatorCommand =
  | { kind: "camera"; carNumber: string | "leader"; group: number }
  | { kind: "replaySpeed"; speed: number; slowMotion: boolean }
  | { kind: "replayToSessionTime"; sessionNum: number; sessionTimeMs: number }
  | { kind: "replayToFrame"; frameNum: number }
  /** Back to the live moment. */
  | { kind: "replayToEnd" };

export interface Simulator {
  readonly connected: boolean;

  start(listeners: SimulatorListeners): void;
  stop(): void;
  send(command: SimulatorCommand): void;
  /** The running session until now. Only a simulator that can begin anywhere in a race knows it. */
  sessionSoFar?(): SessionSoFar;
  /** The season before this race. Only a simulator that makes up its races has one, and no other season is then touched. */
  seasonBefore?(): Season;
}

export interface SessionSoFar {
  record: SessionInfoRecord;
  /** Often enough to time each sector. */
  frames: Iterable<Telemetry>;
}

export interface SimulatorListeners {
  onFrame(frame: SimulatorFrame): void;
  onConnection(connected: boolean): void;
  /** It runs, and speaks in a way that nobody here knows; or it no longer does. */
  onUnreadable?(isSo: boolean): void;
}
