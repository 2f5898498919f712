// Hears the buttons of steering wheels and button boxes.

import { refuse } from "../refusal";
import type { ShortcutName, ShortcutResults, WheelListener } from "./shortcut";
import { type FindWheels, openAll } from "./wheel";
import { isDown, readWheelButton, type WheelButton, type WheelModel } from "./wheel-button";
import { captureWheelButton } from "./wheel-capture";

// Wheels are switched on later than computers. Asking all devices holds some games up for a moment, so not often.
const LOOK_AGAIN_MS = 30_000;

export function createWheelListener(
  findWheels: FindWheels,
  onPress: (name: ShortcutName) => void,
  /** A wheel is there at last, or no longer. */
  onResults: (results: ShortcutResults) => void = () => {},
): WheelListener {
  const buttons = new Map<ShortcutName, WheelButton>();
  /** Those whose text names no button. */
  let unreadable: ShortcutResults = {};
  /** How to close the wheels of each model. */
  const opened = new Map<string, () => void>();
  let capture: AbortController | undefined;
  let turn: Promise<unknown> = Promise.resolve();
  let lookingAgain: ReturnType<typeof setTimeout> | undefined;

  function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = turn.then(task);
    turn = result.catch(() => {});
    return result;
  }

  /** Answers why a model is not heard. */
  async function openWheels(): Promise<Map<string, string>> {
    const faults = new Map<string, string>();
    const missing = new Set([...buttons.values()].map(modelOf).filter((model) => !opened.has(model)));
    const wheels = missing.size > 0 ? await findWheels().catch(() => undefined) : [];
    for (const model of missing) {
      const ofModel = wheels?.filter((wheel) => modelOf(wheel) === model) ?? [];
      const close = await openAll(
        ofModel,
        () => hearButtonsOf(model),
        () => lose(model),
      );
      if (close) opened.set(model, close);
      else if (!wheels) faults.set(model, "shortcuts.hidUnavailable");
      else faults.set(model, `shortcuts.${ofModel.length > 0 ? "cannotOpenWheel" : "wheelNotFound"}`);
    }
    clearTimeout(lookingAgain);
    if (faults.size > 0) lookAgainLater();
    return faults;
  }

  function lookAgainLater(): void {
    clearTimeout(lookingAgain);
    lookingAgain = setTimeout(
      () => inTurn(async () => onResults(resultsOf(await openWheels()))),
      LOOK_AGAIN_MS,
    );
  }

  function resultsOf(faults: ReadonlyMap<string, string>): ShortcutResults {
    const results = [...buttons].map(([name, button]) => {
      const code = faults.get(modelOf(button));
      return [name, code ? { registered: false, code } : { registered: true }];
    });
    return { ...unreadable, ...Object.fromEntries(results) };
  }

  function lose(model: string): void {
    opened.get(model)?.();
    opened.delete(model);
    onResults(resultsOf(new Map([[model, "shortcuts.wheelNotFound"]])));
    lookAgainLater();
  }

  function hearButtonsOf(model: string): (report: Uint8Array) => void {
    const held = new Set<ShortcutName>();
    return (report) => {
      for (const [name, button] of buttons) {
        if (modelOf(button) !== model) continue;
        const wasHeld = held.has(name);
        if (!isDown(report, button)) held.delete(name);
        else held.add(name);
        // While a button is captured, the operator presses buttons that may be shortcuts already.
        if (!wasHeld && held.has(name) && !capture) onPress(name);
      }
    };
  }

  return {
    listen: (texts) =>
      inTurn(async () => {
        unreadable = {};
        buttons.clear();
        for (const close of opened.values()) close();
        opened.clear();
        const named = Object.entries(texts) as [ShortcutName, string][];
        for (const [name, text] of named) {
          const button = readWheelButton(text);
          if (button) buttons.set(name, button);
          else unreadable[name] = { registered: false, code: "shortcuts.recapture" };
        }
        return resultsOf(await openWheels());
      }),

    async captureButton(forMs = 0) {
      if (capture) return refuse("shortcuts.captureBusy");
      capture = new AbortController();
      try {
        return await captureWheelButton(findWheels, performance.now() - forMs, capture.signal);
      } finally {
        capture = undefined;
      }
    },
    cancelCapture: () => capture?.abort(),
  };
}

function modelOf({ vendorId, productId }: WheelModel): string {
  return `${vendorId}/${productId}`;
}
