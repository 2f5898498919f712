// What happens to whom in the race, whatever else the race brings.

import { SESSION_FLAG_BITS as FLAG } from "../../../../contract/telemetry";
import { type Circuit, isCorner, LAP_LENGTH_M, sectionLengthM } from "./circuit";
import type { Entry } from "./entries";
import type { Mishap, Phase } from "./field";
import type { Lap } from "./lap";
import { randomFrom } from "./random";
import { lapInRaceOf, RACE } from "./session";

export interface Story extends Mishap {
  carIdx: number;
  lap: number;
  /** Metres from the line. */
  atM: number;
  /** Marshals wave yellow for so long. */
  yellowS?: number;
  /** The pace car comes out when they have. */
  bringsCaution?: boolean;
  flag?: number;
  /** The flag stays until the car has stood in its stall for so long. */
  servedInS?: number;
}

const SPIN: readonly Phase[] = [
  { seconds: 2, rate: 0.25 },
  { seconds: 5, rate: 0.02 },
  { seconds: 4, rate: 0.5 },
];
const EXCURSION: readonly Phase[] = [
  { seconds: 4, rate: 0.55, offTrack: true },
  { seconds: 3, rate: 0.6, offTrack: true },
  { seconds: 1, rate: 0.8 },
];
const CONTACT: readonly Phase[] = [
  { seconds: 3, rate: 0.3 },
  { seconds: 2, rate: 0.15, offTrack: true },
  { seconds: 300, rate: 0.8 },
];
const BREAKDOWN: readonly Phase[] = [
  { seconds: 9, rate: 0.45 },
  { seconds: 45, rate: 0, offTrack: true },
];
const LIFT: readonly Phase[] = [{ seconds: 6, rate: 0.82 }];
const RUN_WIDE: readonly Phase[] = [{ seconds: 1.5, rate: 0.78, offTrack: true }];
const LOCKED_WHEEL: readonly Phase[] = [{ seconds: 1.5, rate: 0.82 }];

/** In a race of the usual length, on the usual circuit. */
const EVENTS: readonly Story[] = [
  { carIdx: 9, lap: 4, atM: 1400, phases: LIFT, points: 1, flag: FLAG.furled },
  { carIdx: 7, lap: 6, atM: 3640, phases: EXCURSION, points: 1 },
  { carIdx: 23, lap: 8, atM: 2100, phases: SPIN, points: 2, yellowS: 24 },
  {
    carIdx: 14,
    lap: 13,
    atM: 2890,
    phases: BREAKDOWN,
    points: 4,
    yellowS: 22,
    bringsCaution: true,
    retires: true,
  },
  { carIdx: 20, lap: 18, atM: 700, phases: LIFT, points: 1, flag: FLAG.furled },
  {
    carIdx: 12,
    lap: 20,
    atM: 3090,
    phases: CONTACT,
    points: 4,
    yellowS: 14,
    flag: FLAG.repair,
    servedInS: 40,
  },
  { carIdx: 11, lap: 23, atM: 420, phases: [], points: 0, flag: FLAG.black, servedInS: 6 },
  { carIdx: 26, lap: 25, atM: 3880, phases: SPIN, points: 2, yellowS: 20 },
  { carIdx: 16, lap: 27, atM: 450, phases: EXCURSION, points: 1 },
];

/** Small slips besides, about one in twenty laps, so that no fight is decided by speed alone. */
export function storyOf(lap: Lap, laps: number, entries: readonly Entry[]): Story[] {
  const random = randomFrom(1303);
  const corners = cornerExits(lap.circuit);
  const events = EVENTS.map((event) => ({ ...event, atM: (event.atM * lap.lengthM) / LAP_LENGTH_M }));
  const slips: Story[] = [];
  for (const { carIdx } of entries) {
    for (let lap = 2 + Math.floor(random() * 20); lap < RACE.laps; lap += 8 + Math.floor(random() * 24)) {
      const isWide = random() < 0.4;
      const atM = corners[Math.floor(random() * corners.length)]!;
      slips.push({ carIdx, lap, atM, phases: isWide ? RUN_WIDE : LOCKED_WHEEL, points: isWide ? 1 : 0 });
    }
  }
  return [...events, ...slips].map((event) => ({ ...event, lap: lapInRaceOf(laps, event.lap) }));
}

function cornerExits({ sections }: Circuit): number[] {
  let atM = 0;
  return sections.flatMap((section, i) => {
    atM += sectionLengthM(section);
    const next = sections[i + 1];
    return isCorner(section) && next && !isCorner(next) ? [atM] : [];
  });
}
