// The simulator for everybody without one: a whole race weekend, computed instead of driven. It behaves as the real
// one does: frames at a steady rate, the session document when it changed, and commands that take effect a moment
// after they were given.

import type { Telemetry } from "../../../contract/telemetry";
import type { Season } from "../results/season";
import { readSessionText } from "./session-text";
import type {
  SessionSoFar,
  Simulator,
  SimulatorCommand,
  SimulatorFrame,
  SimulatorListeners,
} from "./simulator";
import type { Circuit } from "./weekend/circuit";
import { sessionDocument } from "./weekend/document";
import { TICKS_PER_SECOND, telemetryAt, type View } from "./weekend/moment";
import { seasonBefore } from "./weekend/season";
import { RACE, type SessionRecord } from "./weekend/session";
import { CAMERA_GROUPS, shotAt } from "./weekend/television";
import { publishedLaps, standingsAt } from "./weekend/timesheet";
import { type Weekend, weekendOf } from "./weekend/weekend";

const CARS = 30;
const FRAME_MS = 62;
/** Sector times still come out right to a thousandth. */
const PAST_FRAME_S = 0.25;
/** The next weekend waits until nobody has looked at a replay of this one for so long. */
const REPLAY_REST_MS = 180_000;
/** In place of a moment of the weekend: all of it, as a saved replay. */
const RECORDING = "recording";
const FIRST_SESSION_ID = 81_000;
/** The document is that of a moment ago. */
const DOCUMENT_LATE_S = 2;

const CAMERA_DELAY_MS = 100;
const SPEED_DELAY_MS = 60;
/** Share of a lap that a car drives in a tenth of a second. */
const AT_LINE = 0.0015;

const SEARCH_DELAY_MS = 180;
const LONGEST_SEARCH_MS = 480;

export interface SimulatedWeekendOptions {
  /**
   * Where to begin, such as "race+1200": a session and the seconds into it. "recording" is a saved replay of the whole weekend.
   * The default is the weekend's beginning.
   */
  at?: string;
  /** While its replay runs, frames tell of the replayed cars, as those of some simulators do. */
  tellsOfReplay?: boolean;
  /** Where the cars race, if not where they usually do. */
  circuit?: Circuit;
  /** 3 to 63; the pace car comes on top. */
  cars?: number;
  /** Milliseconds that only ever grow. */
  clock?: () => number;
}

export interface WeekendTime {
  sessionNum: number;
  sessionTime: number;
}

const SESSION_WORDS = ["practice", "qualify", "race"];

/** "race+1200" as a moment, or undefined when there is no such moment. */
export function parseWeekendTime(text: string): WeekendTime | undefined {
  const [, word, seconds] = /^([a-z]+)(?:\+(\d+(?:\.\d+)?))?$/.exec(text.trim().toLowerCase()) ?? [];
  const sessionNum = SESSION_WORDS.indexOf(word === "qualifying" ? "qualify" : (word ?? ""));
  return sessionNum < 0 ? undefined : { sessionNum, sessionTime: Number(seconds ?? 0) };
}

/** The frame of any moment at once, as the host takes it from a simulator that has been running until then. */
export function weekendMoment(
  sessionNum: number,
  sessionTime: number,
  cars = CARS,
): Required<SimulatorFrame> {
  const weekend = weekendOf(cars);
  const session = weekend.session(sessionNum);
  return {
    telemetry: liveTelemetry(weekend, session, sessionTime),
    sessionText: sessionDocument(weekend, session, sessionTime, FIRST_SESSION_ID),
  };
}

function liveTelemetry(weekend: Weekend, session: SessionRecord, sessionTime: number): Telemetry {
  return telemetryAt(session, sessionTime, {
    SessionUniqueID: FIRST_SESSION_ID,
    ...televisionView(session, sessionTime),
    ...replayView(weekend, undefined, weekend.offsetsS[session.num]! + sessionTime, NORMAL_SPEED),
  });
}

