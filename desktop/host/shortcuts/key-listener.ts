// Hears the operator's keyboard shortcuts while another program has the keyboard.

import { type KeyShortcut, readKeyShortcut } from "./key-shortcut";
import type { ShortcutListener, ShortcutName, ShortcutResults } from "./shortcut";

/** Every key of the whole system by its name; fails where the system does not allow that. */
export type HearKeys = (onKey: (key: string, isDown: boolean) => void) => Promise<void>;

/** A key that is held repeats itself. The lock screen swallows its release, and no shortcut would fit any more. */
const FORGOTTEN_AFTER_MS = 5_000;

export function createKeyListener(
  hearKeys: HearKeys,
  onPress: (name: ShortcutName) => void,
): ShortcutListener {
  let shortcuts: [ShortcutName, KeyShortcut][] = [];
  let hearing: Promise<void> | undefined;
  const held = new Set<string>();
  let heardAtMs = 0;

  function isPressed(shortcut: KeyShortcut, key: string): boolean {
    const areHeld = (...keys: string[]) => keys.some((name) => held.has(name));
    return (
      shortcut.keys.includes(key) &&
      // The panel writes the Windows and Command keys as Ctrl too.
      shortcut.ctrl === areHeld("Ctrl", "CtrlRight", "Meta", "MetaRight") &&
      shortcut.alt === areHeld("Alt", "AltRight") &&
      shortcut.shift === areHeld("Shift", "ShiftRight")
    );
  }

  function take(key: string, isDown: boolean): void {
    const nowMs = performance.now();
    if (nowMs - heardAtMs > FORGOTTEN_AFTER_MS) held.clear();
    heardAtMs = nowMs;
    if (!isDown) held.delete(key);
    // A key that is held down reports itself again and again.
    if (!isDown || held.has(key)) return;
    held.add(key);
    for (const [name, shortcut] of shortcuts) if (isPressed(shortcut, key)) onPress(name);
  }

  return {
    async listen(texts) {
      const results: ShortcutResults = {};
      shortcuts = [];
      for (const [name, text] of Object.entries(texts) as [ShortcutName, string][]) {
        const shortcut = readKeyShortcut(text);
        if (shortcut) shortcuts.push([name, shortcut]);
        else results[name] = { registered: false, code: "shortcuts.invalid" };
      }
      hearing ??= hearKeys(take);
      const registered = await hearing.then(
        () => ({ registered: true }),
        () => ({ registered: false, code: "shortcuts.unavailable" }),
      );
      for (const [name] of shortcuts) results[name] = registered;
      return results;
    },
  };
}
