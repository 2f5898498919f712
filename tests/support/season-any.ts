// Random seasons of a league.

import fc from "fast-check";
import { type Change, EVERYBODY } from "./season-members";
import type { Deed, RoundStory, SeasonStory } from "./season-story";

const is = <const Value>(...values: readonly Value[]) => fc.constantFrom(...values);
const maybe = <Value>(some: fc.Arbitrary<Value>, freq = 3) => fc.option(some, { nil: undefined, freq });

const LEAST_FIELD = 4;

const change: fc.Arbitrary<Change> = fc.record({
  who: is(...EVERYBODY),
  what: is("name", "number", "car"),
});

const deed: fc.Arbitrary<Deed> = fc.record({
  what: is("disqualify", "swap", "takeOut", "writeAnew"),
  race: fc.nat(30),
});

const round: fc.Arbitrary<RoundStory> = fc.record({
  fate: is(
    "driven",
    "driven",
    "driven",
    "postponed",
    "halfPostponed",
    "stopped",
    "stoppedUntilNextTime",
    "missed",
  ),
  worth: maybe(is(0.5, 2)),
  races: is(1, 1, 2),
  second: is("ownEvent", "sameEvent", "afterPenalty"),
  finish: fc.shuffledSubarray(EVERYBODY, { minLength: LEAST_FIELD }),
  hasGuest: is(false, false, false, true),
  changes: fc.array(change, { maxLength: 2 }),
  trouble: maybe(is("restart", "oldText", "brokenText"), 2),
  deeds: fc.array(deed, { maxLength: 2 }),
  voidsLate: fc.boolean(),
});

const seasonOf = (lengths: fc.ArrayConstraints): fc.Arbitrary<SeasonStory> =>
  fc.record({
    classes: is("two", "two", "one", "others"),
    hasCalendar: is(true, true, false),
    countedRounds: maybe(is(3, 5)),
    rounds: fc.array(round, lengths),
  });

/** Of a league, and often of a smaller one on the same PC. */
export const anySeasons: fc.Arbitrary<SeasonStory[]> = fc
  .tuple(seasonOf({ minLength: 6, maxLength: 9 }), maybe(seasonOf({ minLength: 1, maxLength: 3 }), 2))
  .map(([season, other]) => (other ? [season, other] : [season]));