export function createSimulatedWeekend(options: SimulatedWeekendOptions = {}): Simulator {
  const { at = "practice", cars = CARS, circuit, clock = () => performance.now() } = options;
  const isSaved = at.trim().toLowerCase() === RECORDING;
  const begin = parseWeekendTime(isSaved ? "practice" : at);
  if (!begin) throw new Error(`The simulated weekend can't begin at "${at}"; say it like "race+1200".`);
  const weekend = weekendOf(Math.max(3, Math.min(63, Math.round(cars))), circuit);
  const startSeconds = weekend.offsetsS[begin.sessionNum]! + begin.sessionTime;
  return new SimulatedWeekend({
    weekend,
    startSeconds,
    clock,
    isSaved,
    tellsOfReplay: isSaved || options.tellsOfReplay === true,
  });
}

interface Camera {
  car: number | "leader";
  group: number;
  camera: number;
  /** Nobody chose it: it only holds still until the replay ends. */
  isForReplay: boolean;
}

interface PlaySpeed {
  speed: number;
  /** The speed then counts how much slower than normal: 1 is half speed, 2 a third. */
  slowMotion: boolean;
}

const NORMAL_SPEED: PlaySpeed = { speed: 1, slowMotion: false };

interface WeekendParts {
  weekend: Weekend;
  startSeconds: number;
  clock(): number;
  isSaved: boolean;
  tellsOfReplay: boolean;
}

class SimulatedWeekend implements Simulator {
  connected = false;
  private timer: ReturnType<typeof setInterval> | undefined;
  private startedMs = 0;
  private lastFrameMs = 0;
  /** The weekend begins again after its race. */
  private round = 0;
  private roundBeganS = 0;
  /** The live moment in seconds since the weekend's beginning. */
  private live = 0;
  /** Where the replay stands, in seconds since the weekend's beginning; undefined while live. */
  private replayAt: number | undefined;
  private play = NORMAL_SPEED;
  /** What somebody chose to look at; undefined while television decides. */
  private camera: Camera | undefined;
  private orders: { dueMs: number; carryOut: () => void }[] = [];
  private documentSent = "";
  private replayEndedMs = Number.NEGATIVE_INFINITY;
  private readonly weekend: Weekend;

  constructor(private readonly parts: WeekendParts) {
    this.weekend = parts.weekend;
  }

  start(listeners: SimulatorListeners): void {
    if (this.timer) return;
    this.startedMs = this.parts.clock();
    this.lastFrameMs = this.startedMs;
    this.live = this.parts.startSeconds;
    this.roundBeganS = 0;
    this.orders = [];
    this.camera = undefined;
    this.returnToLive();
    if (this.parts.isSaved) this.replayAt = 0;
    this.documentSent = "";
    this.connected = true;
    listeners.onConnection(true);
    this.timer = setInterval(() => listeners.onFrame(this.frame()), FRAME_MS);
    listeners.onFrame(this.frame());
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.connected = false;
  }

  sessionSoFar(): SessionSoFar {
    const { sessionNum, sessionTime } = weekendTime(this.weekend, this.parts.startSeconds);
    const session = this.weekend.session(sessionNum);
    const text = sessionDocument(this.weekend, session, 0, FIRST_SESSION_ID);
    // Beyond the end of the race lies another event, which has no past yet.
    const end = sessionTime < session.durationS ? sessionTime : 0;
    return { record: readSessionText(text) ?? {}, frames: framesUntil(this.weekend, session, end) };
  }

  seasonBefore(): Season {
    return seasonBefore(this.weekend.entries);
  }

  send(command: SimulatorCommand): void {
    const [delayMs, carryOut] = this.order(command);
    this.orders.push({ dueMs: this.parts.clock() + delayMs, carryOut });
  }

