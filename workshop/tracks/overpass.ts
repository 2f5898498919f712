// Where a lap passes over itself: one of its two roads there lies on a bridge, and landmarks tell which.
import type { Surrounding } from "./description";
import { type CircuitShape, pointAt } from "./shape";

/** From the middle of the bridge to either road. */
const AT_BRIDGE_M = 8;
/** Sine of the angle between a bridge and the road on it. */
const ALONG = 0.2;

/** As a share of the lap; nothing where it doesn't cross itself, or does so on the ground. */
export function overpassOf(shape: CircuitShape, around: readonly Surrounding[]): number | undefined {
  for (const { group, places } of around) {
    if (group !== "bridge" || places.length !== 2) continue;
    const [from, to] = places.map((place) => pointAt(shape, place));
    const middle = { x: (from!.x + to!.x) / 2, y: (from!.y + to!.y) / 2 };
    const direction = Math.atan2(to!.y - from!.y, to!.x - from!.x);
    const roads = shape.line.flatMap(({ x, y, heading }, i) => {
      const awayM = Math.hypot(x - middle.x, y - middle.y);
      const isOnBridge = Math.abs(Math.sin(heading - direction)) < ALONG;
      return awayM < AT_BRIDGE_M ? [{ share: i / shape.line.length, awayM, isOnBridge }] : [];
    });
    const [nearest] = roads.filter((road) => road.isOnBridge).sort((one, other) => one.awayM - other.awayM);
    if (nearest && roads.some((road) => !road.isOnBridge)) return nearest.share;
  }
  return undefined;
}
