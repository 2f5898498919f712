// What the operator does with a mirrored page, as the window over the game sends it: every field within its bounds.

import type { MirrorInput } from "../../../contract/feed";

type Fields = Record<string, unknown>;
/** Letters. Names of keys, such as "BrowserFavorites", and what somebody pastes. */
const LONGEST_KEY = 40;
const LONGEST_PASTE = 20_000;
/** Alt, Ctrl, the system's key and Shift have a bit each. */
const ALL_MODIFIERS = 0b1111;
/** Pixels, further than any desktop is wide. */
const FARTHEST = 20_000;

const number = (value: unknown, min: number, max: number) =>
  typeof value === "number" && Number.isFinite(value) ? Math.min(max, Math.max(min, value)) : 0;
const text = (value: unknown, longest = LONGEST_KEY) =>
  typeof value === "string" ? value.slice(0, longest) : "";
const placeAndKeys = ({ x, y, modifiers }: Fields) => ({
  x: number(x, 0, 1),
  y: number(y, 0, 1),
  modifiers: number(modifiers, 0, ALL_MODIFIERS),
});
const distance = (value: unknown) => number(value, -FARTHEST, FARTHEST);
const ACTIONS = ["press", "release", "move"] as const;

/** What a page says that the operator did; nothing when it is of no known kind. */
export function readMirrorInput(data: Fields): MirrorInput | undefined {
  const action = ACTIONS.find((known) => known === data.action);
  switch (data.kind) {
    case "mouse":
      return (
        action && {
          kind: "mouse",
          action,
          ...placeAndKeys(data),
          button: number(data.button, -1, 2),
          clicks: number(data.clicks, 0, 3),
        }
      );
    case "wheel":
      return { kind: "wheel", ...placeAndKeys(data), right: distance(data.right), down: distance(data.down) };
    case "key": {
      if (!action || action === "move") return undefined;
      const { modifiers } = placeAndKeys(data);
      const keyCode = number(data.keyCode, 0, 255);
      return { kind: "key", action, key: text(data.key), code: text(data.code), keyCode, modifiers };
    }
    case "paste":
      return { kind: "paste", text: text(data.text, LONGEST_PASTE) };
    case "drag":
      return { kind: "drag", right: distance(data.right), down: distance(data.down) };
    default:
      return undefined;
  }
}
