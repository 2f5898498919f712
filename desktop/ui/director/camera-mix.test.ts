import { expect, test } from "vitest";
import { type CameraMix, setCameraShare, toggleCamera, totalShare } from "./camera-mix";

const add = (camera: string) => (mix: CameraMix) => toggleCamera(mix, camera, true);
const remove = (camera: string) => (mix: CameraMix) => toggleCamera(mix, camera, false);
const set = (camera: string, share: unknown) => (mix: CameraMix) => setCameraShare(mix, camera, share);

test.each<[string, CameraMix, (mix: CameraMix) => CameraMix, CameraMix]>([
  ["the first camera has it all", {}, add("A"), { A: 100 }],
  ["the second gets half", { A: 100 }, add("B"), { A: 50, B: 50 }],
  [
    "a tie's odd point goes to the earlier one",
    { A: 40, B: 30, C: 30 },
    add("D"),
    { A: 30, B: 23, C: 22, D: 25 },
  ],
  ["the weights survive a removal", { A: 30, B: 23, C: 22, D: 25 }, remove("D"), { A: 40, B: 31, C: 29 }],
  ["without its only camera the mix is empty", { A: 100 }, remove("A"), {}],
  ["adding one that is there", { A: 60, B: 40 }, add("B"), { A: 60, B: 40 }],
  ["removing a stranger", { A: 60, B: 40 }, remove("C"), { A: 60, B: 40 }],
  ["two cameras are a seesaw", { A: 70, B: 30 }, set("A", 50), { A: 50, B: 50 }],
  ["the others share the rest by weight", { A: 50, B: 30, C: 20 }, set("A", 60), { A: 60, B: 24, C: 16 }],
  ["nobody is pushed out", { A: 50, B: 30, C: 20 }, set("B", 99), { A: 1, B: 98, C: 1 }],
  ["nobody pushes himself out", { A: 50, B: 50 }, set("A", 0), { A: 1, B: 99 }],
  ["a slider's text", { A: 50, B: 50 }, set("A", "55"), { A: 55, B: 45 }],
  ["nonsense counts as nothing", { A: 50, B: 50 }, set("B", "much"), { A: 99, B: 1 }],
  ["alone it can't have less", { A: 100 }, set("A", 20), { A: 100 }],
  ["a stranger's share", { A: 60, B: 40 }, set("C", 20), { A: 60, B: 40 }],
])("%s", (_, mix, change, expected) => {
  const before = { ...mix };
  const changed = change(mix);
  expect(Object.entries(changed)).toEqual(Object.entries(expected));
  expect(totalShare(changed)).toBe(Object.keys(expected).length > 0 ? 100 : 0);
  expect(mix).toEqual(before);
});
