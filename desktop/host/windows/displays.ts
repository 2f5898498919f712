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
