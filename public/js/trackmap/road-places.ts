// Where the road lies on screen, so that no label seems to belong to a stretch that its car isn't on.

import type { OutlinePoint } from "../common/track-outline";
import type { Size } from "./label-places";

export interface RoadPlaces {
  /** Whether another stretch than the one around `pathPct` lies there. */
  isOther(pathPct: number, left: number, top: number, size: Size): boolean;
}

const SAMPLES = 400;
/** A car's own stretch reaches so many times as far as its label is long. */
const OWN = 1.6;

/** `halfWidth` is that of the road, in the pixels that `placeAt` gives. */
export function measureRoad(placeAt: (pathPct: number) => OutlinePoint, halfWidth: number): RoadPlaces {
  const points = Array.from({ length: SAMPLES }, (_, i) => placeAt(i / SAMPLES));
  const length = points.reduce((sum, { x, y }, i) => {
    const next = points[(i + 1) % SAMPLES]!;
    return sum + Math.hypot(next.x - x, next.y - y);
  }, 0);
  return {
    isOther(pathPct, left, top, { width, height }) {
      const own = (OWN * (width + halfWidth)) / length;
      return points.some(({ x, y }, i) => {
        if (x < left - halfWidth || x > left + width + halfWidth) return false;
        if (y < top - halfWidth || y > top + height + halfWidth) return false;
        const away = Math.abs(i / SAMPLES - pathPct);
        return Math.min(away, 1 - away) > own;
      });
    },
  };
}
