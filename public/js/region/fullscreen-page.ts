// What the page of the whole picture does beside its graphics: it covers the cuts, and plays the music of the short reels.

import { createMiniclipAudio } from "../miniclip-audio";
import { mountReplayTransition } from "../replay-transition/player";
import type { FeedClient, FeedEventArguments } from "../ws-client";

type HearBesideGraphics = (event: FeedEventArguments, heardAtMs: number) => void;

export function mountBesideGraphics(send: FeedClient["send"]): HearBesideGraphics {
  const updateTransition = mountReplayTransition((kind, payload) => send(kind, payload));
  const updateMusic = createMiniclipAudio();
  return ([kind, payload], heardAtMs) => {
    if (kind === "ReplayTransitionState") updateTransition(payload, heardAtMs);
    if (kind === "MiniclipPresentation") updateMusic(payload);
    if (kind !== "Disconnected") return;
    // Nobody is left to end them.
    updateTransition(undefined);
    updateMusic(undefined);
  };
}
