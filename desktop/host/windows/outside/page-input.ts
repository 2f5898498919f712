// Hands the operator's mouse and keyboard on to a page that no window shows.

import type { MirrorInput } from "../../../../contract/feed";

export type PageInput = Exclude<MirrorInput, { kind: "drag" }>;
interface DevToolsCommand {
  method: string;
  parameters: Record<string, unknown>;
}

const BUTTONS = ["left", "middle", "right"];
const MOUSE_TYPES = { move: "mouseMoved", press: "mousePressed", release: "mouseReleased" };
const ALT = 1;
const CONTROL_OR_SYSTEM = 2 + 4;

export function inputCommand(input: PageInput, page: { width: number; height: number }): DevToolsCommand {
  if (input.kind === "paste") return { method: "Input.insertText", parameters: { text: input.text } };
  const { modifiers } = input;
  if (input.kind === "key") {
    const { action, key, code, keyCode } = input;
    const typed = key === "Enter" ? "\r" : key;
    // AltGr, which many keyboards need for "@", counts as Ctrl and Alt.
    const isCommand = (modifiers & CONTROL_OR_SYSTEM) !== 0 && (modifiers & ALT) === 0;
    const isTyped = action === "press" && typed.length === 1 && !isCommand;
    const type = action === "release" ? "keyUp" : isTyped ? "keyDown" : "rawKeyDown";
    const parameters = { type, key, code, modifiers, windowsVirtualKeyCode: keyCode };
    return {
      method: "Input.dispatchKeyEvent",
      parameters: isTyped ? { ...parameters, text: typed } : parameters,
    };
  }
  const place = { x: input.x * page.width, y: input.y * page.height, modifiers };
  const parameters =
    input.kind === "wheel"
      ? { ...place, type: "mouseWheel", deltaX: input.right, deltaY: input.down }
      : {
          ...place,
          type: MOUSE_TYPES[input.action],
          button: BUTTONS[input.button] ?? "none",
          clickCount: input.clicks,
        };
  return { method: "Input.dispatchMouseEvent", parameters };
}
