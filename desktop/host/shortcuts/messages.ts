// What the host and the process that listens for shortcuts say to each other.

import type { PcMoment } from "../pc-clock";
import type { CapturedButton, ShortcutName, ShortcutResults, ShortcutTexts } from "./shortcut";

export type ListenerKind = "keyboard" | "wheels";

export type ListenerRequest =
  { listen: ShortcutTexts } | { captureSince: PcMoment } | { cancelCapture: true };
export type ListenerAnswer = ShortcutResults | CapturedButton | undefined;

export type ToListener = { id: number; request: ListenerRequest };
/** `results`: a wheel was found, or is gone. */
export type FromListener =
  { id: number; answer: ListenerAnswer } | { pressed: ShortcutName } | { results: ShortcutResults };
