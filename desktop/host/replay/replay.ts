// Remembers what the host saw live, and shows it again to the regions that follow the simulator's replay.

import type { HostMessages, TimelinePresentation } from "../../../contract/feed";
import type { LivePositions } from "../../../contract/positions";
import type { Region, Target } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";

export interface Replay {
  /** Takes one live frame in, with the order that was made of it. */
  record(telemetry: Telemetry, positions: LivePositions, session: SessionInfoRecord): void;
  /** Keeps what a graphic showed over the game. */
  keepPresentation(presentation: TimelinePresentation): void;
  /** What to send at this frame, in this order; nothing while no region follows the replay. */
  step(telemetry: Telemetry, playback: PlaybackRegions, nowMs: number): ReplayMessage[];
  /** The same moment again, for a page of this region that has just opened. */
  greeting(region: Region): ReplayMessage[];
  /** The replay stands at a moment that the host never saw. */
  readonly isBlank: boolean;
  /** What the graphics over the game show now, so that a page in the stream can join them in the middle. */
  baseline(): HostMessages["LivePresentationBaseline"] | undefined;
}

/** The regions that follow the replay, each with the class it is limited to. */
export type PlaybackRegions = ReadonlyMap<Region, { carClassId?: number }>;

type ReplayedKind =
  | "PlaybackSessionInfo"
  | "HighlightSnapshot"
  | "LivePositions"
  | "HighlightSnapshotEnd"
  | "LivePresentationBaseline";

/** One message for the pages of one region, and of one target where it is named. */
export type ReplayMessage = {
  [Kind in ReplayedKind]: { event: Kind; data: HostMessages[Kind]; region: Region; target?: Target };
}[ReplayedKind];
