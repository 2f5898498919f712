import { expect, test } from "vitest";
import type { LivePositionsRecord, Position, SessionMode } from "../../../contract/positions";
import { readDrivers } from "../common/drivers";
import { defaultSettings } from "../common/graphic-settings";
import { relativeSnapshot, withFaltering } from "./live-model";
import { buildRelative, formatRelative } from "./model";

const FAST = { CarClassID: 1, CarClassEstLapTime: 90 };
const SLOW = { CarClassID: 2, CarClassEstLapTime: 120 };
const Drivers = [
  { CarIdx: 0, UserName: "Aino Lehtovaara", ...FAST },
  { CarIdx: 1, UserName: "Rafael Monteverde", ...FAST },
  { CarIdx: 2, UserName: "Ngozi Adebanjo", ...SLOW },
  { CarIdx: 3, UserName: "Pace Car", CarIsPaceCar: 1, ...FAST },
  { CarIdx: 4, UserName: "Xi Wu", ...SLOW },
];
const drivers = readDrivers({ DriverInfo: { Drivers } });

/** Car 0 is on camera. */
function boxOf(
  cars: Partial<Position>[],
  changes: Partial<ReturnType<typeof defaultSettings<"relative">>> = {},
  mode: SessionMode = "RACE",
) {
  const positions = cars.map((car) => ({
    carClassId: drivers.get(car.carIdx!)!.carClassId,
    estTime: 0,
    ...car,
  }));
  const live = { positions, meta: { camCarIdx: 0, mode } } as LivePositionsRecord;
  const settings = { ...defaultSettings("relative"), aheadCount: 1, behindCount: 1, ...changes };
  const snapshot = relativeSnapshot(live, drivers, settings);
  const rows = snapshot && buildRelative(snapshot).rows;
  return rows?.map(
    (row) => row && `${row.position} ${row.displayName} ${formatRelative(row.relativeSeconds)}`,
  );
}

const camera = (lapDistPct: number, estTime = 0) => ({ carIdx: 0, lapDistPct, estTime });

test.each<[string, Parameters<typeof boxOf>, unknown]>([
  [
    "behind, across the line",
    [[camera(0.05), { carIdx: 1, lapDistPct: 0.95 }]],
    [null, "1 Lehtovaara +0.000", "2 Monteverde +9.000"],
  ],
  [
    "by the simulator's reckoning",
    [[camera(0.05, 4), { carIdx: 1, lapDistPct: 0.95, estTime: 85.5 }]],
    [null, "1 Lehtovaara +0.000", "2 Monteverde +8.500"],
  ],
  [
    "whose reckoning points the other way",
    [[{ carIdx: 1, lapDistPct: 0.5, estTime: 10 }, camera(0.2, 20)]],
    ["1 Monteverde −27.000", "2 Lehtovaara +0.000", null],
  ],
  [
    "of a slower class, which takes longer to the same point",
    [[camera(0.5, 45), { carIdx: 2, lapDistPct: 0.52, estTime: 62.4 }]],
    ["1 Adebanjo −1.800", "1 Lehtovaara +0.000", null],
  ],
  [
    "only the nearest, and nobody who is out or not on track",
    [
      [
        camera(0.5),
        { carIdx: 1, lapDistPct: 0.51, isOut: true },
        { carIdx: 3, lapDistPct: 0.505 },
        { carIdx: 2, lapDistPct: -1 },
        { carIdx: 4, lapDistPct: 0.4 },
      ],
    ],
    [null, "1 Lehtovaara +0.000", "2 Wu +9.000"],
  ],
  [
    "without one that has parked in its stall",
    [[camera(0.5), { carIdx: 1, lapDistPct: 0.49, isParked: true }]],
    [null, "1 Lehtovaara +0.000", null],
  ],
  [
    "with it, where the operator wants to see those too",
    [[camera(0.5), { carIdx: 1, lapDistPct: 0.49, isParked: true }], { hideOut: false }],
    [null, "1 Lehtovaara +0.000", "2 Monteverde +0.900"],
  ],
  [
    "of the camera's class alone, in three letters",
    [
      [camera(0.5), { carIdx: 2, lapDistPct: 0.49 }, { carIdx: 1, lapDistPct: 0.4 }],
      { classFilter: "referenceClass", nameMode: "code3" },
    ],
    [null, "1 LEH +0.000", "2 MON +9.000"],
  ],
  [
    "and no place for whoever has no time",
    [
      [
        { ...camera(0.05), bestLapTime: 90 },
        { carIdx: 1, lapDistPct: 0.95 },
      ],
      {},
      "PRACTICE",
    ],
    [null, "1 Lehtovaara +0.000", "0 Monteverde +9.000"],
  ],
  ["nobody on camera", [[{ carIdx: 1, lapDistPct: 0.4 }]], null],
])("the cars around the one on camera: %s", (_, given, rows) => {
  expect(boxOf(...given) ?? null).toEqual(rows);
});

const row = (carIdx: number, changes: object = {}) => ({
  carIdx,
  position: 1,
  surname: " van  der Meulen",
  displayName: "",
  tyreLetter: "",
  flairName: "Netherlands",
  relativeSeconds: 0,
  relativeDistance: 0,
  ...changes,
});

test.each<[string, object[], string]>([
  ["a car twice", [row(1), row(1)], "Carro inválido ou repetido."],
  ["a place that nobody has", [row(1, { position: 1000 })], "Posição inválida."],
  ["no name", [row(1, { surname: " " })], "surname inválido."],
  ["a gap that is none", [row(1), row(2, { relativeSeconds: Number.NaN })], "Intervalo inválido."],
  ["nobody on camera", [row(2)], "Piloto de referência ausente."],
])("the box refuses %s", (_, rows, message) => {
  expect(() => buildRelative({ referenceCarIdx: 1, drivers: rows as never })).toThrow(new TypeError(message));
});

test("the box has three places on either side unless told otherwise", () => {
  const { rows, referenceIndex } = buildRelative({ referenceCarIdx: 1, drivers: [row(1)] });
  expect([rows.length, referenceIndex, rows[3]!.surname]).toEqual([7, 3, "van der Meulen"]);
});

test("a car that falters keeps its row once more, and the box stays with its car on camera", () => {
  const boxWith = (places: number[], last: ReturnType<typeof relativeSnapshot>) => {
    const positions = places.map((lapDistPct, carIdx) => ({ carIdx, carClassId: 1, estTime: 0, lapDistPct }));
    const live = { positions, meta: { camCarIdx: 0, mode: "PRACTICE" } } as LivePositionsRecord;
    const seen = relativeSnapshot(live, drivers, defaultSettings("relative"));
    const shown = withFaltering(seen, last, live);
    return { seen, cars: shown?.drivers.map(({ carIdx }) => carIdx) };
  };
  const both = boxWith([0.5, 0.4], null);
  const alone = boxWith([0.5, -1], both.seen);
  expect(alone.cars).toEqual([0, 1]);
  expect(boxWith([0.5, -1], alone.seen).cars).toEqual([0]);
  const none = boxWith([-1, 0.4], both.seen);
  expect(none.cars).toEqual([0, 1]);
  expect(boxWith([-1, 0.4], none.seen).cars).toBeUndefined();
});
