// A test drive: the operator alone on the circuit, with no end, and in no event that has a number.

import { PLAYER_CAR_IDX } from "./entries";
import { PRACTICE, type SessionRecord, TEST_DRIVE } from "./session";
import type { Weekend } from "./weekend";

/** He drives as in the practice of this weekend. */
export function testDriveOf(weekend: Weekend): Weekend {
  const practice = weekend.session(PRACTICE.num);
  const isHis = ({ carIdx }: { carIdx: number }) => carIdx === PLAYER_CAR_IDX;
  const entries = practice.entries
    .filter(isHis)
    .map((entry) => ({ ...entry, carClass: { ...entry.carClass, id: 0, shortName: "" } }));
  const { seconds: _, ...endless } = practice;
  const drive: SessionRecord = {
    ...endless,
    ...TEST_DRIVE,
    entries,
    marks: [{ ...practice.marks[0]!, flags: NO_FLAGS }],
    crossings: practice.crossings.filter(isHis),
  };
  return { ...weekend, timetable: [TEST_DRIVE], offsetsS: [0], entries, session: () => drive, prepare() {} };
}

/** Nobody waves any, and the bits say something else: they would be green, red, blue and yellow at once. */
const NO_FLAGS = 0x100001f4;
