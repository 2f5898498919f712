import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CapturedButton, ShortcutName, ShortcutResults } from "./shortcut";
import type { Wheel } from "./wheel";
import { createWheelListener } from "./wheel-listener";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A wheel of whose reports only its owner knows: steering in two bytes, a pedal, then sixteen buttons. */
function createWheel() {
  const state = { steering: 0x8000, pedal: 0, buttons: 0 };
  const listeners = new Set<(report: Uint8Array) => void>();
  let lose = () => {};
  const wheel: Wheel = {
    vendorId: 0x1234,
    productId: 7,
    product: "Formula Rim",
    async open(onReport, onLost) {
      listeners.add(onReport);
      lose = onLost;
      return () => listeners.delete(onReport);
    },
  };
  return {
    wheel,
    listeners,
    unplug: () => lose(),
    report(change: Partial<typeof state> = {}) {
      const { steering, pedal, buttons } = Object.assign(state, change);
      const report = Uint8Array.of(
        ...[steering & 0xff, steering >> 8],
        pedal,
        ...[buttons & 0xff, buttons >> 8],
      );
      for (const listener of [...listeners]) listener(report);
    },
  };
}

type TestWheel = ReturnType<typeof createWheel>;

async function pass(ms: number, each: () => void = () => {}): Promise<void> {
  for (let passed = 0; passed < ms; passed += 10) {
    each();
    await vi.advanceTimersByTimeAsync(10);
  }
}

async function press(wheel: TestWheel, buttons: number): Promise<void> {
  wheel.report({ buttons });
  await pass(100, wheel.report);
  wheel.report({ buttons: 0 });
  await pass(100, wheel.report);
}

function listen(wheels: Wheel[] = []) {
  const pressed: ShortcutName[] = [];
  const results: ShortcutResults[] = [];
  const listener = createWheelListener(
    async () => wheels,
    (name) => pressed.push(name),
    (newest) => results.push(newest),
  );
  const capture = () => {
    let answer: CapturedButton | undefined;
    const promise = listener.captureButton().then((given) => (answer = given));
    return { promise, answer: () => answer };
  };
  return { listener, pressed, results, capture };
}

const BUTTON_TEN = "wheel:4660/7/4/2";

test("the button pressed twice is found, whatever trembles and turns meanwhile, and works from then on", async () => {
  const wheel = createWheel();
  const { listener, pressed, capture } = listen([wheel.wheel]);
  const { answer, promise } = capture();
  let trembling = 0;
  const tremble = () => wheel.report({ steering: 0x80fe + (trembling++ % 2) });
  await pass(2_000, tremble);
  // Each press turns the wheel a little, over the border of its upper byte and back.
  for (let presses = 0; presses < 2; presses++) {
    expect(answer()).toBeUndefined();
    wheel.report({ buttons: 1 << 10, steering: 0x8103 });
    await pass(100, () => wheel.report({ steering: 0x8102 + (trembling++ % 2) }));
    wheel.report({ buttons: 0, steering: 0x80fe });
    await pass(100, tremble);
  }
  expect(await promise).toEqual({ ok: true, shortcut: BUTTON_TEN, label: "Formula Rim" });
  expect(wheel.listeners.size).toBe(0);

  expect(await listener.listen({ previous: BUTTON_TEN })).toEqual({ previous: { registered: true } });
  await press(wheel, 1 << 10);
  await press(wheel, 1 << 11);
  expect(pressed).toEqual(["previous"]);
});

test("two different buttons are not one pressed twice", async () => {
  const wheel = createWheel();
  const { capture } = listen([wheel.wheel]);
  const { answer, promise } = capture();
  await pass(2_000, wheel.report);
  for (const button of [1, 2, 1, 4]) await press(wheel, button);
  expect(answer()).toBeUndefined();
  await press(wheel, 4);
  expect(await promise).toMatchObject({ ok: true, shortcut: "wheel:4660/7/3/2" });
});

