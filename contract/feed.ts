// What host and graphics pages say to each other over the feed: one JSON object per text frame. The host always puts
// the payload under `data`; a page puts the fields of a record beside `event`, and any other payload under `data`.

import type { ConfigSections } from "./configuration";
import type { LapClock, LivePositions, SectorTimes } from "./positions";
import type { InformationKind, Region, RegionStatusName, Target } from "./regions";
import type { SessionInfoRecord } from "./session-info";
import type { Telemetry, TelemetryDelta } from "./telemetry";

export const DEFAULT_PORT = 8186;
export const FEED_PATH = "/feed";
export const MIRROR_PATH = "/mirror";

/** The kinds below, with the payload that the host sends under `data`. */
export interface HostMessages {
  Ping: Record<string, never>;
  ServerReady: { ready: boolean; keepAliveMs: number };
  RegionState: RegionStateRecord;
  RegionConfig: RegionConfigRecord;
  OverlaysHiddenState: { on: boolean };
  MiniclipPresentation: ReelPresentation;
  ReplayTransitionState: ReplayTransitionState;

  SessionInfo: SessionInfoRecord;
  /** The session was restarted or another one loaded: forget everything about the old one. */
  SessionRestart: Record<string, never>;
  Telemetry: TelemetryDelta;
  LivePositions: LivePositions;

  /** Which graphics follow the simulator's replay instead of the live race. */
  PlaybackModeState: Record<string, boolean>;
  PlaybackSessionInfo: {
    targets?: Record<string, boolean>;
    sessionInfo: SessionInfoRecord;
    _rawReplay?: boolean;
  };
  HighlightSnapshot: HighlightSnapshot;
  HighlightSnapshotEnd: Record<string, never>;
  /** For a page that has just opened: what the graphics over the game show, and every lap under way by car index. */
  LivePresentationBaseline: {
    baselineSessionNum: number;
    presentations: Record<string, unknown>;
    runningLaps?: { model: string; cars: Record<number, LapClock> };
  };

  TowerConfig: TowerConfigMessage;
  TowerMode: { mode: TowerMode };
  TowerPreviewState: { collapsed: boolean };

  NametagConfig: SettingsMessage<"nametag">;
  /** Without a car, the one on camera; a duration of 0 takes the card off. */
  NametagRequest: { carIdx?: number; durationMs?: number };
  LaptimingConfig: SettingsMessage<"laptiming">;
  LaptimingPreview: { previewDurationMs?: number; previewCarIdx?: number; _controlRemainingMs?: number };
  Last4LapsConfig: SettingsMessage<"last4laps">;
  Last4LapsShow: Last4LapsShow;
  Last4LapsPreview: Last4LapsShow;
  PolePositionShow: PolePositionShow;
  PolePositionPreview: PolePositionShow;
  LivePointsConfig: SettingsMessage<"livepoints">;
  LivePointsShow: LivePointsShow;
  LivePointsPreview: LivePointsShow;
  LivePointsUpdate: LivePointsUpdate;
  PitstopConfig: SettingsMessage<"pitstop">;
  PitstopShow: PitstopShow;
  RaceWinnerShow: RaceWinnerShow;
  /** Called up by hand, as are the other previews. */
  RaceWinnerPreview: RaceWinnerShow;
  CornerConfig: SettingsMessage<"corner">;
  /** Without a label, the corner of the car on camera. */
  CornerPreview: { active?: boolean; label?: string; durationMs?: number };
  RelativeConfig: SettingsMessage<"relative">;
  InformationConfig: SettingsMessage<"information">;
  InformationDisplay: InformationDisplay;
  TrackMapConfig: SettingsMessage<"trackmap">;
  TrackMap3dConfig: SettingsMessage<"trackmap3d">;
  IntroConfig: SettingsMessage<"intro">;
  IntroShow: IntroShow;
  IntroPreview: IntroShow;
  PodiumConfig: SettingsMessage<"podium">;
  PodiumShow: PodiumShow;
  ChampionshipConfig: SettingsMessage<"championship">;
  ChampionshipShow: ChampionshipShow;
  PointsByRoundConfig: SettingsMessage<"pointsbyround">;
  PointsByRoundShow: PointsByRoundShow;
  RaceResultsConfig: SettingsMessage<"raceresults">;
  RaceResultsShow: RaceResultsShow;