  private frame(): SimulatorFrame {
    const nowMs = this.parts.clock();
    this.moveReplay((nowMs - this.lastFrameMs) / 1000);
    this.live = this.liveAt(nowMs);
    this.lastFrameMs = nowMs;
    this.carryOutOrders(nowMs);
    const { live, replayAt } = this;
    if (replayAt !== undefined && replayAt > live) this.returnToLive();

    const told = this.parts.tellsOfReplay ? (this.replayAt ?? live) : live;
    const { sessionNum, sessionTime } = weekendTime(this.weekend, told);
    const session = this.weekend.session(sessionNum);
    this.weekend.prepare((sessionNum + 1) % this.weekend.offsetsS.length);
    const telemetry = telemetryAt(session, sessionTime, {
      SessionUniqueID: FIRST_SESSION_ID + this.round,
      ...this.cameraView(),
      ...replayView(this.weekend, this.replayAt, live, this.play),
    });
    const sessionText = this.documentIfChanged(Math.max(0, told - DOCUMENT_LATE_S));
    telemetry.CarIdxLapDistPct = telemetry.CarIdxLapDistPct.map(besideTheLine);
    return sessionText === undefined ? { telemetry } : { telemetry, sessionText };
  }

  private weekendSeconds(): number {
    return this.weekend.offsetsS[RACE.num]! + this.weekend.session(RACE.num).durationS;
  }

  private liveAt(nowMs: number): number {
    if (this.parts.isSaved) return this.weekendSeconds();
    if (this.replayAt !== undefined) this.replayEndedMs = nowMs;
    const live = this.parts.startSeconds + (nowMs - this.startedMs) / 1000 - this.roundBeganS;
    // The race is computed only once it is near.
    if (live < this.weekend.offsetsS[RACE.num]! || live < this.weekendSeconds()) return live;
    if (nowMs - this.replayEndedMs < REPLAY_REST_MS) return live;
    this.beginNextRound(live);
    return 0;
  }

  /** The same weekend again, as another event. */
  private beginNextRound(lastedS: number): void {
    this.roundBeganS += lastedS;
    this.round++;
    this.camera = undefined;
    this.returnToLive();
  }

  private moveReplay(seconds: number): void {
    if (this.replayAt === undefined) return;
    const { speed, slowMotion } = this.play;
    this.replayAt = Math.max(0, this.replayAt + seconds * (slowMotion ? 1 / (speed + 1) : speed));
  }

  private carryOutOrders(nowMs: number): void {
    const due = this.orders.filter(({ dueMs }) => dueMs <= nowMs);
    this.orders = this.orders.filter(({ dueMs }) => dueMs > nowMs);
    for (const { carryOut } of due) carryOut();
  }

  private order(command: SimulatorCommand): [delayMs: number, carryOut: () => void] {
    switch (command.kind) {
      case "camera":
        return [CAMERA_DELAY_MS, () => this.pointCamera(command.carNumber, command.group, command.camera)];
      case "replaySpeed":
        return [SPEED_DELAY_MS, () => this.playAt({ speed: command.speed, slowMotion: command.slowMotion })];
      case "replayToSessionTime": {
        const offset = this.weekend.offsetsS[command.sessionNum];
        return this.search(offset === undefined ? undefined : offset + command.sessionTimeMs / 1000);
      }
      case "replayToFrame":
        return this.search(command.frameNum / TICKS_PER_SECOND);
      case "replayToEnd":
        return [SEARCH_DELAY_MS, () => this.returnToLive()];
    }
  }

  private search(target: number | undefined): [delayMs: number, carryOut: () => void] {
    if (target === undefined || !Number.isFinite(target)) return [0, () => {}];
    const distance = Math.abs(target - (this.replayAt ?? this.live));
    const delayMs = Math.min(LONGEST_SEARCH_MS, SEARCH_DELAY_MS + distance / 5);
    return [delayMs, () => this.enterReplay(Math.max(0, target))];
  }

  private pointCamera(carNumber: string, group: number, camera = 1): void {
    const entry = this.weekend.entries.find((one) => one.carNumber === carNumber);
    const car = carNumber === "leader" ? "leader" : entry?.carIdx;
    if (car === undefined || !CAMERA_GROUPS[group - 1]) return;
    this.camera = { car, group, camera, isForReplay: false };
  }

