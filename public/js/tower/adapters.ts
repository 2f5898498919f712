// Takes the simulator's session document and telemetry into the tower's state. Whether they are live or replayed is
// decided by the caller.

import type { SessionMode } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { SESSION_FLAG_BITS, SESSION_STATES, type TelemetryDelta } from "../../../contract/telemetry";
import {
  buildTyreMap,
  code3FirstOf,
  code3Of,
  type DriverColors,
  firstNameOf,
  parseDriverColors,
  repairUtf8Mojibake,
  safeDriverName,
  surnameOf,
} from "../driver-format";
import {
  dynamicField,
  isPaceCarRecord,
  type SessionInfoSource,
  unwrapSessionInfo,
} from "../laptiming/session-info";
import { isSpectatorFlag } from "../spectator-filter";
import { renderHeaderText, updateSeriesLogo } from "./header";
import { resetModes } from "./modes";
import { driverByIdx, improvedAt, previousBestLap, state, type TowerDriver, tyres } from "./state";
import { resolveSessionTimeRemain, shouldFreezeSessionTimer } from "./timer-logic";

const FLAG_BITS_BY_NAME: Readonly<Record<string, number>> = Object.freeze(
  Object.fromEntries(Object.entries(SESSION_FLAG_BITS).map(([name, bit]) => [name.toLowerCase(), bit])),
);
const YELLOW_BITS =
  SESSION_FLAG_BITS.yellow |
  SESSION_FLAG_BITS.yellowWaving |
  SESSION_FLAG_BITS.caution |
  SESSION_FLAG_BITS.cautionWaving;
const PACE_CAR = "Pace Car";

let lastSessionInfo: SessionInfoSource = null;
/** The last flair of a car with the driver it belongs to: another driver in the same car has another country. */
const flairs = new Map<number, { name: string; flair: string }>();

export function applySessionInfo(payload: SessionInfoSource): void {
  try {
    lastSessionInfo = payload;
    const session = unwrapSessionInfo(payload);
    const drivers = readDrivers(session);
    driverByIdx.clear();
    for (const [carIdx, driver] of drivers) driverByIdx.set(carIdx, driver);
    tyres.map = buildTyreMap(session.DriverInfo?.DriverTires, dynamicField);
    updateSeriesLogo(session.WeekendInfo ?? null);
    renderKnownHeader();
  } catch (error) {
    console.error("[tower] Session information could not be read", error);
  }
}

export function applyTelemetry(telemetry: TelemetryDelta | null | undefined): void {
  try {
    readTelemetry(telemetry ?? {});
    renderKnownHeader();
  } catch (error) {
    console.error("[tower] Telemetry could not be read", error);
  }
}

/**
 * Whoever sees a new session first, telemetry or positions, forgets all that belonged to the old one. A page that has
 * just been loaded learns its first session: what the operator chose before holds.
 */
export function noteSession(sessionNum: number): "same" | "new" {
  const isNew = state.sessionNum !== null && state.sessionNum !== sessionNum;
  state.sessionNum = sessionNum;
  if (!isNew) return "same";
  state.sessionTimeFrozen = false;
  state.isCheckered = false;
  state.raceOver = false;
  state.leaderLaps = 0;
  state.sessionLapsTotal = null;
  state._hasLivePositions = false;
  resetModes();
  previousBestLap.clear();
  improvedAt.clear();
  return "new";
}

export function resetAdapterState(): void {
  lastSessionInfo = null;
  flairs.clear();
  driverByIdx.clear();
  tyres.map = {};
}

/** The flags that the tower shows, from the simulator's bits. */
export function applyFlagBits(bits: number): void {
  state.isGreen = (bits & SESSION_FLAG_BITS.green) !== 0;
  state.isYellow = (bits & YELLOW_BITS) !== 0;
  state.isWhite = (bits & SESSION_FLAG_BITS.white) !== 0;
  state.isRed = (bits & SESSION_FLAG_BITS.red) !== 0;
}

/** Bits as a number or its text, or the names of flags. */
export function normalizeFlags(value: unknown): number {
  if (typeof value === "number") return Number.isFinite(value) ? value : 0;
  if (typeof value === "string" && value.trim() && Number.isFinite(Number(value))) return Number(value);
  const names = Array.isArray(value) ? value : typeof value === "string" ? [value] : [];
  return names.reduce<number>(
    (bits, name) =>
      bits |
      (FLAG_BITS_BY_NAME[
        String(name)
          .replace(/[^a-z]/gi, "")
          .toLowerCase()
      ] ?? 0),
    0,
  );
}

/** The first number in a value ("23 laps"), or null. */
export function toNum(value: unknown): number | null {
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  const digits = String(value ?? "").match(/\d[\d.]*/)?.[0];
  const number = Number.parseFloat(digits ?? "");
  return Number.isFinite(number) ? number : null;
}