  ExternalOverlayConfig: MirrorSettings;
}
export type HostMessageKind = keyof HostMessages;

/** What pages send, with the fields that stand beside `event`. */
export interface PageMessages {
  ClientReady: { data: { client: string; target: Target; path: string } };
  Pong: { data: { ts: number; client: string } };
  OverlayActivity: { active: boolean };
  ClientLog: { msg: string };
  TimelinePresentation: TimelinePresentation;
  /**
   * The card can be shown, or the `error` for which it never will be. Later, with `covers`, nothing of the old picture shows any
   * more.
   */
  ReplayTransitionReady: { id: number; error?: string; covers?: boolean };
  MirrorInput: { data: MirrorInput };
  /** The film that opens the broadcast is ready: what took how many milliseconds. Or the `error` that it can't be shown for. */
  IntroTiming: { report: FilmReport };
  /** How smoothly a stretch of it ran. */
  IntroPerformanceReport: { report: FilmReport };
  /** The ceremony is ready on this page, or why it can't be shown. */
  PodiumPrepared: PodiumPrepared;
}

/** What a graphic showed at one moment, sent by its page over the game so that replays can show it again. */
export interface TimelinePresentation {
  overlay: string;
  sessionNum: number;
  sessionTime: number;
  state: unknown;
}

/** The card that covers a change between live picture and replay, or opens a lap of a reel. Whole each time. */
export interface ReplayTransitionState {
  /** Of one transition, from the first state to the last. */
  id: number;
  /** On screen. */
  active: boolean;
  phase: "prepare" | "enter" | "exiting" | "release";
  /** `cut`: from one scene of a reel to the next. */
  kind: "driver" | "start" | "live" | "lap" | "cut";
  /** The driver's car, or the series' logo. */
  imageUrl?: string;
  lap?: number;
  driver?: { firstName: string; surname: string };
  durationMs: number;
  /** From there on it covers the whole picture. */
  coversMs: number;
  /** How far it runs by itself. There it stands until the exit begins. */
  holdMs: number;
  /** Like `exitAt` and `serverTime` on the host's clock, in milliseconds since the epoch. */
  enterAt: number;
  exitAt: number;
  serverTime: number;
  audio: {
    enabled: boolean;
    audioEnabled: boolean;
    audioUrl: string;
    audioMode: "entry" | "exit" | "both";
    volume: number;
  };
}

/** A short highlights reel. The last fields are there while one runs. */
export interface ReelPresentation {
  /** It takes graphics off the picture: all of them, or only some. */
  on: boolean;
  selective: boolean;
  /** Of one run, from the first scene to the last. */
  id?: number;
  active?: boolean;
  paused?: boolean;
  /** How much of it was played so far. */
  elapsedMs?: number;
  /** Until its end, while it runs: the music closes with it. */
  leftMs?: number;
  audio?: { audioEnabled: boolean; audioUrl: string; volume: number };
}

export interface RegionStatus {
  status: RegionStatusName;
  /** The items the region shows now. */
  visible: string[];
  /** Those among them that the operator called up by hand. */
  manual: string[];
  /** Those that would not show even if they asked for the region now: another one has it before them. */
  covered: string[];
  enabled: Record<string, boolean>;
}

/** Built for each target: an item may be switched on for the stream and off over the game. */
export interface RegionStateRecord {
  regions: Record<Region, RegionStatus>;
  enabled: Record<string, boolean>;
}

export interface RegionConfigEntry {
  /** The region has at least one item switched on for this target. */
  visible: boolean;
  classFilter: "all" | "playerClass";
  /** Percent of the size that the region is drawn for, for this target. */
  scale: number;
  /** Percent, for this target; graphics that dim themselves get it in their own settings too. */
  opacity: number;
  alignX: "left" | "center" | "right";
  alignY: "top" | "center" | "bottom";
  /** The size the region is drawn for, in pixels. */
  width: number;
  height: number;
}

export interface RegionConfigRecord {
  regions: Record<Region, RegionConfigEntry>;
}

