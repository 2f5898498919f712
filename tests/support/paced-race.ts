// A race with a caution as ovals have it. Everybody lines up behind the pace car, lapped cars among the others, and then in two lanes.

import { GREEN_AT, type KnownCar, type KnownSession } from "./known-session";

interface PacedRace {
  /** Seconds for a lap, in the order of the grid. */
  paces: readonly number[];
  /** Lapped cars may go round, and are on the leader's lap again. */
  areWavedAround: boolean;
  /** The race was to end behind the pace car. */
  hasOvertime: boolean;
}

const GRID_LAPS = 0.0037;
const RACED_LAPS = 3;
const PACE_S = 60;
/** Behind the pace car; two lanes are there for the last one. */
const PACED_LAPS = 3;
const ROW_S = 0.4;
/** Now one of a row crosses the line first, and now the other. */
const NOSE_S = 0.1;
const LAPS_AFTER = 2;
const FASTEST_S = 32;

export function pacedRace({ paces, areWavedAround, hasOvertime }: PacedRace): KnownSession {
  const startAt = (at: number) => GREEN_AT + GRID_LAPS * (at + 1) * paces[at]!;
  const lineAt = (at: number, lap: number) => startAt(at) + lap * paces[at]!;
  const places = paces.map((_, at) => at);
  const from = Math.min(...places.map((at) => lineAt(at, RACED_LAPS)));
  const drivenBy = (at: number) => (from - startAt(at)) / paces[at]!;
  const byPlace = places.sort((one, other) => drivenBy(other) - drivenBy(one));
  const lapsDown = (at: number) => Math.floor(RACED_LAPS - drivenBy(at) + 1e-6);
  const line = byPlace.filter((at) => lapsDown(at) === 0);
  const lapped = byPlace.filter((at) => lapsDown(at) > 0);
  if (areWavedAround) line.push(...lapped);
  else for (const [next, at] of lapped.entries()) line.splice(2 * next + 1, 0, at);

  const cars = paces.map((pace, at): KnownCar => {
    const slot = line.indexOf(at);
    const lined = (lap: number) => from + lap * PACE_S + slot * ROW_S;
    const inLanes = (lap: number) =>
      from + lap * PACE_S + Math.floor(slot / 2) * ROW_S + (slot % 2) * NOSE_S * (lap % 2 ? -1 : 1);
    const driven = Math.floor(drivenBy(at) + 1e-6);
    const toLineUp = lined(1) - lineAt(at, driven);
    const lapsBack = lapsDown(at) - (areWavedAround ? 1 : 0);
    const wanted = RACED_LAPS + 1 - Math.max(0, lapsBack) - driven;
    const laps = Math.min(wanted, Math.floor(toLineUp / FASTEST_S));
    return {
      behind: GRID_LAPS * (at + 1),
      lapTimes: [
        ...Array.from({ length: driven }, () => pace),
        ...Array.from({ length: laps }, () => toLineUp / laps),
        inLanes(2) - lined(1),
        inLanes(3) - inLanes(2),
        pace,
      ],
    };
  });
  const laps = RACED_LAPS + PACED_LAPS + LAPS_AFTER;
  const until = from + PACED_LAPS * PACE_S - 0.5;
  return {
    type: "Race",
    laps,
    cars,
    pacing: { from, lanesFrom: from + (PACED_LAPS - 1) * PACE_S, until },
    ...(hasOvertime && { overtime: { lapsBefore: laps - LAPS_AFTER, at: until - PACE_S } }),
  };
}
