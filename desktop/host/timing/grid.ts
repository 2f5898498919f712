// The grid of a race without a qualifying: nobody but the cars themselves tells who starts where.

import { SESSION_STATES } from "../../../contract/telemetry";
import { type Car, isAway } from "./car";
import type { TimedSession } from "./session";

/** As the cars stand there. Once they drive off, they weave and run past each other without any change of place. */
export function followGrid(session: TimedSession): void {
  const { order, frame, grid } = session;
  const hasDrivenOff = frame.SessionState >= SESSION_STATES.paradelaps;
  if (!hasDrivenOff || grid.length === 0) session.grid = placesOnTrack(order);
}

/** From 1, by car index. A grid may stand anywhere round the lap: the first car is the one with the longest free road ahead. */
function placesOnTrack(cars: readonly Car[]): number[] {
  const standing = cars.filter((car) => !isAway(car) && !car.isInPit);
  const shareOf = (car: Car) => car.progress.lapDistPct;
  standing.sort((one, other) => shareOf(other) - shareOf(one));
  const freeRoad = standing.map((car, at) => {
    const ahead = standing.at(at - 1)!;
    return shareOf(ahead) - shareOf(car) + (at === 0 ? 1 : 0);
  });
  const first = freeRoad.indexOf(Math.max(...freeRoad));
  const places: number[] = [];
  for (const [at, { entrant }] of standing.entries()) {
    places[entrant.carIdx] = 1 + ((at - first + standing.length) % standing.length);
  }
  return places;
}
