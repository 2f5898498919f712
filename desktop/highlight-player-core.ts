// What host and panel must know alike of highlight clips: their order and laps, who is in them, which camera is due, and
// whether the replay still moves. Nothing here asks anybody.

import type { CameraCut, HighlightClip } from "../contract/highlights";

/** The panel's page offers these functions to every script on it, so everything in a clip may be missing. */
type Loose<Record> = { readonly [Field in keyof Record]?: Record[Field] | null };
type AnyClip = Loose<HighlightClip> | null | undefined;
type AnyRecord = Readonly<Record<string, unknown>>;

/** Short scenes under one soundtrack, cut without pausing the replay. */
export const isFlashMode = (mode: unknown): boolean => mode === "miniclip" || mode === "dynamic";

// Laps

/** The race's start is always its first lap, whatever lap the leader is on when it is noticed. */
export function clipLap(clip: AnyClip): number | null {
  if (textOf(clip?.type).startsWith("START")) return 1;
  const lap = clip?.events?.[0]?.lap;
  return Number.isFinite(lap) && lap! >= 1 && lap! <= 999 ? lap! : null;
}

/** Clips of one lap share this key, and one card announces them. */
export function lapGroupKey(clip: AnyClip): string | null {
  const lap = clipLap(clip);
  return lap === null ? null : `${clip?.mode ?? ""}:${clip?.sessionNum}:${lap}`;
}

export function compareLapClips(one: AnyClip, other: AnyClip): number {
  const laps = [clipLap(one), clipLap(other)];
  const differences = [
    difference(one?.sessionNum, other?.sessionNum),
    laps.includes(null) ? 0 : difference(...(laps as [number, number])),
    difference(one?.sessionTime, other?.sessionTime),
    difference(one?.startOffset, other?.startOffset),
  ];
  // What is missing on either side says nothing about the order.
  return differences.find(Boolean) ?? textOf(one?.id).localeCompare(textOf(other?.id));
}

const difference = (one: unknown, other: unknown) => (one as number) - (other as number);

/** The last second before another lap is spent under its card. */
export function shouldOverlapLap(moment: {
  current?: AnyClip;
  next?: AnyClip;
  /** Replay seconds left in the current clip. */
  remaining: number;
  speed: number;
  enabled: boolean;
}): boolean {
  const { current, next, remaining, speed, enabled } = moment;
  if (!enabled || !next || !(speed > 0) || !(remaining >= 0)) return false;
  const key = lapGroupKey(next);
  return key !== null && key !== lapGroupKey(current) && remaining <= speed;
}

// Cameras

type ActiveCamera = Omit<CameraCut, "at"> & { at?: number; index: number };

/** The cut in force so many seconds into the clip; index -1 is the camera that it begins with. */
export function cameraAtOffset(clip: AnyClip, offset: number): ActiveCamera {
  const { cameraGroup = "", cameraGroupNum = null } = (clip ?? {}) as HighlightClip;
  let active: ActiveCamera = { index: -1, cameraGroup, cameraGroupNum };
  for (const [index, cut] of listOf<CameraCut>(clip?.cameraCuts).entries()) {
    if (cut.at <= offset) active = { ...cut, index };
  }
  return active;
}

// Drivers

export interface ClipParticipant {
  carIdx: number | null;
  carNum: string;
  name: string;
  role: string;
}
export interface DriverChoice extends ClipParticipant {
  key: string;
  label: string;
}
type Translate = (key: string, params?: Record<string, unknown>) => string;

// The second names are the simulator's own, so that its drivers can be handed in as they are.
const CAR_INDEX_FIELDS = ["carIdx", "CarIdx"];
const CAR_NUMBER_FIELDS = ["carNum", "carNumber", "CarNumber", "number"];
const NAME_FIELDS = ["name", "driverName", "UserName", "userName"];
/** Not cars: what a camera can follow in place of one. */
const CAMERA_TARGETS: readonly string[] = ["leader", "incident"];
export const isCameraTarget = (car: unknown): boolean => CAMERA_TARGETS.includes(textOf(car).toLowerCase());

export function clipParticipants(clip: AnyClip = {}): ClipParticipant[] {
  const found: ClipParticipant[] = [];
  merge(found, clip?.participants, "involved");
  for (const event of listOf<AnyRecord>(clip?.events)) {
    merge(found, [event], "subject");
    merge(found, event?.["participants"], "involved");
  }
  return found;
}

export const participantKey = (participant: unknown): string => identityKeys(participant)[0] ?? "";

export function participantLabel(
  participant: Partial<ClipParticipant> | null | undefined,
  translate: Translate = (key) => key,
): string {
  const number = carNumber(participant?.carNum);
  const name = textOf(participant?.name);
  if (number || name) return [number && `#${number}`, name].filter(Boolean).join(" ");
  const index = participant?.carIdx ?? null;
  return index === null ? "" : translate("highlights.filter.car", { number: index });
}

