import { expect, test } from "vitest";
import type { Configuration } from "../../../contract/configuration";
import type { LivePositionsRecord } from "../../../contract/positions";
import { provideCameraCards } from "./camera-cards";
import type { Provider } from "./schedule";

const Drivers = [
  { CarIdx: 0, UserName: "Pace Car", CarIsPaceCar: 1 },
  { CarIdx: 1, UserName: "Aino Lehtovaara" },
  { CarIdx: 2, UserName: "Joost van der Meulen", IsSpectator: 1 },
];

interface Situation {
  hasCars?: boolean;
  camCarIdx?: number;
  isInPit?: boolean;
  isCircuitKnown?: boolean;
  showSpectators?: boolean;
  following?: "bottom"[];
  onlyClass?: number;
}

test.each<[string, Situation, string]>([
  ["a driver on his way", {}, "nametag corner"],
  ["nobody before a session has cars, but a corner's sample", { hasCars: false }, "corner"],
  ["a driver in the pits", { isInPit: true }, "nametag"],
  ["a circuit that the maps don't know", { isCircuitKnown: false }, "nametag"],
  ["a spectator", { camCarIdx: 2 }, "corner"],
  ["a spectator whom the operator wants to see", { camCarIdx: 2, showSpectators: true }, "nametag corner"],
  ["the pace car", { camCarIdx: 0 }, "corner"],
  ["a driver of the only class that the region shows", { onlyClass: 1 }, "nametag corner"],
  ["a driver of another class than that", { onlyClass: 2 }, "corner"],
  [
    "a replay, whose camera looks at somebody else",
    { camCarIdx: 2, following: ["bottom"] },
    "nametag corner",
  ],
  ["a replayed driver of another class", { onlyClass: 2, following: ["bottom"] }, "corner"],
])("the operator can call up what there is of the car on camera: %s", (_, situation, expected) => {
  const { hasCars = true, camCarIdx = 1, isInPit = false } = situation;
  const { isCircuitKnown = true, showSpectators = false } = situation;
  const providers = new Map<string, Provider>();
  const positions = (hasCars ? Drivers : []).map(({ CarIdx: carIdx }) => ({
    carIdx,
    carClassId: 1,
    lapDistPct: 0.5,
    isInPit,
  }));
  provideCameraCards({
    schedule: {
      provide: (item, provider) => providers.set(item, provider),
      following: () => situation.following ?? [],
    },
    live: () => ({ positions, meta: { camCarIdx } }) as unknown as LivePositionsRecord,
    carInPicture: () => camCarIdx,
    session: () => ({ DriverInfo: { Drivers } }),
    config: () => ({ nametag: { showSpectators } }) as Configuration,
    classOf: () => situation.onlyClass,
    isCircuitKnown: () => isCircuitKnown,
  });
  const canCome = [...providers].filter(([, ask]) => {
    const content = ask({ byHand: true, hasPages: true });
    return content !== "notYet" && "ready" in content;
  });
  expect(canCome.map(([item]) => item).join(" ")).toBe(expected);
});
