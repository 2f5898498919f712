// What stands where in the rows of a race. Each version of Tarvel may have other columns, so a race is kept with the layout of its rows,
// and whoever takes it up later brings them into his own.

import { createHash } from "node:crypto";
import { MAX_CARS } from "../../../contract/telemetry";

export interface RowLayout {
  id: string;
  /** Each with its rule, such as "SessionTime=10000". */
  moment: readonly string[];
  /** After those of the moment, and once for each car. */
  cars: readonly string[];
}

/** Of a value that nobody knew. */
export const MISSING = -(2 ** 31);

export function layoutOf(moment: readonly string[], cars: readonly string[]): RowLayout {
  const id = createHash("sha256")
    .update(JSON.stringify([moment, cars]))
    .digest("hex")
    .slice(0, 8);
  return { id, moment, cars };
}

interface Column {
  at: number;
  width: number;
  rule: string;
}

function columnsIn({ moment, cars }: RowLayout): Map<string, Column> {
  const place = (name: string, at: number, width: number): [string, Column] => {
    const [key = "", rule = ""] = name.split("=");
    return [key, { at, width, rule }];
  };
  return new Map([
    ...moment.map((name, at) => place(name, at, 1)),
    ...cars.map((name, at) => place(name, moment.length + at * MAX_CARS, MAX_CARS)),
  ]);
}

/** Brings rows from one layout into another. What the first one doesn't have is missing there. */
export function rowsBetween(from: RowLayout, to: RowLayout): (row: Int32Array) => Int32Array {
  const known = columnsIn(from);
  const columns = [...columnsIn(to)].map(([key, column]) => ({ ...column, known: known.get(key) }));
  const length = to.moment.length + to.cars.length * MAX_CARS;
  return (row) => {
    const next = new Int32Array(length);
    for (const { at, width, rule, known } of columns) {
      const steps = Number(rule) / Number(known?.rule);
      const isSame = known?.rule === rule;
      for (let place = 0; place < width; place++) {
        const value = known ? row[known.at + place]! : MISSING;
        if (isSame) next[at + place] = value;
        else if (rule !== "bits") next[at + place] = value === MISSING || !steps ? MISSING : value * steps;
      }
    }
    return next;
  };
}
