import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Target } from "../../../contract/regions";
import { readConfiguration } from "../configuration/shape";
import type { Page } from "../feed/feed";
import { arrangeWindows } from "./arrangement";
import { type AnyWindowPlan, NO_WINDOWS } from "./windows";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const frame = (target: Target) => ({ path: "/left.html", target }) as Page;
const [one, another, inStream] = [frame("game"), frame("game"), frame("obs")];

function openTarvel() {
  let config = readConfiguration({});
  let plans: readonly AnyWindowPlan[] = [];
  let comes = (_: Page) => {};
  let goes = (_: Page) => {};
  const { stop } = arrangeWindows({
    windows: { ...NO_WINDOWS, areAvailable: true, show: (next) => (plans = next) },
    config: () => config,
    mirrors: { windows: () => [] },
    pages: [{ onGreeted: (listener) => (comes = listener), onGone: (listener) => (goes = listener) }],
    origin: "http://127.0.0.1:8200",
    panelAddress: "",
    opensPanel: false,
    onPanel() {},
    quit() {},
    texts: () => ({}),
    log() {},
  });
  return {
    comes: (...frames: Page[]) => frames.forEach(comes),
    goes: (...frames: Page[]) => frames.forEach(goes),
    switchOff() {
      const outputs = { game: false, obs: false };
      config = readConfiguration({ regions: { left: { items: { standings: outputs } } } });
    },
    stop,
    loads: () => plans.reduce((sum, plan) => sum + ("falls" in plan ? (plan.falls ?? 0) : 0), 0),
  };
}

type Tarvel = ReturnType<typeof openTarvel>;

test.each<[string, (tarvel: Tarvel) => void, loads: number]>([
  ["falls over is loaded until it is back", ({ goes }) => goes(one, another), 2],
  ["loses one of its frames stays", ({ goes }) => goes(one), 0],
  ["reloads by itself is left to that", ({ goes, comes }) => [goes(one, another), comes(frame("game"))], 0],
  ["was switched off stays away", ({ switchOff, goes }) => [switchOff(), goes(one, another)], 0],
  ["goes with Tarvel stays away", ({ stop, goes }) => [stop(), goes(one, another)], 0],
  ["was a source in the stream is none of ours", ({ comes, goes }) => [comes(inStream), goes(inStream)], 0],
])("a page over the game that %s", (_, happen, loads) => {
  const tarvel = openTarvel();
  tarvel.comes(one, another);
  happen(tarvel);
  vi.advanceTimersByTime(50_000);
  expect(tarvel.loads()).toBe(loads);
});
