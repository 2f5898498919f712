// Lines from several venues meet before they run on to their board, or they would cover the globe.

export type Spot = [x: number, y: number];

/** Beyond the foremost venue, so that no line leads back. */
const BEYOND = 16;

/** Reads the first `count` points only, and writes into `out`. */
export function leaderJunction(
  points: readonly Readonly<Spot>[],
  count: number,
  target: Readonly<Spot>,
  out: Spot = [0, 0],
): Spot {
  const meet = (x: number, y: number) => {
    out[0] = x;
    out[1] = y;
    return out;
  };
  if (count === 0) return meet(...(target as Spot));
  if (count === 1) return meet(...(points[0] as Spot));
  let [x, y] = [0, 0];
  for (let i = 0; i < count; i++) {
    x += points[i]![0] / count;
    y += points[i]![1] / count;
  }
  const length = Math.hypot(target[0] - x, target[1] - y);
  if (length < 1) return meet(...(target as Spot));
  const [alongX, alongY] = [(target[0] - x) / length, (target[1] - y) / length];
  let reach = 0;
  for (let i = 0; i < count; i++) {
    reach = Math.max(reach, (points[i]![0] - x) * alongX + (points[i]![1] - y) * alongY);
  }
  reach = Math.min(reach + BEYOND, length);
  return meet(x + alongX * reach, y + alongY * reach);
}
