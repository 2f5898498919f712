// Reads the simulator's session document for timing: drivers, tyres, kind of session and best laps. Keeps nothing: a caller
// that wants a driver's flair to outlive a document without it passes the flair cache on.
import type { SessionMode } from "../../../contract/positions";
import type { SessionEntry, SessionInfoRecord } from "../../../contract/session-info";
import { DEFAULT_FLAIR, inCapitals, readDrivers } from "../common/drivers";
import {
  dynamicField,
  listIn,
  numberIn,
  type SessionInfoSource,
  unwrapSessionInfo,
} from "../common/session-document";
import { buildTyreMap, driverAccentColor, type TyreMap } from "../driver-format";
import { resolveSessionMode } from "../session-mode-core";

// Whoever reads session documents from outside looks for these and for `parseSessionDrivers` here. In this house drivers are read by
// `common/drivers.ts`.
export { DEFAULT_FLAIR, isPaceCarRecord } from "../common/drivers";
export { dynamicField, type SessionInfoSource, unwrapSessionInfo } from "../common/session-document";

export interface SessionDriver {
  name: string;
  /** In capitals. */
  surname: string;
  firstName: string;
  flairName: string;
  /** Text: "07" and "7" are two cars. */
  carNumber: string;
  carClassId: unknown;
  isPaceCar: boolean;
  color: string;
}

interface SessionDrivers {
  root: SessionInfoRecord;
  drivers: [carIdx: number, driver: SessionDriver][];
  flairCache: Map<number, string>;
  tyreMap: TyreMap;
  playerCarIdx: number | null;
}

export function parseSessionDrivers(
  sessionInfo: SessionInfoSource,
  flairCache: ReadonlyMap<number, string> = new Map(),
): SessionDrivers {
  const root = unwrapSessionInfo(sessionInfo);
  const flairs = new Map(flairCache);
  const drivers = [...readDrivers(root).values()].map((driver): [number, SessionDriver] => {
    const { carIdx, name, firstName, carNumber, carClassId, isPaceCar } = driver;
    if (driver.flairName) flairs.set(carIdx, driver.flairName);
    const surname = inCapitals(driver.surname);
    const flairName = flairs.get(carIdx) ?? DEFAULT_FLAIR;
    const color = driverAccentColor(driver.colors);
    return [carIdx, { name, surname, firstName, flairName, carNumber, carClassId, isPaceCar, color }];
  });
  const tyreMap = buildTyreMap(root.DriverInfo?.DriverTires, dynamicField);
  return { root, drivers, flairCache: flairs, tyreMap, playerCarIdx: playerCarIdxOf(root) };
}

/** The car of whoever runs the simulator. */
export function playerCarIdxOf({ DriverInfo }: SessionInfoRecord): number | null {
  const ownCarIdx = numberIn(DriverInfo?.DriverCarIdx);
  if (ownCarIdx >= 0) return ownCarIdx;
  const ownUserId = numberIn(DriverInfo?.DriverUserID);
  const place = listIn(DriverInfo?.Drivers).findIndex(
    (entry, at) => ownUserId > 0 && numberIn(dynamicField(entry, "UserID", at + 1)) === ownUserId,
  );
  const carIdx = numberIn(dynamicField(listIn(DriverInfo?.Drivers)[place], "CarIdx", place + 1));
  return Number.isNaN(carIdx) ? null : carIdx;
}

/** Null when neither the session nor the event says what it is; callers then keep the mode they had. */
export function sessionModeForTiming(
  sessionInfo: SessionInfoSource,
  sessionNum?: number | null,
): SessionMode | null {
  const root = unwrapSessionInfo(sessionInfo);
  const session = findSession(root, sessionNum ?? root.SessionInfo?.CurrentSessionNum);
  return resolveSessionMode(
    dynamicField(session?.entry, "SessionType", session?.index),
    dynamicField(session?.entry, "SessionName", session?.index),
    root.WeekendInfo?.EventType,
  );
}

/** Seconds by car. A car in several result lists comes several times: keep its smallest. */
export function extractSessionBestLaps(
  sessionInfo: SessionInfoSource,
  sessionNum: unknown,
): [carIdx: number, seconds: number][] {
  const session = findSession(unwrapSessionInfo(sessionInfo), sessionNum);
  return Object.entries(session?.entry ?? {})
    .filter(([key]) => key.startsWith("ResultsPositions"))
    .flatMap(([, rows]) => listIn(rows))
    .map((row): [number, number] => [
      numberIn(dynamicField(row, "CarIdx")),
      numberIn(dynamicField(row, "FastestTime")),
    ])
    .filter(([carIdx, seconds]) => !Number.isNaN(carIdx) && seconds > 0);
}

function findSession(
  root: SessionInfoRecord,
  sessionNum: unknown,
): { entry: SessionEntry; index: number } | undefined {
  const wanted = numberIn(sessionNum);
  const sessions = listIn(root.SessionInfo?.Sessions) as SessionEntry[];
  const at = sessions.findIndex(
    (entry, at) => numberIn(dynamicField(entry, "SessionNum", at + 1)) === wanted,
  );
  return at < 0 ? undefined : { entry: sessions[at]!, index: at + 1 };
}
