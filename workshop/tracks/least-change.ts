// Brings several conditions about at once by changing many values a little.

interface Adjustable {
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