test("a button box that is silent until somebody presses needs two presses as well", async () => {
  const wheel = createWheel();
  const { capture } = listen([wheel.wheel]);
  const { promise } = capture();
  await pass(2_100);
  for (const buttons of [8, 0, 8, 0]) {
    wheel.report({ buttons });
    await pass(100);
  }
  expect(await promise).toMatchObject({ ok: true, shortcut: "wheel:4660/7/3/3" });
});

test("a button held from the beginning is none, and the capture ends by itself", async () => {
  const wheel = createWheel();
  const { capture } = listen([wheel.wheel]);
  const { promise } = capture();
  await press(wheel, 1);
  await pass(2_000, wheel.report);
  for (let presses = 0; presses < 3; presses++) await press(wheel, 1);
  await pass(15_000);
  expect(await promise).toEqual({ ok: false, code: "shortcuts.noStableButton" });
});

test("one capture at a time, and it can be given up", async () => {
  const wheel = createWheel();
  const { listener, pressed, capture } = listen([wheel.wheel]);
  await listener.listen({ next: BUTTON_TEN });
  const first = capture();
  expect(await capture().promise).toEqual({ ok: false, code: "shortcuts.captureBusy" });
  // Whoever tries buttons out does not mean the shortcuts that they already are.
  await press(wheel, 1 << 10);
  expect(pressed).toEqual([]);
  listener.cancelCapture();
  expect(await first.promise).toEqual({ ok: false, code: "shortcuts.captureCancelled" });
  await press(wheel, 1 << 10);
  expect(pressed).toEqual(["next"]);
});

test("a wheel that is switched on later is found, and found again after it was unplugged", async () => {
  const wheel = createWheel();
  const wheels: Wheel[] = [];
  const { listener, pressed, results } = listen(wheels);
  const notFound = { registered: false, code: "shortcuts.wheelNotFound" };
  const previous = { registered: false, code: "shortcuts.recapture" };
  expect(await listener.listen({ next: BUTTON_TEN, previous: "wheel:old" })).toEqual({
    next: notFound,
    previous,
  });
  wheels.push(wheel.wheel);
  for (let times = 1; times < 3; times++) {
    await vi.advanceTimersByTimeAsync(30_000);
    await press(wheel, 1 << 10);
    expect(pressed).toHaveLength(times);
    expect(results.at(-1)).toEqual({ next: { registered: true }, previous });
    wheel.unplug();
    await press(wheel, 1 << 10);
    expect(pressed).toHaveLength(times);
    expect(results.at(-1)).toEqual({ next: notFound, previous });
  }
});

test("a driver that never answers does not keep the operator waiting", async () => {
  const { capture } = listen([{ ...createWheel().wheel, open: () => new Promise(() => {}) }]);
  const { promise } = capture();
  await vi.advanceTimersByTimeAsync(3_000);
  expect(await promise).toEqual({ ok: false, code: "shortcuts.cannotOpenWheel" });
});

const lockedWheel = { ...createWheel().wheel, open: () => Promise.reject(new Error("in use")) };

test.each<[string, () => Promise<Wheel[]>, captured: string, registered: string]>([
  ["nothing plugged in", async () => [], "noWheel", "wheelNotFound"],
  ["the wheel in use", async () => [lockedWheel], "cannotOpenWheel", "cannotOpenWheel"],
  ["no access", () => Promise.reject(new Error("no library")), "hidUnavailable", "hidUnavailable"],
])("%s", async (_, findWheels, captured, registered) => {
  const listener = createWheelListener(findWheels, () => {});
  expect(await listener.captureButton()).toEqual({ ok: false, code: `shortcuts.${captured}` });
  expect(await listener.listen({ next: BUTTON_TEN, previous: "wheel:old" })).toEqual({
    next: { registered: false, code: `shortcuts.${registered}` },
    previous: { registered: false, code: "shortcuts.recapture" },
  });
});
