// Which cars have a card, and in which of the slots: in automatic mode those on a flying lap, the camera's car first; in
// manual mode the ones that the operator chose.

import type { AlignX } from "../../../contract/configuration";
import { TRACK_SURFACES } from "../../../contract/telemetry";
import type { Driver } from "../drivers";
import { type CardSession, lapDistance, timeToBeat } from "./card-session";
import {
  type CarTimingState,
  DELTA_SHOW_MS,
  FINAL_SHOW_MS,
  isLapDisplayPhase,
  type LapPhase,
  trackSurfaceCode,
} from "./timing";

/** A card that is leaving. */
export interface CardDeparture {
  reason: "completed" | "camera-priority" | "no-flying-lap" | "fewer-cards" | "not-chosen";
  /** Nobody else gets its slot before it is gone. */
  blocksSlot: boolean;
  slot: number;
  /** Presentation milliseconds. */
  startedAt: number;
  until: number;
}

export interface CardOwners {
  /** In automatic mode, in the order in which they came. */
  autoCardOwners: number[];
  /** The cards of the last moment, from left to right. */
  activeCards: number[];
  departingCards: Map<number, CardDeparture>;
  /** Presentation milliseconds. */
  visuals: ReadonlyMap<number, { entryStartedAt: number }>;
}

export interface CardWishes {
  maxCards: number;
  /** On which side of the row fewer cards than three stand. */
  alignX: AlignX;
  isManual: boolean;
  /** Car numbers, from left to right. */
  manualDrivers: readonly string[];
  /** While the operator looks at a card: the cars that it may be of, the best first. */
  previewCars: readonly (number | null | undefined)[] | null;
}

export const LAP_TIMING_EXIT_MS = 160;
/** Who sees a card must be able to read it before it makes way for another one. */
const READABLE_MS = 4000;

// ---- Rules

export function isLapCardEligible({
  hasDriver = false,
  isPaceCar = false,
  distPct,
  trackSurface,
  onPitRoad = false,
  onOutLap = false,
  initLap = false,
  phase = "timing",
  nextLapProgressed = true,
  camera = false,
}: {
  hasDriver?: boolean;
  isPaceCar?: boolean;
  distPct?: number;
  trackSurface?: unknown;
  onPitRoad?: boolean;
  onOutLap?: boolean;
  initLap?: boolean;
  phase?: LapPhase;
  nextLapProgressed?: boolean;
  camera?: boolean;
}): boolean {
  const surface = trackSurfaceCode(trackSurface);
  const isOnTrack = surface === undefined || surface === TRACK_SURFACES.OnTrack || surface === 0;
  if (!hasDriver || isPaceCar || distPct === undefined || !(distPct >= 0) || !isOnTrack) return false;
  if (onPitRoad || phase === "done" || onOutLap || initLap) return false;
  // A card that has just shown its lap would be back at once.
  return camera || nextLapProgressed || phase !== "timing";
}

export function occupiedAutoCardSlots(
  ownerSlots: Iterable<number | null | undefined>,
  departures: Iterable<Pick<CardDeparture, "blocksSlot" | "slot">>,
  maxCards: number,
): Set<number> {
  const blocked = [...departures].filter(({ blocksSlot }) => blocksSlot).map(({ slot }) => slot);
  const isSlot = (slot: number | null | undefined): slot is number =>
    Number.isInteger(slot) && slot! >= 0 && slot! < maxCards;
  return new Set([...ownerSlots, ...blocked].filter(isSlot));
}

/** Who makes way for the camera's car: the one that has driven the least of its lap. Results are shown to the end. */
export function cameraPriorityVictim(
  owners: readonly number[],
  cameraCar: number,
  cars: {
    states: ReadonlyMap<number, Pick<CarTimingState, "phase" | "deltaSector">>;
    distances: ReadonlyMap<number, number>;
  },
): number | undefined {
  const showsResult = (carIdx: number) => Number(isLapDisplayPhase(cars.states.get(carIdx)));
  const distance = (carIdx: number) => {
    const driven = cars.distances.get(carIdx);
    return Number.isFinite(driven) ? driven! : -1;
  };
  return owners
    .filter((carIdx) => carIdx >= 0 && carIdx !== cameraCar)
    .sort((a, b) => showsResult(a) - showsResult(b) || distance(a) - distance(b) || a - b)[0];
}