export interface PlaybackClock {
  paused: boolean;
  speed: number;
}

/** One moment of a replay: full telemetry, and what each graphic showed then. */
export interface HighlightSnapshot extends Partial<Telemetry> {
  _playbackClock: PlaybackClock;
  /** The graphics it is for; without it, every one. */
  _playbackTargets?: Record<string, boolean>;
  _presentation?: Record<string, unknown>;
  /** Where each car stood in its lap, for lap timing that has no presentation of that moment. */
  _playbackSectorData?: { model: string; cars: Record<number, LapClock> };
  /** The place of the car on camera, which the order that follows the frame gives too late. */
  _camCarPosition?: number;
  _highlightClip?: ReplayedClip;
  /** Of a saved replay: where it is and where it ends, in one unit. */
  _replayPosition?: number;
  _replayEnd?: number;

  // What follows is for whoever plays other frames to the pages. This host sends none of it: its replayed moments are whole.

  /** The frame's own session and moment, where they differ from the simulator's. */
  _playbackSessionNum?: number;
  _playbackSessionTime?: number;
  /** The page forgets what it measured before this frame. */
  _playbackReset?: boolean;
  /** The frame is passed over: measuring goes on only across frames of one generation that follow each other closely. */
  _playbackDiscarded?: boolean;
  _playbackGeneration?: unknown;

  /** The simulator plays a file that the host has never seen live. */
  _rawReplay?: boolean;
  /** Changes when that file starts over. */
  _replayEpoch?: number;
  /** The cars' places in their laps are to be taken from this frame once more. */
  _rawReplayReset?: boolean;
  /** Rises whenever a car's official lap time is issued anew. */
  _replayLapRevision?: number[];
}

/** What graphics need to know of the highlight clip that is playing. Times are session seconds. */
export interface ReplayedClip {
  startTime?: number;
  /** While a card about the clip's driver stands. */
  window?: [start: number, end: number];
  /** The card was up in the clip before. */
  continuesFrom?: boolean;
  /** It stays up into the next clip. */
  continuesInto?: boolean;
  /** The two cars of an overtake. */
  pairCars?: number[];
  /** Their places at the frame's moment, by car index. */
  pairPositions?: Record<number, number>;
}

/** As the driver painted the car, "#" and six digits each. */
export interface CarColors {
  primary: string | null;
  secondary: string | null;
  tertiary: string | null;
}

/**
 * The cars in the pit lane, by place from the bottom up. It comes ten times a second while a card stands, since pages let a
 * clock run on for only a moment, and empty for half a second after the last one.
 */
export interface PitstopShow {
  cards: (PitCard | null)[];
  /** The cards of a replayed moment, and how fast the replay runs. */
  playback?: boolean;
  clock?: PlaybackClock;
}

export interface PitCard {
  /** One for each visit to the pit lane. */
  id: string;
  /** The row on the stage, 0 at the bottom. */
  slot: number;
  /** In the race, or in the class that the region is limited to. */
  position: number;
  isCamTarget: boolean;
  colors: CarColors;
  name: string;
  flairName: string;
  /**
   * The time in the lane runs; how long the car stood, just after it left its stall; and how long it was in the lane, just
   * after it left that, with a halt or without one.
   */
  phase: "lane" | "service" | "final" | "driveThrough";
  pitLaneSeconds: number;
  /** In the service phase alone. */
  serviceSeconds?: number;
  /** Since the card came up. */
  entryElapsedMs: number;
}

/** Every notice that stands, in one message: a kind that is missing has none, and its card leaves. */
export interface InformationDisplay {
  displays: { [Kind in InformationKind]?: NoticeDisplay<Kind> };
  clear?: boolean;
}

export interface NoticeDisplay<Kind extends InformationKind = InformationKind> {
  /** The same from beginning to end. */
  id: string;
  payload: NoticePayloads[Kind];
  durationMs: number;
  /** Wall clock, for live ones alone. */
  startedAt?: number;
  endsAt?: number;
  /** It stays until another message. */
  fixed?: boolean;
  /** The notice of a replayed moment, so far into its showing. */
  _playback?: boolean;
  timelineElapsedMs?: number;
  _playbackClock?: PlaybackClock;
}

