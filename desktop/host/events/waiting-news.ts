// News that had to wait for its card: which is told no more by then, and which comes first.

import type { LivePositionsRecord } from "../../../contract/positions";
import { regionOf } from "../../../contract/regions";
import { lateMsOf, SHOWINGS } from "../regions/showings";
import type { NewsroomParts } from "./card-feed";
import { isCalledOff, isSwitchedOff, type News } from "./news";
import { isSameNews, presentNews } from "./present-news";
import type { LoggedNews } from "./race-log";
import { GRAVITY } from "./same-incident";

/** Each of these is news by itself. Of all others the newest replaces those before it. */
const TOLD_ONE_BY_ONE: readonly News["kind"][] = ["penalty", "offTrack", "racewinner", "poleposition"];

/** These may be wrong a moment later. */
const TRUE_FOR_NOW: readonly News["kind"][] = ["newRaceLeader", "lapsToGo", "fastestLap"];

/** Settings and race may have changed since it happened. */
export function isStillNews(news: News, { viewOf, config }: NewsroomParts): boolean {
  const { kind, at } = news;
  const { live } = viewOf(regionOf(kind));
  const isLate = (live.meta.sessionTime - at) * 1000 > lateMsOf(kind);
  const isOldNews = TOLD_ONE_BY_ONE.includes(kind) && SHOWINGS[kind]?.whenLate === "isOldNews";
  if (isLate && isOldNews && !changesResult(news, live)) return false;
  if (isSwitchedOff(news, config()) || isCalledOff(kind, live.meta)) return false;
  if (kind === "racewinner" && isDisqualified(news.carIdx, live)) return false;
  if (!TRUE_FOR_NOW.includes(kind)) return true;
  const present = presentNews(kind, live, config(), { laps: new Map(), chosenRival: undefined });
  return present !== undefined && isSameNews(present, news);
}

/** The results may have named him the winner a minute ago, and the ceremony leaves him out. */
function changesResult(news: News, { meta }: LivePositionsRecord): boolean {
  return news.kind === "penalty" && news.isDisqualified && meta.raceOver;
}

function isDisqualified(carIdx: number, { positions }: LivePositionsRecord): boolean {
  return positions.some((car) => car.carIdx === carIdx && car.isDisqualified);
}

/** What its card tells next of all that waits, and what is left for the cards after that. */
export function nextToTell(waiting: readonly LoggedNews[]): {
  next: LoggedNews | undefined;
  rest: LoggedNews[];
} {
  const [first] = waiting;
  if (!first || !TOLD_ONE_BY_ONE.includes(first.kind)) return { next: waiting.at(-1), rest: [] };
  // The graver incident first. What happens in one moment stands in the order of the race.
  const next = waiting.reduce((gravest, one) => (gravityOf(one) > gravityOf(gravest) ? one : gravest), first);
  return { next, rest: waiting.filter((one) => one !== next) };
}

function gravityOf(news: News): number {
  return news.kind === "offTrack" ? GRAVITY[news.incident] : 0;
}
