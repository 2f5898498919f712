// An evening on an oval, as race control and the tower see it.

import { expect, test } from "vitest";
import { SESSION_FLAG_BITS, SESSION_STATES } from "../../../../contract/telemetry";
import { createTiming } from "../../timing/timing";
import { readCircuit } from "../served-circuit";
import { readSessionText } from "../session-text";
import { sessionDocument } from "./document";
import { telemetryAt, type View } from "./moment";
import { markAt, RACE } from "./session";
import { weekendOf } from "./weekend";

const { caution, cautionWaving, oneLapToGreen } = SESSION_FLAG_BITS;
const COURSE = new Map([
  [0, "green"],
  [cautionWaving, "waving"],
  [caution, "caution"],
  [caution | oneLapToGreen, "one lap to green"],
]);

const weekend = weekendOf(30, await readCircuit(process.cwd(), 366));
const race = weekend.session(RACE.num);
const stageAt = (time: number) =>
  COURSE.get(markAt(race, time).flags & (caution | cautionWaving | oneLapToGreen)) ?? "?";

test("three cautions, the last of which brings overtime", () => {
  const course: string[] = [];
  const isOver = (time: number) => markAt(race, time).state >= SESSION_STATES.checkered;
  for (let time = 100; !isOver(time); time++) if (stageAt(time) !== course.at(-1)) course.push(stageAt(time));
  const one = ["waving", "caution", "one lap to green", "green"];
  expect(course).toEqual(["green", ...one, ...one, ...one]);
  expect(race.marks.at(-1)!.laps).toBeGreaterThan(race.laps!);
  const greenAt = race.marks.findLast(({ flags }) => flags & caution)!.time;
  const winner = race.crossings.find(({ time }) => time === race.wonAt)!.carIdx;
  const lines = race.crossings.filter(
    ({ carIdx, time }) => carIdx === winner && time > greenAt && time <= race.wonAt!,
  );
  // Two laps are left, and the green flag comes just before the first of them.
  expect(lines).toHaveLength(3);
});

test("in two lanes nobody wins a place, though now and then he is ahead of the car beside him", () => {
  const timing = createTiming();
  const document = readSessionText(sessionDocument(weekend, race, 0, 1))!;
  let orders = new Set<string>();
  let leadsOfSecond = 0;
  const ordersInLanes: number[] = [];
  for (let time = 0; time < race.wonAt!; time += 1 / 8) {
    const isInLanes = stageAt(time) === "one lap to green";
    if (!isInLanes && orders.size > 0) ordersInLanes.push(orders.size);
    if (!isInLanes) orders = new Set();
    timing.step(telemetryAt(race, time, { SessionUniqueID: 1, CamCarIdx: 1 } as View), document);
    if (!isInLanes) continue;
    const [first, second] = timing.positions().positions;
    if (second!.raceDistance > first!.raceDistance) leadsOfSecond++;
    orders.add(
      timing
        .positions()
        .positions.slice(0, 10)
        .map(({ carIdx }) => carIdx)
        .join(),
    );
  }
  expect(ordersInLanes).toEqual([1, 1, 1]);
  expect(leadsOfSecond).toBeGreaterThan(50);
});
