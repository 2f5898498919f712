// The log against a whole race of which everything is known.

import { expect, test } from "vitest";
import type { PitCard } from "../../../contract/feed";
import type { LivePositions } from "../../../contract/positions";
import { readSessionText } from "../simulator/session-text";
import { CIRCUIT } from "../simulator/weekend/circuit";
import { sessionDocument } from "../simulator/weekend/document";
import { LAP_S, secondsTo } from "../simulator/weekend/lap";
import { telemetryAt, type View } from "../simulator/weekend/moment";
import { RACE } from "../simulator/weekend/session";
import { shotAt } from "../simulator/weekend/television";
import { progressAt, timeAtProgress } from "../simulator/weekend/trace";
import { weekendOf } from "../simulator/weekend/weekend";
import { createTiming } from "../timing/timing";
import { pitCardsAt } from "./pit-cards";
import { createRaceLog, type RaceLog } from "./race-log";

const weekend = weekendOf(30);
const race = weekend.session(RACE.num);
const document = readSessionText(sessionDocument(weekend, race, 0, 1))!;
const FRAME_S = 1 / 8;

function playRace(look: (log: RaceLog, live: LivePositions) => void): RaceLog {
  const timing = createTiming();
  const log = createRaceLog();
  for (let time = 0; time < race.durationS; time += FRAME_S) {
    const view = { CamCarIdx: shotAt(race, time).carIdx, SessionUniqueID: 1 } as View;
    const telemetry = telemetryAt(race, time, view);
    timing.step(telemetry, document);
    log.follow(telemetry, timing);
    look(log, timing.positions());
  }
  return log;
}

/** How long the car was in the lane by its own trace. */
function laneSeconds(carIdx: number, time: number): number {
  const { entryM, exitM } = CIRCUIT.pitLane;
  const trace = race.traces[carIdx]!;
  const lap = Math.floor((progressAt(trace, time) - secondsTo(exitM)) / LAP_S);
  return (
    timeAtProgress(trace, lap * LAP_S + secondsTo(exitM)) -
    timeAtProgress(trace, (lap - 1) * LAP_S + secondsTo(entryM))
  );
}

test("a whole race on its log", () => {
  const pitCards = new Map<string, PitCard>();
  const phases = new Map<string, string[]>();
  const busy: { live: LivePositions; cards: unknown }[] = [];
  const raceLog = playRace((log, live) => {
    const cards = pitCardsAt(log.of(RACE.num), live, document);
    if (Math.abs(live.meta.sessionTime - 1340) < 20) busy.push({ live, cards });
    for (const card of cards) {
      if (!card) continue;
      expect(card.slot).toBe(pitCards.get(card.id)?.slot ?? card.slot);
      const told = phases.get(card.id) ?? [];
      if (told.at(-1) !== card.phase) phases.set(card.id, [...told, card.phase]);
      const isOver = card.phase === "final" && pitCards.get(card.id)?.phase !== "final";
      if (isOver) {
        const carIdx = Number(card.id.split("-")[1]);
        const truth = laneSeconds(carIdx, live.meta.sessionTime);
        expect(Math.abs(card.pitLaneSeconds - truth)).toBeLessThan(FRAME_S);
      }
      pitCards.set(card.id, card);
    }
  });
  // Of 35 stops two had no place under the caution, when seven cars were in the lane at once.
  expect(pitCards.size).toBe(33);
  for (const told of phases.values())
    expect(told.slice(0, 2).concat(told.slice(-1))).toEqual(["lane", "service", "final"]);
  // An hour later a replay of that moment has the very same cards.
  for (const { live, cards } of busy) expect(pitCardsAt(raceLog.of(RACE.num), live, document)).toEqual(cards);
});
