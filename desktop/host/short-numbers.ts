// The simulator's numbers have more digits than truth in them, and what is reckoned from them has as many again. They would be
// a fifth of each message, and more of what is kept for replays, since nothing packs as badly.

/** To a millionth: of a lap that is a few millimetres. */
export function shortNumber<Value>(value: Value): Value | number {
  return typeof value === "number" && !Number.isInteger(value) ? Math.round(value * 1e6) / 1e6 : value;
}

/** As JSON. */
export function shortText(value: unknown): string | undefined {
  return JSON.stringify(value, (_, inner) => shortNumber(inner));
}
