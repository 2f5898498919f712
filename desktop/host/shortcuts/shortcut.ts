// The two shortcuts that the operator may set, and what whoever listens for them answers.

import type { HostAnswer, ShortcutResult } from "../../../contract/bridge";

export type ShortcutName = "next" | "previous";
/** Texts as the configuration stores them. */
export type ShortcutTexts = Partial<Record<ShortcutName, string>>;
export type ShortcutResults = Partial<Record<ShortcutName, ShortcutResult>>;
export type CapturedButton = HostAnswer<{ shortcut: string; label: string }>;

/** Listens to the keyboard, or to steering wheels. */
export interface ShortcutListener {
  /** In place of all shortcuts before. */
  listen(shortcuts: ShortcutTexts): Promise<ShortcutResults>;
}

export interface WheelListener extends ShortcutListener {
  /** The operator has been asked to hold still: just now, or as long ago. */
  captureButton(forMs?: number): Promise<CapturedButton>;
  cancelCapture(): void;
}
