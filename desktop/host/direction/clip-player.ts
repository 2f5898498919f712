// The host's side of a highlight clip. The control panel works the simulator's replay; here the graphics are kept with it, so
// that tower, map and name tags stand as they stood then, and cards cover the cuts.

import type { HostAnswer, HostMessage, Refusal } from "../../../contract/bridge";
import type { PlaybackClock, ReplayedClip } from "../../../contract/feed";
import type { HighlightClip } from "../../../contract/highlights";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import { type ReplayView, viewOfReplay } from "../replay/replay";
import { isReplay, isSavedReplay, secondsBehind } from "../simulator/tape";
import type { ReplayControls, ReplayDesk } from "./desk";
import type { Reel } from "./reel";
import { replayedClip } from "./replayed-clip";
import type { StingerRoom } from "./stinger-room";

export interface ClipPlayer {
  /** All graphics show the replay, running or not. */
  readonly isOpen: boolean;
  /** Never over the live race: its header would say "REPLAY". */
  readonly isTowerCollapsed: boolean;
  /** What they show at this frame; to be asked at every one. */
  view(telemetry: Telemetry): ReplayView | undefined;

  /** Whether the clip can be played now. Moves nothing. */
  prepare(clipId: string): HostAnswer;
  start(request: ClipRequest): HostAnswer<{ endTime: number }>;
  /** `isFrozen`: another clip follows, and until then the graphics stay as they are. */
  stop(isFrozen: boolean): HostAnswer;
  /** Without an open clip, the last one opens again. */
  pause(): HostAnswer;
  resume(): HostAnswer;
  setSpeed(speed: number): HostAnswer;
  /** Stands there until it is resumed. */
  seek(moment: ClipMoment): HostAnswer;
  /** Resolves once the simulator is live, with the card still over the picture. */
  returnToLive(): Promise<HostAnswer>;
  /** Resolves once the card for this lap covers the picture. */
  announceLap(lap: number): Promise<HostAnswer<{ id: number }>>;
  /** Takes the card away, and the clip that waits beneath it runs. Dropped, nothing is started. */
  finishLapCard(id: number, isDropped: boolean): Promise<HostAnswer>;

  collapseTower(isCollapsed: boolean): void;

  /** The panel has asked where the replay stands: somebody still watches over it. */
  notePoll(): void;
  noteReelPoll(): void;
  /** Nobody is left at the controls, or there is nothing left to control. */
  abandon(): Promise<void>;
}

export interface ClipMoment {
  sessionNum: number;
  sessionTime: number;
  /** To be played from there. */
  seconds: number;
}

export interface ClipRequest extends ClipMoment {
  clipId: string;
  speed: number;
  /** Stands on its first frame until it is resumed. */
  isHeld: boolean;
  /** Of the reel. */
  previous?: string | undefined;
  next?: string | undefined;
}

export interface KnownClips {
  clip(id: string): HighlightClip | undefined;
  /** Why none of them can be played now, such as another event. */
  whyUnplayable(): HostMessage | undefined;
}

export interface ClipPlayerParts {
  desk: ReplayDesk;
  stingers: Pick<StingerRoom, "cover" | "uncover" | "drop">;
  reel: Reel;
  clips: KnownClips;
  session(): SessionInfoRecord;
}

interface OpenClip {
  clip: HighlightClip;
  replayed: ReplayedClip;
  speed: number;
  endTime: number;
  /** Held, it stands at `heldAt`; frozen, it stays as it was shown last. */
  state: "running" | "held" | "frozen";
  heldAt: number;
  shown?: ReplayView;
}

const PAUSED: PlaybackClock = Object.freeze({ paused: true, speed: 0 });
/** The live moment moves on, and so does whoever plays faster than life. */
const SHORT_OF_END_S = 1;
/** Into the card's way out, when the new picture begins to show. */
const STARTS_BENEATH_CARD_MS = 650;
/** A card may need so long to cover the picture, which goes on beneath it. */
const LONGEST_CHANGE_S = 5;
const UNWATCHED_CLIP_MS = 5000;
const UNWATCHED_REEL_MS = 8000;

