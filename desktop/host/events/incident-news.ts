// Whether a car that leaves the track, spins or crashes gets a notice, and when.

import { TRACK_SURFACES } from "../../../contract/telemetry";
import { isUnderCaution } from "../timing/caution";
import type { Incident } from "./key-moment";
import type { RaceView } from "./race-watch";
import { GRAVITY, isNear } from "./same-incident";

/** Times are session seconds. */
export interface IncidentNews {
  at: number;
  kind: "offTrack";
  carIdx: number;
  incident: Incident;
  /** Where it began. */
  lapDistPct: number;
}

export interface IncidentsSoFar {
  /** By car. */
  excursions: Map<number, { since: number; until: number; lapDistPct: number }>;
  incidents: Map<number, { at: number; incident: Incident }>;
  /** Those that were told a moment ago, with the gravest that was told of each. */
  accidents: Accident[];
  offTrackToldAt: number;
  /** The last moment without a caution. */
  greenUntil: number;
}

interface Accident {
  incident: Incident;
  /** When the last car came into it. */
  until: number;
  /** Where its cars are. */
  places: number[];
}

const SHORTEST_EXCURSION_S = 1;
/** A spin is not called "off track" first. Who is still beside the road by then may be about to stop. */
const JUDGED_AFTER_S = 3;
const JUDGED_OFF_ROAD_AFTER_S = 5;
const COMES_TO_STAND_S = 4;
/** Unless it is graver, a car's next trouble is no news. */
const SAME_CAR_AGAIN_S = 20;
/** For all others: in a large field somebody runs wide every few seconds. */
const OFF_TRACK_AGAIN_S = 30;
/** The last ones of a pack are in trouble, or known to have damage, so long after the first. */
const SAME_ACCIDENT_S = 10;

export function noIncidentsYet(): IncidentsSoFar {
  const never = Number.NEGATIVE_INFINITY;
  return {
    excursions: new Map(),
    incidents: new Map(),
    accidents: [],
    offTrackToldAt: never,
    greenUntil: never,
  };
}

export function incidentNews(soFar: IncidentsSoFar, view: RaceView, trackLengthM: number): IncidentNews[] {
  const { sessionTime, sessionFlags } = view.live.meta;
  if (!isUnderCaution(sessionFlags)) soFar.greenUntil = sessionTime;
  const news: IncidentNews[] = [];
  for (const mishap of [...spinsAndCrashes(soFar, view), ...judgedExcursions(soFar, view)]) {
    if (!isWorthTelling(soFar, view, mishap) || isToldOfOthers(soFar, mishap, trackLengthM)) continue;
    soFar.incidents.set(mishap.carIdx, mishap);
    if (mishap.incident === "offTrack") soFar.offTrackToldAt = mishap.at;
    news.push(mishap);
  }
  return news;
}

/**
 * Behind the pace car cars stand for many reasons. The one that has brought it out may come to a stand when the yellow flags are out
 * already.
 */
export function isOfRacing(standingSince: number, greenUntil: number): boolean {
  return standingSince - greenUntil <= COMES_TO_STAND_S;
}

/** These are plain at once. An excursion that ends in one is no news of its own. */
function spinsAndCrashes(
  { excursions, greenUntil }: IncidentsSoFar,
  { live, events }: RaceView,
): IncidentNews[] {
  const { sessionTime: at } = live.meta;
  const incidents: IncidentNews[] = [];
  for (const event of events) {
    if (event.kind === "offTrack" && !excursions.has(event.carIdx)) {
      excursions.set(event.carIdx, { since: at, until: at, lapDistPct: event.lapDistPct });
    }
    // Whoever breaks down, runs out of fuel or parks is no news by that alone.
    const isSpin = event.kind === "standing" && event.isSudden && isOfRacing(event.since, greenUntil);
    if (event.kind === "crash" || isSpin) {
      const { kind, carIdx } = event;
      const incident = kind === "crash" ? "crash" : "spin";
      const lapDistPct = excursions.get(carIdx)?.lapDistPct ?? event.lapDistPct;
      incidents.push({ at, kind: "offTrack", carIdx, incident, lapDistPct });
      excursions.delete(carIdx);
    }
  }
  return incidents;
}

/** The cars that left the road some seconds ago, and did no more than that. */
function judgedExcursions({ excursions }: IncidentsSoFar, { live, telemetry }: RaceView): IncidentNews[] {
  const { sessionTime: at } = live.meta;
  const incidents: IncidentNews[] = [];
  for (const [carIdx, excursion] of excursions) {
    const isOffTrack = telemetry.CarIdxTrackSurface[carIdx] === TRACK_SURFACES.OffTrack;
    if (isOffTrack) excursion.until = at;
    const judgedAfterS = isOffTrack ? JUDGED_OFF_ROAD_AFTER_S : JUDGED_AFTER_S;
    if (at - excursion.since < judgedAfterS) continue;
    excursions.delete(carIdx);
    const { since, until, lapDistPct } = excursion;
    if (until - since < SHORTEST_EXCURSION_S) continue;
    incidents.push({ at, kind: "offTrack", carIdx, incident: "offTrack", lapDistPct });
  }
  return incidents;
}

function isWorthTelling(
  soFar: IncidentsSoFar,
  { live }: RaceView,
  { at, carIdx, incident }: IncidentNews,
): boolean {
  const { sessionFlags, camCarIdx } = live.meta;
  const told = soFar.incidents.get(carIdx);
  const isToldAlready =
    told && at - told.at < SAME_CAR_AGAIN_S && GRAVITY[incident] <= GRAVITY[told.incident];
  if (isToldAlready) return false;
  if (incident !== "offTrack") return true;
  if (isUnderCaution(sessionFlags)) return false;
  // Cars leave the road all the time, but viewers wonder about the one on camera.
  return carIdx === camCarIdx || at - soFar.offTrackToldAt >= OFF_TRACK_AGAIN_S;
}

/** However many cars are in it, one accident is told once; and once more where a spin has become a crash. */
function isToldOfOthers(soFar: IncidentsSoFar, mishap: IncidentNews, trackLengthM: number): boolean {
  const { at, lapDistPct, incident } = mishap;
  soFar.accidents = soFar.accidents.filter(({ until }) => at - until <= SAME_ACCIDENT_S);
  const known = soFar.accidents.find(({ places }) => isNear(places, mishap, trackLengthM));
  if (!known) {
    // Cars run wide there for reasons of their own.
    if (incident !== "offTrack") soFar.accidents.push({ incident, until: at, places: [lapDistPct] });
    return false;
  }
  known.until = at;
  known.places.push(lapDistPct);
  if (GRAVITY[incident] <= GRAVITY[known.incident]) return true;
  known.incident = incident;
  return false;
}
