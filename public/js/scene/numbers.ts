// Sums that every moving picture needs.

export function clamp(value: number, low = 0, high = 1): number {
  return Math.max(low, Math.min(high, value));
}

export function mix(from: number, to: number, share: number): number {
  return from + (to - from) * share;
}

/** From 0 to 1 between the edges, which may also stand in falling order. */
export function smoothstep(from: number, to: number, value: number): number {
  const share = clamp((value - from) / (to - from));
  return share * share * (3 - 2 * share);
}

/** Fast start, soft landing. */
export function easeOut(share: number): number {
  return 1 - (1 - clamp(share)) ** 3;
}

/** The same direction, from minus half a turn to half a turn. */
export function wrapAngle(angle: number): number {
  return Math.atan2(Math.sin(angle), Math.cos(angle));
}

/** What remains of `value` after whole rounds, never negative. */
export function wrap(value: number, round: number): number {
  const rest = value % round;
  return rest < 0 ? rest + round : rest;
}

/** Numbers from 0 to below 1, the same ones for the same seed: scenery that is made up must not change between two pages. */
export function rng(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
