// What a director would do next: one decision from what can be seen of the race now and what was on air until now. It commands
// nothing, and whoever does tells it what became of each decision.

import type { CameraGroup } from "../../../contract/bridge";
import type { LivePositions, Position } from "../../../contract/positions";
import { SESSION_STATES } from "../../../contract/telemetry";
import type { KeyMoment } from "../events/moments";
import { isSameGroup, isTvGroup } from "./camera-groups";
import { storyOf } from "./clips";

export interface Sight {
  /** Seconds that only grow, also while a replay shows another time. */
  now: number;
  /** The race at the point that is directed. */
  live: LivePositions;
  moments: readonly KeyMoment[];
  cameras: readonly CameraGroup[];
  /** Whole percent by name of group. Empty leaves it to the director. */
  mix: Readonly<Record<string, number>>;
  /** Outside races: those on a lap that counts, by car number. */
  flyers: readonly number[];
  /** Where the last corner begins, as a share of the lap. */
  lastCorner: number;
}

export type Reason = "fight" | "leader" | "incident" | "finish" | "fastLap" | "overtake";
export interface Shot {
  kind: "shot";
  carIdx: number;
  group: string;
  reason: Reason;
}
export type Decision =
  | Shot
  | { kind: "replay"; moment: KeyMoment; group: string; reason: Reason }
  /** Back from a replay, to that picture. */
  | { kind: "live"; isCutShort: boolean; shot: Shot | undefined };

export interface Directing {
  readonly shot: { readonly carIdx: number; readonly group: string; readonly since: number } | undefined;
  readonly replay: { readonly moment: KeyMoment; readonly since: number } | undefined;
  /** The cars of the fight that was shown last. */
  readonly justShown: readonly number[];
  /** Seconds on air for each group. */
  readonly aired: Readonly<Record<string, number>>;
  /** Moments that viewers have seen, or that came before their director did. */
  readonly told: ReadonlySet<string>;
  readonly queue: readonly KeyMoment[];
  readonly calmSince: number | undefined;
  readonly lastReplayAt: number;
}

export const NOTHING_ON_AIR: Directing = Object.freeze({
  shot: undefined,
  replay: undefined,
  justShown: [],
  aired: {},
  told: new Set<string>(),
  queue: [],
  calmSince: undefined,
  lastReplayAt: Number.NEGATIVE_INFINITY,
});

/** Nobody understands a shorter one. */
const SHORTEST_SHOT_S = 3;
/** The name tag comes after three seconds and stays for six. */
const SHOT_S = 10;
const LONG_SHOT_S = 30;
const LONGEST_SHOT_S = 45;
const FIGHT_S = 1;
const CLOSE_FIGHT_S = 0.3;
const PLACE_COUNTS_S = 0.08;
const INCIDENT_IS_NEWS_S = 8;
/** A camera that comes so soon after a moment still shows it. */
const SEEN_WITHIN_S = 1;

const REPLAY_WAITS_S = 10;
const REPLAY_IS_OLD_S = 180;
const BETWEEN_REPLAYS_S = 45;
const CALM_FOR_S = 3;
const FRONT = 5;
const PODIUM = 3;
const LAPS_FOR_REPLAYS = 2;
const SECONDS_FOR_REPLAYS = 180;

/** Past this share a fast lap is worth the picture, and this long after the line its time still stands. */
const FAST_LAP_FROM = 0.8;
const LAP_TIME_STANDS_S = 5;

export function direct(state: Directing, sight: Sight): { state: Directing; decision?: Decision } {
  return sight.live.meta.mode === "RACE" ? directRace(look(state, sight), sight) : directLaps(state, sight);
}

/** The decision is on air. */
export function aired(state: Directing, decision: Decision, sight: Sight): Directing {
  const { now, live } = sight;
  const before = withAirTime(state, now);
  if (decision.kind === "live") {
    const back = { ...before, shot: undefined, replay: undefined, lastReplayAt: now };
    return decision.shot ? aired(back, decision.shot, sight) : back;
  }
  if (decision.kind === "replay") {
    const { moment } = decision;
    return { ...before, replay: { moment, since: now }, told: new Set([...before.told, moment.id]) };
  }
  const { carIdx, group } = decision;
  const rival = fightOf(carIdx, fights(live))?.cars ?? [carIdx];
  return { ...before, shot: { carIdx, group, since: now }, justShown: rival };
}

/** It could not be put on air. The same would only fail again. */
export function dropped(state: Directing, decision: Decision): Directing {
  if (decision.kind !== "replay") return state;
  return { ...state, told: new Set([...state.told, decision.moment.id]) };
}

// ---- Races

