// The weekend as one of the big events: three classes of teams, whose drivers take turns at the wheel, in a race through midnight.

import { type Entry, entryList, PROTOTYPE, TOURING } from "./entries";
import { PLACE } from "./field";
import { isRace, type SessionRecord } from "./session";
import { STEP_S } from "./trace";

/** As many as stand in the pits of such an event. The pace car comes on top. */
export const TEAM_CARS = 54;

const SPORT = {
  ...PROTOTYPE,
  id: TOURING.id + 1,
  shortName: "Sport",
  color: "0xffd23f",
  carName: "Kestrel P3",
  carShortName: "Kestrel P3",
  estimatedLapS: 87.6,
  raceLapS: 87.7,
};

/** Whoever has two cars tells them apart by a colour. */
const SECOND_CARS = ["Blue", "Red", "Black"];

export function teamList(cars: number): Entry[] {
  const entries = entryList(cars);
  const teams = new Set<string>();
  const nextMate = matesFor(entries);
  return entries.map((entry, at) => {
    const isSecond = teams.has(entry.team);
    teams.add(entry.team);
    return {
      ...entry,
      team: isSecond ? `${entry.team} ${SECOND_CARS[at % SECOND_CARS.length]}` : entry.team,
      carClass: entry.carClass === PROTOTYPE && at % 2 === 1 ? SPORT : entry.carClass,
      mates: at % 3 === 0 ? [nextMate(), nextMate()] : [nextMate()],
    };
  });
}

/** People who are not in the list yet: the names of those who are, crosswise. */
function matesFor(entries: readonly Entry[]): () => Entry {
  const known = new Set(entries.map(({ name }) => name));
  let next = 0;
  return () => {
    for (;;) {
      next++;
      const person = entries[next % entries.length]!;
      const other = entries[(next + 7 + Math.floor(next / entries.length)) % entries.length]!;
      const name = [person.name.split(" ")[0], ...other.name.split(" ").slice(1)].join(" ");
      if (known.has(name)) continue;
      known.add(name);
      return { ...person, name, userId: 710_000 + next };
    }
  };
}

export function areTeams(entries: readonly Entry[]): boolean {
  return entries.some(({ mates }) => mates);
}

/** Who sits in the car: the next one takes over at each stop of the race. */
export function atTheWheel(entry: Entry, session: SessionRecord, time: number): Entry {
  const { mates = [] } = entry;
  if (mates.length === 0 || !isRace(session)) return entry;
  const { name, userId, flair, division } = [entry, ...mates][
    stopsUntil(session, entry.carIdx, time) % (mates.length + 1)
  ]!;
  return { ...entry, name, userId, flair, division };
}

/** Differs whenever somebody else sits in a car. */
export function driverChanges(session: SessionRecord, time: number): number {
  if (!areTeams(session.entries) || !isRace(session)) return 0;
  return session.entries.reduce((sum, { carIdx }) => sum + stopsUntil(session, carIdx, time), 0);
}

const stops = new WeakMap<SessionRecord, number[][]>();
/** So long after it has stopped, the next one has climbed in. */
const CLIMBING_S = 4;

function stopsUntil(session: SessionRecord, carIdx: number, time: number): number {
  const known =
    stops.get(session) ??
    session.entries.reduce<number[][]>((all, entry) => {
      all[entry.carIdx] = stopsOf(session, entry.carIdx);
      return all;
    }, []);
  stops.set(session, known);
  return known[carIdx]!.filter((stoodAt) => stoodAt + CLIMBING_S <= time).length;
}

function stopsOf({ traces, wonAt = Number.POSITIVE_INFINITY }: SessionRecord, carIdx: number): number[] {
  const { place, steps } = traces[carIdx]!;
  const stoodAt: number[] = [];
  for (let step = 1; step <= steps && step * STEP_S < wonAt; step++) {
    if (place[step] === PLACE.stall && place[step - 1] !== PLACE.stall) stoodAt.push(step * STEP_S);
  }
  return stoodAt;
}