/** As notices name a driver: pages split the full name themselves. */
export interface NoticeDriver {
  name: string;
  /** Stands for a name that the typefaces cannot write. */
  carNumber?: string;
  flairName: string;
  colors: CarColors;
}

export interface NoticePayloads {
  penalty: NoticeDriver & {
    surname?: string;
    /** The lines below are the stewards' own. With a `text`, the notice has a second page. */
    explained?: boolean;
    detail?: { topLine?: string; bottomLine?: string; text?: string };
  };
  fastestLap: NoticeDriver & { lapTime: number };
  offTrack: NoticeDriver & {
    incident: "offTrack" | "spin" | "crash";
    /** The turn's label where it is known; else the page finds it by the other three. */
    turn?: string;
    trackId?: number;
    lapPct?: number;
    turnCount?: number;
  };
  drsEnable: Record<string, never>;
  lapsToGo: { text: string };
  /** The number on the leader's car. */
  newRaceLeader: NoticeDriver & { number: string };
}

/**
 * Starts the film that opens the broadcast, or ends it. Only its pages know how long they take to prepare it, so a start says when
 * it was and no more; a moment of the film is for whoever wants to see that one.
 */
export interface IntroShow {
  active: boolean;
  eventId: string;
  /** Wall clock. */
  startedAt: number;
  elapsedMs?: number;
  remainingMs?: number;
  _controlRemainingMs?: number;
}

export type FilmReport = Readonly<Record<string, string | number>>;

/** The ceremony on the podium, as it stands now. The host's clock leads. */
export interface PodiumShow extends Partial<CeremonyContent> {
  /** False ends it. */
  active: boolean;
  /** Nothing is drawn without it. */
  visible: boolean;
  eventId: string;
  /** Pages get it ready, and show nothing yet. */
  preload: boolean;
  /** It has begun. */
  ready: boolean;
  paused: boolean;
  elapsedMs: number;
  /** Its anthem already sounds in the stream, which records this PC's sound too. */
  muted: boolean;
}

/** Who is honoured, and for what. */
export interface CeremonyContent {
  /** The first three, in the order of their places. */
  drivers: CeremonyDriver[];
  /** Others whose flags fly in the crowd. */
  flagDrivers: CeremonyDriver[];
  seriesName: string;
  seriesLogo: string;
  track: string;
  countryName: string;
  /** "2026-09-20", the local day of the race. */
  date: string;
  round?: number;
}

export interface CeremonyDriver {
  rank: number;
  name: string;
  number?: string;
  countryCode?: string;
  /** His country, as the simulator spells it. Missing for drivers without one. */
  flairName?: string;
  /** The address of the car's cut-out picture. */
  carImage?: string;
  /** The colours of the car, and so of suit and card. */
  color?: string;
  accent?: string;
  trim?: string;
  skin?: string;
  /** The name of the head that the season's file gives him. */
  face?: string;
  /** He or she has chosen a woman's face in the simulator. */
  isWoman?: boolean;
  handOnChest?: boolean;
  /** Where his step is, and how high: metres. */
  x?: number;
  height?: number;
}

export interface PodiumPrepared {
  eventId: string;
  error: string | null;
  /** Whole milliseconds for each step. */
  timing: Readonly<Record<string, number>>;
}

/** What the shows below have in common. One that is sent again keeps its id and says how far it is. */
export interface TimedShow {
  /** False ends it. */
  active: boolean;
  eventId: string;
  durationMs: number;
  elapsedMs: number;
}

export interface ShownDriver extends NoticeDriver {
  carIdx: number;
  firstName: string;
  lastName: string;
}

export interface RaceWinnerShow extends TimedShow {
  driver?: ShownDriver & { carNumber: string; carImageUrl?: string };
}

export interface Last4LapsShow extends TimedShow {
  sessionNum?: number;
  endLap?: number;
  laps?: number[];
  /** The two drivers, the better placed first. */
  rows?: ComparedLaps[];
}

export interface ComparedLaps {
  carIdx: number;
  position: number;
  surname: string;
  flairName: string;
  /** Seconds. In each lap the slower driver has his time, and the faster one the difference, below 0. */
  cells: { type: "time" | "delta"; value: number }[];
}