function directRace(state: Directing, sight: Sight): { state: Directing; decision?: Decision } {
  const { now, live } = sight;
  const stay = { state };
  const decide = (decision: Decision | undefined) => (decision ? { state, decision } : stay);
  const urgent = urgentShot(state, sight);

  if (state.replay) {
    const { before, after } = storyOf(state.replay.moment);
    const isOver = now - state.replay.since >= before + after;
    const place = live.positions.find(({ carIdx }) => carIdx === urgent?.carIdx)?.pos ?? FRONT + 1;
    if (!isOver && place > FRONT) return stay;
    return decide({ kind: "live", isCutShort: !isOver, shot: urgent ?? calmShot(state, sight) });
  }

  const lasted = state.shot ? now - state.shot.since : Number.POSITIVE_INFINITY;
  if (lasted < SHORTEST_SHOT_S) return stay;
  if (urgent) return urgent.carIdx === state.shot?.carIdx ? stay : decide(urgent);
  const shown = live.positions.find(({ carIdx }) => carIdx === state.shot?.carIdx);
  if (shown && isWorthShowing(shown)) {
    if (lasted < SHOT_S) return stay;
    const moment = nextReplay(state, sight);
    if (moment)
      return decide({ kind: "replay", moment, group: nextCamera(state, sight), reason: reasonOf(moment) });
    const gap = fightOf(shown.carIdx, fights(live))?.gap ?? Number.POSITIVE_INFINITY;
    if (lasted < (gap < CLOSE_FIGHT_S ? LONGEST_SHOT_S : gap < FIGHT_S ? LONG_SHOT_S : SHOT_S)) return stay;
  }
  return decide(calmShot(state, sight));
}

/** What no other shot may keep from viewers. */
function urgentShot(state: Directing, sight: Sight): Shot | undefined {
  const { live, lastCorner } = sight;
  const [leader] = live.positions.filter(isWorthShowing);
  const isAtFinish = isLastLap(live) && leader?.pos === 1 && leader.lapDistPct >= lastCorner;
  if (isAtFinish) return shotOf(leader.carIdx, "finish", state, sight);
  const [car] = freshIncident(state, sight)?.cars ?? [];
  return car && shotOf(car.carIdx, "incident", state, sight);
}

function calmShot(state: Directing, sight: Sight): Shot | undefined {
  const isNew = ({ gap, cars }: Fight) =>
    gap <= FIGHT_S && !cars.some((car) => state.justShown.includes(car));
  const [fight] = fights(sight.live)
    .filter(isNew)
    .sort((one, other) => worth(one) - worth(other));
  if (fight) return shotOf(fight.cars[1], "fight", state, sight);
  const leader = sight.live.positions.find(isWorthShowing);
  return leader && shotOf(leader.carIdx, "leader", state, sight);
}

function shotOf(carIdx: number, reason: Reason, state: Directing, sight: Sight): Shot {
  return { kind: "shot", carIdx, group: nextCamera(state, sight), reason };
}

/** Takes in what is new: moments for the queue, and whether the front of the field is calm. */
function look(state: Directing, sight: Sight): Directing {
  const { now, live, moments } = sight;
  const at = live.meta.sessionTime;
  const told = new Set(state.told);
  const waiting: KeyMoment[] = [];
  for (const moment of moments) {
    const age = at - moment.sessionTime;
    if (told.has(moment.id) || moment.sessionNum !== live.meta.sessionNum || age < 0) continue;
    const isOnCamera = !state.replay && moment.cars.some(({ carIdx }) => carIdx === state.shot?.carIdx);
    const wasSeen = isOnCamera && state.shot !== undefined && now - state.shot.since >= age - SEEN_WITHIN_S;
    if (wasSeen || age > REPLAY_IS_OLD_S) told.add(moment.id);
    else if (isWorthRepeating(moment)) waiting.push(moment);
  }
  const isCalm = !fights(live).some(({ gap, place }) => gap < CLOSE_FIGHT_S && place <= FRONT);
  return {
    ...state,
    told,
    queue: waiting,
    calmSince: isCalm ? (state.calmSince ?? now) : undefined,
  };
}

function isWorthRepeating({ type, cars }: KeyMoment): boolean {
  return type === "INCIDENT" || (type === "OVERTAKE" && (cars[0]?.placeInClass ?? PODIUM + 1) <= PODIUM);
}

function reasonOf({ type }: KeyMoment): Reason {
  return type === "INCIDENT" ? "incident" : "overtake";
}

/** The newest accident that the camera can still catch. */
function freshIncident(state: Directing, { live }: Sight): KeyMoment | undefined {
  const at = live.meta.sessionTime;
  return state.queue.findLast(({ type, sessionTime, cars: [car] }) => {
    const position = live.positions.find(({ carIdx }) => carIdx === car?.carIdx);
    return (
      type === "INCIDENT" && at - sessionTime <= INCIDENT_IS_NEWS_S && position && isWorthShowing(position)
    );
  });
}

function nextReplay(state: Directing, { now, live }: Sight): KeyMoment | undefined {
  const { meta } = live;
  const isCalm = state.calmSince !== undefined && now - state.calmSince >= CALM_FOR_S;
  if (!isCalm || now - state.lastReplayAt < BETWEEN_REPLAYS_S || !hasTimeForReplays(live)) return undefined;
  const ripe = state.queue.filter(({ sessionTime }) => meta.sessionTime - sessionTime >= REPLAY_WAITS_S);
  return ripe.findLast(({ type }) => type === "INCIDENT") ?? ripe.at(-1);
}

