// Plays highlight clips through the simulator's replay, one after the other, and keeps the graphics with them: tower, map and
// name tags stand as they stood then. It puts a clip on air, follows the replay from frame to frame, and does what comes next:
// another camera, the next clip, or the live race again. The operator may step in at any time.

import type { HostAnswer, HostMessage } from "../../../contract/bridge";
import type { HighlightClip, PlayRequest, ReelPlayer, SeekRequest } from "../../../contract/highlights";
import type { Telemetry } from "../../../contract/telemetry";
import { createPlaybackHealth, isFlashMode, lapGroupKey } from "../../highlight-player-core";
import { type ReplayView, viewOfReplay } from "../replay/replay";
import { isReplay, isSavedReplay, playbackClock, secondsBehind } from "../simulator/tape";
import { type ClipScreenParts, createClipScreen } from "./clip-screen";
import { type ClipTapeParts, createClipTape, PlayerFault, type PlayerText } from "./clip-tape";
import { createPlayerReport } from "./player-report";
import { createPlayerSteps } from "./player-steps";
import {
  cardInto,
  entryOf,
  follow,
  type Instant,
  landed,
  type NextStep,
  NOTHING_PLAYED,
  oneClip,
  type Place,
  type Playing,
  placeSought,
  secondsLeft,
  wholeReel,
} from "./playing";
import { replayedClip } from "./replayed-clip";
import type { StingerCard } from "./stinger-room";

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

export interface ClipPlayerParts extends Omit<ClipTapeParts, "newest">, Omit<ClipScreenParts, "onUncovered"> {
  /** Of the reel and beside it. */
  clips(): readonly HighlightClip[];
  /** Why none of them can be played now, such as another event. */
  whyUnplayable(): HostMessage | undefined;
  announcesLaps(): boolean;
  /** Another one is on air. */
  onClip(): void;
}

/** How a clip comes on air. */
interface Entry {
  /** It stands still there. */
  isHeld?: boolean;
  /** When the picture should be there; without it, whenever it is. */
  dueMs?: number;
  /** What the operator is told if it never is. */
  failure?: string;
}

/** No card stays up for longer. */
const LONGEST_WAIT_MS = 5000;

