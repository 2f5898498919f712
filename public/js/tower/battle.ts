// The tower's one battle: which cars are in it, and how far its entry and its exit have come. Cars join and leave only
// after a while, and a battle stays for ten seconds at least: a panel that came and went with every corner could not be
// read. Nothing is drawn here; the tower's next pass asks `renderBattle` for it.

import type { ConfigSections } from "../../../contract/configuration";
import type { PlaybackClock } from "../../../contract/feed";
import {
  advancePresentationMs,
  DEFAULT_PRESENTATION_CAP_MS,
  LIVE_CLOCK,
  type MaybeClock,
  normalizePlaybackClock,
  remainingPresentationMs,
  wallDelayForPresentation,
} from "../playback-clock";
import {
  type BattleSettings,
  battleLapAllowed,
  battleMinimumElapsed,
  battlePresentationAllowed,
  isRacing,
  rebaseBattleSelection,
  selectBattleCars,
  selectBattleReference,
} from "./battle-logic";
import {
  type BattleView,
  captureDots,
  drawBattlePanel,
  ENTRY_ANIMATION_MS,
  EXIT_ANIMATION_MS,
  prepareBattlePanel,
} from "./battle-panel";
import type { RowElements, RowLayout } from "./row-motion";
import type { PositionEntry } from "./rows";
import { state } from "./state";

const MIN_VISIBLE_MS = 10_000;
const JOIN_STABLE_MS = 800;
const EXIT_STABLE_MS = 2500;

/** An entry or exit that runs by a clock of its own, from a moment that was true at `anchorAt`. */
interface Phase {
  /** Already played. */
  elapsedMs: number;
  /** Monotonic clock. */
  anchorAt: number;
  clock: PlaybackClock;
  playback: boolean;
}

/** What a replay needs to show the battle of a moment again. */
export interface BattlePresentation {
  version: 4;
  active: boolean;
  exiting: boolean;
  elapsedMs: number;
  exitRemainingMs: number;
  suppressedLap: number | null;
  referenceCarIdx: number;
  selected: number[];
  /** How far the dust in each gap box has come. */
  dots: { key: string; animationElapsedMs: number }[];
}

const runtime = {
  enabled: false,
  /** The operator chose the battle by hand. */
  manual: false,
  scope: "camera" as BattleSettings["scope"],
  /** Seconds. */
  distance: 1,
  direction: "both" as BattleSettings["direction"],
  maxCars: 2,
  /** A replay drives the tower: only the setting may let a battle run, not the operator's hand. */
  respectEnabled: false,
  /** The clock of the replay that restored the battle; none while it was found live. */
  playbackClock: null as PlaybackClock | null,
  positions: new Map<number, PositionEntry>(),
  ...noBattle(),
};

/** Times are those of the page, 0 for none. */
function noBattle() {
  return {
    active: false,
    exiting: false,
    startedAt: 0,
    /** Since when another display mode hides the battle, which stands still meanwhile. */
    suspendedAt: 0,
    suppressedLap: null as number | null,
    referenceCarIdx: -1,
    /** In running order. */
    selected: [] as number[],
    // By car: since when it has been near enough to join, or too far away to stay.
    joinCandidates: new Map<number, number>(),
    leaveCandidates: new Map<number, number>(),
    /** By car that left: the reference's completed laps at that time. */
    departedLaps: new Map<number, number>(),
    exitCandidateAt: 0,
    entryPhase: null as Phase | null,
    exitPhase: null as Phase | null,
    exitTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    dotsPhaseByKey: new Map<string, number>(),
  };
}

/** Tells two battles apart that follow each other at once. */
let battleNumber = 0;

// ---- Settings ----

/** Takes the battle's fields out of the tower's settings. */
export function applyBattleConfig(settings: ConfigSections["standings"]): void {
  if (settings.towerBattleScope !== runtime.scope) resetBattle();
  runtime.enabled = settings.towerBattleEnabled;
  runtime.scope = settings.towerBattleScope;
  runtime.distance = settings.towerBattleDistance;
  runtime.direction = settings.towerBattleDirection;
  runtime.maxCars = settings.towerBattleMaxCars;
  if (!isSwitchedOn()) closeBattle();
}

