// Where on the lap somebody can be passed.

import { isCorner, sectionLengthM } from "./circuit";
import { type Lap, wrap } from "./lap";

interface PassingStraight {
  from: number;
  seconds: number;
  /** The side to which the corner at its end turns: 1 left, -1 right. */
  inside: number;
}

const PASSING_M = 430;
const LAPPING_M = 180;
/** On the shortest ovals no straight is so long, and they race there all the same: on those that come near the longest. */
const NEAR_LONGEST = 0.8;

export interface Straights {
  /** Long enough to pass a car of the same speed. */
  passing: readonly PassingStraight[];
  /** Long enough to get past somebody who lets it happen. */
  lapping: readonly PassingStraight[];
}

export function straightAt(
  lap: Lap,
  straights: readonly PassingStraight[],
  lapAt: number,
): PassingStraight | undefined {
  for (const straight of straights) {
    if (wrap(lapAt - straight.from, lap.seconds) < straight.seconds) return straight;
  }
  return undefined;
}

export function straightsOf(lap: Lap): Straights {
  const { secondsTo, lengthM: lapM, circuit } = lap;
  const { sections } = circuit;
  const found: (PassingStraight & { lengthM: number })[] = [];
  let atM = 0;
  sections.forEach((section, i) => {
    const first = sections[0]!;
    const before = sections[(i - 1 + sections.length) % sections.length]!;
    // The line lies within a straight, which therefore begins at the end of the list.
    const joined = i === sections.length - 1 && !isCorner(first) ? sectionLengthM(first) : 0;
    const lengthM = sectionLengthM(section) + joined;
    if (!isCorner(section) && isCorner(before)) {
      const corner = sections[(i + (joined ? 2 : 1)) % sections.length]!;
      const from = secondsTo(atM);
      const seconds = wrap(secondsTo((atM + lengthM) % lapM) - from, lap.seconds);
      found.push({ from, seconds, inside: isCorner(corner) && corner.turn < 0 ? 1 : -1, lengthM });
    }
    atM += sectionLengthM(section);
  });

  const longestM = Math.max(...found.map(({ lengthM }) => lengthM));
  const atLeast = (metres: number) =>
    found.filter(({ lengthM }) => lengthM >= Math.min(metres, NEAR_LONGEST * longestM));
  return { passing: atLeast(PASSING_M), lapping: atLeast(LAPPING_M) };
}
