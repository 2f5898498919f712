// One page for each kind of notice. The host says which notices stand, live and for every moment of a replay.

import type { InformationDisplay } from "../../contract/feed";
import { serverTime } from "./common/server-time";
import { ensureFlagsLoaded } from "./driver-flag";
import { buildCard, type NoticeCard } from "./information/cards";
import { type InformationDisplayRecord, selectInformationDisplay } from "./information/display-bundle";
import { hasPenaltyExplanation, penaltyPageAt, penaltyPageElapsed } from "./information/penalty-presentation";
import { dimPage, leanOn, openGraphic } from "./page/graphic-page";
import { createShowing, type Moment } from "./page/showing";

const ENTER_MS = 700;
/** Its mark comes last. */
const PENALTY_ENTER_MS = 1750;
const LEAVE_MS = 480;

const stage = document.querySelector<HTMLElement>(".information-stage")!;
const kind = new URLSearchParams(location.search).get("kind");
/** It moves by itself, and is gone by the end of its time. */
const isOffTrack = kind === "offTrack";
let card: (NoticeCard & { key: string }) | null = null;

const showing = createShowing<InformationDisplayRecord>({
  enterMs: isOffTrack ? 0 : kind === "penalty" ? PENALTY_ENTER_MS : ENTER_MS,
  leaveMs: isOffTrack ? 0 : LEAVE_MS,
  identityOf: ({ id }) => id,
  // The second page comes in the middle.
  isMoving: (notice) => notice.kind === "penalty" && hasPenaltyExplanation(notice.payload),
  draw,
});

if (kind === "penalty") void ensureFlagsLoaded();
const page = openGraphic("information", {
  race: {
    begin(_, why) {
      if (why === "other session") return;
      showing.endReplay();
      showing.end();
    },
  },
  hears: {
    InformationDisplay: takeNotice,
    InformationConfig: (settings) => dimPage(settings, { hidden: "info-hidden", opacity: "--info-opacity" }),
    RegionConfig: ({ regions }) => leanOn(stage, regions.top),
  },
});

function takeNotice(message: InformationDisplay): void {
  const notice = selectInformationDisplay(message, kind);
  const isReplay = !page.race.isLive;
  if (!notice) {
    if (isReplay) showing.replay(null, null);
    else showing.leave();
  } else if (notice._playback === true) {
    if (isReplay) showing.replay(replayedMoment(notice), notice._playbackClock);
  } else if (!isReplay) showLive(notice);
}

function replayedMoment(notice: InformationDisplayRecord): Moment<InformationDisplayRecord> {
  const elapsedMs = Math.max(0, notice.timelineElapsedMs || 0);
  const leavingMs = elapsedMs - notice.durationMs;
  return { content: notice, elapsedMs, leavingMs: leavingMs >= 0 && !notice.fixed ? leavingMs : null };
}

function showLive(notice: InformationDisplayRecord): void {
  const nowMs = serverTime();
  const { startedAt = nowMs, endsAt = Number.POSITIVE_INFINITY, fixed } = notice;
  const staysMs = fixed ? Number.POSITIVE_INFINITY : endsAt - nowMs;
  const shown = showing.moment;
  const isShown = shown?.content.id === notice.id;
  if (!isShown && !fixed && endsAt <= nowMs) {
    showing.end();
    return;
  }
  // The way of the message must not cost the entry. A page that opens in the middle finds the card standing.
  const joinedAtMs = !isOffTrack && nowMs - startedAt < ENTER_MS ? 0 : nowMs - startedAt;
  const elapsedMs = isShown ? shown.elapsedMs : joinedAtMs;
  showing.show(notice, { forMs: elapsedMs + staysMs, elapsedMs });
}

function draw(moment: Moment<InformationDisplayRecord> | null): void {
  if (!moment) {
    card?.dispose?.();
    stage.replaceChildren();
    card = null;
    return;
  }
  const { content: notice, elapsedMs, leavingMs } = moment;
  const isPenalty = notice.kind === "penalty";
  const penaltyPage = isPenalty ? penaltyPageAt(notice, elapsedMs) : "summary";
  const key = `${notice.id} ${penaltyPage}`;
  if (card?.key !== key) {
    card?.dispose?.();
    card = { ...buildCard(notice, penaltyPage), key };
    stage.replaceChildren(card.element);
  }
  const onPageMs = isPenalty ? penaltyPageElapsed(notice, elapsedMs) : elapsedMs;
  card.draw({ content: notice, elapsedMs: onPageMs, leavingMs }, notice._playbackClock);
}
