import { expect, test, vi } from "vitest";
import { createKeyListener } from "./key-listener";
import type { ShortcutName } from "./shortcut";

async function listenTo(next: string, isAllowed = true) {
  const pressed: ShortcutName[] = [];
  let onKey: (key: string, isDown: boolean) => void = () => {};
  const hearKeys = async (listener: typeof onKey) => {
    if (!isAllowed) throw new Error("no desktop");
    onKey = listener;
  };
  const { next: result } = await createKeyListener(hearKeys, (name) => pressed.push(name)).listen({ next });
  /** "Ctrl A" goes down key by key and up again. */
  const press = (keys: string) => {
    for (const key of keys.split(" ")) onKey(key, true);
    for (const key of keys.split(" ").reverse()) onKey(key, false);
  };
  return { result, press, pressed, key: (key: string, isDown: boolean) => onKey(key, isDown) };
}

test.each([
  ["F9", "F9", 1],
  ["F9", "Shift F9", 0],
  ["Ctrl+Alt+Shift+K", "ShiftRight AltRight CtrlRight K", 1],
  ["Ctrl+K", "Meta K", 1],
  ["Ctrl+K", "K", 0],
  ["7", "Numpad7", 1],
  ["Ctrl++", "Ctrl NumpadAdd", 1],
  ["Ctrl++", "Ctrl Equal", 1],
  ["/", "Slash", 1],
  ["Shift+*", "Shift Equal", 1],
  ["*", "Equal", 0],
  ["Esc", "Escape", 1],
  ["Shift+Left", "Shift ArrowLeft", 1],
])("%s, when somebody presses %s", async (text, keys, times) => {
  const { result, press, pressed } = await listenTo(text);
  press(keys);
  expect(result).toEqual({ registered: true });
  expect(pressed).toHaveLength(times);
});

test("a key that is held down is one press", async () => {
  const { key, press, pressed } = await listenTo("F9");
  for (let repeats = 0; repeats < 5; repeats++) key("F9", true);
  expect(pressed).toEqual(["next"]);
  key("F9", false);
  press("F9");
  expect(pressed).toEqual(["next", "next"]);
});

test("a key whose release the lock screen swallowed is not held for ever", async () => {
  vi.useFakeTimers();
  const { key, press, pressed } = await listenTo("F9");
  for (const name of ["Meta", "L"]) key(name, true);
  vi.advanceTimersByTime(60_000);
  press("F9");
  expect(pressed).toEqual(["next"]);
  vi.useRealTimers();
});

// "Ç" and "!" are other keys on other keyboards.
test.each(["Ctrl+Ç", "Shift+!", "Ctrl+", "F25", "constructor"])("%s is refused", async (text) => {
  expect((await listenTo(text)).result).toEqual({ registered: false, code: "shortcuts.invalid" });
});

test("where nobody may listen to keys, the shortcut is not available", async () => {
  expect((await listenTo("F9", false)).result).toEqual({ registered: false, code: "shortcuts.unavailable" });
});
