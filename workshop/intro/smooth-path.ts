// Camera paths for the film. Some moments of a path are given to the last digit; between them it runs as a camera on rails
// would: neither its place nor its speed ever jumps.

import { clamp } from "../../public/js/scene/numbers";

export interface PathRow {
  /** Seconds; each row is later than the one before. */
  t: number;
  /** As many as in every other row. An angle counts on past a whole turn, or the path would run back. */
  values: readonly number[];
  /** Change a second. Zeros let the camera rest here. The path finds its own speed where none is given. */
  speed?: readonly number[];
}

export type Path = (t: number) => number[];

/** Stands still before its first row and after its last one. */
export function smoothPath(rows: readonly PathRow[]): Path {
  const times = rows.map(({ t }) => t);
  if (times.some((t, i) => i > 0 && t <= times[i - 1]!)) throw new Error(`Rows out of order: ${times}`);
  const channels = rows[0]!.values.map((_, channel) => {
    const places = rows.map(({ values }) => values[channel]!);
    return { places, speeds: speedsAt(times, places, (row) => rows[row]!.speed?.[channel]) };
  });
  return (moment) => {
    const t = clamp(moment, times[0], times.at(-1));
    const from = clamp(
      times.findLastIndex((at) => at <= t),
      0,
      times.length - 2,
    );
    return channels.map(({ places, speeds }) => {
      const length = times[from + 1]! - times[from]!;
      const share = (t - times[from]!) / length;
      return hermite(
        share,
        places[from]!,
        places[from + 1]!,
        speeds[from]! * length,
        speeds[from + 1]! * length,
      );
    });
  };
}

/** The path as rows for a data file, from its start, `rate` of them a second. */
export function sampleRows(path: Path, count: number, rate: number): { t: number; values: number[] }[] {
  return Array.from({ length: count }, (_, i) => ({ t: i / rate, values: path(i / rate) }));
}

/**
 * The speeds with which not even the acceleration jumps. They follow from one another, so they are found together: each row of
 * the equations knows its neighbours only.
 */
function speedsAt(
  times: readonly number[],
  places: readonly number[],
  given: (row: number) => number | undefined,
): number[] {
  const last = times.length - 1;
  const slope = (row: number) => (places[row + 1]! - places[row]!) / (times[row + 1]! - times[row]!);
  const near = (row: number) => 1 / (times[row + 1]! - times[row]!);
  const above: number[] = [];
  const speeds: number[] = [];
  for (let row = 0; row <= last; row++) {
    const fixed = given(row);
    const before = fixed === undefined && row > 0 ? near(row - 1) : 0;
    const after = fixed === undefined && row < last ? near(row) : 0;
    const own = fixed === undefined ? 2 * (before + after) : 1;
    const sum =
      fixed ?? 3 * ((row > 0 ? slope(row - 1) * before : 0) + (row < last ? slope(row) * after : 0));
    const rest = own - before * (above[row - 1] ?? 0);
    above.push(after / rest);
    speeds.push((sum - before * (speeds[row - 1] ?? 0)) / rest);
  }
  for (let row = last - 1; row >= 0; row--) speeds[row]! -= above[row]! * speeds[row + 1]!;

  // Rows at uneven distances would make a path swing back between them, though they all lead the same way.
  return speeds.map((speed, row) => {
    if (given(row) !== undefined || row === 0 || row === last) return speed;
    const [into, out] = [slope(row - 1), slope(row)];
    if (into * out <= 0) return speed;
    const most = 3 * Math.min(Math.abs(into), Math.abs(out));
    return Math.sign(into) * clamp(speed * Math.sign(into), 0, most);
  });
}

function hermite(share: number, from: number, to: number, speedFrom: number, speedTo: number): number {
  const rest = 1 - share;
  return (
    rest * rest * ((1 + 2 * share) * from + share * speedFrom) +
    share * share * ((1 + 2 * rest) * to - rest * speedTo)
  );
}
