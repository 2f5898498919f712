// The cards against a whole qualifying of which everything is known.

import { expect, test } from "vitest";
import { followCards } from "../../../workshop/lap-cards";
import { cardContent } from "./card-content";
import { cardPlaces } from "./card-row";
import { timeToBeat } from "./card-session";

const QUALIFYING = 1;

test("a qualifying: cards agree with the host, and none of them flashes up", () => {
  const faults = new Set<string>();
  const cameAt = new Map<number, number>();
  let shownCards = 0;
  let bestLapTime = Number.POSITIVE_INFINITY;

  const { session, host } = followCards(QUALIFYING, 420, ({ session, row, host, time, now }) => {
    const places = cardPlaces(row, now).filter(({ leavingMs }) => leavingMs === null);
    const { sessionBestLapTime = bestLapTime, sessionBestLapCarIdx = -1 } = host.positions().meta;
    if (sessionBestLapTime < bestLapTime && !row.activeCards.includes(sessionBestLapCarIdx)) {
      faults.add(`car ${sessionBestLapCarIdx} took first place without a card at ${time}`);
    }
    bestLapTime = sessionBestLapTime;
    for (const { carIdx } of places) {
      const { carClassId } = session.drivers.get(carIdx)!;
      const { overallBestHolder } = host.positionsOfClass(Number(carClassId)).sectorData!;
      const leader = session.drivers.get(timeToBeat(session, carIdx)!.carIdx);
      if (leader && leader.carClassId !== carClassId)
        faults.add(`car ${carIdx} races ${leader.name} at ${time}`);
      if (!cameAt.has(carIdx)) cameAt.set(carIdx, time);
      const { name, sectors } = cardContent(session, carIdx, {
        now,
        sessionTime: time,
        useFirstName: false,
      })!;
      for (const [sector, { color }] of sectors.entries()) {
        const isBest = overallBestHolder[sector] === carIdx;
        if (color === "purple" && !isBest) faults.add(`${name} has sector ${sector + 1} purple at ${time}`);
      }
    }
    if (new Set(places.map(({ leftPx }) => leftPx)).size < places.length)
      faults.add(`cards overlap at ${time}`);
    for (const [carIdx, since] of cameAt) {
      if (row.activeCards.includes(carIdx)) continue;
      if (time - since < 4) faults.add(`the card of car ${carIdx} left after ${time - since} s`);
      cameAt.delete(carIdx);
      shownCards++;
    }
  });

  expect([...faults]).toEqual([]);
  expect(shownCards).toBeGreaterThan(20);
  const { overallBestHolder, cars } = host.positions().sectorData!;
  expect(session.laps.overallBestHolder).toEqual(overallBestHolder);
  for (const [carIdx, { sectors }] of Object.entries(cars)) {
    const own = session.laps.personalBest.get(Number(carIdx));
    for (const [sector, time] of sectors.entries()) if (time) expect(own?.[sector]).toBeCloseTo(time, 3);
  }
});
