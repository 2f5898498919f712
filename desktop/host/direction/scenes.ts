// Which scenes the moments of a race make, and which of them make the highlight reel.

import type { ClipEventType, ClipType, HighlightMode } from "../../../contract/highlights";
import type { KeyMoment, MomentCar } from "../events/key-moment";
import { newestUntil } from "../newest-until";
import { type Comparison, causeOf, importanceAmong } from "./importance";

export interface ReelRules {
  mode: HighlightMode;
  /** The reel's length at most, in seconds. The dynamic one has no limit. */
  maxSeconds: number;
  /** Scenes that the operator has taken in or left out, by id. */
  choices: ReadonlyMap<string, boolean>;
}

/** A stretch of the race that tells one thing. Times are session seconds. */
export interface Scene {
  readonly id: string;
  readonly type: ClipType;
  /** First the one that the scene is about. */
  readonly moments: readonly KeyMoment[];
  readonly from: number;
  readonly until: number;
  readonly cameras: Cameras;
  /** TV groups take turns from one scene of the reel to the next. */
  readonly turn: number;
  readonly isIncluded: boolean;
}

/** The names of groups with the seconds into the scene at which they begin; TV groups take turns where there is none. */
export type Cameras = readonly (readonly [at: number, group: string | undefined])[];

interface ScenePlan {
  type?: ClipType;
  /** Seconds from the moment. */
  from: number;
  until: number;
  cameras?: Cameras;
}

const around = (from: number, until: number, cameras?: Cameras): ScenePlan[] => [
  { from, until, ...(cameras && { cameras }) },
];
/** The winner has crossed the line when the picture changes. */
const FINISH_CUT_S = 1;
const finish = (from: number, until: number) =>
  around(from, until, [
    [0, undefined],
    [FINISH_CUT_S - from, undefined],
  ]);

/** The dynamic reel has every moment, in the middle of a few seconds. */
const BRIEFLY = around(-2, 2);

const SCENES: Readonly<Record<HighlightMode, Readonly<Record<ClipEventType, readonly ScenePlan[]>>>> = {
  extended: {
    START: around(-4, 26),
    RESTART: around(-3, 17),
    OVERTAKE: around(-7, 5),
    INCIDENT: around(-5, 8),
    YELLOW: around(-5, 8),
    FINISH: around(-10, 5),
  },
  miniclip: {
    START: [
      { type: "START_TV1", from: -2, until: 3, cameras: [[0, "TV1"]] },
      { type: "START_CHOPPER", from: 3, until: 8, cameras: [[0, "Chopper"]] },
      { type: "START_GYRO", from: 8, until: 13, cameras: [[0, "Gyro"]] },
    ],
    RESTART: around(-1.5, 3.5),
    OVERTAKE: around(-3, 2),
    INCIDENT: around(-2, 3),
    YELLOW: around(-2, 3),
    FINISH: finish(-2, 3),
  },
  dynamic: {
    START: [
      {
        type: "START_TV1",
        from: -4,
        until: 20,
        cameras: [
          [0, "TV1"],
          [8, "Chopper"],
          [16, "Gyro"],
        ],
      },
    ],
    RESTART: BRIEFLY,
    OVERTAKE: BRIEFLY,
    INCIDENT: BRIEFLY,
    YELLOW: BRIEFLY,
    FINISH: finish(-5, 5),
  },
};

/** So much earlier than its moment may a scene begin. */
const LONGEST_RUN_UP_S = 10;
/** Whoever passes a car in trouble belongs to its trouble. */
const AFTERMATH_S = 8;
/** Nobody understands a moment of which less is to be seen before it. */
const RUN_UP_S = 1;
const SHORTEST_S: Readonly<Record<HighlightMode, number>> = { extended: 4, miniclip: 2, dynamic: 0 };
/** With less room than this the reel is full: what still fits into it is seldom what matters next. */
const FULL_S: Readonly<Record<HighlightMode, number>> = { extended: 12, miniclip: 5, dynamic: 0 };

/** All scenes of the race in their order, those of the reel among them. */
export function planReel(moments: readonly KeyMoment[], rules: ReelRules): Scene[] {
  const { mode, choices } = rules;
  const byImportance = importanceAmong(moments);
  const told = moments.filter((moment) => moment.type !== "YELLOW" || !causeOf(moment, moments));
  const scenes = told.flatMap((moment) => scenesOf(moment, mode));
  const all = joined(scenes, mode, byImportance);
  all.sort((one, other) => one.from - other.from || one.until - other.until);
  const isWanted = ({ id }: Scene) => choices.get(id) !== false;
  const reel = new Set(mode === "dynamic" ? all.filter(isWanted) : selected(all, rules, byImportance));
  let turn = 0;
  return all.map((scene) => {
    const isIncluded = reel.has(scene);
    return { ...scene, isIncluded, turn: isIncluded ? turn++ : turn };
  });
}

