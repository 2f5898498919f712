import { expect, test } from "vitest";
import type { LivePositionsRecord, PositionsMeta } from "../../../contract/positions";
import { beginVisit, type PitVisit } from "../timing/pit-visit";
import { type PitSeat, pitCardsAt, seatPitCars } from "./pit-cards";

const ORDER = [1, 2, 3, 4, 5, 6];
const DAMAGED = 6;
const session = { DriverInfo: { Drivers: ORDER.map((CarIdx) => ({ CarIdx, UserName: "Max Alt" })) } };

function live(sessionTime: number, meta: Partial<PositionsMeta>): LivePositionsRecord {
  const penaltyFlag = (carIdx: number) => (carIdx === DAMAGED ? "repair" : null);
  const positions = ORDER.map((carIdx, at) => ({ carIdx, pos: at + 1, penaltyFlag: penaltyFlag(carIdx) }));
  const usual = { mode: "RACE", sessionNum: 2, sessionState: 4, camCarIdx: 0 };
  return { positions, meta: { ...usual, sessionTime, ...meta } } as unknown as LivePositionsRecord;
}

const visit = (carIdx: number, enteredAt: number, then: Partial<PitVisit> = {}): PitVisit => ({
  ...beginVisit(carIdx, enteredAt),
  ...then,
});

/** The cards by place, each with its car, whenever they have changed. */
function cardsOf(visits: PitVisit[], metaAt: (time: number) => Partial<PositionsMeta>): string[] {
  const pitSeats: PitSeat[] = [];
  const seen: string[] = [];
  let before = "";
  for (let time = 0; time <= 40; time++) {
    const moment = live(time, metaAt(time));
    seatPitCars(pitSeats, visits, moment);
    const cards = pitCardsAt({ pitSeats }, moment, session);
    const text = cards.map((card) => (card ? `${card.id.split("-")[1]} ${card.phase}` : "-")).join(", ");
    if (text !== before) seen.push(`${time}: ${text}`);
    before = text;
  }
  return seen;
}

test.each<[string, PitVisit[], (time: number) => Partial<PositionsMeta>, string[]]>([
  [
    "a stop",
    [visit(1, 2, { stoodFrom: 10, stoodUntil: 20, leftStallAt: 21, leftAt: 30 })],
    () => ({}),
    ["2: 1 lane, -, -", "21: 1 service, -, -", "25: 1 lane, -, -", "30: 1 final, -, -", "35: "],
  ],
  [
    "a drive-through, and a car that retires in its stall",
    [visit(1, 2, { leftAt: 20 }), visit(2, 3, { stoodFrom: 9, vanishedAt: 15 })],
    () => ({}),
    ["2: 1 lane, -, -", "3: 1 lane, 2 lane, -", "16: 1 lane, -, -", "20: 1 driveThrough, -, -", "25: "],
  ],
  [
    "the best placed gets the free place, on top of those who come down",
    [visit(2, 1), visit(3, 1, { leftAt: 5 }), visit(5, 1), visit(1, 8), visit(4, 7)],
    () => ({}),
    [
      "1: 2 lane, 3 lane, 5 lane",
      "5: 2 lane, 3 driveThrough, 5 lane",
      "10: 2 lane, -, 5 lane",
      "11: 2 lane, 5 lane, 1 lane",
    ],
  ],
  [
    "the car on camera takes the place of the last in order",
    [visit(2, 1), visit(5, 1), visit(3, 1), visit(4, 2)],
    (time) => ({ camCarIdx: time < 10 ? 1 : 4 }),
    ["1: 2 lane, 3 lane, 5 lane", "10: 2 lane, 3 lane, -", "11: 2 lane, 3 lane, 4 lane"],
  ],
  [
    "nobody makes way before his card could be read",
    [visit(2, 1), visit(5, 1), visit(3, 1), visit(4, 2)],
    (time) => ({ camCarIdx: time < 2 ? 1 : 4 }),
    ["1: 2 lane, 3 lane, 5 lane", "5: 2 lane, 3 lane, -", "6: 2 lane, 3 lane, 4 lane"],
  ],
  [
    "a card that comes too late to show the stop",
    [visit(1, -30, { stoodFrom: -20, stoodUntil: -3, leftStallAt: -2, leftAt: 5 })],
    () => ({}),
    ["0: 1 lane, -, -", "5: 1 driveThrough, -, -", "10: "],
  ],
  [
    "repairs make way for better placed cars, and usual stops don't",
    [
      visit(4, 1, { stoodFrom: 9 }),
      visit(5, 1, { stoodFrom: 9, leftStallAt: 20 }),
      visit(DAMAGED, 1),
      visit(2, 10),
      visit(3, 12),
    ],
    () => ({}),
    [
      "1: 4 lane, 5 lane, 6 lane",
      "10: 4 lane, 5 lane, -",
      "11: 4 lane, 5 lane, 2 lane",
      "20: 4 lane, 5 service, 2 lane",
      "24: 4 lane, 5 lane, 2 lane",
      "30: -, 5 lane, 2 lane",
      "31: 5 lane, 2 lane, 3 lane",
    ],
  ],
  [
    "whoever has parked is told of again when he drives off",
    [visit(1, -60, { stoodFrom: -55, leftStallAt: 38 })],
    () => ({}),
    ["0: 1 lane, -, -", "36: ", "38: 1 service, -, -"],
  ],
  [
    "the whole field comes in after the flag",
    [visit(2, 1), visit(3, 11)],
    (time) => ({ isCheckered: time >= 10 }),
    ["1: 2 lane, -, -", "10: "],
  ],
  ["outside a race", [visit(2, 1)], () => ({ mode: "QUALIFY" }), []],
])("pit cards: %s", (_, visits, metaAt, cards) => {
  expect(cardsOf(visits, metaAt)).toEqual(cards);
});