export function createClipPlayer(parts: ClipPlayerParts): ClipPlayer {
  const { desk, reel, clips, session } = parts;
  let playing = NOTHING_PLAYED;
  let speed = 1;
  let newest: Telemetry | undefined;
  let tellOfFrame = () => {};
  let health = createPlaybackHealth();
  let hasRecovered = false;
  // A panel that outlives the host's restart must see that these are others.
  let sequenceId = Math.floor(Date.now() / 1000);

  const tape = createClipTape({ ...parts, newest: () => newest! });
  const screen = createClipScreen({ ...parts, onUncovered: playMusic });
  const steps = createPlayerSteps(giveUp);
  const report = createPlayerReport(() => {
    const { at: currentIdx, elapsedS: clipElapsed } = playing;
    return { sequenceId, currentIdx, clipElapsed, speed };
  });

  const currentClip = () => playing.sequence[playing.at];
  const isOnAir = () => ["loading", "playing", "paused"].includes(report.phase);
  // A card stands for two seconds, in which a fast replay would be through with the clip.
  const announcesLaps = () => parts.announcesLaps() && speed <= 1;

  function take(next: Playing): void {
    sequenceId++;
    playing = next;
  }

  // ---- A clip comes on air

  async function goTo({ at, offsetS }: Place, entry: Entry = {}): Promise<void> {
    const { isHeld = false, dueMs, failure = "highlights.playbackFailed" } = entry;
    const clip = playableClip(at);
    const card = cardFor(clip, isHeld);
    if (!screen.clip) {
      tape.open();
      report.change("loading");
    }
    await screen.cutTo(clip, card, async () => {
      const lateMs = dueMs === undefined ? 0 : performance.now() + tape.windsInMs - dueMs;
      const entersAtS = entryOf(clip, offsetS, (lateMs / 1000) * speed);
      await tape.windTo(clip, entersAtS, isHeld ? 0 : speed, failure);
      land({ at, offsetS }, dueMs ?? performance.now(), isHeld);
    });
  }

  function playableClip(at: number): HighlightClip {
    const clip = playing.sequence[at];
    if (!clip) throw new PlayerFault({ message: { code: "highlights.unknownClip" } });
    const reason = parts.whyUnplayable();
    if (reason) throw new PlayerFault({ message: reason });
    return clip;
  }

  function cardFor(clip: HighlightClip, isHeld: boolean): StingerCard {
    const isStart = isFlashMode(clip.mode) && clip.type.startsWith("START");
    if (isStart && !screen.clip) return { kind: "start" };
    // A clip that stands still is announced once it runs.
    return isHeld ? { kind: "cut" } : cardInto(playing, clip, announcesLaps());
  }

  /** From one clip into the next without a jump, only the camera changes. */
  async function runInto(at: number, dueMs: number): Promise<void> {
    await tape.pointCamera(playing.sequence[at]!, 0);
    land({ at, offsetS: 0 }, dueMs);
  }

  function land(place: Place, dueMs: number, isHeld = false): void {
    playing = landed(playing, place, instant(), dueMs);
    const { sequence, at, goesOn } = playing;
    screen.label(replayedClip(sequence[at]!, sequence[at - 1], goesOn ? sequence[at + 1] : undefined));
    health = createPlaybackHealth({ maxInvalidSamples: 6, stallTimeoutMs: 3000 });
    hasRecovered = false;
    parts.onClip();
    report.change(isHeld ? "paused" : "playing");
  }

  function playMusic(): void {
    if (report.phase === "playing") reel.goOn((secondsLeft(playing) / speed) * 1000);
  }

  // ---- It runs

  function instant(): Instant {
    const { ReplaySessionTime: sessionTime } = newest!;
    const tapeEnd = sessionTime + secondsBehind(newest!);
    return { sessionTime, speed: playbackClock(newest!).speed, tapeEnd, nowMs: performance.now() };
  }

  function followFrame(telemetry: Telemetry): void {
    const isLiveAgain = !isReplay(telemetry) && !isSavedReplay(session());
    if (report.phase === "paused" && isLiveAgain) {
      // Somebody has gone back to the live picture by hand.
      close();
      report.change("idle");
    }
    if (report.phase !== "playing") return;
    if (isLiveAgain) void steps.take(interrupt);
    else if (hasStopped(telemetry)) void steps.take(recover);
    else followClip();
  }

  function followClip(): void {
    const followed = follow(playing, { ...instant(), speed }, announcesLaps());
    playing = followed.playing;
    const { next } = followed;
    if (next) void steps.take(() => perform(next));
    else report.goOn();
  }

  async function perform(step: NextStep): Promise<void> {
    if (step.kind === "end") return finish();
    if (step.kind === "camera") return tape.pointCamera(currentClip()!, playing.elapsedS);
    const { at, dueMs, isJoined } = step;
    return isJoined ? runInto(at, dueMs) : goTo({ at, offsetS: 0 }, { dueMs });
  }

  function hasStopped({ ReplaySessionNum, ReplaySessionTime: elapsed }: Telemetry): boolean {
    const valid = ReplaySessionNum === currentClip()!.sessionNum;
    const sample = { valid, elapsed, finished: false, paused: false };
    return health.observe(sample, performance.now()).failed;
  }

  /** Somebody has stopped the replay: it runs on once, and the second time they seem to mean it. */
  async function recover(): Promise<void> {
    if (hasRecovered) throw new PlayerFault({ key: "highlights.replayStalled" });
    await tape.setSpeed(speed, "highlights.replayStalled");
    hasRecovered = true;
    health.reset();
  }

  // ---- It ends

  async function interrupt(): Promise<void> {
    throw new PlayerFault({ key: "highlights.replayInterrupted" });
  }

  async function finish(): Promise<void> {
    report.change("loading", { key: "highlights.player.returningLive" });
    await backToLive();
    report.change("ended", { key: "highlights.player.endedLive" });
  }

  async function backToLive(): Promise<void> {
    await screen.cutToLive(async () => {
      await tape.returnToLive();
      close();
      // The host first follows a saved replay's race anew, up to the moment at which it stands now.
      await nextFrame();
    });
  }

  function nextFrame(): Promise<void> {
    return new Promise((resolve) => {
      tellOfFrame = resolve;
      setTimeout(resolve, LONGEST_WAIT_MS);
    });
  }

  /** Whatever went wrong, no replay stays on air that nobody ends. */
  async function giveUp(reason: PlayerText): Promise<void> {
    if (desk.owner === "player") await backToLive().catch(() => {});
    close();
    report.change("error", reason);
  }

  function close(): void {
    screen.close();
    desk.leave("player");
  }

  // ---- What the operator asks for

  async function play({ clipId, again = false }: PlayRequest): Promise<void> {
    take(clipId === undefined ? wholeReel(clips(), currentClip()?.id) : oneClip(clips(), clipId));
    await goTo({ at: again ? 0 : playing.at, offsetS: 0 });
  }

  async function pause(): Promise<void> {
    if (report.phase !== "playing") return;
    await tape.setSpeed(0, "highlights.pauseFailed");
    reel.pause();
    report.change("paused");
  }

  async function resume(): Promise<void> {
    if (report.phase !== "paused") return;
    const clip = currentClip()!;
    const card = cardInto(playing, clip, announcesLaps());
    if (card.kind === "lap") await screen.announce(card);
    await tape.setSpeed(speed, "highlights.resumeFailed");
    playing = { ...playing, lap: lapGroupKey(clip) };
    health.reset();
    report.change("playing");
    playMusic();
  }

  async function seek(request: SeekRequest): Promise<void> {
    const { elapsedS } = playing;
    // Whoever looks for a moment after the end wants to see it stand there.
    const isHeld = report.phase === "paused" || ("seconds" in request && report.phase !== "playing");
    if (!isOnAir()) take(wholeReel(clips(), currentClip()?.id));
    const place = placeSought({ ...playing, elapsedS }, request);
    if (!place) return finish();
    const isWithinClip = "seconds" in request && place.at === playing.at;
    await goTo(place, { isHeld, ...(isWithinClip && { failure: "highlights.seekFailed" }) });
  }

  async function changeSpeed(): Promise<void> {
    if (report.phase === "playing") await tape.setSpeed(speed, "highlights.speedFailed");
    playMusic();
    report.repeat();
  }

  async function stop(): Promise<void> {
    if (desk.owner === "player") await backToLive();
    report.change("idle");
  }

  return {
    get state() {
      return report.state;
    },
    get sequence() {
      return playing.sequence;
    },
    onChange: report.onChange,

    play: (request = {}) => steps.take(() => play(request)),
    pause: () => steps.take(pause),
    resume: () => steps.take(resume),
    seek: (request) => steps.take(() => seek(request)),
    setSpeed(next) {
      speed = next;
      return steps.take(changeSpeed);
    },
    stop: () => steps.take(stop),
    forget() {
      take(NOTHING_PLAYED);
      report.change("idle");
    },

    get isOpen() {
      return screen.clip !== undefined;
    },
    get isTowerCollapsed() {
      const clip = screen.clip && currentClip();
      return clip?.mode === "extended" && clip.type.startsWith("START");
    },
    view(telemetry) {
      newest = telemetry;
      tellOfFrame();
      if (!steps.isBusy) followFrame(telemetry);
      return screen.clip && { ...viewOfReplay(telemetry), clip: screen.clip };
    },
    lose() {
      if (!isOnAir()) return;
      close();
      report.change("error", { message: { code: "replay.notConnected" } });
    },
  };
}
