// What the podium's graphic and the player in its frame tell each other.

import type { PodiumPrepared, PodiumShow } from "../../contract/feed";

export interface StateMessage {
  type: "podium-state";
  state: PodiumShow | null;
  /** The region doesn't show the podium now. */
  suspended: boolean;
  /** The anthem may play. */
  audio: boolean;
}

export type PlayerMessage =
  | { type: "podium-child-ready" }
  /** The preparation has ended; with an error, or one that came later, there is nothing to show. */
  | { type: "podium-ready"; eventId: string; timing: PodiumPrepared["timing"]; error?: string };
