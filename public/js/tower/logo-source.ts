import type { SessionInfoRecord } from "../../../contract/session-info";

/** Ours, where a league or series has no logo that can be shown. */
export const WORDMARK = "/assets/branding/tarvel-logo-light.png";

interface LogoSource {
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
    const src = withVersion(`/logos/leagues/${leagueId}?event=${event}`, weekend);
    return { src, alt: `League ${leagueId}` };
  }
  const seriesId = positiveId(weekend.SeriesID ?? weekend["SeriesId"]);
  if (seriesId) return { src: withVersion(`/logos/series/${seriesId}`, weekend), alt: `Series ${seriesId}` };
  return { src: fallback, alt: "iRacing" };
}

/** A page goes on with the picture that it has loaded from an address, even if there is another one by now. */
export function withVersion(address: string, { LogoVersion }: { LogoVersion?: unknown }): string {
  if (!LogoVersion) return address;
  return `${address}${address.includes("?") ? "&" : "?"}version=${LogoVersion}`;
}

function positiveId(value: unknown): number | null {
  const id = Number(value);
  return Number.isFinite(id) && id > 0 ? id : null;
}
