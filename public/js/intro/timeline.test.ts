import { expect, test } from "vitest";
import { sceneAt } from "../../broadcast/intro/timeline";
import { centeredLogoX, openingLogoPlacement, sampleCamera } from "../../broadcast/intro-1/timeline";
import { layerState } from "../../broadcast/intro-3/timeline";
import { introFrame, introTimeline } from "./timeline";
import { tyreFrame } from "./tyre-model";

test.each<[unknown, number, number]>([
  ["soon", 0, 0],
  [-1, 0, 0],
  [4.4373, 1, 0],
  [17.1736, 2, 0],
  [38.9699, 2, 21.7963],
  [99, 2, 21.7963],
])("at %s s, part %i shows its second %f", (time, index, localTime) => {
  expect(sceneAt(time)).toMatchObject({ index, localTime });
});

test.each<[string, number, boolean, object]>([
  ["not begun", -500, true, { tyreElapsedMs: -1, sessionCard: false, renderScene: true }],
  ["before the sweep", 24_000, true, { sequenceSeconds: 24 }],
  ["first tyre", 30_519.9, true, { tyreActive: true, tyreElapsedMs: 0, renderScene: true }],
  ["the card after the tyres", 44_219.9, true, { tyreActive: false, sessionCard: true, renderScene: false }],
  ["the card without tyres", 30_519.9, false, { tyreActive: false, sessionCard: true, renderScene: false }],
])("film, %s", (_, elapsedMs, hasTyres, expected) => {
  expect(introFrame(elapsedMs, hasTyres)).toMatchObject(expected);
});

test("the sweep leaves out what no session has", () => {
  expect(introFrame(25_273.6, true).sequenceSeconds).toBeCloseTo(29.4986, 4);
  expect(introFrame(25_673.6, true).sequenceSeconds).toBeCloseTo(34.1236, 4);
  expect(introTimeline(true).durationMs).toBeCloseTo(54_719.9, 4);
  expect(introTimeline(false).durationMs).toBeCloseTo(41_019.9, 4);
});

const NO_TYRES = { reveal: 0, orbit: 0, lower: 0, dive: 0, labels: 0 };
test.each<[number, object]>([
  [-1, { ...NO_TYRES, blackout: 1 }],
  [60, { blackout: 0.5 }],
  [7000, { reveal: 1, orbit: 0.5, lower: 0, labels: 1, blackout: 0 }],
  [12_800, { lower: 1, dive: 0.25, labels: 0 }],
  [13_635, { blackout: 0.5 }],
  [13_700, { dive: 1, blackout: 1 }],
])("tyres at %i ms", (ms, weights) => {
  expect(tyreFrame(ms)).toMatchObject(weights);
});

test("the opening's camera stands still before it moves", () => {
  const close = [1.825153, 0, -399.54908, 0, 1.807229, -12.626506, 0, 0, 1];
  const shaken = close.map((value) => value + 3);
  const flat = [1, 0, 0, 0, 1, 0, 0, 0, 1];
  const keys = [close, shaken, flat].map((h, i) => ({ t: [0, 0.2, 2.1][i]!, h }));
  expect(sampleCamera(keys, 0.2)).toEqual(close);
  expect(sampleCamera(keys, 9)).toEqual(flat);
  expect(centeredLogoX(close)).toBeCloseTo(658.3, 1);
  expect(openingLogoPlacement(668, 89)).toEqual({ center: [802, 266.5], size: [334, 44.5] });
  expect(openingLogoPlacement(500, 500).size).toEqual([89, 89]);
});

test.each<[number, object]>([
  [-1, { fadeIn: 1, draw: 0, lift: 0, exit: 0 }],
  [18, { fadeIn: 0, draw: 1, sectors: 0, lift: 1 }],
  [21.68, { exit: 0.763 }],
  [99, { exit: 1, lift: 0 }],
])("circuit at %f s", (t, layers) => {
  expect(layerState(t)).toMatchObject(layers);
});