/** In the operator's order. Whoever is not there is left out. */
export function selectManualDriverIndexes(
  carNumbers: readonly unknown[],
  drivers: ReadonlyMap<number, Pick<Driver, "carNumber">>,
  maxCards: number,
): number[] {
  return carNumbers
    .flatMap((number) => [...drivers].find(([, { carNumber }]) => carNumber === String(number))?.[0] ?? [])
    .slice(0, maxCards);
}

// ---- Selection

/** The cars with a card now, from left to right. */
export function selectDrivers(
  cards: CardOwners,
  session: CardSession,
  wishes: CardWishes,
  now: number,
): number[] {
  const isKnown = (carIdx: number) => session.drivers.has(carIdx) && session.laps.carState.has(carIdx);
  const previewed = wishes.previewCars?.find((carIdx) => isKnown(Number(carIdx ?? -1)));
  if (typeof previewed === "number") return [previewed];
  return wishes.isManual && wishes.manualDrivers.length > 0
    ? selectChosen(session, wishes)
    : selectFlyingLaps(cards, session, wishes, now);
}

export function resetAutoCardSelection(cards: CardOwners, { laps }: CardSession): void {
  cards.autoCardOwners = [];
  cards.departingCards.clear();
  for (const state of laps.carState.values()) state._fixedSlot = null;
}

/** Its card fades where it stands. */
export function leaveRow(
  cards: CardOwners,
  { laps }: CardSession,
  carIdx: number,
  reason: CardDeparture["reason"],
  now: number,
): void {
  if (cards.departingCards.has(carIdx)) return;
  const slot = laps.carState.get(carIdx)?._fixedSlot ?? Math.max(0, cards.activeCards.indexOf(carIdx));
  const until = now + LAP_TIMING_EXIT_MS;
  cards.departingCards.set(carIdx, { reason, blocksSlot: false, slot, startedAt: now, until });
}

function beginCardDeparture(
  cards: CardOwners,
  session: CardSession,
  carIdx: number,
  reason: CardDeparture["reason"],
  now: number,
): void {
  leaveRow(cards, session, carIdx, reason, now);
  cards.autoCardOwners = cards.autoCardOwners.filter((owner) => owner !== carIdx);
}

function selectChosen(session: CardSession, { manualDrivers, maxCards }: CardWishes): number[] {
  return selectManualDriverIndexes(manualDrivers, session.drivers, maxCards).filter((carIdx) => {
    const phase = session.laps.carState.get(carIdx)?.phase ?? "timing";
    return phase === "timing" ? isValidHotLapCar(session, carIdx) : phase !== "done";
  });
}

