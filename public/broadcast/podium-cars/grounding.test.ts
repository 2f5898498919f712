import { expect, test } from "vitest";
import { CALIBRATION } from "./calibration";
import {
  carGroundPlacement,
  groundCameraElevation,
  groundStation,
  measureCarGround,
  noseOf,
} from "./grounding";
import { arrivalAt, CONTACT_TIME, DURATION } from "./timeline";

/** A body on two wheels, each a column that reaches further down. */
function carPicture({ rear = [30, 70], front = [80, 90], width = 100, alpha = 255, bodyFrom = 10 } = {}) {
  const height = 100;
  const data = new Uint8ClampedArray(width * height * 4);
  const fill = (column: number, bottom: number) => {
    for (let row = 20; row <= bottom; row++) data[(row * width + column) * 4 + 3] = alpha;
  };
  for (let column = bodyFrom; column < 100; column++) fill(column, 50);
  fill(rear[0]!, rear[1]!);
  fill(front[0]!, front[1]!);
  return { data, width, height };
}

test("wheels are found in the picture's transparency", () => {
  expect(measureCarGround(carPicture())).toMatchObject({
    rear: [30, 70],
    front: [80, 90],
    slope: 0.4,
    bounds: { left: 10, right: 99, top: 20, bottom: 90 },
  });
});

test.each([
  ["points to the left", carPicture({ rear: [30, 90], front: [80, 70] })],
  ["is nearly transparent", carPicture({ alpha: 239 })],
  ["is cut off", carPicture({ bodyFrom: 97 })],
])("a car that %s has no wheels on the ground", (_, picture) => {
  expect(measureCarGround(picture)).toBeUndefined();
});

test("a car along the x axis, seen by the pictures' own camera, stands along the x axis", () => {
  const { bearing, elevation } = CALIBRATION;
  const slope = Math.tan(bearing) * Math.sin(elevation);
  expect(slope).toBeCloseTo(0.4241, 4);
  expect(groundCameraElevation({ slope }, bearing, elevation)).toBe(elevation);

  const ground = { rear: [300, 400] as const, front: [700, 400 + 400 * slope] as const };
  const placement = carGroundPlacement(ground, CALIBRATION, { width: 1016, height: 600 });
  expect(placement.scale).toBe(180);
  expect(placement.heading).toBeCloseTo(0, 9);
  const [rear, front] = placement.contacts;
  expect([rear![1], front![1]].map((z) => z.toFixed(6))).toEqual(["0.820000", "0.820000"]);
  expect(front![0] - rear![0]).toBeCloseTo(placement.wheelbase, 9);
});

test("a nose is as far ahead as its lowest point, whatever stands higher or further to the side", () => {
  const [width, height] = [400, 300];
  const picture = { data: new Uint8ClampedArray(4 * width * height), width, height };
  const { bearing, elevation } = CALIBRATION;
  const scale = 70;
  const show = (x: number, y: number, z: number) => {
    const column = 200 + scale * (x * Math.cos(bearing) - z * Math.sin(bearing));
    const towards = x * Math.sin(bearing) + z * Math.cos(bearing);
    const row = 150 + scale * (towards * Math.sin(elevation) - y * Math.cos(elevation));
    picture.data[4 * (Math.round(row) * width + Math.round(column)) + 3] = 255;
  };
  for (const z of [-0.9, 0, 0.9]) show(2, 0, z);
  show(2.2, 0.8, 0);
  expect(noseOf(picture, { center: [0.5, 0.5], scale }, CALIBRATION)).toBeCloseTo(2, 1);
});

test("another camera moves stations along its line of sight, and never across it", () => {
  const { bearing, elevation } = CALIBRATION;
  expect(groundCameraElevation({ slope: 0 }, bearing, elevation)).toBeCloseTo(Math.asin(0.1), 9);
  const station = { position: 2, x: -1.2, z: 4.4 };
  expect(groundStation(station, CALIBRATION, elevation)).toEqual(station);
  const moved = groundStation(station, { bearing, elevation: 0.4 }, elevation);
  const across = ({ x, z }: typeof station) => Math.cos(bearing) * x - Math.sin(bearing) * z;
  expect(across(moved)).toBeCloseTo(across(station), 9);
  expect(moved.z).toBeGreaterThan(station.z);
});

test("the winner rolls to the board, which rocks only once it is touched", () => {
  expect(arrivalAt(-1)).toEqual({ x: -12, boardAngle: 0, contact: false, phase: "waiting" });
  expect(arrivalAt(CONTACT_TIME)).toEqual({ x: 0, boardAngle: 0, contact: true, phase: "settling" });
  expect(arrivalAt(CONTACT_TIME + 0.05).boardAngle).toBeLessThan(-0.02);
  expect(Math.abs(arrivalAt(DURATION + 5).boardAngle)).toBeLessThan(1e-9);
});
