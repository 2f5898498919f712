// Plays highlight clips through the simulator's replay, one after the other, and keeps the graphics with them: tower, map and
// name tags stand as they stood then. Cards cover every jump in time until frames show the new moment through its camera.

import type { HostAnswer, HostMessage, Refusal } from "../../../contract/bridge";
import type { ReplayedClip } from "../../../contract/feed";
import type {
  HighlightClip,
  PlayerPhase,
  PlayRequest,
  ReelPlayer,
  SeekRequest,
} from "../../../contract/highlights";
import type { Position } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import { type Telemetry, TRACK_SURFACES } from "../../../contract/telemetry";
import {
  cameraAtOffset,
  compareLapClips,
  createPlaybackHealth,
  isFlashMode,
  lapGroupKey,
} from "../../highlight-player-core";
import { driversOf } from "../events/drivers";
import { type ReplayView, viewOfReplay } from "../replay/replay";
import { isReplay, isSavedReplay, playbackClock, secondsBehind } from "../simulator/tape";
import { GRAPHICS_CHANGE_MS } from "./cuts";
import { type Command, LEADER, type ReplayControls, type ReplayDesk } from "./desk";
import {
  cardInto,
  entryOf,
  follow,
  type Instant,
  landed,
  type NextStep,
  NOTHING_PLAYED,
  type Place,
  placeAt,
  secondsLeft,
} from "./playing";
import type { Reel } from "./reel";
import { replayedClip, startOf } from "./replayed-clip";
import type { StingerCard, StingerRoom } from "./stinger-room";

export interface ClipPlayer {
  /** The same for every panel, and told to `onChange` whenever it is another one. */
  readonly state: ReelPlayer;
  readonly sequence: readonly HighlightClip[];
  onChange(tell: (state: ReelPlayer) => void): void;

  play(request?: PlayRequest): Promise<HostAnswer>;
  pause(): Promise<HostAnswer>;
  resume(): Promise<HostAnswer>;
  seek(request: SeekRequest): Promise<HostAnswer>;
  setSpeed(speed: number): Promise<HostAnswer>;
  /** Resolves once the picture is live again. */
  stop(): Promise<HostAnswer>;
  /** The list has other clips from now on. */
  forget(): void;

  /** All graphics show the replay, running or not. */
  readonly isOpen: boolean;
  /** The race's start has the picture to itself. */
  readonly isTowerCollapsed: boolean;
  /** What the graphics show at this frame; to be asked at every one. */
  view(telemetry: Telemetry): ReplayView | undefined;
  /** The simulator has gone. */
  lose(): void;
}

export interface ClipPlayerParts {
  desk: ReplayDesk;
  stingers: Pick<StingerRoom, "cover" | "settled" | "uncover" | "drop">;
  reel: Reel;
  /** Of the reel and beside it. */
  clips(): readonly HighlightClip[];
  /** Why none of them can be played now, such as another event. */
  whyUnplayable(): HostMessage | undefined;
  announcesLaps(): boolean;
  session(): SessionInfoRecord;
  /** The live race, the leader first. */
  liveOrder(): readonly Pick<Position, "carIdx">[];
  /** Another one is on air. */
  onClip(): void;
}

interface Entry {
  isHeld?: boolean;
  /** The operator has moved within a clip. */
  isSought?: boolean;
  card?: StingerCard;
  /** When the picture should be there; without it, whenever it is. */
  dueMs?: number;
}

type PlayerText = NonNullable<ReelPlayer["text"]>;

/** Ends playing with a text for the operator. */
class PlayerFault extends Error {
  constructor(readonly text: PlayerText) {
    super(JSON.stringify(text));
  }
}

const TOLD_EVERY_MS = 250;
/** Pages draw the new moment beneath the card. */
const DRAWN_AFTER_MS = 120;
/** The live moment moves on, and so does whoever plays faster than life. */
const SHORT_OF_END_S = 1.5;
/** Until it is known how long this simulator takes. */
const FIRST_SEEK_MS = 300;

