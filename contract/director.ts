// What the Director Cut page knows of the race, and what it may ask for.

import type { ClipEventType } from "./highlights";
import type { PanelText } from "./panel-text";
import type { TrackHazard } from "./positions";

export type DirectorMode = "manual" | "starting" | "live" | "replay" | "waiting" | "error";

export interface DirectorSnapshot {
  /** The event with its session: a car may be another driver in the next. */
  sessionKey: string;
  /** The event, and whether it runs or is a recording. */
  sourceIdentity: string;
  available: boolean;
  /** Somebody else has the replay for now. */
  locked: boolean;
  connected: boolean;
  unavailableReason: PanelText | null;
  trackName: string;
  trackId: number | null;
  monitor: DirectorMonitor;
  /** The picture. */
  replay: {
    onAir: boolean;
    /** 0 while it stands. */
    speed: number;
    sessionTime: number;
    camCarIdx: number;
    camGroupNumber: number;
  };
  /** In running order. */
  drivers: DirectorDriver[];
  cameras: CameraGroup[];
  /** Names that the simulator may have on other tracks too. */
  cameraCatalog: readonly string[];
  auto: AutoDirectorState;
  /** Newest first. */
  moments: RaceMoment[];
}

/** The live race. */
export interface DirectorMonitor {
  sessionType: string;
  sessionName: string;
  sessionTime: number;
  /** The simulator tells of its replay alone, so nobody knows the race. */
  frozen: boolean;
  /** 0 without a lap count. */
  lapsTotal: number;
  /** Seconds. */
  remaining: number;
  /** °C, and metres a second. */
  airTemp?: number;
  trackTemp?: number;
  windSpeed?: number;
  hazards: TrackHazard;
}

export interface DirectorDriver {
  carIdx: number;
  carNumber: string;
  name: string;
  carName: string;
  carClassId: number;
  /** Red, green and blue in its lower 24 bits. */
  carClassColor: number;
  carClassName: string;
  license: string;
  /** Red, green and blue, as the simulator shows this licence. */
  licenseColor: number;
  iRating: number;
  /** Within the whole field, and within the class. */
  position: number;
  classPosition: number;
  /** The one that the car drives, from 1. */
  lap: number;
  /** -1 out of the world. */
  lapDistPct: number;
  /** Seconds behind the first of the class, and behind the car ahead there. */
  gap?: number;
  interval?: number;
  lapsBehind: number;
  lastLapTime?: number;
  bestLapTime?: number;
  isInPit: boolean;
  isOffTrack: boolean;
  isFinished: boolean;
  isOut: boolean;
}

export interface AutoDirectorState {
  active: boolean;
  mode: DirectorMode;
  /** It directs the race as it was at the replay's point, in session seconds. */
  playback: { active: boolean; clock?: number };
  error?: PanelText;
  reason?: PanelText;
  /** Newest first. */
  history: { at: number; text: PanelText }[];
  /** Replays that wait for an opening. */
  queued: number;
  queueStatus?: PanelText;
}

export interface RaceMoment {
  id: string;
  type: ClipEventType;
  sessionTime: number;
  /** The replay begins so many seconds before. */
  preRoll: number;
  detail: PanelText;
  carNumber: string;
  driverName: string;
  /** The name of a group. */
  camera: string;
  sourceIdentity: string;
}

export const DIRECTOR_ACTIONS = ["cut", "live", "pause", "play", "replay", "speed", "event"] as const;
export type DirectorAction = (typeof DIRECTOR_ACTIONS)[number];

export interface DirectorRequest {
  action: DirectorAction;
  /** Both as in the newest snapshot. */
  sessionKey: string;
  sourceIdentity: string;
  carIdx: number | null;
  cameraGroupName: string;
  /** 0.5, 1 or 2. */
  speed: number;
  /** How far "replay" goes back: 5 or 10. */
  seconds?: number;
  /** The moment that "event" shows. */
  eventId?: string;
}
export const DIRECTOR_SPEEDS: readonly number[] = Object.freeze([0.5, 1, 2]);
export const DIRECTOR_STEPS: readonly number[] = Object.freeze([5, 10]);

export interface CameraGroup {
  GroupNum: number;
  GroupName: string;
}