/** The operator has chosen the battle as the tower's mode. */
export function setBattleManual(isOn: boolean): void {
  runtime.manual = isOn;
  if (!isSwitchedOn()) closeBattle();
}

function isSwitchedOn(): boolean {
  return runtime.enabled || (runtime.manual && !runtime.respectEnabled && !runtime.playbackClock);
}

// ---- Finding and following a battle ----

/** `respectEnabled`: a replay drives the tower, and the operator's manual battle does not count. */
export function updateBattle(order: readonly PositionEntry[], respectEnabled: boolean): void {
  runtime.respectEnabled = respectEnabled;
  runtime.positions = byCar(order);
  returnToWallClock();
  if (runtime.active || runtime.exiting) {
    runtime.selected = runtime.selected.filter((carIdx) => runtime.positions.has(carIdx));
    if (runtime.selected.length < 2 || !runtime.positions.has(runtime.referenceCarIdx)) closeBattle();
  }
  if (!isBattleAllowed()) {
    closeBattle();
    runtime.suspendedAt = 0;
    return;
  }
  const now = performance.now();
  if (!battlePresentationAllowed(state.towerMode)) {
    runtime.suspendedAt ||= now;
    return;
  }
  resume(now);

  const preferred = runtime.active || runtime.exiting ? runtime.referenceCarIdx : -1;
  const referenceIndex = selectBattleReference(order, state.camCarIdx, runtime, preferred);
  const reference = order[referenceIndex];
  if (!reference || !canLeadBattle(reference)) endBattle();
  else followReference(order, referenceIndex, reference, now);
}

/** A yellow flag ends every battle: behind a safety car the whole field would be one. */
function isBattleAllowed(): boolean {
  const isUnderWay = state.mode === "RACE" && !state.preStart && !state.isCheckered && !state.isYellow;
  return isSwitchedOn() && isUnderWay && battleLapAllowed(state);
}

function canLeadBattle(car: PositionEntry): boolean {
  return !car.isFinished && !car.isInPit && car.pitStatus !== "pit" && car.pitStatus !== "out";
}

function followReference(
  order: readonly PositionEntry[],
  referenceIndex: number,
  reference: PositionEntry,
  now: number,
): void {
  const lap = Number(reference.lapsComplete) || 0;
  const isNewReference = reference.carIdx !== runtime.referenceCarIdx;
  if (isNewReference) changeReference(reference.carIdx);
  forgiveOnNewLap(lap);

  const fighting = selectBattleCars(order, referenceIndex, runtime);
  const isFound = fighting.length > 1;
  if (runtime.active) {
    runtime.selected = isNewReference && isFound ? fighting : rebase(order, reference);
  } else if (isFound && runtime.suppressedLap === null) {
    startBattle(fighting, now);
  }
  if (!runtime.active) return;

  if (isFound) regroup(order, referenceIndex, fighting, lap, now);
  else letBattleFade(lap, now);
  if (runtime.active && runtime.selected.length < 2) {
    runtime.suppressedLap = lap;
    closeBattle();
  }
}

/** A battle that has ended, or a car that has left it, may be back from the reference's next lap on. */
function forgiveOnNewLap(lap: number): void {
  if (runtime.suppressedLap !== lap) runtime.suppressedLap = null;
  for (const [carIdx, leftOn] of runtime.departedLaps) {
    if (leftOn !== lap) runtime.departedLaps.delete(carIdx);
  }
}

function regroup(
  order: readonly PositionEntry[],
  referenceIndex: number,
  fighting: readonly number[],
  lap: number,
  now: number,
): void {
  runtime.exitCandidateAt = 0;
  letCarsLeave(fighting, lap, now);
  letCarsJoin(order, referenceIndex, fighting, now);
  const places = new Map(order.map((car, place) => [car.carIdx, place]));
  runtime.selected.sort((one, other) => places.get(one)! - places.get(other)!);
}

