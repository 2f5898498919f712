// Finds the line on which a cut-out's tyres stand, as the podium does to lay a floor under any car's picture.

import type { Pixels } from "../../desktop/host/cars/png";

/** Rows a column. Outside of these the podium's camera and the car's would disagree. */
export const SLOPES = [0.4057, 0.4422] as const;
const OPAQUE = 240;

type Point = readonly [column: number, row: number];

/** Of the near side's tyres; nothing if the picture has no such line. */
export function groundSlope({ data, width, height }: Pixels): number | undefined {
  const lowest: Point[] = [];
  for (let x = 0; x < width; x++) {
    let y = height - 1;
    while (y >= 0 && data[(y * width + x) * 4 + 3]! < OPAQUE) y--;
    if (y >= 0) lowest.push([x, y]);
  }
  const left = lowest[0]?.[0] ?? 0;
  const length = (lowest.at(-1)?.[0] ?? 0) - left;
  const hull = underside(lowest);
  let longest = 0;
  let slope: number | undefined;
  for (const [i, front] of hull.entries()) {
    const rear = hull[i - 1];
    if (!rear) continue;
    const span = front[0] - rear[0];
    const isTyreToTyre =
      span >= 0.3 * length &&
      front[1] >= rear[1] &&
      rear[0] < left + 0.5 * length &&
      front[0] > left + 0.45 * length &&
      front[0] < left + 0.92 * length;
    if (!isTyreToTyre || span <= longest) continue;
    longest = span;
    slope = (front[1] - rear[1]) / span;
  }
  return slope;
}

/** The corners of a line stretched under the points. */
function underside(points: readonly Point[]): Point[] {
  const hull: Point[] = [];
  for (const point of points) {
    while (hull.length > 1 && !turnsUp(hull.at(-2)!, hull.at(-1)!, point)) hull.pop();
    hull.push(point);
  }
  return hull;
}

function turnsUp(a: Point, b: Point, c: Point): boolean {
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]) < 0;
}
