import type { SessionInfoRecord } from "../../../contract/session-info";

export interface LogoSource {
  src: string;
  alt: string;
}

/** The host finds logos by number alone. Free text stands in the query, where it can't lead to another file. */
export function towerLogoSource(
  weekend: NonNullable<SessionInfoRecord["WeekendInfo"]> = {},
  fallback: string,
): LogoSource {
  const leagueId = positiveId(weekend.LeagueID);
  if (leagueId) {
    const event = encodeURIComponent(weekend.EventType || "Race");
    return { src: `/logos/leagues/${leagueId}?event=${event}`, alt: `League ${leagueId}` };
  }
  const seriesId = positiveId(weekend.SeriesID ?? weekend["SeriesId"]);
  if (seriesId) return { src: `/logos/series/${seriesId}`, alt: `Series ${seriesId}` };
  return { src: fallback, alt: "iRacing" };
}

function positiveId(value: unknown): number | null {
  const id = Number(value);
  return Number.isFinite(id) && id > 0 ? id : null;
}