/** Seconds before it that tell how it came about. */
export function runUpOf({ type }: KeyMoment): number {
  return -SCENES.extended[type][0]!.from;
}

function scenesOf(moment: KeyMoment, mode: HighlightMode): Scene[] {
  return SCENES[mode][moment.type].map(({ type = moment.type, from, until, cameras = [] }) => ({
    id: [mode, moment.id, ...(type === moment.type ? [] : [type])].join("-"),
    type,
    moments: [moment],
    from: Math.max(0, moment.sessionTime + from),
    until: moment.sessionTime + until,
    cameras,
    turn: 0,
    isIncluded: false,
  }));
}

/** Overlapping scenes of the same cars become one. */
function joined(scenes: readonly Scene[], mode: HighlightMode, byImportance: Comparison): Scene[] {
  const all: Scene[] = [];
  let open = 0;
  for (const scene of scenes) {
    while (all[open] && all[open]!.until < scene.from - LONGEST_RUN_UP_S) open++;
    const isPart = (earlier: Scene) => earlier.until > scene.from && belongTogether(earlier, scene);
    const at = open + all.slice(open).findLastIndex(isPart);
    const earlier = at < open ? undefined : all[at];
    if (!earlier) {
      all.push(scene);
      continue;
    }
    const moments = [...earlier.moments, ...scene.moments].sort(byImportance);
    const main = moments[0] === scene.moments[0] ? scene : earlier;
    // The short reels have no longer scenes than planned, and keep the better one.
    const { from, until } =
      mode === "extended" ? { from: earlier.from, until: Math.max(earlier.until, scene.until) } : main;
    all[at] = { ...main, id: earlier.id, moments, from, until };
  }
  return all;
}

function belongTogether(earlier: Scene, { moments: [moment] }: Scene): boolean {
  const isPart = ({ carIdx }: MomentCar) => moment!.cars.some((car) => car.carIdx === carIdx);
  return earlier.moments.some(({ type, cars, sessionTime }) => {
    const isAftermath = type === "INCIDENT" && moment!.sessionTime - sessionTime <= AFTERMATH_S;
    return isAftermath ? cars.some(isPart) : cars.length === moment!.cars.length && cars.every(isPart);
  });
}

/** The most important scenes that fit into the reel. */
function selected(
  scenes: readonly Scene[],
  { mode, maxSeconds, choices }: ReelRules,
  byImportance: Comparison,
): Scene[] {
  const reel: Scene[] = [];
  let left = maxSeconds;
  const take = (scene: Scene, seconds = scene.until - scene.from) => {
    reel.splice(placeIn(reel, scene) + 1, 0, scene);
    left -= seconds;
  };
  for (const scene of scenes) if (choices.get(scene.id)) take(scene, gainedSeconds(scene, reel, mode));
  const offered = scenes.filter(({ id }) => !choices.has(id));
  offered.sort((one, other) => byImportance(one.moments[0]!, other.moments[0]!));
  for (const scene of offered) {
    const seconds = left >= FULL_S[mode] ? gainedSeconds(scene, reel, mode) : undefined;
    if (seconds !== undefined && seconds <= left) take(scene, seconds);
  }
  return reel;
}

/**
 * By how much the reel grows with this scene. No second is seen twice, so a scene begins where the one before it ends; nothing
 * if too little of one would be left.
 */
function gainedSeconds(scene: Scene, reel: readonly Scene[], mode: HighlightMode): number | undefined {
  const at = placeIn(reel, scene);
  const next = reel[at + 1];
  const start = Math.max(scene.from, reel[at]?.until ?? 0);
  if (!isWorthIt(scene, start, mode)) return undefined;
  const seconds = scene.until - start;
  if (!next || next.from >= scene.until) return seconds;
  const nextStart = Math.max(next.from, reel[at]?.until ?? 0);
  return isWorthIt(next, scene.until, mode) ? seconds - (scene.until - nextStart) : undefined;
}

/** That of the scene before it. */
function placeIn(reel: readonly Scene[], scene: Scene): number {
  return newestUntil(reel, scene.from, ({ from }) => from);
}

/** Whether it still tells its moment when it begins no earlier than that. */
export function isWorthIt({ from, until, moments }: Scene, start: number, mode: HighlightMode): boolean {
  return until - start >= SHORTEST_S[mode] && start <= Math.max(from, moments[0]!.sessionTime - RUN_UP_S);
}