function selectFlyingLaps(
  cards: CardOwners,
  session: CardSession,
  { maxCards }: CardWishes,
  now: number,
): number[] {
  const { carState } = session.laps;
  const cameraCar = session.telemetry.CamCarIdx ?? -1;
  const isShowingLap = (carIdx: number) => isLapDisplayPhase(carState.get(carIdx));
  const slotOf = (carIdx: number) => carState.get(carIdx)?._fixedSlot ?? -1;
  const isReadable = (carIdx: number) =>
    now - (cards.visuals.get(carIdx)?.entryStartedAt ?? now) >= READABLE_MS;
  const depart = (carIdx: number, reason: CardDeparture["reason"]) =>
    beginCardDeparture(cards, session, carIdx, reason, now);

  for (const carIdx of cards.autoCardOwners) {
    const isOnCamera = carIdx === cameraCar;
    const state = carState.get(carIdx);
    const isOver = state?.phase === "done";
    const hasGivenUp = !isOnCamera && state?.phase === "timing" && isCoolingDown(state);
    const isFlying = !hasGivenUp && isValidHotLapCar(session, carIdx, isOnCamera);
    if (!session.drivers.has(carIdx)) depart(carIdx, "no-flying-lap");
    else if (slotOf(carIdx) >= maxCards) depart(carIdx, "fewer-cards");
    // The camera's car would be back in a moment with its next lap.
    else if (isOver && !isOnCamera) depart(carIdx, "completed");
    else if (!isOver && !isShowingLap(carIdx) && !isFlying && isReadable(carIdx)) {
      depart(carIdx, "no-flying-lap");
    }
  }

  const freeSlots = () => {
    const occupied = occupiedAutoCardSlots(
      cards.autoCardOwners.map(slotOf),
      cards.departingCards.values(),
      maxCards,
    );
    return Array.from({ length: maxCards }, (_, slot) => slot).filter((slot) => !occupied.has(slot));
  };
  const claim = (carIdx: number) => {
    const [slot] = freeSlots();
    if (slot === undefined) return;
    carState.get(carIdx)!._fixedSlot = slot;
    cards.autoCardOwners = [...cards.autoCardOwners, carIdx];
  };

  const best = [...session.drivers.keys()].filter((carIdx) => isForFirstPlace(session, carIdx));
  /** How much is lost with a card; endless while it must stay. */
  const worthOf = (owner: number) => {
    const { phase, phaseTs } = carState.get(owner)!;
    if (!isReadable(owner)) return Number.POSITIVE_INFINITY;
    if (phase === "final") return now - phaseTs >= FINAL_SHOW_MS / 2 ? 3 : Number.POSITIVE_INFINITY;
    if (isShowingLap(owner)) return Number.POSITIVE_INFINITY;
    return owner === cameraCar ? 2 : Number(best.includes(owner));
  };
  for (const carIdx of [...best, cameraCar]) {
    if (cards.autoCardOwners.includes(carIdx) || !isValidHotLapCar(session, carIdx, true)) continue;
    if (resultEndsInMs(carState.get(carIdx)!, now) < READABLE_MS) continue;
    if (freeSlots().length === 0) {
      const least = Math.min(...cards.autoCardOwners.map(worthOf));
      // The result of a lap for first place cannot wait. All others can.
      if (least > (isShowingLap(carIdx) && best.includes(carIdx) ? 3 : 0)) continue;
      const owners = cards.autoCardOwners.filter((owner) => worthOf(owner) === least);
      const distances = new Map(owners.map((owner) => [owner, lapDistance(session, owner)]));
      depart(cameraPriorityVictim(owners, carIdx, { states: carState, distances })!, "camera-priority");
    }
    claim(carIdx);
  }

  [...session.drivers.keys()]
    .filter(
      (carIdx) =>
        !cards.autoCardOwners.includes(carIdx) &&
        !cards.departingCards.has(carIdx) &&
        !isShowingLap(carIdx) &&
        !isCoolingDown(carState.get(carIdx)) &&
        isValidHotLapCar(session, carIdx),
    )
    .sort((a, b) => lapDistance(session, b) - lapDistance(session, a) || a - b)
    .slice(0, freeSlots().length)
    .forEach(claim);
  return [...cards.autoCardOwners].sort((a, b) => slotOf(a) - slotOf(b));
}

/** A lap that is the best so far, and near its end or just over. Nobody forgives it if that one has no card. */
function isForFirstPlace(session: CardSession, carIdx: number): boolean {
  const state = session.laps.carState.get(carIdx);
  if (state && isLapDisplayPhase(state)) return Number(state.lapTime) < state._catchRefTime;
  const toBeat = timeToBeat(session, carIdx)?.times[1];
  const [first, second] = state?.sectors ?? [];
  return state?.sector === 2 && Boolean(first && second && toBeat && first + second < toBeat);
}

/** Endless for a lap that goes on. */
function resultEndsInMs({ phase, phaseTs, deltaSector }: CarTimingState, now: number): number {
  if (phase === "final") return phaseTs + FINAL_SHOW_MS - now;
  const isResult = phase === "delta" && deltaSector === 2;
  return isResult ? phaseTs + DELTA_SHOW_MS + FINAL_SHOW_MS - now : Number.POSITIVE_INFINITY;
}

function isValidHotLapCar({ drivers, telemetry, laps }: CardSession, carIdx: number, camera = false) {
  const state = laps.carState.get(carIdx);
  return isLapCardEligible({
    // Its tyres may be known before its lap is: nobody can say yet whether it has seen the line.
    hasDriver: drivers.has(carIdx) && state !== undefined && state.prevDist >= 0,
    isPaceCar: drivers.get(carIdx)?.isPaceCar,
    distPct: telemetry.CarIdxLapDistPct?.[carIdx],
    trackSurface: telemetry.CarIdxTrackSurface?.[carIdx],
    onPitRoad: telemetry.CarIdxOnPitRoad?.[carIdx],
    onOutLap: laps.outLapCars.has(carIdx),
    initLap: state?._initLap,
    phase: state?.phase,
    nextLapProgressed: state?._nextLapProgressed,
    camera,
  });
}

/** After a fast lap most cars roll back to the pits, and their cards would be gone again in a moment. */
function isCoolingDown(state: CarTimingState | undefined): boolean {
  const driven = state?.sectors.filter((time) => time !== null) ?? [];
  const before = state?._catchSectors?.slice(0, driven.length) ?? [];
  const total = (times: readonly (number | null)[]) =>
    times.reduce<number>((sum, time) => sum + (time ?? 0), 0);
  return total(before) > 0 && total(driven) > 1.07 * total(before);
}
