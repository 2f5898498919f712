// What the cards, the notices and the films say: the content of their messages on the feed.

import type { SectorTimes } from "./positions";
import type { InformationKind } from "./regions";

export interface PlaybackClock {
  paused: boolean;
  speed: number;
}

/** As the driver painted the car, "#" and six digits each. */
export interface CarColors {
  primary: string | null;
  secondary: string | null;
  tertiary: string | null;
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
  /** For live ones alone. */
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
  fastestLap: NoticeDriver & OfClass & { lapTime: number };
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
  newRaceLeader: NoticeDriver & OfClass & { number: string };
}

/** Where several classes race. */
export interface OfClass {
  /** It is true within this class alone. */
  className?: string;
}

/** What cards and full-screen tables have in common. One that is sent again keeps its id and says how far it is. */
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

export interface RaceWinnerShow extends TimedShow, OfClass {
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

export interface PolePositionShow extends TimedShow, OfClass {
  driver?: ShownDriver;
  /** Seconds. */
  lapTime?: number;
  sectors?: SectorTimes;
  /** Against the best sectors of the session: held by this lap, by an earlier one of this driver, or by others. */
  sectorStatuses?: ("purple" | "green" | "yellow" | "")[];
  /** Of the tyre on which the lap was driven. */
  tyreLetter?: string;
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

/**
 * Starts the film that opens the broadcast, or ends it. The host's clock leads: its pages get ready, and begin when they are told. With
 * neither word of that, a page begins by itself as soon as it is ready, which is for whoever wants to see a moment of the film.
 */
export interface IntroShow {
  active: boolean;
  eventId: string;
  startedAt: number;
  /** Pages get it ready, and show nothing yet. */
  preload?: boolean;
  /** It has begun, and runs on while a page that joins it still gets ready. */
  ready?: boolean;
  elapsedMs?: number;
  remainingMs?: number;
  _controlRemainingMs?: number;
}

export type FilmReport = Readonly<Record<string, string | number>>;

/** The ceremony on the podium, as it stands now. The host's clock leads. */
export interface PodiumState extends Partial<CeremonyContent> {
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
  /** Where several classes race. */
  className?: string;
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
