// What stands in a season's file. People write rules, rounds and corrections into it, so a wrong field is named with its line, and a
// new race is put into their text without touching the rest.

import HEADS from "../../../public/broadcast/podium-3d/heads.json";
import { venueOf } from "./rounds";
import {
  type Correction,
  isMeant,
  isSameRace,
  NO_PLACE,
  type PlannedRound,
  type RaceClass,
  racesIn,
  type Scoring,
  type Season,
  type SeasonDriver,
  type SeasonRace,
} from "./season";
import { type Fields, type Written, writtenIn } from "./written-fields";
import { type JsonNode, type JsonRecord, parseWritten, WrittenFault } from "./written-json";

export interface ReadSeason {
  season: Season;
  /** What is wrong, but leaves no doubt of what is meant, or counts for nothing. */
  remarks: readonly WrittenFault[];
}

/** Throws the first fault that leaves open what is meant. */
export function readSeason(text: string): ReadSeason {
  const remarks: WrittenFault[] = [];
  const remark = (fault: WrittenFault) => void remarks.push(fault);
  const file = parseWritten(text, remark);
  const season = writtenIn(file, "{", remark).record(
    (fields): Season => ({
      name: fields.text("name", ""),
      scoring: readScoring(fields),
      classes: fields.list("classes", (item) => item.record(readClassRules)),
      calendar: fields.list("calendar", (item) => item.record(readRound)),
      corrections: fields.list("corrections", (item) => item.record(readCorrection)),
      faces: fields.texts("faces"),
      races: fields.list("races", (item) => item.record(readRace)),
    }),
  );
  for (const [at, planned] of season.calendar!.entries()) {
    const { from } = itemsIn(file, "calendar")[at]!;
    if (venueOf(planned)) continue;
    remark(new WrittenFault(from, { code: "season.unknownTrack", params: { track: planned.track } }));
  }
  const faces = file.kind === "record" ? file.fields.get("faces") : undefined;
  for (const [driver, face] of Object.entries(season.faces!)) {
    if (Object.hasOwn(HEADS, face.trim().toLowerCase()) || faces?.kind !== "record") continue;
    const { from } = faces.fields.get(driver)!;
    remark(new WrittenFault(from, { code: "season.unknownFace", params: { face } }));
  }
  for (const [at, correction] of season.corrections!.entries()) {
    if (isAboutSomebody(correction, season)) continue;
    const { driver, round } = correction;
    const { from } = itemsIn(file, "corrections")[at]!;
    remark(new WrittenFault(from, { code: "season.nobody", params: { driver, round } }));
  }
  return { season, remarks };
}

/** Points are given and taken in any round, a place only in a race that he drove. */
function isAboutSomebody({ round, race, driver, points }: Correction, season: Season): boolean {
  const races = points === undefined ? [racesIn(season, round)[race - 1]] : season.races;
  const drivers = races.flatMap((each) => each?.classes.flatMap((carClass) => carClass.drivers) ?? []);
  return drivers.some((each) => isMeant(each, driver));
}

/** Only what the file says, so that the rest stays as usual. */
function readScoring(fields: Fields): Partial<Scoring> {
  const scoring: Partial<Scoring> = {};
  if (fields.has("points")) scoring.points = fields.list("points", (item) => item.number());
  for (const rule of ["polePoints", "fastestLapPoints", "fastestLapWithin", "countedRounds"] as const) {
    if (fields.has(rule)) scoring[rule] = fields.number(rule);
  }
  return scoring;
}

function readClassRules(fields: Fields) {
  return { id: fields.number("id", 0), name: fields.text("name", ""), scoring: readScoring(fields) };
}

function readRound(fields: Fields): PlannedRound {
  return {
    round: fields.number("round"),
    track: fields.text("track"),
    country: fields.text("country", ""),
    worth: fields.optionalNumber("worth"),
  };
}

