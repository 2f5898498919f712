import { expect, test, vi } from "vitest";
import type { ShortcutResults, ShortcutTexts } from "./shortcut";
import { createShortcuts } from "./shortcuts";

function createListener() {
  const heard: ShortcutTexts[] = [];
  return {
    heard,
    async listen(texts: ShortcutTexts): Promise<ShortcutResults> {
      heard.push(texts);
      return Object.fromEntries(Object.keys(texts).map((name) => [name, { registered: true }]));
    },
    captureButton: async () => ({ ok: false as const }),
    cancelCapture: vi.fn(),
    stop() {},
  };
}

test("keys and wheel buttons each go to their own listener, once for each change", async () => {
  const [keyboard, wheels] = [createListener(), createListener()];
  const shortcuts = createShortcuts(keyboard, wheels);
  const stored = { nextShortcut: "F9", previousShortcut: "wheel:1/2/3/4" };
  const results = await Promise.all([shortcuts.register(stored), shortcuts.register({ ...stored })]);
  expect(results[1]).toEqual({ next: { registered: true }, previous: { registered: true } });
  expect([keyboard.heard, wheels.heard]).toEqual([[{ next: "F9" }], [{ previous: "wheel:1/2/3/4" }]]);
  expect(wheels.cancelCapture).toHaveBeenCalledTimes(1);
});

test("of two shortcuts that a settings file gives one key, the same one has it after every start", async () => {
  const keyboard = createListener();
  const shortcuts = createShortcuts(keyboard, createListener());
  await shortcuts.register({ nextShortcut: "", previousShortcut: "F9" });
  expect(await shortcuts.register({ nextShortcut: "F9", previousShortcut: "F9" })).toEqual({
    next: { registered: true },
    previous: { registered: false, code: "shortcuts.unavailable" },
  });
  expect(keyboard.heard.at(-1)).toEqual({ next: "F9" });
});