/** Nobody is near enough any more. The panel waits a little: they may close up again. */
function letBattleFade(lap: number, now: number): void {
  runtime.joinCandidates.clear();
  runtime.leaveCandidates.clear();
  runtime.exitCandidateAt ||= now;
  const isOver = now - runtime.exitCandidateAt >= EXIT_STABLE_MS;
  if (!isOver || !isOldEnough(now)) return;
  runtime.suppressedLap = lap;
  endBattle();
}

/** Another car's battle is another battle, without an exit of the old one. */
function changeReference(carIdx: number): void {
  const { active, startedAt, entryPhase, selected } = runtime;
  forgetBattle();
  runtime.referenceCarIdx = carIdx;
  // The camera cuts between the cars of one fight all the time: the panel must not close and open for each cut.
  if (!active || !selected.includes(carIdx)) return;
  runtime.active = true;
  runtime.startedAt = startedAt;
  runtime.entryPhase = entryPhase;
  runtime.selected = selected;
}

function rebase(order: readonly PositionEntry[], reference: PositionEntry): number[] {
  // Whoever drops back through the pits stands between the fighting cars for a moment, and is none of them.
  const present = order.filter((car) => runtime.selected.includes(car.carIdx) || isRacing(car));
  return rebaseBattleSelection(present, present.indexOf(reference), runtime.selected, runtime);
}

function startBattle(cars: number[], now: number): void {
  clearTimeout(runtime.exitTimer);
  battleNumber++;
  runtime.active = true;
  runtime.startedAt = now;
  runtime.entryPhase = null;
  runtime.exitCandidateAt = 0;
  runtime.exiting = false;
  runtime.exitPhase = null;
  runtime.selected = cars;
}

function letCarsLeave(fighting: readonly number[], lap: number, now: number): void {
  const { selected, leaveCandidates, referenceCarIdx } = runtime;
  for (const carIdx of leaveCandidates.keys()) {
    if (fighting.includes(carIdx) || !selected.includes(carIdx)) leaveCandidates.delete(carIdx);
  }
  for (const carIdx of selected) {
    if (carIdx === referenceCarIdx || fighting.includes(carIdx)) continue;
    const since = leaveCandidates.get(carIdx) ?? now;
    leaveCandidates.set(carIdx, since);
    if (now - since < EXIT_STABLE_MS || !isOldEnough(now)) continue;
    leaveCandidates.delete(carIdx);
    runtime.selected = runtime.selected.filter((other) => other !== carIdx);
    runtime.departedLaps.set(carIdx, lap);
  }
}

function letCarsJoin(
  order: readonly PositionEntry[],
  referenceIndex: number,
  fighting: readonly number[],
  now: number,
): void {
  const { joinCandidates } = runtime;
  for (const carIdx of joinCandidates.keys()) {
    if (!fighting.includes(carIdx) || runtime.selected.includes(carIdx)) joinCandidates.delete(carIdx);
  }
  const isAhead = (carIdx: number) => order.findIndex((car) => car.carIdx === carIdx) < referenceIndex;
  for (const carIdx of fighting) {
    if (runtime.selected.includes(carIdx)) continue;
    const onItsSide = runtime.selected.filter(
      (other) => other !== runtime.referenceCarIdx && isAhead(other) === isAhead(carIdx),
    );
    if (onItsSide.length >= runtime.maxCars) continue;
    const since = joinCandidates.get(carIdx) ?? now;
    joinCandidates.set(carIdx, since);
    if (now - since < JOIN_STABLE_MS) continue;
    joinCandidates.delete(carIdx);
    runtime.selected.push(carIdx);
  }
}

function isOldEnough(now: number): boolean {
  return battleMinimumElapsed(runtime.startedAt, now, MIN_VISIBLE_MS);
}

