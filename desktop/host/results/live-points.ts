// The live points card: the championship as it stands, and as it would stand if the race ended now.

import type { LivePointsModel, LivePointsRow } from "../../../contract/feed";
import { parseDriverColors } from "../../../public/js/driver-format";
import { type Championship, liveStandings, type SeasonMoment } from "./championship";
import { entrantsOf, pictureOf } from "./entrants";
import { identityOf } from "./season";
import type { Standing } from "./standings";
import { windowAround } from "./tables";

const ROWS = 4;
/** From the gains to the new order takes 2.2 seconds, which then stands for another one. */
const REVEAL_MS = 3200;

export function livePoints(
  championship: Championship,
  moment: SeasonMoment,
  durationMs: number,
): LivePointsModel {
  const { hasGains, isLocal, ...rows } = pointsRows(championship, moment);
  const momentSwitchMs = durationMs * (isLocal ? 0.5 : 0.8);
  const name = hasGains ? "Live Points" : "Championship";
  return {
    mode: hasGains ? "RACE" : "OFFICIAL",
    title: [name, championship.className].filter(Boolean).join(" · "),
    sessionNum: moment.live.meta.sessionNum,
    featured: rows.localRows.find(({ isCamera }) => isCamera) ?? rows.topLiveRows[0]!,
    ...rows,
    showLocalMoment: isLocal,
    momentSwitchMs,
    // Long showings leave more time for the order before.
    topGainRevealMs: Math.min(momentSwitchMs - REVEAL_MS, momentSwitchMs * 0.55),
    localGainRevealMs: Math.min(
      durationMs - REVEAL_MS,
      momentSwitchMs + (durationMs - momentSwitchMs) * 0.45,
    ),
  };
}

/** The first four, and those around the driver who was on camera when the card came. */
export function pointsRows(championship: Championship, moment: SeasonMoment) {
  const { mode, preStart, raceOver } = moment.live.meta;
  const hasGains = mode === "RACE" && !preStart && !raceOver;
  const official = championship.standings;
  const live = hasGains ? liveStandings(championship, moment) : official;
  const officialOf = byIdentity(official);
  const liveOf = byIdentity(live);
  const cars = new Map([...entrantsOf(moment.session).values()].map((one) => [identityOf(one), one.carIdx]));
  const subjectId = championship.camera && identityOf(championship.camera);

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
  return {
    hasGains,
    /** He is not, or not yet, among the first. */
    isLocal: before.at >= 0 && now.at >= 0 && (before.at >= ROWS || now.at >= ROWS),
    rows: official.slice(0, ROWS).map(rowOf),
    topLiveRows: live.slice(0, ROWS).map(rowOf),
    localBaseRows: before.rows,
    localRows: now.rows,
  };
}

function byIdentity(standings: readonly Standing[]): Map<number | string, Standing> {
  return new Map(standings.map((standing) => [identityOf(standing.driver), standing]));
}
