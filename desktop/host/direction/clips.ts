// The clips that the panel lists and the player plays: of each scene its seconds, whom it is about, and its cameras.

import type { CameraGroup } from "../../../contract/director";
import type {
  CameraCut,
  ClipEvent,
  ClipParticipant,
  HighlightClip,
  HighlightMode,
} from "../../../contract/highlights";
import type { KeyMoment } from "../events/key-moment";
import { isSameGroup, isTvGroup } from "./camera-groups";
import { descriptionOf, labelOf } from "./clip-texts";
import { LEADER } from "./desk";
import { type Cameras, isWorthIt, type Scene } from "./scenes";

export interface ClipCameras {
  /** Those of this circuit. */
  groups: readonly CameraGroup[];
  /** The names of those that the operator has chosen, by scene. */
  chosen: ReadonlyMap<string, string>;
}

/** What the panel lists, and what is played: each second of the reel once, unless a clip would lose its moment, and its cameras. */
export function clipsOf(
  scenes: readonly Scene[],
  mode: HighlightMode,
  cameras: ClipCameras,
): HighlightClip[] {
  let end = Number.NEGATIVE_INFINITY;
  return scenes.map((scene) => {
    const rest = Math.max(scene.from, end);
    const isCut = scene.isIncluded && mode !== "dynamic" && isWorthIt(scene, rest, mode);
    const start = isCut ? rest : scene.from;
    if (scene.isIncluded) end = Math.max(end, scene.until);
    const [main] = scene.moments as [KeyMoment];
    const [first, ...cameraCuts] = camerasOf(scene, start, cameras);
    return {
      id: scene.id,
      mode,
      type: scene.type,
      label: labelOf(main),
      description: descriptionOf(main),
      included: scene.isIncluded,
      sessionNum: main.sessionNum,
      sessionTime: main.sessionTime,
      startOffset: rounded(start - main.sessionTime),
      duration: rounded(scene.until - start),
      frameNum: null,
      carNum: main.cars[0]?.carNum || LEADER,
      cameraGroup: first?.cameraGroup ?? "",
      cameraGroupNum: first?.cameraGroupNum ?? null,
      cameraCuts,
      participants: participantsOf(scene.moments),
      events: scene.moments.map(eventOf),
    };
  });
}

const ONE_CAMERA_UNTIL_S = 12;
const CAMERA_LASTS_S = 8;
const CALM_S = 2;

function camerasOf(scene: Scene, start: number, { groups, chosen }: ClipCameras): CameraCut[] {
  const cut = (at: number, group: CameraGroup | undefined): CameraCut => ({
    at: rounded(at),
    cameraGroup: group?.GroupName ?? "",
    cameraGroupNum: group?.GroupNum ?? null,
  });
  const named = (name = "") => groups.find(({ GroupName }) => isSameGroup(GroupName, name));
  const choice = named(chosen.get(scene.id));
  if (choice) return [cut(0, choice)];
  const onTv = groups.filter(({ GroupName }) => isTvGroup(GroupName));
  const inTurn = (step: number) => (onTv.length > 0 ? onTv[(scene.turn + step) % onTv.length] : groups[0]);
  const plan: Cameras = scene.cameras.length > 0 ? scene.cameras : evenCuts(scene, start);
  return plan.flatMap(([at, name], step) => {
    // Of a scene that begins later, the first cameras may be over.
    const next = plan[step + 1]?.[0] ?? Number.POSITIVE_INFINITY;
    const cutFrom = start - scene.from;
    if (next <= cutFrom) return [];
    return [cut(Math.max(0, at - cutFrom), named(name) ?? inTurn(step))];
  });
}

/** No cut comes just when something happens. */
function evenCuts({ from, until, moments }: Scene, start: number): Cameras {
  const seconds = until - start;
  const count = seconds > ONE_CAMERA_UNTIL_S ? Math.round(seconds / CAMERA_LASTS_S) : 1;
  return Array.from({ length: count }, (_, i) => {
    const at = start + (i * seconds) / count;
    const near = i > 0 && moments.find(({ sessionTime }) => Math.abs(sessionTime - at) < CALM_S);
    return [(near ? near.sessionTime + CALM_S : at) - from, undefined];
  });
}

function eventOf({ type, sessionTime, lap, cars }: KeyMoment): ClipEvent {
  const participants = cars.map(({ carIdx, carNum, name, place }, i): ClipParticipant => {
    const role = i === 0 ? "subject" : type === "OVERTAKE" ? "other" : "involved";
    return { carIdx, carNum, name, role, position: place };
  });
  return { type, sessionTime, lap, position: cars[0]?.place ?? null, participants };
}

function participantsOf([main, ...others]: readonly KeyMoment[]): ClipParticipant[] {
  const all = [...eventOf(main!).participants];
  for (const participant of others.flatMap((moment) => eventOf(moment).participants)) {
    const isKnown = all.some(({ carIdx }) => carIdx === participant.carIdx);
    if (!isKnown) all.push({ ...participant, role: "involved" });
  }
  return all;
}

/** Milliseconds, without the dust of adding seconds up. */
function rounded(seconds: number): number {
  return Math.round(seconds * 1000) / 1000;
}
