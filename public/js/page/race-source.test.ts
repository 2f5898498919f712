import { expect, test } from "vitest";
import type { FeedEventArguments } from "../ws-client";
import { followRace, type Race } from "./race-source";

const order = (sessionNum: number, leader: number, more = {}): FeedEventArguments =>
  ["LivePositions", { positions: [{ carIdx: leader, pos: 1 }], meta: { sessionNum }, ...more }] as never;
const telemetry = (changes: object): FeedEventArguments => ["Telemetry", changes] as never;
const replayed = (SessionTime: number, more = {}): FeedEventArguments =>
  [
    "HighlightSnapshot",
    { SessionNum: 0, SessionTime, _playbackClock: { paused: false, speed: 1 }, ...more },
  ] as never;
const document = (name: string): FeedEventArguments =>
  ["SessionInfo", { WeekendInfo: { TrackName: name } }] as never;
const told = (name: string): FeedEventArguments =>
  ["HighlightSessionInfo", { WeekendInfo: { TrackName: name } }] as never;
const forTower = { _playbackTargets: { standings: true } };
const forOthers = { _playbackTargets: { nametag: true } };
const follows = (isOn: boolean): FeedEventArguments => ["PlaybackModeState", { standings: isOn }];

/** What the tower hears of these messages, a word for each call. */
function heard(events: FeedEventArguments[]): string[] {
  const words: string[] = [];
  const of = ({ isLive }: Race) => (isLive ? "live" : "replayed");
  const source = followRace("tower", {
    begin: (race, why) => words.push(`${why}: ${of(race)}`),
    sessionInfo: (race) => words.push(`${of(race)} at ${race.sessionInfo!.WeekendInfo!.TrackName}`),
    frame: (race) => words.push(`${of(race)} ${race.frame.SessionTime}${race.hasJumped ? " jumped" : ""}`),
    positions: (race) =>
      words.push(`${of(race)} led by ${race.positions!.positions[0]!.carIdx}${race.stored ? " stored" : ""}`),
  });
  for (const event of events) source.take(...event);
  return words;
}

const LIVE = [document("Spa"), telemetry({ SessionNum: 1, SessionTime: 50 }), order(1, 7)];
const HEARD_LIVE = ["live at Spa", "live 50", "live led by 7"];

test.each<[string, FeedEventArguments[], string[]]>([
  ["the live race", [], []],
  [
    "a region's replay, while the live race goes on unseen",
    [
      follows(true),
      replayed(20, forTower),
      order(0, 3, { ...forTower, _presentation: { tower: {} } }),
      telemetry({ SessionTime: 51 }),
      order(1, 8),
      follows(false),
    ],
    [
      "other race: replayed",
      "replayed at Spa",
      "replayed 20",
      "replayed led by 3 stored",
      "other race: live",
      "live at Spa",
      "live 51",
      "live led by 8",
    ],
  ],
  ["another graphic's replay", [replayed(20, forOthers), order(0, 3, forOthers)], []],
  [
    "a reel, whose order is never taken for the live one",
    [replayed(20), order(0, 3), ["HighlightSnapshotEnd", {}]],
    [
      "other race: replayed",
      "replayed at Spa",
      "replayed 20",
      "replayed led by 3",
      "other race: live",
      ...HEARD_LIVE,
    ],
  ],
  [
    "the session of a reel, and of none while the race is live",
    [told("Monza"), replayed(20), told("Zolder"), ["HighlightSnapshotEnd", {}]],
    [
      "other race: replayed",
      "replayed at Spa",
      "replayed 20",
      "replayed at Zolder",
      "other race: live",
      ...HEARD_LIVE,
    ],
  ],
  [
    "a replay that is moved, both ways",
    [follows(true), ...[20, 21.9, 24, 23.9].map((time) => replayed(time, forTower))],
    [
      "other race: replayed",
      "replayed at Spa",
      "replayed 20",
      "replayed 21.9",
      "replayed 24 jumped",
      "replayed 23.9 jumped",
    ],
  ],
  [
    "the next session, which telemetry and order both tell of",
    [order(2, 7), telemetry({ SessionNum: 2, SessionTime: 0 })],
    ["other session: live", "live at Spa", "live led by 7", "live 0"],
  ],
  [
    "a host that goes away in the middle of a reel",
    [replayed(20), ["Disconnected", { ts: 0, transport: true }], telemetry({ SessionTime: 1 })],
    ["other race: replayed", "replayed at Spa", "replayed 20", "restart: live", "live at Spa", "live 1"],
  ],
])("a graphic hears of %s", (_, events, expected) => {
  expect(heard([...LIVE, ...events])).toEqual([...HEARD_LIVE, ...expected]);
});

test("what a graphic showed then stands until the next frame, though orders come in between", () => {
  const seen: unknown[] = [];
  const note = ({ stored }: Race) => seen.push(stored);
  const source = followRace("nametag", { frame: note, positions: note });
  source.take("PlaybackModeState", { nametag: true });
  source.take(...replayed(20, { ...forOthers, _presentation: { nametag: "up" } }));
  source.take(...order(0, 3, { ...forOthers, _presentation: { tower: {} } }));
  expect(seen).toEqual(["up", "up"]);
});