function readCorrection(fields: Fields): Correction {
  return {
    round: fields.number("round"),
    race: fields.number("race", 1),
    driver: fields.textOrNumber("driver"),
    place: fields.optionalNumber("place"),
    disqualified: fields.flag("disqualified"),
    points: fields.optionalNumber("points"),
  };
}

function readRace(fields: Fields): SeasonRace {
  const classes = fields.list("classes", (item) => item.record(readClass));
  return {
    event: fields.number("event", 0),
    session: fields.optionalNumber("session"),
    ...readRound(fields),
    // Where all drive in one class, nobody needs to name it.
    classes: fields.has("drivers") ? [readDrivers(fields, 0, ""), ...classes] : classes,
  };
}

function readClass(fields: Fields): RaceClass {
  return readDrivers(fields, fields.number("id", 0), fields.text("name", ""));
}

function readDrivers(fields: Fields, id: number, name: string): RaceClass {
  return { id, name, drivers: fields.list("drivers", readDriver) };
}

/** His name alone will do. */
function readDriver(item: Written): SeasonDriver {
  if (typeof item.plain === "string") return { ...UNKNOWN_DRIVER, name: item.plain };
  return item.record((fields) => ({
    customerId: fields.number("customerId", 0),
    name: fields.text("name"),
    country: fields.text("country", ""),
    division: fields.number("division", 0),
    carNumber: fields.text("carNumber", ""),
    car: fields.text("car", ""),
    carDesign: fields.text("carDesign", ""),
    pole: fields.flag("pole"),
    fastestLap: fields.flag("fastestLap"),
    result: fields.oneOf("result", NO_PLACE),
  }));
}

const UNKNOWN_DRIVER = Object.freeze({
  customerId: 0,
  country: "",
  division: 0,
  carNumber: "",
  car: "",
  carDesign: "",
});

// ---- Writing

export const EMPTY_SEASON = `{
  "name": "",
  "races": []
}
`;

/** The same text with this race, or with its newest result. */
export function textWithRace(text: string, race: SeasonRace): string {
  const { season } = readSeason(text);
  const file = parseWritten(text, () => {}) as JsonRecord;
  const items = itemsIn(file, "races");
  const known = items[season.races.findIndex((each) => isSameRace(each, race))];
  const written = raceText(race);
  const put = (from: number, until: number, part: string) => {
    const lineEnd = text.includes("\r\n") ? "\r\n" : "\n";
    return text.slice(0, from) + part.replaceAll("\n", lineEnd) + text.slice(until);
  };
  if (known) return put(known.from, known.until, written);
  const last = items.at(-1);
  if (last) return put(last.until, last.until, `,\n    ${written}`);
  const list = file.fields.get("races");
  if (list) return put(list.from, list.until, `[\n    ${written}\n  ]`);
  const lastField = [...file.fields.values()].at(-1);
  const before = lastField?.until ?? file.from + 1;
  return put(before, before, `${lastField ? "," : ""}\n  "races": [\n    ${written}\n  ]`);
}

/** One driver a line. */
export function raceText({ classes, ...race }: SeasonRace): string {
  const opened = (fields: object) => JSON.stringify(fields).slice(0, -1);
  const classTexts = classes.map(({ drivers, ...carClass }) => {
    const lines = drivers.map((driver) => `\n        ${JSON.stringify(driverFields(driver))}`);
    return `\n      ${opened(carClass)}, "drivers": [${lines}\n      ]}`;
  });
  return `${opened(race)}, "classes": [${classTexts}\n    ]}`;
}

/** Without what only tonight's event knows of him. */
function driverFields(driver: SeasonDriver): SeasonDriver {
  const { customerId, name, country, division, carNumber, car, carDesign, pole, fastestLap, result } = driver;
  return { customerId, name, country, division, carNumber, car, carDesign, pole, fastestLap, result };
}

function itemsIn(file: JsonNode, name: string): readonly JsonNode[] {
  const list = file.kind === "record" ? file.fields.get(name) : undefined;
  return list?.kind === "list" ? list.items : [];
}
