import { expect, test } from "vitest";
import { labelOf } from "./labels";
import { type MapState, state } from "./state";

const car = { ...state.cars[7]!, position: 5, code3: "HAL", code3First: "ADA" };
const ON_CAMERA = { camCarIdx: 7 };

test.each<[string, Partial<MapState>, Partial<typeof car>, string | undefined]>([
  ["its position", {}, {}, "5 plain"],
  ["nothing before it has one", {}, { position: 0 }, undefined],
  ["its position for a setting that nobody knows", { labelMode: "numbers" as never }, {}, "5 plain"],
  ["its driver's code, with or without a position", { labelMode: "code3" }, { position: 0 }, "HAL plain"],
  ["the code of the first name", { labelMode: "code3first" }, {}, "ADA plain"],
  ["nothing among those between leader and camera", { labelMode: "leaderCam" }, {}, undefined],
  ["its code on camera", { labelMode: "leaderCam", ...ON_CAMERA }, {}, "HAL camera"],
  ["its position as the leader", { labelMode: "leaderCam" }, { position: 1 }, "1 plain"],
  ["red as the leader", { highlightLeader: true }, { position: 1 }, "1 highlighted"],
  ["red on camera", { highlightCam: true, ...ON_CAMERA }, {}, "5 highlighted"],
  ["nothing at all", { labelMode: "none", ...ON_CAMERA }, {}, undefined],
])("a car's label says %s", (_, map, changes, shown) => {
  const label = labelOf({ ...car, ...changes }, { ...state, ...map });
  expect(label && `${label.text} ${label.look}`).toBe(shown);
});