export function listDrivers(
  clips: unknown,
  { locale, translate }: { locale?: string; translate?: Translate } = {},
): DriverChoice[] {
  const found: ClipParticipant[] = [];
  for (const clip of listOf<AnyClip>(clips)) merge(found, clipParticipants(clip), "involved");
  const { compare } = new Intl.Collator(locale, { numeric: true, sensitivity: "base" });
  return found
    .map((driver) => ({
      ...driver,
      key: participantKey(driver),
      label: participantLabel(driver, translate),
    }))
    .filter(({ key }) => key !== "")
    .sort((one, other) => compare(one.label, other.label));
}

function participantFrom(raw: unknown, role: string): ClipParticipant | undefined {
  if (typeof raw === "string") {
    return raw.trim() ? { carIdx: null, carNum: "", name: raw.trim(), role } : undefined;
  }
  if (typeof raw !== "object" || raw === null) return undefined;
  const record = raw as AnyRecord;
  const first = (fields: readonly string[]) => fields.map((field) => record[field]).find(isGiven);
  const given = first(CAR_INDEX_FIELDS);
  const carIdx = isGiven(given) && given !== "" && Number.isFinite(Number(given)) ? Number(given) : null;
  const carNum = carNumber(first(CAR_NUMBER_FIELDS));
  const name = textOf(first(NAME_FIELDS));
  if (isCameraTarget(carNum) && !(carIdx !== null && carIdx >= 0)) return undefined;
  if (carIdx === null && !carNum && !name) return undefined;
  return { carIdx, carNum, name, role: textOf(record["role"]) || role };
}

/** One driver may be named by number here and by car there: whatever they have in common joins the two. */
function merge(found: ClipParticipant[], raw: unknown, role: string): void {
  for (const entry of listOf(raw)) {
    const participant = participantFrom(entry, role);
    if (!participant) continue;
    const keys = identityKeys(participant);
    const known = found.find((one) => identityKeys(one).some((key) => keys.includes(key)));
    if (!known) {
      found.push(participant);
      continue;
    }
    known.carIdx ??= participant.carIdx;
    known.carNum ||= participant.carNum;
    known.name ||= participant.name;
  }
}

function identityKeys(participant: unknown): string[] {
  const { carIdx, carNum, name } = (participant ?? {}) as Partial<ClipParticipant>;
  const number = carNumber(carNum).toLowerCase();
  return [
    Number.isFinite(carIdx) ? `idx:${carIdx}` : "",
    number && `num:${number}`,
    textOf(name) && `name:${textOf(name).toLowerCase()}`,
  ].filter(Boolean);
}

// Filters

export function typeCategory(clip: AnyClip | string): string {
  const type = textOf(typeof clip === "string" ? clip : clip?.type).toUpperCase();
  return ["START", "RESTART"].find((family) => type.startsWith(family)) ?? type;
}

export function clipMatchesPilot(clip: AnyClip, filter: unknown): boolean {
  const wanted = filterKeys(filter);
  if (wanted.length === 0) return true;
  return clipParticipants(clip).some((driver) => identityKeys(driver).some((key) => wanted.includes(key)));
}

export function filterClips<Clip extends AnyClip>(
  clips: readonly Clip[],
  { type = "all", driver = "all" }: { type?: string | null; driver?: unknown } = {},
): Clip[] {
  const category = textOf(type).toUpperCase();
  const isAnyType = category === "" || category === "ALL";
  return listOf<Clip>(clips).filter(
    (clip) => (isAnyType || typeCategory(clip) === category) && clipMatchesPilot(clip, driver),
  );
}

function filterKeys(filter: unknown): string[] {
  if (typeof filter === "object" && filter !== null) {
    const key = textOf((filter as AnyRecord)["key"]).toLowerCase();
    return [...new Set([key, ...identityKeys(participantFrom(filter, ""))])].filter(Boolean);
  }
  const text = textOf(filter).toLowerCase();
  if (text === "" || text === "all") return [];
  if (/^(idx|num|name):/.test(text)) return [text];
  return [
    `num:${carNumber(text)}`,
    `name:${text}`,
    ...(Number.isFinite(Number(text)) ? [`idx:${text}`] : []),
  ];
}

// Playback

/** Moving about must turn neither a single clip into a reel nor a paused reel into a single clip. */
export function shouldContinueSequence(
  state: { phase?: string; autoPlay?: boolean; savedAutoPlay?: boolean } = {},
): boolean {
  switch (textOf(state?.phase).toLowerCase()) {
    case "paused":
      return (state.savedAutoPlay ?? state.autoPlay) === true;
    case "playing":
    case "loading":
      return state.autoPlay === true;
    default:
      return true;
  }
}

interface PlaybackSample {
  valid: boolean;
  elapsed: number;
  finished: boolean;
  paused: boolean;
}
export interface PlaybackHealthSnapshot {
  status: "idle" | "invalid" | "finished" | "paused" | "playing" | "stalled";
  healthy: boolean;
  /** The player has to do something about it. */
  failed: boolean;
  /** In a row. */
  invalidSamples: number;
  stalledForMs: number;
  advanced: boolean;
  reason: string | null;
}

