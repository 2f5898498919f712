// Decides which race a graphic shows: the live one, or the one that a replay plays. Every graphic asks here, so that they
// all change over at the same moment. The live race is followed on all the while, and is there again as it is by then.

import type { HighlightSnapshot, PlaybackClock } from "../../../contract/feed";
import type { LivePositionsRecord } from "../../../contract/positions";
import { REGION_CLIENTS, type RegionClientName } from "../../../contract/regions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { normalizePlaybackClock } from "../playback-clock";
import type { FeedEventArguments } from "../ws-client";

export interface Race {
  readonly isLive: boolean;
  sessionInfo: SessionInfoRecord | null;
  /** All that is known of the moment: what telemetry has said so far, or the replayed frame. */
  frame: Partial<HighlightSnapshot>;
  positions: LivePositionsRecord | null;
  /** How the replay runs. The live race needs none. */
  clock: PlaybackClock | null;
  /** The frame does not follow on the one before it: somebody moved the replay, or plays it backwards. */
  hasJumped: boolean;
  /** What this graphic showed at the replayed moment, when a page over the game has noted it. */
  stored: unknown;
  /** The simulator plays a file that the host has never seen live. */
  isRawReplay: boolean;
}

/** Why everything that was shown is to be forgotten. */
export type Beginning =
  /** A replay takes over, or hands back. */
  | "other race"
  | "other session"
  /** The host or the simulator was gone, or the session was started again. */
  | "restart";

/** After `begin`, what is known of the race already is told again, beginning with its document. */
export interface RaceListener {
  begin?(race: Race, why: Beginning): void;
  sessionInfo?(race: Race): void;
  /** `changes` holds only what is new; the race has the whole frame. */
  frame?(race: Race, changes: Partial<HighlightSnapshot>): void;
  positions?(race: Race): void;
}

export interface RaceSource {
  /** Every message of the feed goes through here. */
  take(...event: FeedEventArguments): void;
  /** The one that is shown. */
  readonly race: Race;
  readonly live: Race;
}

/** Replayed frames lie closer together than this, but for those of a fast replay. */
const LONGEST_STEP_S = 2;

