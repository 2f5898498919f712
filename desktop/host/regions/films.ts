// Films, whose pages need time before the first picture: who has one ready, and when it can begin.

import { type RegionItem, TARGETS } from "../../../contract/regions";
import { type Activity, isOpenPage } from "./activities";
import { isOn } from "./item-settings";
import type { Circumstances, FilmReport, Regions, Showing } from "./regions";
import { regionOf } from "./showings";

const LONGEST_PREPARATION_MS = 180_000;

/** It begins on all outputs in the same moment. What is ready on each by itself has its place at once. */
export function isFilm(item: RegionItem, { showings }: Circumstances): boolean {
  return showings[item]?.prepares === "allTogether";
}

/** What a page says of its film. */
export function takeReport(
  regions: Regions,
  { item, eventId, page, succeeded, endsAtMs }: FilmReport & { item: RegionItem },
): Regions {
  const showings = regions.showings.map((showing) => {
    if (showing.item !== item || (eventId !== undefined && eventId !== showing.id)) return showing;
    const others = showing.reports.filter((report) => report.page !== page);
    return { ...showing, reports: [...others, { page, succeeded, endsAtMs }] };
  });
  const activities = regions.activities.map((activity) =>
    activity.from === page ? { ...activity, cantDraw: !succeeded } : activity,
  );
  return { ...regions, activities, showings };
}

/** The film as it stands now. It begins once every page has it ready, or can't show it, and nothing else is in its region. */
export function getReady(
  film: Showing,
  regions: Regions,
  { config, showings }: Circumstances,
  nowMs: number,
): Showing {
  const pages = regions.activities.filter(
    ({ item, target }) => item === film.item && isOn(item, target, config),
  );
  const reportOf = (page: Activity) => film.reports.find((report) => report.page === page.from);
  // Pages that end the film themselves say when they have played it.
  const isPlayed = (page: Activity) =>
    showings[film.item]?.endsWithItsPages === true && isOpenPage(page) && !page.active;
  const ready = pages.filter((page) => reportOf(page)?.succeeded && !isPlayed(page));
  const readyOn = TARGETS.filter((target) => ready.some((page) => page.target === target));
  if (!film.isPreparing) return { ...film, readyOn };

  const isAwaited = pages.some((page) => isOpenPage(page) && !reportOf(page));
  const isInTime = nowMs - film.beganAtMs < LONGEST_PREPARATION_MS;
  if ((isAwaited && isInTime) || isBehindAnother(film, regions)) return { ...film, readyOn };
  const pausedAtMs = film.pausedAtMs === undefined ? undefined : nowMs;
  return { ...film, readyOn, isPreparing: false, beganAtMs: nowMs, pausedAtMs };
}

/** Whatever only gets ready itself leaves the region to others. */
function isBehindAnother(film: Showing, { showings }: Regions): boolean {
  return showings.some(({ item, isPreparing }) => regionOf(item) === regionOf(film.item) && !isPreparing);
}