export interface PolePositionShow extends TimedShow {
  driver?: ShownDriver;
  /** Seconds. */
  lapTime?: number;
  sectors?: SectorTimes;
  /** Against the best sectors of the session: held by this lap, by an earlier one of this driver, or by others. */
  sectorStatuses?: ("purple" | "green" | "yellow" | "")[];
  /** Of the tyre on which the lap was driven. */
  tyreLetter?: string;
}

/** What the three full-screen tables have in common. */
interface StandingsShow extends TimedShow {
  /** Called up by hand. */
  preview: boolean;
  /** Of the league or series; missing where nobody knows it. */
  seriesName?: string;
  /** The address of the series' logo, or of the operator's own; missing where there is none. */
  logo?: string;
  /** The driver of the large picture. */
  featured?: StandingsDriver;
}

export interface StandingsDriver {
  /** 0 for whoever has none. */
  customerId: number;
  /** In the table that is shown, from 1. */
  rank: number;
  /** The full name. */
  name: string;
  /** The key of his flag, which is also the country's name. */
  country: string;
  isCamera: boolean;
  carNumber: string;
  carImageUrl?: string;
}

export interface ChampionshipShow extends StandingsShow, StandingsPart {
  /** The last round with results. */
  round?: number;
  /** The leader stands first on each page. */
  pages?: ChampionshipRow[][];
}

/** Whose standings are shown. */
interface StandingsPart {
  scope?: ConfigSections["championship"]["scope"];
  /** 1 to 10, and 11 for rookies, where the scope is one division. */
  division?: number;
  /** Nobody in this season belongs to a division, so that "all divisions" would be wrong. */
  isUndivided?: boolean;
}

export interface ChampionshipRow extends StandingsDriver {
  points: number;
  /** Points of the rounds that don't count, the best first. */
  dropPoints: number[];
  /** Points that take him past the driver ahead; null for the leader. */
  minToGain: number | null;
}

export interface RaceResultsShow extends StandingsShow {
  /** The round of the season, where the event is one. */
  round?: number;
  eventName?: string;
  /** The title card's large line, such as "RACE", and the line in handwriting below it. */
  cardTitle?: string;
  script?: string;
  track?: string;
  /** Over the table, and over the picture of the featured driver. */
  title?: string;
  featuredTitle?: string;
  /** The first three of a race; empty otherwise. */
  podium?: StandingsDriver[];
  /** Practice, qualifying or warm-up: lap time and tyre, instead of best lap, gap and points. */
  timed?: boolean;
  /** All headings, with those of place, flag and driver. A race without a season has none for points. */
  columns?: string[];
  /** The winner stands first on each page. */
  pages?: ResultRow[][];
}

export interface ResultRow extends StandingsDriver {
  cells: { kind: "bestLap" | "time" | "points" | "tyre"; text: string }[];
}

export interface PointsByRoundShow extends StandingsShow, StandingsPart {
  /** In the order of the season, up to 24, those to come included. */
  rounds?: SeasonRound[];
  drivers?: RoundsDriver[];
  /** Only so many of a season's rounds count. */
  best?: { counted: number; of: number };
  /** How many rounds are dropped so far. */
  drops?: number;
}

export interface SeasonRound {
  number: number;
  /** Where one row stands for several rounds. */
  last?: number;
  track: string;
  /** The key of its flag. */
  country?: string;
  isPending: boolean;
}

export interface RoundsDriver extends StandingsDriver {
  isFeatured: boolean;
  /** One for each round. */
  scores: {
    state: "scored" | "dropped" | "absent" | "pending";
    points: number;
    /** Why he has none. */
    result?: "DSQ" | "DNF" | "DNS";
  }[];
  points: number;
  minToGain: number | null;
}

/**
 * The championship as it would stand now, for the first four, and then around the driver on camera. Lists without "live" hold
 * the official points and order. Without gains (null), the official standings are all there is to show.
 */
export interface LivePointsShow extends TimedShow, Partial<LivePointsModel> {}