export function createClipPlayer(parts: ClipPlayerParts): ClipPlayer {
  const { desk, stingers, reel, clips, session } = parts;
  let open: OpenClip | undefined;
  /** The one that was open last, for whoever winds back after its end. */
  let last: OpenClip | undefined;
  let newest: Telemetry | undefined;
  /** Where the picture was when the first clip was asked for. */
  let leftFrom: Telemetry | undefined;
  /** Covers the way back to the live picture until the graphics have changed too. */
  let liveCard: number | undefined;
  let isTowerCollapsed = false;
  let polledMs = 0;
  let reelPolledMs = 0;
  let isLeaving = false;

  function change(next: OpenClip | undefined): void {
    open = next;
    leftFrom = undefined;
    last = next ?? last;
    polledMs = performance.now();
  }

  /** Whoever has the replay now, the clip is not played on top of it. */
  function withDesk<Extra>(act: (controls: ReplayControls) => HostAnswer<Extra>): HostAnswer<Extra> {
    const taken = desk.take("player");
    return taken.ok ? act(taken.controls) : taken;
  }

  function changeClip(changes: (clip: OpenClip) => Partial<OpenClip>): HostAnswer {
    return withDesk(() => {
      const clip = open ?? last;
      if (!clip) return refuse("highlights.unknownClip");
      change({ ...clip, ...changes(clip) });
      return { ok: true };
    });
  }

  async function run(): Promise<HostAnswer> {
    const clip = open ?? last;
    if (!clip) return refuse("highlights.unknownClip");
    const taken = desk.take("player");
    if (!taken.ok) return taken;
    change({ ...clip, state: "running" });
    return taken.controls.setSpeed(clip.speed).done;
  }

  function close(): void {
    isTowerCollapsed = false;
    change(undefined);
    desk.leave("player");
    if (liveCard !== undefined) void stingers.uncover(liveCard);
    liveCard = undefined;
  }

  /** The tape may end before the clip does, and of a running race it has only the past. */
  function endOf({ sessionNum, sessionTime, seconds }: ClipMoment): number {
    const wanted = sessionTime + seconds;
    if (newest?.ReplaySessionNum !== sessionNum) return wanted;
    return Math.min(wanted, newest.ReplaySessionTime + secondsBehind(newest) - SHORT_OF_END_S);
  }

  function isUnwatched(): boolean {
    const nowMs = performance.now();
    const isLost = open?.state === "running" && nowMs - polledMs > UNWATCHED_CLIP_MS;
    return isLost || (reel.isOn && nowMs - reelPolledMs > UNWATCHED_REEL_MS);
  }

  async function abandon(): Promise<void> {
    if (isLeaving || (!open && !reel.isOn && desk.owner !== "player")) return;
    isLeaving = true;
    reel.end();
    // Live graphics would be wrong over a replay that nobody ends.
    const taken = desk.take("player");
    if (taken.ok) await taken.controls.returnToLive().done;
    close();
    isLeaving = false;
  }

  return {
    get isOpen() {
      return open !== undefined;
    },
    get isTowerCollapsed() {
      return open !== undefined && isTowerCollapsed;
    },
    collapseTower(isCollapsed) {
      isTowerCollapsed = isCollapsed;
    },
    view(telemetry) {
      newest = telemetry;
      if (isUnwatched()) void abandon();
      // Somebody has gone back to the live picture, and nobody asks after a clip that is paused.
      if (open?.state === "held" && !isReplay(telemetry) && !isSavedReplay(session())) close();
      // The picture is there already, and live graphics would stand over it.
      if (!open) return leftFrom && hasJumped(leftFrom, telemetry) ? nothingAt(telemetry) : undefined;
      const { clip, replayed, state, heldAt, endTime } = open;
      const now = { ...viewOfReplay(telemetry), clip: replayed };
      const isInClip = now.sessionNum === clip.sessionNum && now.sessionTime < endTime;
      if (state === "held") {
        open.shown = { ...now, sessionNum: clip.sessionNum, sessionTime: heldAt, clock: PAUSED };
      } else if (state === "running" && isInClip) open.shown = now;
      // The simulator runs on: to the panel a replay that stands still has failed.
      else open.shown = { ...(open.shown ?? now), clock: PAUSED };
      return open.shown;
    },

    prepare(clipId) {
      if (!clips.clip(clipId)) return refuse("highlights.unknownClip");
      const reason = clips.whyUnplayable();
      if (reason) return { ok: false, ...reason };
      return withDesk(() => {
        leftFrom ??= newest;
        return { ok: true };
      });
    },
    start({ clipId, speed, isHeld, previous = "", next = "", ...moment }) {
      const clip = clips.clip(clipId);
      if (!clip) return refuse("highlights.unknownClip");
      return withDesk(() => {
        const endTime = endOf(moment);
        change({
          clip,
          replayed: replayedClip(clip, clips.clip(previous), clips.clip(next)),
          speed,
          endTime,
          state: isHeld ? "held" : "running",
          heldAt: moment.sessionTime,
        });
        return { ok: true, endTime };
      });
    },
    stop(isFrozen) {
      if (!isFrozen) close();
      else if (open) change({ ...open, state: "frozen" });
      return { ok: true };
    },
    pause: () => changeClip(({ shown, heldAt }) => ({ state: "held", heldAt: shown?.sessionTime ?? heldAt })),
    resume: () => changeClip(() => ({ state: "running" })),
    setSpeed: (speed) => changeClip(() => ({ speed })),
    seek: (moment) =>
      changeClip(() => ({ state: "held", heldAt: moment.sessionTime, endTime: endOf(moment) })),

    async returnToLive() {
      const taken = desk.take("player");
      if (!taken.ok) return taken;
      const isExtended = (open ?? last)?.clip.mode === "extended";
      const card =
        isExtended && !isSavedReplay(session()) ? await stingers.cover({ kind: "live" }) : undefined;
      if (open) change({ ...open, state: "frozen" });
      const answer = await taken.controls.returnToLive().done;
      if (answer.ok) liveCard = card;
      else if (card !== undefined) stingers.drop(card);
      return answer;
    },
    async announceLap(lap) {
      return { ok: true, id: await stingers.cover({ kind: "lap", lap }) };
    },
    async finishLapCard(id, isDropped) {
      if (isDropped) {
        stingers.drop(id);
        return { ok: true };
      }
      const waiting = open;
      // Without a card the picture would only stand still.
      if (await stingers.uncover(id)) await sleep(STARTS_BENEATH_CARD_MS);
      return open === waiting ? run() : refuse("replay.notReached");
    },

    notePoll() {
      polledMs = performance.now();
    },
    noteReelPoll() {
      reelPolledMs = performance.now();
    },
    abandon,
  };
}

function hasJumped(from: Telemetry, to: Telemetry): boolean {
  const passedS = to.ReplaySessionTime - from.ReplaySessionTime;
  return (
    to.ReplaySessionNum !== from.ReplaySessionNum || passedS < -LONGEST_CHANGE_S || passedS > LONGEST_CHANGE_S
  );
}

/** A moment that nobody has seen: graphics hide. */
function nothingAt(telemetry: Telemetry): ReplayView {
  return { ...viewOfReplay(telemetry), sessionNum: -1, clip: {} };
}

function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

function refuse(code: string): Refusal {
  return { ok: false, code };
}