function hasTimeForReplays({ meta }: LivePositions): boolean {
  if (meta.sessionState !== SESSION_STATES.racing) return false;
  if (!meta.raceIsLapBased) return meta.sessionTimeRemain > SECONDS_FOR_REPLAYS;
  return meta.sessionLapsTotal - meta.leaderLap >= LAPS_FOR_REPLAYS;
}

function isLastLap({ meta }: LivePositions): boolean {
  if (meta.isCheckered) return false;
  return meta.raceIsLapBased ? meta.leaderLap >= meta.sessionLapsTotal : meta.sessionLapsRemainEx === 1;
}

interface Fight {
  /** Whoever is chased comes first. */
  cars: readonly [number, number];
  gap: number;
  /** Of the car ahead, within its class. */
  place: number;
}

function fights({ positions }: LivePositions): Fight[] {
  const found: Fight[] = [];
  const ahead = new Map<number, { car: Position; place: number }>();
  for (const car of positions) {
    const before = ahead.get(car.carClassId);
    const place = (before?.place ?? 0) + 1;
    ahead.set(car.carClassId, { car, place });
    if (!before || !isWorthShowing(before.car) || !isWorthShowing(car)) continue;
    const isNext = positions[positions.indexOf(car) - 1] === before.car;
    const gap = isNext ? car.interval : gapBetween(before.car, car);
    if (gap !== undefined) found.push({ cars: [before.car.carIdx, car.carIdx], gap, place: before.place });
  }
  return found;
}

function gapBetween(ahead: Position, behind: Position): number | undefined {
  if (behind.gapToLeader === undefined) return undefined;
  return behind.gapToLeader - (ahead.gapToLeader ?? 0);
}

function fightOf(carIdx: number | undefined, running: readonly Fight[]): Fight | undefined {
  const own = running.filter(({ cars }) => cars.some((car) => car === carIdx));
  return own.sort((one, other) => one.gap - other.gap)[0];
}

const worth = ({ gap, place }: Fight) => gap + PLACE_COUNTS_S * (place - 1);

function isWorthShowing({ isInPit, isOut, isFinished, lapDistPct }: Position): boolean {
  return !isInPit && !isOut && !isFinished && lapDistPct >= 0;
}

// ---- Practice and qualifying

/** Whose fast lap is worth the picture. */
export function fastLapOf({ live, flyers }: Sight): number | undefined {
  return flyers.find((carIdx) => shareOf(carIdx, live) >= FAST_LAP_FROM);
}

function shareOf(carIdx: number, { positions }: LivePositions): number {
  return positions.find((position) => position.carIdx === carIdx)?.lapDistPct ?? -1;
}

function directLaps(state: Directing, sight: Sight): { state: Directing; decision?: Decision } {
  const { now, live, flyers } = sight;
  const next = fastLapOf(sight);
  const shown = state.shot?.carIdx;
  if (next === undefined || next === shown) return { state };
  // From the line on, the lap time stands on the card.
  const position = live.positions.find(({ carIdx }) => carIdx === shown);
  const sinceLine = position ? position.lapDistPct * secondsALap(position) : Number.POSITIVE_INFINITY;
  const isStillFast = shown !== undefined && flyers.includes(shown) && shareOf(shown, live) >= FAST_LAP_FROM;
  const isAtLine = sinceLine <= LAP_TIME_STANDS_S;
  if (state.shot && (isStillFast || isAtLine || now - state.shot.since < SHORTEST_SHOT_S)) return { state };
  return {
    state,
    decision: shotOf(next, "fastLap", state, sight),
  };
}

function secondsALap({ estTime, lapDistPct }: Position): number {
  return lapDistPct > 0 ? estTime / lapDistPct : 0;
}

// ---- Cameras

function withAirTime(state: Directing, now: number): Directing {
  const { shot, replay } = state;
  if (!shot || replay) return state;
  const seconds = (state.aired[shot.group] ?? 0) + now - shot.since;
  return { ...state, aired: { ...state.aired, [shot.group]: seconds } };
}

/** The group that is furthest below its share of the air time so far. */
function nextCamera(state: Directing, { now, cameras, mix }: Sight): string {
  const until = withAirTime(state, now).aired;
  const wanted = Object.entries(mix).flatMap(([name, share]) => {
    const group = cameras.find(({ GroupName }) => isSameGroup(GroupName, name));
    return group ? [{ name: group.GroupName, share }] : [];
  });
  const inTurn = cameras.filter(({ GroupName }) => isTvGroup(GroupName));
  const known = wanted.length > 0 ? wanted : inTurn.map(({ GroupName: name }) => ({ name, share: 1 }));
  const shares = known.reduce((sum, { share }) => sum + share, 0);
  const seconds = known.reduce((sum, { name }) => sum + (until[name] ?? 0), 0);
  const missing = ({ name, share }: (typeof known)[number]) =>
    (share / shares) * (seconds + SHOT_S) - (until[name] ?? 0);
  return [...known].sort((one, other) => missing(other) - missing(one))[0]?.name ?? "";
}
