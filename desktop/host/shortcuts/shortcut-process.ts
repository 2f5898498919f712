// The process that listens to the keyboard or to steering wheels.

import { secondsSince } from "../pc-clock";
import { findWheels, hearKeys } from "./devices";
import { createKeyListener } from "./key-listener";
import type { FromListener, ListenerAnswer, ListenerKind, ListenerRequest, ToListener } from "./messages";
import type { ShortcutListener, ShortcutName, WheelListener } from "./shortcut";
import { createWheelListener } from "./wheel-listener";

const tell = (message: FromListener) => process.send?.(message);
const onPress = (pressed: ShortcutName) => tell({ pressed });

const kind = process.argv[2] as ListenerKind;
const listener: ShortcutListener & Partial<WheelListener> =
  kind === "keyboard"
    ? createKeyListener(hearKeys, onPress)
    : createWheelListener(findWheels, onPress, (results) => tell({ results }));

process.on("message", async ({ id, request }: ToListener) => tell({ id, answer: await answer(request) }));
// Ctrl+C reaches every process of the terminal. The host decides when this one goes.
process.on("SIGINT", () => {});
process.on("disconnect", () => process.exit(0));

async function answer(request: ListenerRequest): Promise<ListenerAnswer> {
  if ("listen" in request) return listener.listen(request.listen);
  if ("captureSince" in request) return listener.captureButton?.(secondsSince(request.captureSince) * 1000);
  listener.cancelCapture?.();
  return undefined;
}
