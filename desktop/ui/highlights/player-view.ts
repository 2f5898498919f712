// What the player's card shows: its phase, the clip that plays, and how far the reel is.

import type { PlayerPhase } from "../../../contract/highlights";
import { writeRunningDigits } from "../../../public/js/common/running-digits";
import { serverText } from "../configuration";
import { element } from "../dom";
import { t } from "../i18n";
import { control } from "./markup";
import { hlPlaybackQueue, lengthOf, type PageState } from "./page-state";
import { hlFmtTime, hlText } from "./texts";

const HL_PHASE_KEYS: Record<PlayerPhase, string> = {
  idle: "highlights.player.idle",
  loading: "highlights.player.loading",
  playing: "highlights.player.playing",
  paused: "highlights.player.paused",
  ended: "highlights.player.ended",
  error: "highlights.playerFailed",
};

export function showPlayer(state: PageState): void {
  hlRenderPhase(state);
  control<HTMLSelectElement>("hlSpeedSelect").value = String(state.player.speed);
  const clip = state.sequence[state.player.currentIdx];
  if (clip) {
    control("hlPlayerClipLabel").textContent = serverText(clip.label) || "--";
    control("hlPlayerCamLabel").textContent = clip.cameraGroup || "--";
  }
  hlUpdateProgress(state);
}

export function hlRenderPhase({ player, note, isRefused }: PageState): void {
  const { phase, text } = player;
  const line = control("hlPlayerState");
  line.textContent = hlText(note ?? text ?? null) || t(HL_PHASE_KEYS[phase]);
  line.classList.toggle("error", phase === "error" || isRefused);
  control("hlPlayIcon").hidden = phase === "playing";
  control("hlPauseIcon").hidden = phase !== "playing";
}

export function hlRenderTimeline(state: PageState): void {
  const timeline = control("hlTimeline");
  const queue = hlPlaybackQueue(state);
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
  control("hlTimeTotal").textContent = hlFmtTime(total);
  hlUpdateProgress(state);
}

function hlUpdateProgress(state: PageState): void {
  const { currentIdx, clipElapsed } = state.player;
  const queue = hlPlaybackQueue(state);
  const total = lengthOf(queue);
  const current = queue[currentIdx];
  const before = lengthOf(queue.slice(0, Math.max(0, currentIdx)));
  const seconds = before + (current ? Math.min(clipElapsed, current.duration) : 0);
  control("hlTimelineProgress").style.width = `${total > 0 ? Math.min(100, (seconds / total) * 100) : 0}%`;
  writeRunningDigits(control("hlTimeElapsed"), hlFmtTime(seconds));
}
