/** The place of the newest entry that is not later than `time`, in a list that rises with time; -1 before them all. */
export function newestUntil<Entry>(
  entries: readonly Entry[],
  time: number,
  timeOf: (entry: Entry) => number,
): number {
  let low = 0;
  let high = entries.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (timeOf(entries[middle] as Entry) <= time) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** The entries that count between two moments, the one that began before them as well. */
export function stretchOf<Entry>(
  entries: readonly Entry[],
  from: number,
  until: number,
  timeOf: (entry: Entry) => number,
): readonly Entry[] {
  return entries.slice(
    Math.max(0, newestUntil(entries, from, timeOf)),
    newestUntil(entries, until, timeOf) + 1,
  );
}
