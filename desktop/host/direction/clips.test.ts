import { expect, test } from "vitest";
import type { ClipEventType, HighlightMode } from "../../../contract/highlights";
import type { Incident, KeyMoment } from "../events/key-moment";
import { clipsOf } from "./clips";
import { planReel, type ReelRules } from "./scenes";

const NAMES = ["TV1", "TV2", "Chopper", "Gyro"];
const GROUPS = NAMES.map((GroupName, i) => ({ GroupNum: i + 10, GroupName }));

/** Cars are written with their places: "7:1" leads. */
function moment(type: ClipEventType, sessionTime: number, cars = "1:1", incident?: Incident): KeyMoment {
  const list = cars.split(" ").map((car) => {
    const [carIdx = 0, place = 0] = car.split(":").map(Number);
    return { carIdx, carNum: String(carIdx), name: `Driver ${carIdx}`, place, placeInClass: place };
  });
  const lap = 1 + Math.floor(sessionTime / 90);
  const about = { id: `${type}${sessionTime}`, type, sessionNum: 2, sessionTime, lap, cars: list };
  return incident ? { ...about, incident } : about;
}
const start = moment("START", 100);
const finish = moment("FINISH", 3000);
const pass = (at: number, cars: string) => moment("OVERTAKE", at, cars);

const rulesOf = (mode: HighlightMode, rules: Partial<ReelRules> = {}): ReelRules => ({
  mode,
  maxSeconds: 480,
  choices: new Map(),
  ...rules,
});
const cut = (moments: KeyMoment[], mode: HighlightMode, rules?: Partial<ReelRules>) =>
  clipsOf(planReel(moments, rulesOf(mode, rules)), mode, { groups: GROUPS, chosen: new Map() });
const told = (clips: ReturnType<typeof cut>) =>
  clips.map(({ type, sessionTime, startOffset, duration, included }) => {
    const from = sessionTime + startOffset;
    return `${included ? "" : "not "}${type} ${from} to ${from + duration}`;
  });

test.each<[string, HighlightMode, KeyMoment[], string[]]>([
  [
    "each kind of moment has its length",
    "extended",
    [
      start,
      moment("INCIDENT", 300, "5:5", "spin"),
      moment("RESTART", 500),
      pass(700, "2:2 1:3"),
      moment("YELLOW", 900),
      finish,
    ],
    [
      "START 96 to 126",
      "INCIDENT 295 to 308",
      "RESTART 497 to 517",
      "OVERTAKE 693 to 705",
      "YELLOW 895 to 908",
      "FINISH 2990 to 3005",
    ],
  ],
  [
    "the start of the short reel is three scenes without a gap",
    "miniclip",
    [start, pass(700, "2:2 1:3"), finish],
    [
      "START_TV1 98 to 103",
      "START_CHOPPER 103 to 108",
      "START_GYRO 108 to 113",
      "OVERTAKE 697 to 702",
      "FINISH 2998 to 3003",
    ],
  ],
  [
    "the dynamic reel has every moment in the middle of its scene, also where others follow closely",
    "dynamic",
    [start, pass(110, "2:2 1:3"), pass(700, "2:12 1:13"), pass(703, "3:20 4:21"), finish],
    [
      "START_TV1 96 to 120",
      "OVERTAKE 108 to 112",
      "OVERTAKE 698 to 702",
      "OVERTAKE 701 to 705",
      "FINISH 2995 to 3005",
    ],
  ],
  [
    "a caution is told by its cause",
    "extended",
    [moment("INCIDENT", 300, "5:5", "crash"), moment("YELLOW", 320), moment("YELLOW", 500)],
    ["INCIDENT 295 to 308", "YELLOW 495 to 508"],
  ],
  [
    "a fight of two drivers is one clip",
    "extended",
    [pass(700, "2:2 1:3"), pass(708, "1:2 2:3")],
    ["OVERTAKE 693 to 713"],
  ],
  [
    "those who pass a car in trouble belong to its trouble, but not the one that it passed before",
    "extended",
    [
      pass(693, "5:4 6:5"),
      moment("INCIDENT", 700, "5:4", "spin"),
      pass(703, "7:4 5:5"),
      pass(704, "8:5 5:6"),
    ],
    ["OVERTAKE 686 to 698", "INCIDENT 698 to 709"],
  ],
  [
    "a later clip begins where the earlier one ends",
    "extended",
    [pass(700, "2:2 1:3"), pass(710, "4:3 5:4")],
    ["OVERTAKE 693 to 705", "OVERTAKE 705 to 715"],
  ],
  [
    "a clip whose moment would be over is left out",
    "extended",
    [pass(700, "2:2 1:3"), pass(704, "4:3 5:4")],
    ["OVERTAKE 693 to 705", "not OVERTAKE 697 to 709"],
  ],
])("clips: %s", (_, mode, moments, expected) => {
  expect(told(cut(moments, mode))).toEqual(expected);
});