/** `always` hears of the live race while a replay is shown too. */
export function followRace(
  client: RegionClientName,
  shown: RaceListener,
  always: RaceListener = {},
): RaceSource {
  const graphic = REGION_CLIENTS[client].overlay;
  // Frames come more often than orders, and bring what all the others have shown.
  const isStoredInOrder = client === "tower";
  const live = emptyRace(true);
  let replayed = emptyRace(false);
  let followsReplay = false;
  /** A reel plays to every graphic, whatever its region follows. */
  let isInHighlights = false;
  let race = live;

  const isMine = (graphics: Record<string, boolean> | undefined) => !graphics || graphics[graphic] === true;
  const listeners = (of: Race) => [of === race && shown, of === live && always].filter((each) => !!each);

  function changeOver(why: Beginning = "other race"): void {
    const next = followsReplay || isInHighlights ? replayed : live;
    if (next === race) return;
    race = next;
    if (race === replayed) replayed.sessionInfo ??= live.sessionInfo;
    // The next replay may be of another session.
    else replayed = emptyRace(false);
    begin(race, why, [shown]);
    if (Object.keys(race.frame).length > 0) shown.frame?.(race, race.frame);
    if (race.positions) shown.positions?.(race);
  }

  function begin(of: Race, why: Beginning, listeners: RaceListener[]): void {
    for (const listener of listeners) {
      listener.begin?.(of, why);
      if (of.sessionInfo) listener.sessionInfo?.(of);
    }
  }

  function beginAfresh(): void {
    // The drivers are still the same, and whoever has gone is left out by the next document.
    Object.assign(live, emptyRace(true), { sessionInfo: live.sessionInfo });
    Object.assign(replayed, emptyRace(false), { sessionInfo: replayed.sessionInfo });
    // Their end may have been lost with the connection. If they go on, the next frame says so.
    isInHighlights = false;
    begin(live, "restart", [always]);
    if (race === replayed && !followsReplay) changeOver("restart");
    else begin(race, "restart", [shown]);
  }

  /** Telemetry and positions both tell of it, in either order. */
  function noteSession(of: Race, sessionNum: number | undefined): void {
    const before = sessionNumOf(of);
    if (sessionNum === undefined || before === undefined || sessionNum === before) return;
    of.positions = null;
    // Telemetry brings only what has changed: the camera may still be on the same car.
    of.frame = { ...of.frame, SessionNum: sessionNum };
    begin(of, "other session", listeners(of));
  }

  function takeFrame(snapshot: HighlightSnapshot): void {
    if (!isMine(snapshot._playbackTargets)) return;
    if (!snapshot._playbackTargets) isInHighlights = true;
    changeOver();
    if (race.isLive) return;
    const clock = normalizePlaybackClock(snapshot._playbackClock);
    race.hasJumped = isElsewhere(race.frame, snapshot, clock.speed);
    noteSession(race, momentOf(snapshot).sessionNum);
    Object.assign(race, { frame: snapshot, clock });
    if (!isStoredInOrder) race.stored = snapshot._presentation?.[client];
    if (snapshot._rawReplay) race.isRawReplay = true;
    shown.frame?.(race, snapshot);
  }

  function takePositions(positions: LivePositionsRecord): void {
    const { _playbackTargets: graphics, meta } = positions;
    // During highlights the order without graphics is theirs.
    const of = graphics || isInHighlights ? replayed : live;
    // The last order of a replay that has just ended.
    const isLate = of === replayed && race === live;
    if (!isMine(graphics) || isLate) return;
    noteSession(of, meta?.sessionNum);
    of.positions = positions;
    if (isStoredInOrder) of.stored = positions._presentation?.[client];
    for (const listener of listeners(of)) listener.positions?.(of);
  }

  return {
    get race() {
      return race;
    },
    get live() {
      return live;
    },
    take(...[kind, payload]) {
      switch (kind) {
        case "SessionInfo":
          live.sessionInfo = payload;
          for (const listener of listeners(live)) listener.sessionInfo?.(live);
          break;
        case "PlaybackSessionInfo":
          if (!isMine(payload.targets)) break;
          // It may come before the first frame of its replay.
          replayed.sessionInfo = payload.sessionInfo;
          replayed.isRawReplay = payload._rawReplay === true;
          if (race === replayed) shown.sessionInfo?.(race);
          break;
        case "HighlightSessionInfo":
          if (race === live) break;
          race.sessionInfo = payload;
          shown.sessionInfo?.(race);
          break;
        case "Telemetry":
          noteSession(live, payload.SessionNum);
          Object.assign(live.frame, payload);
          for (const listener of listeners(live)) listener.frame?.(live, payload);
          break;
        case "LivePositions":
          takePositions(payload);
          break;
        case "PlaybackModeState":
          followsReplay = payload[graphic] === true;
          changeOver();
          break;
        case "HighlightSnapshot":
          takeFrame(payload);
          break;
        case "HighlightSnapshotEnd":
          isInHighlights = false;
          changeOver();
          break;
        case "SessionRestart":
        case "Disconnected":
          beginAfresh();
          break;
      }
    },
  };
}

function emptyRace(isLive: boolean): Race {
  return {
    isLive,
    sessionInfo: null,
    frame: {},
    positions: null,
    clock: null,
    hasJumped: false,
    stored: undefined,
    isRawReplay: false,
  };
}

function sessionNumOf({ frame, positions }: Race): number | undefined {
  return momentOf(frame).sessionNum ?? positions?.meta?.sessionNum;
}

/** The moment that a frame shows, which a reel may give apart from the simulator's own. */
export function momentOf(frame: Partial<HighlightSnapshot>): { sessionNum?: number; sessionTime?: number } {
  return {
    sessionNum: frame._playbackSessionNum ?? frame.SessionNum,
    sessionTime: frame._playbackSessionTime ?? frame.SessionTime,
  };
}

function isElsewhere(
  before: Partial<HighlightSnapshot>,
  next: Partial<HighlightSnapshot>,
  speed: number,
): boolean {
  const from = momentOf(before);
  const to = momentOf(next);
  if (from.sessionTime === undefined || to.sessionTime === undefined) return false;
  const passedS = to.sessionTime - from.sessionTime;
  const isOtherSession = from.sessionNum !== to.sessionNum;
  return isOtherSession || passedS < 0 || passedS > Math.max(LONGEST_STEP_S, 1.5 * speed);
}
