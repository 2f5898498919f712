import { expect, test } from "vitest";
import { acceleratorFromKeyboardEvent } from "./shortcut-text";

test.each([
  ["F5", ["alt", "shift"], "Alt+Shift+F5"],
  ["f9", ["ctrl"], "Ctrl+F9"],
  ["a", [], "A"],
  ["A", ["shift"], "Shift+A"],
  ["k", ["meta"], "Ctrl+K"],
  [" ", [], "Space"],
  ["Escape", [], "Esc"],
  ["ArrowLeft", ["ctrl"], "Ctrl+Left"],
  ["PageUp", [], "PageUp"],
  ["Shift", ["shift"], undefined],
  ["Enter", ["ctrl"], undefined],
  ["Dead", ["shift"], undefined],
])("%s with %j makes %s", (key, held, text) => {
  const holds = (name: string) => held.includes(name as never);
  const press = {
    key,
    ctrlKey: holds("ctrl"),
    altKey: holds("alt"),
    shiftKey: holds("shift"),
    metaKey: holds("meta"),
  };
  expect(acceleratorFromKeyboardEvent(press)).toBe(text);
});
