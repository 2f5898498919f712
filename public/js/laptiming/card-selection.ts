// Which cars have a card, and in which of the slots: in automatic mode those on a flying lap, the camera's car first; in
// manual mode the ones that the operator chose.

import { TRACK_SURFACES } from "../../../contract/telemetry";
import type { Driver } from "../drivers";
import { type CardSession, lapDistance } from "./card-session";
import { type CarTimingState, isLapDisplayPhase, type LapPhase, trackSurfaceCode } from "./timing";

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
}

export interface CardWishes {
  maxCards: number;
  isManual: boolean;
  /** Car numbers, from left to right. */
  manualDrivers: readonly string[];
  /** While the operator looks at a card: the cars that it may be of, the best first. */
  previewCars: readonly (number | null | undefined)[] | null;
}

export const LAP_TIMING_EXIT_MS = 160;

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
  const depart = (carIdx: number, reason: CardDeparture["reason"]) =>
    beginCardDeparture(cards, session, carIdx, reason, now);

  for (const carIdx of cards.autoCardOwners) {
    const isFlying = isValidHotLapCar(session, carIdx, carIdx === cameraCar);
    if (carState.get(carIdx)?.phase === "done") depart(carIdx, "completed");
    else if (slotOf(carIdx) >= maxCards) depart(carIdx, "fewer-cards");
    else if (!isShowingLap(carIdx) && !isFlying) depart(carIdx, "no-flying-lap");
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

  if (!cards.autoCardOwners.includes(cameraCar) && isValidHotLapCar(session, cameraCar, true)) {
    if (freeSlots().length === 0) {
      const distances = new Map(cards.autoCardOwners.map((carIdx) => [carIdx, lapDistance(session, carIdx)]));
      const victim = cameraPriorityVictim(cards.autoCardOwners, cameraCar, { states: carState, distances });
      if (victim !== undefined) depart(victim, "camera-priority");
    }
    claim(cameraCar);
  }

  // The camera's car is back in a moment with its next lap, and would throw out whoever had come in between.
  const isCameraBetweenLaps = carState.get(cameraCar)?.phase === "done";
  const places = freeSlots().length - Number(isCameraBetweenLaps);
  if (places > 0) {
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
      .slice(0, places)
      .forEach(claim);
  }
  return [...cards.autoCardOwners].sort((a, b) => slotOf(a) - slotOf(b));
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