/** What is being driven comes with the positions: until then a new session would pass for the old one. */
function renderKnownHeader(): void {
  if (state._hasLivePositions) renderHeaderText();
}

function readDrivers(session: SessionInfoRecord): Map<number, TowerDriver> {
  const drivers = new Map<number, TowerDriver>();
  const entries = session.DriverInfo?.Drivers;
  (Array.isArray(entries) ? entries : []).forEach((entry, at) => {
    const get = (key: string) => dynamicField(entry, key, at + 1);
    const carIdx = toNum(get("CarIdx"));
    if (carIdx === null) return;
    const ownName = safeDriverName(get("UserName") || get("TeamName"));
    const carNumber = String(get("CarNumber") ?? "");
    const isPaceCar = isPaceCarRecord(get, ownName, carNumber);
    const name = isPaceCar ? PACE_CAR : ownName;
    drivers.set(carIdx, {
      name,
      surname: surnameOf(name),
      code3: code3Of(name),
      firstName: firstNameOf(name),
      code3First: code3FirstOf(name),
      flairName: flairOf(carIdx, name, repairUtf8Mojibake(get("FlairName"))),
      carNumber,
      isPaceCar,
      isSpectator: isSpectatorFlag(get("IsSpectator")),
      colors: coloursOf(carIdx, parseDriverColors(get("CarDesignStr"))),
    });
  });
  return drivers;
}

/** A driver list may arrive without a flair that an earlier one had. */
function flairOf(carIdx: number, name: string, given: string): string {
  const known = flairs.get(carIdx);
  const flair = given || (known?.name === name ? known.flair : "");
  flairs.set(carIdx, { name, flair });
  return flair;
}

function coloursOf(carIdx: number, given: DriverColors): DriverColors {
  const hasColour = given.primary || given.secondary || given.tertiary;
  return hasColour ? given : (driverByIdx.get(carIdx)?.colors ?? given);
}

function readTelemetry(telemetry: TelemetryDelta): void {
  const sessionNum = toNum(telemetry.SessionNum);
  const isNewSession = sessionNum !== null && noteSession(sessionNum) === "new";
  if (isNewSession && lastSessionInfo) applySessionInfo(lastSessionInfo);

  state.sessionFlags = normalizeFlags(telemetry.SessionFlags);
  applyFlagBits(state.sessionFlags);

  state.sessionState = sessionStateCode(telemetry.SessionState) ?? state.sessionState;
  state.preStart = state.sessionState <= SESSION_STATES.paradelaps;
  state.raceOver = state.sessionState >= SESSION_STATES.cooldown;
  // Positions know better whether the leader has taken the flag.
  if (state.raceOver) state.isCheckered = true;
  else if (!state._hasLivePositions) {
    state.isCheckered = (state.sessionFlags & SESSION_FLAG_BITS.checkered) !== 0;
  }

  const isHeld = shouldFreezeSessionTimer(state.mode, state.sessionState);
  if (!isHeld) state.sessionTimeFrozen = false;
  else if (!isNewSession && !state.sessionTimeFrozen) {
    state.sessionTimeFrozen = true;
    state.sessionTimeRemain = 0;
  }
  applyTimeRemain(telemetry.SessionTimeRemain, telemetry.SessionTime, telemetry.SessionTimeTotal);

  if (telemetry.SessionLapsRemainEx != null) state.sessionLapsRemainEx = toNum(telemetry.SessionLapsRemainEx);
  if (telemetry.SessionTime != null) state.sessionTime = Math.max(0, Number(telemetry.SessionTime) || 0);
  if (telemetry.SessionLapsTotal != null && !state.sessionLapsTotal)
    state.sessionLapsTotal = toNum(telemetry.SessionLapsTotal);
  if (telemetry.CamCarIdx != null) state.camCarIdx = Number(telemetry.CamCarIdx);
}

/** Also by its name, such as "ParadeLaps". */
function sessionStateCode(value: unknown): number | undefined {
  if (typeof value === "number") return value;
  return SESSION_STATES[String(value).toLowerCase() as keyof typeof SESSION_STATES];
}

/** Once a race has reached its flag the clock is held. */
export function applyTimeRemain(rawRemain: unknown, sessionTime: unknown, sessionTimeTotal: unknown): void {
  if (rawRemain == null || state.sessionTimeFrozen) return;
  const remain = resolveSessionTimeRemain({
    mode: state.mode as SessionMode,
    sessionState: state.sessionState,
    rawRemain,
    sessionTime,
    sessionTimeTotal,
    previous: state.sessionTimeRemain,
  });
  if (remain !== null) state.sessionTimeRemain = remain;
}