/** What an information mode covered loses none of its time. */
function resume(now: number): void {
  if (!runtime.suspendedAt) return;
  const pausedMs = Math.max(0, now - runtime.suspendedAt);
  runtime.suspendedAt = 0;
  if (runtime.startedAt) runtime.startedAt += pausedMs;
  if (runtime.exitCandidateAt) runtime.exitCandidateAt += pausedMs;
  for (const candidates of [runtime.joinCandidates, runtime.leaveCandidates]) {
    for (const [carIdx, since] of candidates) candidates.set(carIdx, since + pausedMs);
  }
}

// ---- Ending ----

/** With its exit animation, and only once it has been on air for its least time. */
function endBattle(): void {
  if (!runtime.active || !isOldEnough(performance.now())) return;
  stopFollowing();
  runtime.exiting = true;
  runtime.exitPhase = phaseFrom(0);
  scheduleExit();
}

/** At once: its cars are back in the list with the next pass. */
function closeBattle(): void {
  if (!runtime.active && !runtime.exiting) return;
  stopFollowing();
  runtime.suspendedAt = 0;
  finishExit();
}

function stopFollowing(): void {
  clearTimeout(runtime.exitTimer);
  runtime.active = false;
  runtime.startedAt = 0;
  runtime.entryPhase = null;
  runtime.exitCandidateAt = 0;
  runtime.joinCandidates.clear();
  runtime.leaveCandidates.clear();
  runtime.departedLaps.clear();
}

function scheduleExit(): void {
  clearTimeout(runtime.exitTimer);
  const remainingMs = exitRemaining();
  if (remainingMs <= 0) {
    finishExit();
    return;
  }
  const delayMs = wallDelayForPresentation(remainingMs, runtime.exitPhase?.clock);
  // The exit of a paused replay waits for the replay's next frame.
  if (Number.isFinite(delayMs)) runtime.exitTimer = setTimeout(finishExit, delayMs);
}

function finishExit(): void {
  runtime.exiting = false;
  runtime.exitPhase = null;
  runtime.selected = [];
  runtime.dotsPhaseByKey.clear();
  dispatchEvent(new Event("tower:battle-exit-complete"));
}

/** Without a word to anybody, and without its exit. */
export function resetBattle(): void {
  forgetBattle();
  runtime.respectEnabled = false;
  runtime.playbackClock = null;
}

function forgetBattle(): void {
  clearTimeout(runtime.exitTimer);
  Object.assign(runtime, noBattle());
}

// ---- Presentation time ----

function phaseFrom(elapsedMs: number, clock = LIVE_CLOCK, playback = false): Phase {
  return { elapsedMs, anchorAt: performance.now(), clock, playback };
}

function phaseElapsed({ elapsedMs, anchorAt, clock, playback }: Phase): number {
  const capMs = playback ? DEFAULT_PRESENTATION_CAP_MS : Number.POSITIVE_INFINITY;
  return advancePresentationMs(elapsedMs, performance.now() - anchorAt, clock, capMs);
}

function entryElapsed(now = performance.now()): number {
  if (runtime.entryPhase) return Math.min(ENTRY_ANIMATION_MS, phaseElapsed(runtime.entryPhase));
  if (!runtime.startedAt) return ENTRY_ANIMATION_MS;
  return Math.min(ENTRY_ANIMATION_MS, Math.max(0, now - runtime.startedAt));
}

function exitRemaining(): number {
  return runtime.exitPhase ? remainingPresentationMs(EXIT_ANIMATION_MS, phaseElapsed(runtime.exitPhase)) : 0;
}

/** A battle that a replay left behind, perhaps on a paused clock, runs on by itself once new ones are looked for. */
function returnToWallClock(): void {
  if (!runtime.playbackClock) return;
  runtime.playbackClock = null;
  if (runtime.entryPhase) runtime.entryPhase = phaseFrom(entryElapsed());
  if (runtime.exitPhase) {
    runtime.exitPhase = phaseFrom(phaseElapsed(runtime.exitPhase));
    scheduleExit();
  }
}

// ---- Drawing ----

/** The cars that the panel shows; the list leaves them out. */
export function selectedBattleCars(): ReadonlySet<number> {
  return new Set(isShown() ? runtime.selected : []);
}