test("a short reel keeps what decided the race, and nobody who only ran wide", () => {
  const moments = [
    start,
    moment("INCIDENT", 200, "3:3", "offTrack"),
    pass(300, "2:1 1:2"),
    pass(340, "1:1 2:2"),
    pass(500, "4:2 1:3"),
    moment("INCIDENT", 700, "20:20", "crash"),
    moment("RESTART", 900),
    pass(1000, "8:11 9:12"),
    finish,
  ];
  const typesIn = (maxSeconds: number) => {
    const reel = cut(moments, "extended", { maxSeconds }).filter((clip) => clip.included);
    expect(reel.reduce((sum, { duration }) => sum + duration, 0)).toBeLessThanOrEqual(maxSeconds);
    return reel.map(({ type, sessionTime }) => `${type} ${sessionTime}`);
  };
  expect(typesIn(45)).toEqual(["START 100", "FINISH 3000"]);
  // The lead that lasted.
  expect(typesIn(57)).toEqual(["START 100", "OVERTAKE 340", "FINISH 3000"]);
  expect(typesIn(125)).toEqual([
    "START 100",
    "OVERTAKE 300",
    "OVERTAKE 340",
    "OVERTAKE 500",
    "INCIDENT 700",
    "RESTART 900",
    "FINISH 3000",
  ]);
  expect(typesIn(480)).toHaveLength(moments.length);
});

test("a reel of a minute has the crash that brought the safety car, however often the lead changed", () => {
  const leads = Array.from({ length: 12 }, (_, i) => pass(300 + i * 60, i % 2 ? "1:1 2:2" : "2:1 1:2"));
  const crash = moment("INCIDENT", 1500, "9:9", "crash");
  const race = [start, ...leads, crash, moment("YELLOW", 1512), moment("RESTART", 1700), finish];
  const reel = cut(race, "miniclip", { maxSeconds: 59 }).filter(({ included }) => included);
  expect(reel.map(({ type, sessionTime }) => `${type} ${sessionTime}`)).toContain("INCIDENT 1500");
});

test("the operator's choice counts, whatever the length, and survives more of the race", () => {
  const choices = new Map([
    ["extended-START100", false],
    ["extended-OVERTAKE700", true],
  ]);
  const race = [start, pass(300, "2:1 1:2"), pass(700, "8:11 9:12")];
  const reel = (moments: KeyMoment[]) =>
    cut(moments, "extended", { maxSeconds: 24, choices }).flatMap(({ id, included }) =>
      included ? [id] : [],
    );
  expect(reel(race)).toEqual(["extended-OVERTAKE300", "extended-OVERTAKE700"]);
  expect(reel([...race, finish])).toEqual(["extended-OVERTAKE300", "extended-OVERTAKE700"]);
});

test("a clip that the operator takes in stays whole where another one shows its moment, too", () => {
  const moments = [pass(700, "2:2 1:3"), pass(704, "4:3 5:4"), pass(712, "6:5 7:6")];
  expect(told(cut(moments, "extended"))).toEqual([
    "OVERTAKE 693 to 705",
    "not OVERTAKE 697 to 709",
    "OVERTAKE 705 to 717",
  ]);
  const choices = new Map([
    ["extended-OVERTAKE700", true],
    ["extended-OVERTAKE704", true],
  ]);
  expect(told(cut(moments, "extended", { choices }))).toEqual([
    "OVERTAKE 693 to 705",
    "OVERTAKE 697 to 709",
    "OVERTAKE 709 to 717",
  ]);
});

test("cameras take turns, and change in long scenes, but never just when something happens", () => {
  const clips = cut([start, pass(700, "2:2 1:3"), finish], "extended");
  const cameras = clips.map(({ cameraGroup, cameraCuts }) => [
    cameraGroup,
    ...cameraCuts.map((each) => `${each.at} ${each.cameraGroup}`),
  ]);
  expect(cameras).toEqual([["TV1", "7.5 TV2", "15 TV1", "22.5 TV2"], ["TV2"], ["TV1", "7.5 TV2"]]);
  expect(clips.map(({ carNum }) => carNum)).toEqual(["1", "2", "1"]);
  const [dynamic] = cut([start], "dynamic");
  expect(dynamic?.cameraCuts).toEqual([
    { at: 8, cameraGroup: "Chopper", cameraGroupNum: 12 },
    { at: 16, cameraGroup: "Gyro", cameraGroupNum: 13 },
  ]);
});

test("whoever took part has a place and a role", () => {
  const [clip] = cut([moment("INCIDENT", 700, "5:4", "spin"), pass(703, "7:4 5:5")], "extended");
  expect(clip?.label).toEqual({ code: "highlights.clip.spin", params: { driver: "Driver 5" } });
  expect(clip?.participants).toEqual([
    { carIdx: 5, carNum: "5", name: "Driver 5", role: "subject", position: 4 },
    { carIdx: 7, carNum: "7", name: "Driver 7", role: "involved", position: 4 },
  ]);
  expect(clip?.events[1]?.participants.map(({ role }) => role)).toEqual(["subject", "other"]);
});

test.each([
  [1, 1, "lead"],
  [19, 1, "classLead"],
  [19, 2, "overtake"],
])("a pass for place %i, and %i in its class, is called %s", (place, placeInClass, name) => {
  const moment = pass(700, "2:2 1:3");
  const [car, passed] = moment.cars;
  const [clip] = cut([{ ...moment, cars: [{ ...car!, place, placeInClass }, passed!] }], "extended");
  expect(clip?.label.code).toBe(`highlights.clip.${name}`);
});
