import { expect, test } from "vitest";
import { createOwnClass } from "./own-class";

const PRACTICE = 0;
const RACE = 1;
const [PACE_CAR, PROTOTYPE, GT, OPERATOR] = [0, 1, 2, 3];

const recordFor = (isSpectator: boolean) => ({
  DriverInfo: {
    DriverCarIdx: OPERATOR,
    Drivers: [
      { CarIdx: PACE_CAR, CarClassID: 1, CarIsPaceCar: 1 },
      { CarIdx: PROTOTYPE, CarClassID: 11 },
      { CarIdx: GT, CarClassID: 22 },
      { CarIdx: OPERATOR, CarClassID: 33, IsSpectator: Number(isSpectator) },
    ],
  },
});

test.each<[string, boolean, [sessionNum: number, onCamera: number][], number | undefined]>([
  ["a driver's own class, whoever is on camera", false, [[RACE, GT]], 33],
  ["a broadcaster's is that of the first car on camera", true, [[RACE, GT]], 22],
  [
    "neither the pace car nor the broadcaster races",
    true,
    [
      [RACE, PACE_CAR],
      [RACE, OPERATOR],
    ],
    undefined,
  ],
  [
    "it stays when the director changes cars",
    true,
    [
      [RACE, PACE_CAR],
      [RACE, GT],
      [RACE, PROTOTYPE],
    ],
    22,
  ],
  [
    "the next session begins with the car that is on camera then",
    true,
    [
      [PRACTICE, GT],
      [RACE, PROTOTYPE],
    ],
    11,
  ],
])("my class only: %s", (_, isSpectator, moments, expected) => {
  const own = createOwnClass();
  for (const [SessionNum, CamCarIdx] of moments)
    own.follow({ SessionUniqueID: 7, SessionNum, CamCarIdx }, recordFor(isSpectator));
  expect(own.id).toBe(expected);
});

test("a host that is started again goes on with the class that was chosen in mid-race", () => {
  const session = { SessionUniqueID: 7, SessionNum: RACE };
  const own = createOwnClass();
  own.follow({ ...session, CamCarIdx: PROTOTYPE }, recordFor(true));
  own.follow({ ...session, CamCarIdx: GT }, recordFor(true));
  own.chooseAnew();
  expect(own.id).toBe(22);
  const after = createOwnClass();
  after.goOnFrom(own.standing());
  after.follow({ ...session, CamCarIdx: PROTOTYPE }, recordFor(true));
  expect(after.id).toBe(22);
});
