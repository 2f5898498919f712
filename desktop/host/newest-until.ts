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
