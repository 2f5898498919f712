// Repairs the corner numbers of a circuit drawing, where "11" may stand as two digits, and turn 1 as a second "11".
import type { CornerMark } from "../../contract/track";
import { circularIndexDistance } from "./corner-logic";

export const SPLIT_DIGIT_MAX_X_DISTANCE = 40;
export const SPLIT_DIGIT_MAX_Y_DISTANCE = 20;

/** The entries come from a file, and any part of them may be missing or of another kind. */
export function normalizeCornerNumberLabels(entries: unknown): CornerMark[] {
  if (!Array.isArray(entries)) return [];
  const marks: CornerMark[] = entries.map((entry) => ({ ...entry }));
  const wereElevens = marks.filter((mark) => labelOf(mark) === "11");
  const ones = marks.filter((mark) => labelOf(mark) === "1");
  const pair = splitPair(ones);
  if (pair) {
    const [first, second] = pair;
    const eleven = { ...first, x: (first.x + second.x) / 2, y: (first.y + second.y) / 2, label: "11" };
    marks[marks.indexOf(first)] = eleven;
    marks.splice(marks.indexOf(second), 1);
    if (ones.length === 2 && wereElevens.length > 0) turnOneCandidate(marks, wereElevens).label = "1";
  } else if (ones.length === 0 && wereElevens.length === 2) turnOneCandidate(marks, wereElevens).label = "1";
  return marks;
}

function splitPair(ones: readonly CornerMark[]): [CornerMark, CornerMark] | undefined {
  let closest: [CornerMark, CornerMark] | undefined;
  let closestDistance = Number.POSITIVE_INFINITY;
  for (const [i, first] of ones.entries()) {
    for (const second of ones.slice(i + 1)) {
      // Anything but two numbers gives no distance, and so no pair.
      const apartX = distance(first.x, second.x);
      const apartY = distance(first.y, second.y);
      const isPair = apartX <= SPLIT_DIGIT_MAX_X_DISTANCE && apartY <= SPLIT_DIGIT_MAX_Y_DISTANCE;
      if (isPair && Math.hypot(apartX, apartY) < closestDistance) {
        closest = [first, second];
        closestDistance = Math.hypot(apartX, apartY);
      }
    }
  }
  return closest;
}

/** Turn 1 stands in the list beside turn 2. */
function turnOneCandidate(marks: readonly CornerMark[], candidates: readonly CornerMark[]): CornerMark {
  const twos = marks.flatMap((mark, i) => (labelOf(mark) === "2" ? [i] : []));
  if (twos.length === 0) return candidates.at(-1)!;
  const fromTwo = (mark: CornerMark) =>
    Math.min(...twos.map((two) => circularIndexDistance(marks.indexOf(mark), two, marks.length)));
  return candidates.reduce((best, mark) => (fromTwo(mark) < fromTwo(best) ? mark : best));
}

function distance(a: unknown, b: unknown): number {
  const areNumbers = Number.isFinite(a) && Number.isFinite(b);
  return areNumbers ? Math.abs((a as number) - (b as number)) : Number.NaN;
}

function labelOf({ label }: CornerMark): string {
  return String(label ?? "").trim();
}
