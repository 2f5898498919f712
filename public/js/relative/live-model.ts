// Who is near the car on camera, and how far away in seconds.

import type { ConfigSections } from "../../../contract/configuration";
import type { LivePositions, Position } from "../../../contract/positions";
import type { DriverList } from "../common/drivers";
import { code3Of, tyreLetterFromType } from "../driver-format";
import type { RelativeRow, RelativeSnapshot } from "./model";

type Settings = Pick<
  ConfigSections["relative"],
  "aheadCount" | "behindCount" | "nameMode" | "hideOut" | "classFilter"
>;

/** The simulator's reckoning is trusted up to this share of a lap from where the cars are. */
const LONGEST_ESTIMATE = 0.6;

/** Null when neither the car on camera nor the player's can be placed. */
export function relativeSnapshot(
  { positions, meta }: LivePositions,
  drivers: DriverList,
  settings: Settings,
  playerCarIdx: number | null = null,
): RelativeSnapshot | null {
  const carOf = (carIdx: number | null) => positions.find((position) => position.carIdx === carIdx);
  const reference = carOf(meta.camCarIdx) ?? carOf(playerCarIdx);
  if (!reference || !isOnTrack(reference) || !drivers.get(reference.carIdx)?.name) return null;
  const { classLapTime = 0 } = drivers.get(reference.carIdx)!;
  const lapTimes = [classLapTime, reference.bestLapTime, reference.lastLapTime, meta.sessionBestLapTime];
  const lapTime = lapTimes.find((seconds = 0) => seconds > 0 && seconds < 10_000);
  const inClass = new Map<number, number>();

  const rows = positions.flatMap((position): RelativeRow[] => {
    const { carIdx, carClassId, isOut, tyreCompound } = position;
    const driver = drivers.get(carIdx);
    if (driver?.isPaceCar) return [];
    const place = (inClass.get(carClassId) ?? 0) + 1;
    inClass.set(carClassId, place);
    const isHidden = position !== reference && settings.hideOut && isOut;
    const isOtherClass = settings.classFilter === "referenceClass" && carClassId !== reference.carClassId;
    if (!driver?.name || !isOnTrack(position) || isHidden || isOtherClass) return [];
    const lapsAhead = shorterWay(position.lapDistPct - reference.lapDistPct);
    const row: RelativeRow = {
      carIdx,
      position: place,
      surname: driver.surname || driver.name,
      displayName: driver.shortName || driver.name,
      tyreLetter: tyreLetterFromType(tyreCompound),
      flairName: driver.flairName || "iRacing",
      relativeSeconds: position === reference ? 0 : secondsBehind(position, lapsAhead),
      relativeDistance: -lapsAhead,
    };
    if (settings.nameMode === "code3") row.displayName = code3Of(driver.name);
    if (settings.nameMode === "firstName") row.displayName = driver.firstName;
    return [row];
  });
  const { aheadCount, behindCount, nameMode } = settings;
  return { referenceCarIdx: reference.carIdx, drivers: rows, aheadCount, behindCount, nameMode };

  /** By the simulator's own reckoning, which knows fast and slow parts of the lap; else by the distance alone. */
  function secondsBehind({ carIdx, lapDistPct, estTime }: Position, lapsAhead: number): number | null {
    if (lapTime === undefined) return null;
    const byDistance = -lapsAhead * lapTime;
    const otherLapTime = drivers.get(carIdx)?.classLapTime;
    const isKnown = estTime >= 0 && reference!.estTime >= 0 && estTime + reference!.estTime > 0;
    if (!classLapTime || !otherLapTime || !isKnown) return byDistance;
    // A slower class takes longer to every point.
    const reachedAfter = estTime * (classLapTime / otherLapTime);
    const wholeLaps = Math.round(lapsAhead - (lapDistPct - reference!.lapDistPct));
    const ahead = reachedAfter - reference!.estTime + wholeLaps * classLapTime;
    const isSound = ahead * lapsAhead >= 0 && Math.abs(ahead) <= LONGEST_ESTIMATE * classLapTime;
    return isSound ? -ahead : byDistance;
  }
}

function isOnTrack({ lapDistPct }: Position): boolean {
  return lapDistPct >= 0 && lapDistPct <= 1;
}

/** Of a lap, from half a one behind to half a one ahead. */
function shorterWay(laps: number): number {
  if (laps > 0.5) return laps - 1;
  return laps < -0.5 ? laps + 1 : laps;
}
