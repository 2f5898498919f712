// A keyboard shortcut as text, such as "Alt+Shift+F5". The host registers it under the same text.

// Modifiers alone, keys that the panel itself needs, and what accents and input methods report before their letter.
const NO_SHORTCUT: ReadonlySet<string> = new Set([
  "Control",
  "Alt",
  "Shift",
  "Meta",
  "AltGraph",
  "Enter",
  "Tab",
  "Dead",
  "Process",
  "Unidentified",
]);
const KEY_NAMES: Record<string, string> = {
  ArrowRight: "Right",
  ArrowLeft: "Left",
  ArrowUp: "Up",
  ArrowDown: "Down",
  " ": "Space",
  Escape: "Esc",
};

/** None when the press makes no shortcut. */
export function acceleratorFromKeyboardEvent(
  press: Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">,
): string | undefined {
  if (NO_SHORTCUT.has(press.key)) return undefined;
  const name = KEY_NAMES[press.key] ?? press.key;
  const key = name.length === 1 || /^f\d{1,2}$/i.test(name) ? name.toUpperCase() : name;
  return [(press.ctrlKey || press.metaKey) && "Ctrl", press.altKey && "Alt", press.shiftKey && "Shift", key]
    .filter(Boolean)
    .join("+");
}
