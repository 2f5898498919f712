// What is written well in a season's file, and still can't be right, or is about nothing that anybody knows.

import { resolveAnthem } from "../../../public/js/anthem-catalog";
import countries from "../../../public/podium/anthems/catalog.json";
import { fieldOf, itemsIn, type JsonNode, WrittenFault } from "../written-json";
import { isSameTrack, venueOf } from "./rounds";
import {
  correctedDriver,
  isRepeated,
  racesIn,
  type Season,
  type SeasonDriver,
  type SeasonRace,
} from "./season";

interface About {
  season: Season;
  /** In the order of the list, also those that are void. */
  driven: readonly { race: SeasonRace; node: JsonNode }[];
  file: JsonNode;
}

/** The panel tells one after the other, and first what makes points wrong. */
export function remarksOn(season: Season, races: readonly SeasonRace[], file: JsonNode): WrittenFault[] {
  const nodes = itemsIn(file, "races");
  const about = { season, file, driven: races.map((race, at) => ({ race, node: nodes[at]! })) };
  return [
    ...repeatedRaces(about),
    ...repeatedDrivers(about),
    ...racesElsewhere(about),
    ...racesTooMany(about),
    ...unknownDrivers(about),
    ...foreignNumbers(about),
    ...unknownTracks(about),
    ...unknownWords(file),
  ];
}

function repeatedRaces({ driven }: About): WrittenFault[] {
  const races = driven.map(({ race }) => race);
  return driven.flatMap(({ race, node }) =>
    isRepeated(race, races) ? faultAt(node, "written.twice", { field: race.track }) : [],
  );
}

/** Whoever writes a name for another has one driver with the points of two, and one with none. */
function repeatedDrivers({ driven }: About): WrittenFault[] {
  const byHand = driven.filter(({ race }) => isByHand(race));
  return byHand.flatMap(writtenDrivers).flatMap((drivers) => {
    const known = new Set<number | string>();
    return drivers.flatMap(({ driver, node }) => {
      // Two in one race whose names differ by an accent are two persons.
      const who = driver.customerId || driver.name.toLowerCase();
      const isRepeated = known.has(who);
      known.add(who);
      return isRepeated ? faultAt(node, "written.twice", { field: driver.name }) : [];
    });
  });
}

/**
 * All races of a round are where the calendar has it, or else where the first one was. The host calls the first race that it sees round 1,
 * also where a league has driven others before.
 */
function racesElsewhere({ season, driven }: About): WrittenFault[] {
  const { races, calendar = [] } = season;
  return driven.flatMap(({ race, node }) => {
    const { round, track } = race;
    const planned = calendar.find((each) => each.round === round);
    const due = planned ?? racesIn({ races }, round)[0];
    const areKnown = due && venueOf(due) && venueOf(race);
    if (!races.includes(race) || !areKnown || isSameTrack(due, race)) return [];
    return planned
      ? faultAt(node, "season.notAsPlanned", { round, track, planned: due.track })
      : faultAt(node, "season.twoCircuits", { round, track, other: due.track });
  });
}

/**
 * Those of one evening belong together. Of others, one may have been driven again, or written down by hand once more. A week of a series,
 * which no calendar has, sees as many races as somebody drives.
 */
function racesTooMany({ season, driven }: About): WrittenFault[] {
  const { races, calendar = [] } = season;
  const differ = (values: readonly unknown[]) => new Set(values).size > 1;
  return driven.flatMap(({ race, node }) => {
    const { round } = race;
    const own = racesIn({ races }, round);
    const planned = calendar.find((each) => each.round === round);
    const isDoubtful = differ(own.map(({ date }) => date)) && (planned || differ(own.map(isByHand)));
    if (race !== own.at(-1) || own.length <= (planned?.races ?? 1) || !isDoubtful) return [];
    return faultAt(node, "season.manyRaces", { round, count: own.length });
  });
}

const isByHand = ({ event }: SeasonRace) => event === 0;

function unknownDrivers({ season, file }: About): WrittenFault[] {
  return (season.corrections ?? []).flatMap((correction, at) => {
    const { driver, round } = correction;
    if (correctedDriver(correction, season)) return [];
    return faultAt(itemsIn(file, "corrections")[at]!, "season.nobody", { driver, round });
  });
}

/** Whoever puts another name into a race that the host has seen leaves the number there, and drivers are known by that. */
function foreignNumbers({ season: { untouched = [] }, driven }: About): WrittenFault[] {
  const everybody = driven.flatMap(({ race }) => race.classes.flatMap(({ drivers }) => drivers));
  const numbered = everybody.filter(({ customerId }) => customerId > 0);
  return driven.flatMap((each) => {
    if (untouched.includes(each.race)) return [];
    const drivers = writtenDrivers(each).flat();
    // Namesakes may well meet, while two whose names were swapped are no namesakes.
    const isHere = (one: SeasonDriver) =>
      drivers.some(({ driver }) => driver.customerId === one.customerId && driver.name === one.name);
    return drivers.flatMap(({ driver: { name, customerId }, node }) => {
      const other = customerId > 0 && numbered.find((one) => one.name === name && !isHere(one));
      if (!other) return [];
      const [number, otherNumber] = [customerId, other.customerId].map(String) as [string, string];
      return faultAt(node, "season.twoNumbers", { driver: name, number, other: otherNumber });
    });
  });
}

/** By class, with where they stand. */
function writtenDrivers({ race: { classes }, node }: About["driven"][number]) {
  const lists = [...(fieldOf(node, "drivers") ? [node] : []), ...itemsIn(node, "classes")];
  return classes.map(({ drivers }, list) => {
    const nodes = itemsIn(lists[list]!, "drivers");
    return drivers.map((driver, place) => ({ driver, node: nodes[place]! }));
  });
}

function unknownTracks({ season: { calendar = [] }, file }: About): WrittenFault[] {
  return calendar.flatMap((planned, at) => {
    if (venueOf(planned)) return [];
    return faultAt(itemsIn(file, "calendar")[at]!, "season.unknownTrack", { track: planned.track });
  });
}

const DAY = /^\d{4}-\d\d-\d\d$/;

/** Countries without a flag, and dates that no other race can have. */
function unknownWords(node: JsonNode): WrittenFault[] {
  if (node.kind === "list") return node.items.flatMap(unknownWords);
  // What the simulator says of a race is its own affair.
  if (node.kind === "value" || node.fields.has("event")) return [];
  return [...node.fields].flatMap(([name, value]) => {
    if (value.kind !== "value") return unknownWords(value);
    const word = String(value.value);
    if (name === "country" && word && !resolveAnthem(countries, word))
      return faultAt(value, "season.unknownCountry", { country: word });
    return name === "date" && !DAY.test(word) ? faultAt(value, "season.wrongDate") : [];
  });
}

function faultAt({ from }: JsonNode, code: string, params?: Record<string, string | number>): WrittenFault {
  return new WrittenFault(from, { code, ...(params && { params }) });
}
