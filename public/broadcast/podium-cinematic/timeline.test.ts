import { expect, test } from "vitest";
import { RIGS } from "./shots";
import { DURATION, SHOTS, sequenceAt } from "./timeline";

test("eighteen shots follow one another without a gap, each with a camera in its own scene", () => {
  expect(SHOTS.map(({ end }) => end)).toEqual([
    1.1, 2.6, 3.7, 4.8, 5.7, 7, 11, 14, 18, 22.5, 25.5, 29.5, 32.5, 35.5, 38.5, 44, 47.5, 54,
  ]);
  for (const { id, scene } of SHOTS) expect(RIGS[id]?.scene, id).toBe(scene);
});

const hidden = { visible: false, kind: null, time: 0, opacity: 0 };
test.each([
  ["begins with the winner's car already rolling", 0, "cars-wide", 0.9, hidden],
  [
    "brings cards and anthem with the crowd",
    7,
    "crowd-aerial",
    0,
    { visible: true, kind: "podium", time: 0, opacity: 1 },
  ],
  ["holds the cards", 9, "crowd-aerial", 2, { visible: true, kind: "podium", time: 1, opacity: 1 }],
  [
    "sees the cards leave",
    17.75,
    "stage-front",
    10.75,
    { visible: true, kind: "podium", time: 7.6 + 0.05 / 1.5, opacity: 1 },
  ],
  [
    "changes to the anthem's card with the winner",
    18,
    "winner-medium",
    11,
    { visible: true, kind: "anthem", time: 11.533333, opacity: 1 },
  ],
  [
    "fades the anthem's card",
    25.35,
    "crowd-tele",
    18.35,
    { visible: true, kind: "anthem", time: 18.883333, opacity: 0.5 },
  ],
  ["shows the television's whole show in the room's short time", 6, "room-screen", 3.367436, hidden],
  ["stays on its last picture", 99, "final-wide", 47, hidden],
  ["counts no time as the beginning", Number.NaN, "cars-wide", 0.9, hidden],
])("the ceremony %s", (_, time, shot, sceneTime, tag) => {
  const frame = sequenceAt(time);
  expect(frame.shot.id).toBe(shot);
  expect(frame.sceneTime).toBeCloseTo(sceneTime, 5);
  expect(frame.tag).toMatchObject({ visible: tag.visible, kind: tag.kind });
  expect(frame.tag.time).toBeCloseTo(tag.time, 5);
  expect(frame.tag.opacity).toBeCloseTo(tag.opacity, 5);
});

test("without an anthem its card has no turn, and the others keep theirs", () => {
  const kinds = [17, 18, 25.4, 47.5].map((time) => sequenceAt(time, { anthem: false }).tag.kind);
  expect(kinds).toEqual(["podium", null, null, "podium"]);
  expect(sequenceAt(DURATION).progress).toBe(1);
});
