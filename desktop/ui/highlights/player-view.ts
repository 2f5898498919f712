// What the player's card shows: its phase, the clip that plays, and how far the reel is.

import type { HighlightClip } from "../../../contract/highlights";
import { writeRunningDigits } from "../../../public/js/running-digits";
import { serverText } from "../configuration";
import { element } from "../dom";
import { t } from "../i18n";
import { control } from "./markup";
import { lengthOf, type PlayerPhase, type PlayerState, shownQueue } from "./player-state";
import { clockText, stateText } from "./texts";

const PHASE_TEXTS: Record<PlayerPhase, string> = {
  idle: "highlights.player.idle",
  loading: "highlights.player.loading",
  playing: "highlights.player.playing",
  paused: "highlights.player.paused",
  ended: "highlights.player.ended",
  error: "highlights.playerFailed",
};

export function showPhase(state: PlayerState): void {
  const line = control("hlPlayerState");
  line.textContent = stateText(state.stateText) || t(PHASE_TEXTS[state.phase]);
  line.classList.toggle("error", state.phase === "error");
  control("hlPlayIcon").hidden = state.phase === "playing";
  control("hlPauseIcon").hidden = state.phase !== "playing";
}

export function showNowPlaying(clip: HighlightClip | undefined): void {
  if (!clip) return;
  control("hlPlayerClipLabel").textContent = serverText(clip.label) || "--";
  control("hlPlayerCamLabel").textContent = clip.cameraGroup || "--";
}

export function showTimeline(state: PlayerState): void {
  const timeline = control("hlTimeline");
  const queue = shownQueue(state);
  const total = lengthOf(queue);
  let before = 0;
  const markers = queue.map((clip) => {
    const marker = element("i", {
      className: `hl-timeline-marker type-${clip.type}`,
      title: serverText(clip.label),
    });
    marker.style.left = `${(before / total) * 100}%`;
    marker.style.width = `${Math.max(0.5, (clip.duration / total) * 100)}%`;
    before += clip.duration;
    return marker;
  });
  timeline.replaceChildren(...markers, control("hlTimelineProgress"));
  control("hlTimeTotal").textContent = clockText(total);
  showProgress(state);
}

export function showProgress(state: PlayerState): void {
  const queue = shownQueue(state);
  const total = lengthOf(queue);
  const current = queue[state.currentIdx];
  const before = lengthOf(queue.slice(0, Math.max(0, state.currentIdx)));
  const seconds = before + (current ? Math.min(state.clipElapsed, current.duration) : 0);
  control("hlTimelineProgress").style.width = `${total > 0 ? Math.min(100, (seconds / total) * 100) : 0}%`;
  writeRunningDigits(control("hlTimeElapsed"), clockText(seconds));
}