export function createClipPlayer(parts: ClipPlayerParts): ClipPlayer {
  const { desk, stingers, reel, clips, session } = parts;
  let playing = NOTHING_PLAYED;
  // A panel that outlives the host's restart must see that these are others.
  let sequenceId = Math.floor(Date.now() / 1000);
  let phase: PlayerPhase = "idle";
  let text: PlayerText | undefined;
  let speed = 1;
  let shown: ReplayedClip | undefined;
  let newest: Telemetry | undefined;
  /** What was on air before the reel. */
  let before: Pick<Telemetry, "CamCarIdx" | "CamGroupNumber"> | undefined;
  let health = createPlaybackHealth();
  let hasRecovered = false;
  let seekMs = FIRST_SEEK_MS;
  let tell: (state: ReelPlayer) => void = () => {};
  let toldMs = 0;
  /** One step after the other: what the operator asks for waits until the picture is whole. */
  let atWork: Promise<unknown> = Promise.resolve();
  let stepsAtWork = 0;

  const isOnAir = () => ["loading", "playing", "paused"].includes(phase);
  // A card stands for two seconds, in which a fast replay would be through with the clip.
  const announcesLaps = () => parts.announcesLaps() && speed <= 1;
  const currentClip = () => playing.sequence[playing.at];

  function stateNow(): ReelPlayer {
    const { at: currentIdx, elapsedS: clipElapsed } = playing;
    return { phase, ...(text && { text }), sequenceId, currentIdx, clipElapsed, speed };
  }

  function change(next: PlayerPhase = phase, words?: PlayerText): void {
    phase = next;
    text = words;
    toldMs = performance.now();
    tell(stateNow());
  }

  function take(sequence: readonly HighlightClip[], goesOn: boolean, at = 0): void {
    sequenceId++;
    playing = { ...NOTHING_PLAYED, sequence, goesOn, at };
  }

  /** Goes on with the clip that played last, if it still belongs to the reel. */
  function takeReel(): void {
    const last = currentClip()?.id;
    const sequence = clips()
      .filter(({ included }) => included)
      .sort(compareLapClips);
    const at = sequence.findIndex(({ id }) => id === last);
    take(sequence, true, Math.max(0, at));
  }

  // ---- One step after the other

  function act(step: () => Promise<void>): Promise<HostAnswer> {
    stepsAtWork++;
    const done = atWork.then(async (): Promise<HostAnswer> => {
      try {
        await step();
        return OK;
      } catch (error) {
        if (!(error instanceof PlayerFault)) throw error;
        await giveUp(error.text);
        return { ok: false, ...("message" in error.text && error.text.message) };
      } finally {
        stepsAtWork--;
      }
    });
    atWork = done.catch(() => {});
    return done;
  }

  function controls(): ReplayControls {
    const taken = desk.take("player");
    if (!taken.ok) throw new PlayerFault({ message: messageOf(taken) });
    return taken.controls;
  }

  /** Whatever went wrong, no replay stays on air that nobody ends. */
  async function giveUp(reason: PlayerText): Promise<void> {
    if (desk.owner === "player") await backToLive().catch(() => {});
    close();
    change("error", reason);
  }

  function close(): void {
    shown = undefined;
    reel.end();
    desk.leave("player");
  }

  // ---- The picture

  async function goTo(
    place: Place,
    { isHeld = false, isSought = false, card, dueMs }: Entry = {},
  ): Promise<void> {
    const clip = playableClip(place.at);
    const tape = controls();
    const isOpening = shown === undefined;
    if (isOpening) {
      before = newest;
      change("loading");
    }

    const cardId = await stingers.cover(card ?? (isOpening ? openingOf(clip) : { kind: "cut" }));
    showGraphics(clip);
    const askedMs = performance.now();
    const lateS = dueMs === undefined ? 0 : ((askedMs + seekMs - dueMs) / 1000) * speed;
    const offsetS = entryOf(clip, place.offsetS, lateS);
    const failure = isSought ? "highlights.seekFailed" : "highlights.playbackFailed";
    try {
      await moveTape(tape, clip, offsetS, isHeld, failure);
    } catch (error) {
      stingers.drop(cardId);
      throw error;
    }
    const nowMs = performance.now();
    if (!isHeld) seekMs = 0.7 * seekMs + 0.3 * (nowMs - askedMs);
    land(place, dueMs ?? nowMs, isHeld);
    reel.showScene();
    void stingers
      .settled(isOpening ? GRAPHICS_CHANGE_MS : DRAWN_AFTER_MS)
      .then(() => stingers.uncover(cardId))
      .then(playMusic);
  }

  function playableClip(at: number): HighlightClip {
    const clip = playing.sequence[at];
    if (!clip) throw new PlayerFault({ message: { code: "highlights.unknownClip" } });
    const reason = parts.whyUnplayable();
    if (reason) throw new PlayerFault({ message: reason });
    return clip;
  }

  /** They go with the picture from here on, wherever it is. */
  function showGraphics({ mode }: HighlightClip): void {
    shown ??= {};
    if (mode === "extended") reel.end();
    else if (!reel.isOn) reel.begin(mode);
  }

  /** To this second of the clip, seen through its camera, running or not. */
  async function moveTape(
    { seek, setSpeed }: ReplayControls,
    clip: HighlightClip,
    offsetS: number,
    isHeld: boolean,
    failure: string,
  ): Promise<void> {
    const sessionTimeMs = Math.round((startOf(clip) + offsetS) * 1000);
    await Promise.all([
      reached(seek({ sessionNum: clip.sessionNum, sessionTimeMs }), failure),
      isHeld && reached(setSpeed(0), failure),
      point(clip, offsetS),
    ]);
    // At the live moment no replay runs faster than life, or slower.
    const isAsked = playbackClock(newest!).speed === (isHeld ? 0 : speed);
    if (!isAsked) await reached(setSpeed(speed), failure);
  }

  function openingOf(clip: HighlightClip): StingerCard {
    const isStart = isFlashMode(clip.mode) && clip.type.startsWith("START");
    return isStart ? { kind: "start" } : cardInto(playing, clip, announcesLaps());
  }

  /** From one clip into the next without a jump, only the camera changes. */
  async function runInto(at: number, dueMs: number): Promise<void> {
    await point(playing.sequence[at]!, 0);
    land({ at, offsetS: 0 }, dueMs, false);
  }

  function land(place: Place, dueMs: number, isHeld: boolean): void {
    playing = landed(playing, place, instant(), dueMs);
    const clip = currentClip()!;
    const { sequence, at, goesOn } = playing;
    shown = replayedClip(clip, sequence[at - 1], goesOn ? sequence[at + 1] : undefined);
    if (newest!.ReplaySessionNum === clip.sessionNum) {
      const tapeEnd = newest!.ReplaySessionTime + secondsBehind(newest!);
      playing = { ...playing, endTime: Math.min(playing.endTime, tapeEnd - SHORT_OF_END_S) };
    }
    health = createPlaybackHealth({ maxInvalidSamples: 6, stallTimeoutMs: 3000 });
    hasRecovered = false;
    parts.onClip();
    change(isHeld ? "paused" : "playing");
  }

  async function point({ carNum, ...clip }: HighlightClip, offsetS: number): Promise<void> {
    const { cameraGroup, cameraGroupNum } = cameraAtOffset(clip, offsetS);
    const shot = { car: carNum || LEADER, group: cameraGroupNum, groupName: cameraGroup };
    await reached(controls().pointCamera(shot), "highlights.playerFailed");
  }

  /** The simulator would leave the camera on the last clip's car. */
  async function lookAtRace({ pointCamera }: ReplayControls): Promise<void> {
    if (!before) return;
    const isDriving = (carIdx: number) => {
      const surface = newest!.CarIdxTrackSurface[carIdx];
      return surface === TRACK_SURFACES.OnTrack || surface === TRACK_SURFACES.OffTrack;
    };
    const { CamCarIdx, CamGroupNumber: group } = before;
    const cars = [CamCarIdx, ...parts.liveOrder().map(({ carIdx }) => carIdx)];
    const car = driversOf(session()).get(cars.find(isDriving) ?? CamCarIdx)?.carNumber;
    if (car !== undefined) await pointCamera({ car, group }).done;
  }

  async function backToLive(): Promise<void> {
    const tape = controls();
    const { returnToLive } = tape;
    if (isSavedReplay(session())) {
      await reached(returnToLive(), "highlights.liveFailed");
      close();
      return;
    }
    const cardId = await stingers.cover({ kind: "live" });
    try {
      await reached(returnToLive(), "highlights.liveFailed");
      await lookAtRace(tape);
    } catch (error) {
      stingers.drop(cardId);
      throw error;
    }
    close();
    await stingers.settled(GRAPHICS_CHANGE_MS);
    void stingers.uncover(cardId);
  }

  async function finish(): Promise<void> {
    change("loading", { key: "highlights.player.returningLive" });
    await backToLive();
    change("ended", { key: "highlights.player.endedLive" });
  }

  function playMusic(): void {
    if (phase === "playing") reel.goOn((secondsLeft(playing) / speed) * 1000);
  }

  // ---- From frame to frame

  function instant(): Instant {
    const { ReplaySessionTime: sessionTime } = newest!;
    return { sessionTime, speed: playbackClock(newest!).speed, nowMs: performance.now() };
  }

  function followFrame(telemetry: Telemetry): void {
    const isLiveAgain = !isReplay(telemetry) && !isSavedReplay(session());
    if (phase === "paused" && isLiveAgain) {
      // Somebody has gone back to the live picture by hand.
      close();
      change("idle");
    }
    if (phase !== "playing") return;
    if (isLiveAgain) {
      void act(() => Promise.reject(new PlayerFault({ key: "highlights.replayInterrupted" })));
      return;
    }
    const elapsed = telemetry.ReplaySessionTime;
    const valid = telemetry.ReplaySessionNum === currentClip()!.sessionNum;
    const sample = { valid, elapsed, finished: false, paused: false };
    if (health.observe(sample, performance.now()).failed) {
      void act(recover);
      return;
    }
    const now = { ...instant(), speed };
    const { playing: next, next: step } = follow(playing, now, announcesLaps());
    playing = next;
    if (step) void act(() => perform(step));
    else if (now.nowMs - toldMs >= TOLD_EVERY_MS) change(phase, text);
  }

  async function perform(step: NextStep): Promise<void> {
    switch (step.kind) {
      case "end":
        return finish();
      case "camera":
        return point({ ...currentClip()!, ...step.camera, cameraCuts: [] }, 0);
      case "clip": {
        const { at, dueMs, isJoined } = step;
        if (isJoined) return runInto(at, dueMs);
        const card = cardInto(playing, playing.sequence[at]!, announcesLaps());
        return goTo({ at, offsetS: 0 }, { card, dueMs });
      }
    }
  }

  /** Somebody has stopped the replay: it runs on once, and the second time they seem to mean it. */
  async function recover(): Promise<void> {
    if (hasRecovered) throw new PlayerFault({ key: "highlights.replayStalled" });
    await reached(controls().setSpeed(speed), "highlights.replayStalled");
    hasRecovered = true;
    health.reset();
  }

  return {
    get state() {
      return stateNow();
    },
    get sequence() {
      return playing.sequence;
    },
    onChange(listener) {
      tell = listener;
    },

    play: ({ clipId, again = false } = {}) =>
      act(async () => {
        if (clipId === undefined) {
          takeReel();
          await goTo({ at: again ? 0 : playing.at, offsetS: 0 });
          return;
        }
        const wanted = clips().filter(({ id, included }) => included || id === clipId);
        const sequence = wanted.sort(compareLapClips);
        const at = sequence.findIndex(({ id }) => id === clipId);
        take(sequence, false, at);
        await goTo({ at, offsetS: 0 });
      }),
    pause: () =>
      act(async () => {
        if (phase !== "playing") return;
        await reached(controls().setSpeed(0), "highlights.pauseFailed");
        reel.pause();
        change("paused");
      }),
    resume: () =>
      act(async () => {
        if (phase !== "paused") return;
        const { setSpeed } = controls();
        const clip = currentClip()!;
        const card = cardInto(playing, clip, announcesLaps());
        if (card.kind === "lap") await stingers.uncover(await stingers.cover(card));
        await reached(setSpeed(speed), "highlights.resumeFailed");
        playing = { ...playing, lap: lapGroupKey(clip) };
        health.reset();
        change("playing");
        playMusic();
      }),
    seek: (request) =>
      act(async () => {
        const { elapsedS } = playing;
        const isHeld = phase === "paused";
        if (!isOnAir()) takeReel();
        const { sequence, at, goesOn } = playing;
        if ("share" in request) return goTo(placeAt(sequence, request.share), { isHeld });
        if ("clips" in request) {
          const next = Math.min(Math.max(at + request.clips, 0), sequence.length - 1);
          return goTo({ at: next, offsetS: 0 }, { isHeld });
        }
        const offsetS = Math.max(0, elapsedS + request.seconds);
        // Whoever looks for a moment after the end wants to see it stand there.
        const waits = phase !== "playing";
        if (offsetS < (currentClip()?.duration ?? 0))
          return goTo({ at, offsetS }, { isHeld: waits, isSought: true });
        return goesOn && sequence[at + 1] ? goTo({ at: at + 1, offsetS: 0 }, { isHeld: waits }) : finish();
      }),
    setSpeed(next) {
      speed = next;
      return act(async () => {
        if (phase === "playing") await reached(controls().setSpeed(speed), "highlights.speedFailed");
        playMusic();
        change(phase, text);
      });
    },
    stop: () =>
      act(async () => {
        if (desk.owner === "player") await backToLive();
        change("idle");
      }),
    forget() {
      take([], false, -1);
      change("idle");
    },

    get isOpen() {
      return shown !== undefined;
    },
    get isTowerCollapsed() {
      const clip = shown && currentClip();
      return clip?.mode === "extended" && clip.type.startsWith("START");
    },
    view(telemetry) {
      newest = telemetry;
      if (stepsAtWork === 0) followFrame(telemetry);
      return shown && { ...viewOfReplay(telemetry), clip: shown };
    },
    lose() {
      if (!isOnAir()) return;
      close();
      change("error", { message: { code: "replay.notConnected" } });
    },
  };
}

const OK: HostAnswer = Object.freeze({ ok: true });

/** The desk only says that nothing happened; the operator wants to know what did not. */
async function reached(command: Command, key: string): Promise<void> {
  const answer = await command.done;
  if (answer.ok) return;
  throw new PlayerFault(answer.code === "replay.notReached" ? { key } : { message: messageOf(answer) });
}

function messageOf({ code = "replay.notReached", params }: Refusal): HostMessage {
  return params ? { code, params } : { code };
}
