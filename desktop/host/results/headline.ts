// The name and the logo under which a season's graphics stand.

import { dynamicField } from "../../../public/js/common/session-document";
import { logoOf } from "../server/logos";
import { classShown, type SeasonMoment } from "./championship";

export interface Headline {
  seriesName: string;
  className?: string;
  logo: string;
}

/** The simulator's documents may name the league or the series. */
const SERIES_NAMES = ["LeagueName", "SeriesName"];

export function seriesHeadline({ session, season }: SeasonMoment): Headline {
  const given = SERIES_NAMES.map((key) => dynamicField(session.WeekendInfo, key)).find(Boolean);
  return {
    seriesName: String(given ?? season?.name ?? ""),
    logo: logoOf(session.WeekendInfo),
  };
}

/** With the class where there are several. */
export function classHeadline(moment: SeasonMoment): Headline {
  const { seriesName, logo } = seriesHeadline(moment);
  const { className } = classShown(moment);
  if (!className) return { seriesName, logo };
  return { seriesName: [seriesName, className].filter(Boolean).join(" · "), className, logo };
}
