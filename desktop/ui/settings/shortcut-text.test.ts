import { expect, test } from "vitest";
import { acceleratorFromKeyboardEvent, isSilentKey } from "./shortcut-text";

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

const NOT_HELD = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false };

// Signs of the key above them, which is a digit's in one country or another.
test.each([
  ["the / of a German keyboard", { key: "/", code: "Digit7", shiftKey: true }, "Shift+7"],
  ["the * of an American or Brazilian one", { key: "*", code: "Digit8", shiftKey: true }, "Shift+8"],
  ["the 1 of a French one", { key: "&", code: "Digit1" }, "1"],
  ["the / of an American one", { key: "/", code: "Slash" }, "/"],
  ["the * of a German one", { key: "*", code: "BracketRight", shiftKey: true }, "Shift+*"],
  ["the / of the number pad", { key: "/", code: "NumpadDivide" }, "/"],
  ["the / of a Brazilian one", { key: "/", code: "IntlRo" }, "silent"],
])("%s", (_, press, text) => {
  const heard = isSilentKey(press) ? "silent" : acceleratorFromKeyboardEvent({ ...NOT_HELD, ...press });
  expect(heard).toBe(text);
});