  private playAt(play: PlaySpeed): void {
    if (this.replayAt === undefined && play.speed === 1 && !play.slowMotion) return;
    if (this.replayAt === undefined) this.enterReplay(this.live);
    this.play = play;
  }

  private enterReplay(at: number): void {
    // The cameras stand still while somebody watches a replay, instead of cutting to what is of interest live.
    const { CamCarIdx, CamGroupNumber, CamCameraNumber } = this.cameraView();
    this.camera ??= { car: CamCarIdx, group: CamGroupNumber, camera: CamCameraNumber, isForReplay: true };
    this.replayAt = at;
  }

  private returnToLive(): void {
    // A saved replay stops at its end.
    this.replayAt = this.parts.isSaved ? this.live : undefined;
    this.play = NORMAL_SPEED;
    if (this.camera?.isForReplay) this.camera = undefined;
  }

  private cameraView(): Pick<View, "CamCarIdx" | "CamGroupNumber" | "CamCameraNumber"> {
    const { sessionNum, sessionTime } = weekendTime(this.weekend, this.replayAt ?? this.live);
    const session = this.weekend.session(sessionNum);
    if (!this.camera) return televisionView(session, sessionTime);
    const { car, group, camera } = this.camera;
    const carIdx = car === "leader" ? standingsAt(session, sessionTime)[0]!.carIdx : car;
    return { CamCarIdx: carIdx, CamGroupNumber: group, CamCameraNumber: camera };
  }

  /** At most once a second, however many cars cross the line. */
  private documentIfChanged(weekendS: number): string | undefined {
    const { sessionNum, sessionTime } = weekendTime(this.weekend, weekendS);
    const session = this.weekend.session(sessionNum);
    const time = Math.floor(sessionTime);
    const version = `${this.round}/${session.num}/${publishedLaps(session, time)}`;
    if (version === this.documentSent) return undefined;
    this.documentSent = version;
    const { isSaved } = this.parts;
    return sessionDocument(this.weekend, session, time, FIRST_SESSION_ID + this.round, isSaved);
  }
}

/** As the simulator has it there: some cars are less than nothing short of the line, and some drive a little more than a lap. */
function besideTheLine(share: number, carIdx: number): number {
  if (carIdx % 3 === 0 && share > 1 - AT_LINE) return share - 1;
  return carIdx % 3 === 1 && share >= 0 && share < AT_LINE ? share + 1 : share;
}

function* framesUntil(weekend: Weekend, session: SessionRecord, end: number): Iterable<Telemetry> {
  for (let time = 0; time < end; time += PAST_FRAME_S) yield liveTelemetry(weekend, session, time);
}

function televisionView(session: SessionRecord, sessionTime: number) {
  const { carIdx, group } = shotAt(session, sessionTime);
  return { CamCarIdx: carIdx, CamGroupNumber: group, CamCameraNumber: 1 };
}

function replayView(weekend: Weekend, replayAt: number | undefined, live: number, play: PlaySpeed) {
  const { sessionNum, sessionTime } = weekendTime(weekend, replayAt ?? live);
  const frameNum = Math.floor((replayAt ?? live) * TICKS_PER_SECOND);
  return {
    IsReplayPlaying: replayAt !== undefined,
    ReplaySessionNum: sessionNum,
    ReplaySessionTime: sessionTime,
    ReplayFrameNum: frameNum,
    /** Counted from the end of the recording, as the simulator does. */
    ReplayFrameNumEnd: Math.floor(live * TICKS_PER_SECOND) - frameNum,
    ReplayPlaySpeed: play.speed,
    ReplayPlaySlowMotion: play.slowMotion,
  };
}

/** Seconds since the weekend's beginning as a session and its time, at the simulator's own ticks. */
function weekendTime({ offsetsS }: Weekend, seconds: number): WeekendTime {
  const sessionNum = offsetsS.findLastIndex((offset) => offset <= seconds);
  const ticks = Math.floor((seconds - offsetsS[sessionNum]!) * TICKS_PER_SECOND + 1e-6);
  return { sessionNum, sessionTime: ticks / TICKS_PER_SECOND };
}