/** Tells a replay that hangs from one that only answered badly once. */
export function createPlaybackHealth(
  options: { maxInvalidSamples?: number; stallTimeoutMs?: number; positionTolerance?: number } = {},
) {
  const maxInvalidSamples = Math.max(1, Number(options?.maxInvalidSamples) || 5);
  const stallTimeoutMs = Math.max(100, Number(options?.stallTimeoutMs) || 2500);
  const positionTolerance = Math.max(0, Number(options?.positionTolerance) || 0.02);

  let moved: { position: number; at: number } | null = null;
  let invalidSamples = 0;
  let last = snapshot("idle");

  function snapshot(
    status: PlaybackHealthSnapshot["status"],
    more: Partial<PlaybackHealthSnapshot> = {},
  ): PlaybackHealthSnapshot {
    const rest = { healthy: true, failed: false, stalledForMs: 0, advanced: false, reason: null };
    return Object.freeze({ status, invalidSamples, ...rest, ...more });
  }

  function judge(sample: PlaybackSample | null | undefined, at: number): PlaybackHealthSnapshot {
    if (sample?.valid !== true || !Number.isFinite(sample.elapsed)) {
      invalidSamples++;
      const failed = invalidSamples >= maxInvalidSamples;
      return snapshot("invalid", { healthy: false, failed, reason: "unreadable" });
    }
    invalidSamples = 0;
    const position = sample.elapsed;
    // Session times are large, and their differences never quite exact.
    const advanced = !moved || Math.abs(position - moved.position) > positionTolerance + 1e-6;
    if (sample.finished || sample.paused || advanced) moved = { position, at };
    if (sample.finished) return snapshot("finished", { advanced: true });
    if (sample.paused) return snapshot("paused");
    if (advanced) return snapshot("playing", { advanced: true });
    const stalledForMs = Math.max(0, at - moved!.at);
    return stalledForMs < stallTimeoutMs
      ? snapshot("playing", { stalledForMs })
      : snapshot("stalled", { healthy: false, failed: true, stalledForMs, reason: "stalled" });
  }

  return Object.freeze({
    observe(sample: PlaybackSample | null | undefined, now?: number): PlaybackHealthSnapshot {
      last = judge(sample, Number.isFinite(now) ? now! : performance.now());
      return last;
    },
    reset(): PlaybackHealthSnapshot {
      moved = null;
      invalidSamples = 0;
      last = snapshot("idle");
      return last;
    },
    snapshot: () => last,
  });
}

export interface TransitionGateState {
  busy: boolean;
  id: number | null;
}
type GateAnswer<Value> =
  | { accepted: false; busy: true; activeId: number }
  | { accepted: true; busy: false; stale: boolean; value: Value };

/** Lets one action run at a time. What comes meanwhile is dropped: a click from before would surprise later. */
export function createTransitionGate(listener?: unknown) {
  let lastId = 0;
  let running: { id: number; isValid: boolean } | null = null;

  const state = (): TransitionGateState => Object.freeze({ busy: running !== null, id: running?.id ?? null });
  function tell(): void {
    if (typeof listener !== "function") return;
    try {
      listener(running !== null, state());
    } catch {
      // Whoever listens can't hold up the player.
    }
  }

  return Object.freeze({
    async run<Value>(
      task: (handle: Readonly<{ id: number; isCurrent(): boolean }>) => Value | Promise<Value>,
    ): Promise<GateAnswer<Value>> {
      if (typeof task !== "function") throw new TypeError("The transition gate runs functions only");
      if (running) return { accepted: false, busy: true, activeId: running.id };
      const token = { id: ++lastId, isValid: true };
      running = token;
      tell();
      try {
        const isCurrent = () => running === token && token.isValid;
        const value = await task(Object.freeze({ id: token.id, isCurrent }));
        return { accepted: true, busy: false, stale: !token.isValid, value };
      } finally {
        if (running === token) running = null;
        tell();
      }
    },
    invalidate(): void {
      if (running) running.isValid = false;
    },
    state,
    get busy(): boolean {
      return running !== null;
    },
  });
}

const isGiven = (value: unknown) => value !== undefined && value !== null;
const textOf = (value: unknown): string => (isGiven(value) ? String(value).trim() : "");
const carNumber = (value: unknown): string => textOf(value).replace(/^#/, "");
const listOf = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : []);

/** The whole of it as one object, as the panel's page offers it to its scripts. */
export const HighlightPlayerCore = Object.freeze({
  cameraAtOffset,
  clipLap,
  clipMatchesPilot,
  clipParticipants,
  compareLapClips,
  createPlaybackHealth,
  createTransitionGate,
  filterClips,
  isFlashMode,
  lapGroupKey,
  listDrivers,
  participantKey,
  participantLabel,
  shouldContinueSequence,
  shouldOverlapLap,
  typeCategory,
});