/** Before the tower's pass: answers where rows are seen that may move with the panel. */
export function prepareBattle(listRows: RowElements): RowLayout {
  return prepareBattlePanel(battleView(), listRows);
}

/** Within the pass, when the list is in order. */
export function renderBattle(before: RowLayout = new Map()): void {
  drawBattlePanel(battleView(), before);
  runtime.dotsPhaseByKey.clear();
}

function isShown(): boolean {
  return (runtime.active || runtime.exiting) && battlePresentationAllowed(state.towerMode);
}

function battleView(): BattleView {
  const cars = isShown() ? runtime.selected.flatMap((carIdx) => runtime.positions.get(carIdx) ?? []) : [];
  return {
    cars: cars.sort((one, other) => Number(one.pos) - Number(other.pos)),
    battleNumber,
    isExiting: runtime.exiting,
    entryMs: entryElapsed(),
    exitMs: EXIT_ANIMATION_MS - exitRemaining(),
    entryKey: `${runtime.startedAt}:${runtime.entryPhase?.anchorAt ?? 0}`,
    exitKey: `${runtime.exitPhase?.anchorAt ?? 0}`,
    playbackClock: runtime.playbackClock,
    dotsPhaseByKey: runtime.dotsPhaseByKey,
  };
}

// ---- What replays need ----

export function captureBattlePresentation(now = performance.now()): BattlePresentation {
  return {
    version: 4,
    active: runtime.active,
    exiting: runtime.exiting,
    elapsedMs: runtime.active ? entryElapsed(runtime.suspendedAt || now) : 0,
    exitRemainingMs: exitRemaining(),
    suppressedLap: runtime.suppressedLap,
    referenceCarIdx: runtime.referenceCarIdx,
    selected: [...runtime.selected],
    dots: runtime.exiting ? [] : captureDots(),
  };
}

/** Shows the battle of a replayed moment, as far as its entry or exit had come. */
export function restoreBattlePresentation(
  stored: Partial<BattlePresentation> | null | undefined,
  order: readonly PositionEntry[],
  clock: MaybeClock,
): void {
  forgetBattle();
  runtime.respectEnabled = true;
  runtime.playbackClock = clock ? normalizePlaybackClock(clock) : null;
  runtime.positions = byCar(order);
  const known = Array.isArray(stored?.selected) ? stored.selected.map(Number) : [];
  const isWanted = runtime.enabled && (runtime.scope === "any" || known.includes(state.camCarIdx));
  if (!stored || !isWanted) return;

  runtime.suppressedLap = stored.suppressedLap ?? null;
  runtime.referenceCarIdx = finite(stored.referenceCarIdx, -1);
  const selected = [...new Set(known)].filter((carIdx) => runtime.positions.has(carIdx));
  if (selected.length < 2 || !(stored.active || stored.exiting)) return;

  runtime.selected = selected;
  for (const { key, animationElapsedMs } of stored.dots ?? []) {
    runtime.dotsPhaseByKey.set(String(key), Math.max(0, finite(animationElapsedMs, 0)));
  }
  const phaseAt = (elapsedMs: number) =>
    phaseFrom(elapsedMs, runtime.playbackClock ?? LIVE_CLOCK, runtime.playbackClock !== null);
  if (stored.exiting) {
    runtime.exiting = true;
    const remainingMs = Math.max(0, finite(stored.exitRemainingMs, EXIT_ANIMATION_MS));
    runtime.exitPhase = phaseAt(EXIT_ANIMATION_MS - remainingMs);
    scheduleExit();
  } else {
    const elapsedMs = Math.max(0, finite(stored.elapsedMs, 0));
    runtime.active = true;
    runtime.startedAt = Math.max(1, performance.now() - elapsedMs);
    runtime.entryPhase = phaseAt(elapsedMs);
  }
}

function byCar(order: readonly PositionEntry[]): Map<number, PositionEntry> {
  return new Map(order.map((car) => [car.carIdx, car]));
}

function finite(value: unknown, fallback: number): number {
  const number = Number(value ?? fallback);
  return Number.isFinite(number) ? number : fallback;
}
