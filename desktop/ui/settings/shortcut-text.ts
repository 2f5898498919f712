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

type Press = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey"> & { code?: string };

/** None when the press makes no shortcut. */
export function acceleratorFromKeyboardEvent(press: Press): string | undefined {
  if (NO_SHORTCUT.has(press.key)) return undefined;
  // With Shift, and in France without, a digit's key writes a sign of which the host doesn't know where it lies.
  const [, digit] = /^Digit(\d)$/.exec(press.code ?? "") ?? [];
  const name = digit ?? KEY_NAMES[press.key] ?? press.key;
  const key = name.length === 1 || /^f\d{1,2}$/i.test(name) ? name.toUpperCase() : name;
  return [(press.ctrlKey || press.metaKey) && "Ctrl", press.altKey && "Alt", press.shiftKey && "Shift", key]
    .filter(Boolean)
    .join("+");
}

/**
 * The "/" of Brazilian keyboards, the "." of their number pad and the "*" of French ones. The host knows those signs from other keys, and
 * hears nothing of these.
 */
export const isSilentKey = ({ key, code }: Pick<KeyboardEvent, "key" | "code">) =>
  code === "IntlRo" || code === "NumpadComma" || (key === "*" && code === "Backslash");
