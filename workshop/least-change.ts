// Brings several conditions about at once by changing many values a little.

export interface Adjustable {
  value: number;
  /** How far the value may move compared with the others. */
  give: number;
}

/**
 * The values nearest to the given ones for which `missedBy` answers with nothing but zeros, or undefined when there are
 * none in reach. It is asked again and again, since each answer holds only near the values it was given for.
 */
export function leastChange(
  adjustables: readonly Adjustable[],
  missedBy: (values: readonly number[]) => number[],
  tolerance: number,
): number[] | undefined {
  const nudge = 0.01;
  let values = adjustables.map(({ value }) => value);
  for (let round = 0; round < 20; round++) {
    const missed = missedBy(values);
    if (missed.every((part) => Math.abs(part) <= tolerance)) return values;
    const slopes = values.map((value, i) =>
      missedBy(values.with(i, value + nudge)).map((part, k) => (part - missed[k]!) / nudge),
    );
    const changes = values.map((value, i) => value - adjustables[i]!.value);
    const wanted = missed.map((part, k) => sum(slopes, (slope, i) => slope[k]! * changes[i]!) - part);
    const shared = missed.map((_, a) =>
      missed.map((_, b) => sum(slopes, (slope, i) => slope[a]! * slope[b]! * adjustables[i]!.give ** 2)),
    );
    const pulls = solved(shared, wanted);
    values = adjustables.map(
      ({ value, give }, i) => value + give ** 2 * sum(pulls, (pull, k) => pull * slopes[i]![k]!),
    );
  }
  return undefined;
}

/**
 * The values for which the squares of all that `missedBy` answers, and of the changes themselves, add up to the least. A
 * change by a value's whole give weighs as much as `changeWeight` of what is missed.
 */
export function leastSquares(
  adjustables: readonly Adjustable[],
  missedBy: (values: readonly number[]) => number[],
  changeWeight: number,
): number[] {
  // All values are counted in gives, so that metres and degrees compare.
  const valuesOf = (changes: readonly number[]) =>
    adjustables.map(({ value, give }, i) => value + give * changes[i]!);
  const allMissed = (changes: readonly number[]) => [
    ...missedBy(valuesOf(changes)),
    ...changes.map((change) => change * changeWeight),
  ];
  const nudge = 0.001;
  let changes = adjustables.map(() => 0);
  let missed = allMissed(changes);
  let caution = 0.01;
  for (let round = 0; round < 60; round++) {
    const slopes = changes.map((change, i) =>
      allMissed(changes.with(i, change + nudge)).map((part, k) => (part - missed[k]!) / nudge),
    );
    const shared = slopes.map((a) => slopes.map((b) => sum(a, (part, k) => part * b[k]!)));
    const pull = slopes.map((slope) => -sum(slope, (part, k) => part * missed[k]!));
    const before = squares(missed);
    while (caution < 1e6) {
      const step = solved(
        shared.map((row, i) => row.with(i, row[i]! * (1 + caution) + 1e-9)),
        pull,
      );
      const tried = changes.map((change, i) => change + step[i]!);
      const stillMissed = allMissed(tried);
      if (squares(stillMissed) < before) {
        [changes, missed] = [tried, stillMissed];
        caution /= 5;
        break;
      }
      caution *= 4;
    }
    if (squares(missed) > before * 0.9999) break;
  }
  return valuesOf(changes);
}

function squares(parts: readonly number[]): number {
  return sum(parts, (part) => part * part);
}

/** The x for which each row of the matrix, multiplied by it, gives the value on the right. */
function solved(matrix: readonly (readonly number[])[], right: readonly number[]): number[] {
  const rows = matrix.map((row, i) => [...row, right[i]!]);
  for (let i = 0; i < rows.length; i++) {
    const pivot = rows.slice(i).reduce((a, b) => (Math.abs(b[i]!) > Math.abs(a[i]!) ? b : a));
    rows.splice(rows.indexOf(pivot), 1);
    rows.splice(i, 0, pivot);
    for (const [k, row] of rows.entries()) {
      const factor = row[i]! / pivot[i]!;
      if (k !== i) rows[k] = row.map((value, column) => value - factor * pivot[column]!);
    }
  }
  return rows.map((row, i) => row.at(-1)! / row[i]!);
}

function sum<Item>(items: readonly Item[], partOf: (item: Item, i: number) => number): number {
  return items.reduce((total, item, i) => total + partOf(item, i), 0);
}
