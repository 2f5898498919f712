// Keeps the information graphic's pages told of every notice that stands, and keeps a record of them for replays.

import type { InformationDisplay, NoticeDisplay, PlaybackClock } from "../../../contract/feed";
import type { LivePositionsRecord } from "../../../contract/positions";
import { type InformationKind, regionOf } from "../../../contract/regions";
import { serverTime } from "../feed/server-time";
import { type Showing, targetsOf } from "../regions/regions";
import type { CardFeed, NewsroomParts } from "./card-feed";
import type { AiredNotice } from "./race-log";

type Displays = InformationDisplay["displays"];

const REGION = "top";
const RUNNING: PlaybackClock = { paused: false, speed: 1 };
/** Its card needs so much longer to leave. */
const EXIT_S = 0.5;

export function createNoticeFeed({
  feed,
  schedule,
  raceLog,
  config,
  isReplayBlank,
  viewOf,
}: NewsroomParts): CardFeed {
  const standing = (): Showing[] => schedule.regions.showings.filter(({ item }) => regionOf(item) === REGION);

  /** What the operator calls up during a replay needs the replay's mark, or the pages pass it over. */
  const aboveReplay = () =>
    displaysOf(
      standing().filter((showing) => showing.byHand),
      ({ beganAtMs }) => replayMark(performance.now() - beganAtMs, RUNNING),
    );

  feed.keep("InformationDisplay", ({ target }) => {
    // The pages follow the replay then, and its frames bring notices of their own.
    if (schedule.following().includes(REGION)) return isReplayBlank() ? aboveReplay() : undefined;
    const shown = standing().filter((showing) => targetsOf(showing, config()).includes(target));
    return displaysOf(shown, ({ beganAtMs, lastsMs }) => {
      const startedAt = serverTime(beganAtMs);
      return { startedAt, endsAt: startedAt + lastsMs };
    });
  });

  function keepRecord({ sessionNum, sessionTime }: LivePositionsRecord["meta"]): void {
    const notices = raceLog.of(sessionNum)?.notices;
    const byThemselves = standing().filter(({ byHand }) => !byHand);
    for (const notice of notices ?? []) {
      const isCut = sessionTime < notice.until && !byThemselves.some(({ id }) => id === notice.id);
      if (isCut) notice.until = sessionTime;
    }
    for (const { id, item, content, lastsMs, beganAtMs } of byThemselves) {
      const known = notices?.find((notice) => notice.id === id);
      const from = known?.from ?? sessionTime - (performance.now() - beganAtMs) / 1000;
      const until = from + lastsMs / 1000;
      const payload = content as AiredNotice["payload"];
      // The operator may give it another length meanwhile.
      if (known) known.until = until;
      else notices?.push({ id, kind: item as InformationKind, payload, from, until });
    }
  }

  const tell = () => feed.refresh("InformationDisplay");

  return {
    tell,
    follow() {
      keepRecord(viewOf(REGION).live.meta);
      tell();
    },
    replayed(region, { meta }, _, clock) {
      if (region !== REGION) return [];
      const then = noticesAt(raceLog.of(meta.sessionNum)?.notices, meta.sessionTime, clock);
      const data: InformationDisplay = { displays: { ...then, ...aboveReplay().displays } };
      return [{ region, kind: "InformationDisplay", data }];
    },
  };
}

function displaysOf(
  showings: readonly Showing[],
  timesOf: (showing: Showing) => Partial<NoticeDisplay>,
): InformationDisplay {
  const displays = showings.map((showing) => {
    const { id, item, content: payload, lastsMs: durationMs } = showing;
    return [item, { id, payload, durationMs, ...timesOf(showing) }];
  });
  return { displays: Object.fromEntries(displays) };
}

function noticesAt(
  notices: readonly AiredNotice[] = [],
  sessionTime: number,
  clock: PlaybackClock,
): Displays {
  const then = notices.filter(({ from, until }) => from <= sessionTime && sessionTime < until + EXIT_S);
  return Object.fromEntries(
    then.map(({ id, kind, payload, from, until }) => [
      kind,
      {
        id,
        payload,
        durationMs: Math.round((until - from) * 1000),
        ...replayMark((sessionTime - from) * 1000, clock),
      },
    ]),
  );
}

function replayMark(timelineElapsedMs: number, _playbackClock: PlaybackClock) {
  return { _playback: true, timelineElapsedMs, _playbackClock };
}
