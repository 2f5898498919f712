import { expect, test } from "vitest";
import { LIVE_POINTS } from "../../../tests/support/championship-samples";
import { createRowMotion, gainText, normalizePresentation, rowsAt } from "./points";

const surnames = (rows: ReturnType<typeof rowsAt>) =>
  [...rows].sort((one, other) => one.place - other.place).map(({ row }) => row.name.split(" ").at(-1));
const totals = (rows: ReturnType<typeof rowsAt>) => rows.map(({ total }) => total);

test("the official order, then the gains, the totals, and the new order at last", () => {
  const { top, switchAtMs, local } = normalizePresentation(LIVE_POINTS);
  const official = ["Lehtovaara", "Meulen", "Monteverde", "Morikawa"];
  const before = rowsAt(top, 600);
  expect([surnames(before), totals(before)]).toEqual([official, [156, 149, 141, 138]]);
  expect(before[0]!.gainShown).toBe(0);

  const counted = rowsAt(top, top.reordersAtMs - 1);
  expect([surnames(counted), totals(counted)]).toEqual([official, [160, 167, 148, 150]]);
  expect(counted.map(({ gain }) => gainText(gain))).toEqual(["+4", "+18", "+7", "+12"]);

  // It stands for a while before the next four come.
  expect(surnames(rowsAt(top, switchAtMs - 900))).toEqual(["Meulen", "Lehtovaara", "Morikawa", "Monteverde"]);
  // Places move along with their drivers.
  const onTheirWay = rowsAt(top, top.reordersAtMs + 1);
  expect([surnames(onTheirWay), onTheirWay.map(({ rank }) => rank)]).toEqual([official, [1, 2, 3, 4]]);
  // One driver has left these rows, and another comes.
  const around = rowsAt(local!, local!.reordersAtMs + 250);
  expect(surnames(around)).toEqual(["Monteverde", "Adebanjo", "Carvalhal", "Strathearn"]);
  expect(around.map(({ entered }) => entered === 1)).toEqual([false, true, true, true]);
});

test("half points stay half while others are counted", () => {
  const row = { customerId: 7, name: "Ann Berg", basePoints: 112.5, totalPoints: 112.5, liveGain: 0 };
  const pointsOf = (change: object) => {
    const rows = [{ ...LIVE_POINTS.rows![0]!, ...row }];
    const topLiveRows = [{ ...rows[0]!, ...change }];
    return normalizePresentation({ ...LIVE_POINTS, rows, topLiveRows }).top;
  };
  const top = pointsOf({});
  const halfway = top.countsAtMs + top.countMs / 2;
  expect(totals(rowsAt(top, halfway))).toEqual([112.5]);
  const gains = pointsOf({ totalPoints: 116 });
  const counted = [0, 0.1, 1].map((share) => rowsAt(gains, gains.countsAtMs + gains.countMs * share));
  expect(counted.map(totals)).toEqual([[112.5], [112.5], [116]]);

  const rows = createRowMotion();
  rows(top, top.reordersAtMs + 600);
  rows(pointsOf({ rank: 2 }), top.reordersAtMs + 616);
  expect(totals(rows(pointsOf({ rank: 2 }), top.reordersAtMs + 700))).toEqual([112.5]);
});

test.each<[string, Parameters<typeof normalizePresentation>[0], object]>([
  ["nothing at all", {}, { title: "Live Points", switchAtMs: Number.POSITIVE_INFINITY, featured: {} }],
  [
    "names alone, and too many of them",
    { rows: Array(6).fill({ name: "Ann Berg" }) },
    { top: { base: [1, 2, 3, 4].map((rank) => ({ rank, basePoints: 0, totalPoints: 0, liveGain: null })) } },
  ],
  [
    "nobody to show beside the rows",
    { ...LIVE_POINTS, featured: undefined },
    { featured: { name: LIVE_POINTS.featured!.name } },
  ],
  [
    "whatever else somebody writes into the console",
    {
      ...{ title: 5, mode: null, featured: 7, momentSwitchMs: "soon", topLiveRows: "Ann", localRows: 3 },
      rows: [null, { name: {}, rank: "first", totalPoints: [], liveGain: {}, carNumber: 7 }],
    } as unknown as Parameters<typeof normalizePresentation>[0],
    {
      ...{ title: "5", mode: "RACE", featured: {}, local: undefined },
      top: {
        base: [
          { name: "Driver", rank: 1 },
          { name: "Driver", rank: 2, totalPoints: 0, liveGain: 0, carNumber: "7" },
        ],
        gainsAtMs: 2200,
      },
    },
  ],
  ["no rows around the driver on camera", { ...LIVE_POINTS, localRows: [] }, { local: undefined }],
  ["a switch before the card has come", { ...LIVE_POINTS, momentSwitchMs: 0 }, { switchAtMs: 1070 }],
  [
    "too short a showing",
    { ...LIVE_POINTS, durationMs: 100, momentSwitchMs: undefined },
    { switchAtMs: 3000 },
  ],
  [
    "a count that is longer than its moment",
    { durationMs: 6000, pointCountDurationMs: 9000 },
    { top: { gainsAtMs: 550, countsAtMs: 1050, countMs: 5000, reordersAtMs: 6550 } },
  ],
  [
    "a count and an order that wait",
    { durationMs: 10_000, topCountStartMs: 3500, topReorderMs: 4900 },
    { top: { gainsAtMs: 2750, countsAtMs: 3500, reordersAtMs: 4900 } },
  ],
])("%s", (_, show, expected) => {
  expect(normalizePresentation(show)).toMatchObject(expected);
});

test("a pass in the middle of the card moves the rows, and a jump in a replay finds them there", () => {
  const [first, second, ...others] = LIVE_POINTS.topLiveRows!;
  const before = normalizePresentation(LIVE_POINTS).top;
  const after = normalizePresentation({
    ...LIVE_POINTS,
    topLiveRows: [{ ...second!, totalPoints: 170 }, first!, ...others],
  }).top;
  const placeOf = (rows: ReturnType<typeof rowsAt>) =>
    rows.find(({ row }) => row.customerId === first!.customerId)!.place;
  const rows = createRowMotion();
  expect(placeOf(rows(before, 3500))).toBe(0);
  expect(placeOf(rows(after, 3516))).toBe(0);
  const onItsWay = placeOf(rows(after, 3600));
  expect(onItsWay).toBeGreaterThan(0);
  expect(onItsWay).toBeLessThan(1);
  expect(placeOf(rows(after, 3500))).toBe(1);
});
