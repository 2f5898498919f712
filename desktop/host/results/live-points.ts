// The live points card: the championship as it stands, and as it would stand if the race ended now.

import type { LivePointsModel, LivePointsRow } from "../../../contract/feed";
import { parseDriverColors } from "../../../public/js/driver-format";
import { type Championship, liveStandings, type SeasonMoment } from "./championship";
import { entrantsOf, pictureOf } from "./entrants";
import { identityOf, type SeasonDriver } from "./season";
import type { Standing } from "./standings";
import { windowAround } from "./tables";

const ROWS = 4;
/** From the gains to the new order takes 2.2 seconds, which then stands for another one. */
const REVEAL_MS = 3200;

/** `subject` is whom the card is about, if he is in the standings. He stays the same while it stands. */
export function livePoints(
  championship: Championship,
  moment: SeasonMoment,
  durationMs: number,
  subject: SeasonDriver | undefined = championship.camera,
): LivePointsModel {
  const { mode, preStart, raceOver, sessionNum } = moment.live.meta;
  const hasGains = mode === "RACE" && !preStart && !raceOver;
  const official = championship.standings;
  const live = hasGains ? liveStandings(championship, moment) : official;
  const officialOf = byIdentity(official);
  const liveOf = byIdentity(live);
  const cars = new Map([...entrantsOf(moment.session).values()].map((one) => [identityOf(one), one.carIdx]));
  const subjectId = subject && identityOf(subject);

  function rowOf({ driver, rank, points }: Standing): LivePointsRow {
    const id = identityOf(driver);
    const basePoints = officialOf.get(id)?.points ?? 0;
    const projected = liveOf.get(id)?.points ?? basePoints;
    const gain = hasGains ? projected - basePoints : null;
    return {
      customerId: driver.customerId,
      carIdx: cars.get(id) ?? -1,
      rank,
      name: driver.name,
      flairName: driver.country,
      carNumber: driver.carNumber,
      carImageUrl: pictureOf(driver),
      colors: parseDriverColors(driver.carDesign),
      isCamera: id === subjectId,
      basePoints,
      totalPoints: points,
      liveGain: gain,
      projectedLiveGain: gain,
      projectedTotalPoints: projected,
    };
  }
  const aroundSubject = (standings: readonly Standing[]) => {
    const at = standings.findIndex(({ driver }) => identityOf(driver) === subjectId);
    return { at, rows: at < 0 ? [] : windowAround(standings, at, ROWS).map(rowOf) };
  };
  const before = aroundSubject(official);
  const now = aroundSubject(live);
  const isLocal = before.at >= 0 && now.at >= 0 && (before.at >= ROWS || now.at >= ROWS);
  const momentSwitchMs = durationMs * (isLocal ? 0.5 : 0.8);
  const topLiveRows = live.slice(0, ROWS).map(rowOf);
  const name = hasGains ? "Live Points" : "Championship";
  return {
    mode: hasGains ? "RACE" : "OFFICIAL",
    title: [name, championship.className].filter(Boolean).join(" · "),
    sessionNum,
    featured: now.rows.find(({ isCamera }) => isCamera) ?? topLiveRows[0]!,
    rows: official.slice(0, ROWS).map(rowOf),
    topLiveRows,
    showLocalMoment: isLocal,
    localBaseRows: isLocal ? before.rows : [],
    localRows: isLocal ? now.rows : [],
    momentSwitchMs,
    // Long showings leave more time for the order before.
    topGainRevealMs: Math.min(momentSwitchMs - REVEAL_MS, momentSwitchMs * 0.55),
    localGainRevealMs: Math.min(
      durationMs - REVEAL_MS,
      momentSwitchMs + (durationMs - momentSwitchMs) * 0.45,
    ),
  };
}

function byIdentity(standings: readonly Standing[]): Map<number | string, Standing> {
  return new Map(standings.map((standing) => [identityOf(standing.driver), standing]));
}