export interface LivePointsModel {
  mode: "RACE" | "OFFICIAL";
  title: string;
  sessionNum: number;
  featured: { carIdx: number; customerId: number; name: string; carNumber: string } & Partial<LivePicture>;
  rows: LivePointsRow[];
  topLiveRows: LivePointsRow[];
  showLocalMoment: boolean;
  localBaseRows: LivePointsRow[];
  localRows: LivePointsRow[];
  momentSwitchMs: number;
  topGainRevealMs: number;
  localGainRevealMs: number;
}

interface LivePicture {
  carImageUrl: string;
  colors: CarColors;
}

export interface LivePointsRow extends Partial<LivePicture> {
  customerId: number;
  /** -1 for drivers who are absent today. */
  carIdx: number;
  rank: number;
  /** The full name. */
  name: string;
  flairName: string;
  carNumber: string;
  isCamera: boolean;
  basePoints: number;
  totalPoints: number;
  liveGain: number | null;
  /** For drivers who leave these rows with the live order. */
  projectedLiveGain?: number | null;
  projectedTotalPoints?: number;
}

/** New values for the showing that runs; with `manual`, for the one called up by hand. */
export interface LivePointsUpdate extends Partial<LivePointsModel> {
  eventId: string;
  manual: boolean;
}

export type TowerMode = "normal" | "tyreAge" | "pitStops" | "surname" | "bestLap" | "lastLap" | "battle";
export const TOWER_MODES: readonly TowerMode[] = Object.freeze([
  "normal",
  "tyreAge",
  "pitStops",
  "surname",
  "bestLap",
  "lastLap",
  "battle",
]);

/** Fields that every settings message carries beside the graphic's own section. Only the target's own opacity is sent. */
export interface DerivedSettings {
  visible: boolean;
  opacity?: number;
  obsOpacity?: number;
}

export type SettingsMessage<Section extends keyof ConfigSections> = Partial<ConfigSections[Section]> &
  DerivedSettings & { musicUrl?: string; audioUrl?: string };

/** The tower reads the names of its settings patch, not those in the store. */
export interface TowerConfigMessage extends DerivedSettings {
  /** The host sends `TowerMode` instead: a mode ends the timed one that is running, and every slider move would. */
  mode?: TowerMode;
  autoMode?: boolean;
  tyreInterval?: number;
  pitInterval?: number;
  nameInterval?: number;
  bestLapInterval?: number;
  lastLapInterval?: number;
  duration?: number;
  battleEnabled?: boolean;
  battleScope?: "camera" | "any";
  battleDistance?: number;
  battleDirection?: "ahead" | "behind" | "both";
  battleMaxCars?: number;
  gapMode?: "leader" | "interval" | "both";
  gapCycleUnit?: "laps" | "minutes";
  gapCycleValue?: number;
  maxDrivers?: number;
  useFirstName?: boolean;
  collapsed?: boolean;
  showSpectators?: boolean;
}

export type MirrorKind = "browser" | "streamlabs";
export type FrameFormat = "image/webp" | "image/png" | "image/jpeg";

/** How a mirrored outside page is shown in the stream; its pictures follow as binary frames. */
export interface MirrorSettings {
  mirror: MirrorKind;
  width: number;
  height: number;
  scale: number;
  obsScale: number;
  obsOpacity: number;
  frameFormat: FrameFormat;
  held: boolean;
  obsEnabled: boolean;
  capturing: boolean;
  /** What the mouse does to the window over the game, where clicks otherwise reach the game. */
  mouse?: "usesPage" | "movesWindow";
}

/**
 * What the operator does in a mirrored page's window over the game. Places are fractions of the picture; `modifiers` adds
 * up Alt (1), Ctrl (2), the system's own key (4) and Shift (8).
 */
export type MirrorInput =
  | {
      kind: "mouse";
      action: "move" | "press" | "release";
      x: number;
      y: number;
      /** 0 left, 1 middle, 2 right. */
      button: number;
      clicks: number;
      modifiers: number;
    }
  | { kind: "wheel"; x: number; y: number; right: number; down: number; modifiers: number }
  | {
      kind: "key";
      action: "press" | "release";
      key: string;
      code: string;
      keyCode: number;
      modifiers: number;
    }
  | { kind: "paste"; text: string }
  /** The window itself, by so many real pixels since the last message. */
  | { kind: "drag"; right: number; down: number };
