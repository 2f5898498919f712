// Reads the simulator's session document: drivers, tyres, kind of session and best laps. Keeps nothing: a caller that
// wants a driver's flair to outlive a document without it passes the flair cache on.
import type { SessionMode } from "../../../contract/positions";
import type { SessionEntry, SessionInfoRecord } from "../../../contract/session-info";
import {
  buildTyreMap,
  driverAccentColor,
  firstNameOf,
  parseDriverColors,
  repairUtf8Mojibake,
  safeDriverName,
  surnameOf,
  type TyreMap,
} from "../driver-format";
import { resolveSessionMode } from "../session-mode-core";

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

export interface SessionDrivers {
  root: SessionInfoRecord;
  drivers: [carIdx: number, driver: SessionDriver][];
  flairCache: Map<number, string>;
  tyreMap: TyreMap;
  playerCarIdx: number | null;
}

/** The record itself, or a message that carries it under `data`. */
export type SessionInfoSource = SessionInfoRecord | { data?: SessionInfoRecord } | null | undefined;

/** The flair of drivers who chose none, and of the flag that stands in for unknown ones. */
export const DEFAULT_FLAIR = "iRacing";

/**
 * A field of a list's entry, which may also stand there flattened with the entry's place, counted from 1:
 * "CarIdx__3". Without an index an empty plain field is an answer; with one, the next candidate is tried.
 */
export function dynamicField(record: unknown, key: string, index?: number): unknown {
  if (typeof record !== "object" || record === null) return undefined;
  const fields = record as Record<string, unknown>;
  if (index !== undefined) {
    const numbered = fields[`${key}__${index}`];
    if (hasValue(numbered)) return numbered;
    if (hasValue(fields[key])) return fields[key];
  } else if (Object.hasOwn(fields, key)) {
    return fields[key];
  }
  const copy = Object.keys(fields).find((name) => name.startsWith(`${key}__`));
  return copy === undefined ? undefined : fields[copy];
}

/** `get` reads one field of the driver's entry. */
export function isPaceCarRecord(get: (key: string) => unknown, name: string, carNumber: string): boolean {
  const flag = get("CarIsPaceCar");
  if (flag === true || numberOf(flag) === 1 || String(flag).toLowerCase() === "true") return true;
  const driver = name.toLowerCase();
  if (driver.includes("pace car") || driver.includes("safety")) return true;
  const car = String(get("CarPath") || get("CarScreenName") || "").toLowerCase();
  if (car.includes("pacecar") || car.includes("safety")) return true;
  return numberOf(get("UserID")) < 0 && Number(carNumber) === 0;
}

export function parseSessionDrivers(
  sessionInfo: SessionInfoSource,
  flairCache: ReadonlyMap<number, string> = new Map(),
): SessionDrivers {
  const root = unwrapSessionInfo(sessionInfo);
  const flairs = new Map(flairCache);
  const drivers: SessionDrivers["drivers"] = [];
  const ownCarIdx = numberOf(root.DriverInfo?.DriverCarIdx);
  const ownUserId = numberOf(root.DriverInfo?.DriverUserID);
  let playerCarIdx = ownCarIdx >= 0 ? ownCarIdx : null;

  listOf(root.DriverInfo?.Drivers).forEach((entry, at) => {
    const get = (key: string) => dynamicField(entry, key, at + 1);
    const carIdx = numberOf(get("CarIdx"));
    if (Number.isNaN(carIdx)) return;
    if (playerCarIdx === null && ownUserId > 0 && numberOf(get("UserID")) === ownUserId) {
      playerCarIdx = carIdx;
    }
    const name = safeDriverName(get("UserName") || get("TeamName"));
    const carNumber = String(get("CarNumber") ?? "");
    const flair = repairUtf8Mojibake(get("FlairName"));
    if (flair) flairs.set(carIdx, flair);
    drivers.push([
      carIdx,
      {
        name,
        surname: surnameOf(name).toUpperCase(),
        firstName: firstNameOf(name),
        flairName: flairs.get(carIdx) ?? DEFAULT_FLAIR,
        carNumber,
        carClassId: get("CarClassID"),
        isPaceCar: isPaceCarRecord(get, name, carNumber),
        color: driverAccentColor(parseDriverColors(get("CarDesignStr"))),
      },
    ]);
  });

  const tyreMap = buildTyreMap(root.DriverInfo?.DriverTires, dynamicField);
  return { root, drivers, flairCache: flairs, tyreMap, playerCarIdx };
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
    .flatMap(([, rows]) => listOf(rows))
    .map((row): [number, number] => [
      numberOf(dynamicField(row, "CarIdx")),
      numberOf(dynamicField(row, "FastestTime")),
    ])
    .filter(([carIdx, seconds]) => !Number.isNaN(carIdx) && seconds > 0);
}

export function unwrapSessionInfo(source: SessionInfoSource): SessionInfoRecord {
  return (source as { data?: SessionInfoRecord } | null)?.data ?? (source as SessionInfoRecord) ?? {};
}

function findSession(
  root: SessionInfoRecord,
  sessionNum: unknown,
): { entry: SessionEntry; index: number } | undefined {
  const wanted = numberOf(sessionNum);
  const sessions = listOf(root.SessionInfo?.Sessions) as SessionEntry[];
  const at = sessions.findIndex(
    (entry, at) => numberOf(dynamicField(entry, "SessionNum", at + 1)) === wanted,
  );
  return at < 0 ? undefined : { entry: sessions[at]!, index: at + 1 };
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function hasValue(value: unknown): boolean {
  return value !== undefined && value !== null && value !== "";
}

// An empty field would otherwise convert to car 0, which exists.
function numberOf(value: unknown): number {
  const number = hasValue(value) ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : Number.NaN;
}
