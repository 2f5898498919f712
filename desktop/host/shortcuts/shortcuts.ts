// The operator's shortcuts, which work while the game has the keyboard: keys, and buttons of the steering wheel.

import { WHEEL_SHORTCUT_PREFIX } from "../../../contract/bridge";
import type { Configuration } from "../../../contract/configuration";
import type { ListenerProcess } from "./listener-process";
import type { CapturedButton, ShortcutResults, ShortcutTexts } from "./shortcut";

type StoredShortcuts = Pick<Configuration["last4laps"], "nextShortcut" | "previousShortcut">;

export interface Shortcuts {
  /** In place of all before. Answers how it went with each one that is set. */
  register(stored: StoredShortcuts): Promise<ShortcutResults>;
  captureWheelButton(): Promise<CapturedButton>;
  /** Nobody waits for the button any more. */
  cancelCapture(): void;
  stop(): void;
}

export function haveSameShortcuts(one: StoredShortcuts, other: StoredShortcuts): boolean {
  return one.nextShortcut === other.nextShortcut && one.previousShortcut === other.previousShortcut;
}

/** One press can't mean both. */
export const isOneForBoth = ({ nextShortcut, previousShortcut }: StoredShortcuts) =>
  nextShortcut !== "" && nextShortcut === previousShortcut;

export function createShortcuts(keyboard: ListenerProcess, wheels: ListenerProcess): Shortcuts {
  let running: { asked: StoredShortcuts; results: Promise<ShortcutResults> } | undefined;

  async function registerAll(stored: StoredShortcuts): Promise<ShortcutResults> {
    const results: ShortcutResults = {};
    const texts: ShortcutTexts = { next: stored.nextShortcut, previous: stored.previousShortcut };
    // Nobody can set such a pair, but a settings file may have one.
    if (isOneForBoth(stored)) {
      texts.previous = "";
      results.previous = { registered: false, code: "shortcuts.unavailable" };
    }
    const chosen = (isMeant: (text: string) => boolean): ShortcutTexts =>
      Object.fromEntries(Object.entries(texts).filter(([, text]) => text !== "" && isMeant(text)));
    const isWheelButton = (text: string) => text.startsWith(WHEEL_SHORTCUT_PREFIX);
    const answers = await Promise.all([
      keyboard.listen(chosen((text) => !isWheelButton(text))),
      wheels.listen(chosen(isWheelButton)),
    ]);
    return Object.assign(results, ...answers);
  }

  return {
    register(asked) {
      // Whoever changes a shortcut asks how it went just after the change itself was taken up.
      if (running && haveSameShortcuts(running.asked, asked)) return running.results;
      wheels.cancelCapture();
      const results = registerAll(asked);
      running = { asked, results };
      results.finally(() => {
        if (running?.results === results) running = undefined;
      });
      return results;
    },
    captureWheelButton: () => wheels.captureButton(),
    cancelCapture: wheels.cancelCapture,
    stop() {
      keyboard.stop();
      wheels.stop();
    },
  };
}
