// The monitors of this PC, and where windows go whose own monitor is unplugged.

import type { DisplayInfo } from "../../../contract/bridge";

/** A monitor as the window library lists it, in real pixels. */
export interface Monitor {
  name?: string;
  size: { width: number; height: number };
  position: { x: number; y: number };
  scaleFactor?: number;
}

/**
 * The system numbers and places monitors anew whenever one is unplugged, but each keeps its path, or else its name. Two of the
 * same name are told apart by which stands further left.
 */
export function displaysOf(
  monitors: readonly Monitor[],
  primary: Monitor | null,
  pathOf: (name: string) => string | undefined = () => undefined,
): DisplayInfo[] {
  const inPlace = [...monitors].sort(
    (one, other) => one.position.x - other.position.x || one.position.y - other.position.y,
  );
  return inPlace.map((monitor, index) => {
    const { name = "", size, position } = monitor;
    const twinsBefore = inPlace.slice(0, index).filter((other) => (other.name ?? "") === name).length;
    const key = pathOf(name) ?? `${name || "monitor"}${twinsBefore > 0 ? ` ${twinsBefore + 1}` : ""}`;
    return {
      id: key,
      key,
      primary: primary ? isSamePlace(monitor, primary) : index === 0,
      // Windows calls them \\.\DISPLAY1, which says less than the panel's own numbers.
      label: name.startsWith("\\\\.\\") ? "" : name,
      bounds: { ...position, ...size },
    };
  });
}

const isSamePlace = (one: Monitor, other: Monitor) =>
  one.position.x === other.position.x && one.position.y === other.position.y;

/**
 * Where a window stands while its own monitor is unplugged: whole on the nearest one. Once most of it lies on some monitor it stays where
 * the operator has put it, also across an edge.
 */
export function onSomeDisplay(
  window: DisplayInfo["bounds"],
  displays: readonly DisplayInfo[],
): DisplayInfo["bounds"] {
  const middle = { x: window.x + window.width / 2, y: window.y + window.height / 2 };
  const places = displays.map(({ bounds }) => ({
    x: within(window.x, bounds.x, bounds.x + bounds.width - window.width),
    y: within(window.y, bounds.y, bounds.y + bounds.height - window.height),
    awayBy: Math.hypot(
      middle.x - within(middle.x, bounds.x, bounds.x + bounds.width),
      middle.y - within(middle.y, bounds.y, bounds.y + bounds.height),
    ),
  }));
  const [nearest] = places.sort((one, other) => one.awayBy - other.awayBy);
  if (!nearest || nearest.awayBy === 0) return window;
  return { ...window, x: nearest.x, y: nearest.y };
}

/** A window that is too large begins at the monitor's own corner. */
const within = (value: number, min: number, max: number) => Math.max(min, Math.min(value, max));
