// Lines from several venues meet before they run on to their board, or they would cover the globe.

export type Spot = [x: number, y: number];

/** Beyond the foremost venue, so that no line leads back. */
const BEYOND = 16;

/**
 * Reads the first `count` points only, and writes into `out`. A point that comes or goes does so by its weight, from 0 to 1, or all lines
 * would jump with it.
 */
export function leaderJunction(
  points: readonly Readonly<Spot>[],
  count: number,
  target: Readonly<Spot>,
  out: Spot = [0, 0],
  weights?: ArrayLike<number>,
): Spot {
  const meet = (x: number, y: number) => {
    out[0] = x;
    out[1] = y;
    return out;
  };
  if (count === 0) return meet(...(target as Spot));
  if (count === 1) return meet(...(points[0] as Spot));
  let [x, y, sum, heaviest] = [0, 0, 0, 0];
  for (let i = 0; i < count; i++) {
    const weight = weights?.[i] ?? 1;
    x += points[i]![0] * weight;
    y += points[i]![1] * weight;
    sum += weight;
    heaviest = Math.max(heaviest, weight);
  }
  x /= sum;
  y /= sum;
  const length = Math.hypot(target[0] - x, target[1] - y);
  if (length < 1) return meet(...(target as Spot));
  const [alongX, alongY] = [(target[0] - x) / length, (target[1] - y) / length];
  let reach = 0;
  for (let i = 0; i < count; i++) {
    const ahead = (points[i]![0] - x) * alongX + (points[i]![1] - y) * alongY;
    reach = Math.max(reach, ahead * (weights?.[i] ?? 1));
  }
  // The last one that is left is where its line begins.
  reach = Math.min(reach + BEYOND * Math.min(1, sum - heaviest), length);
  return meet(x + alongX * reach, y + alongY * reach);
}
