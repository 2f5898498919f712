// Pictures that the simulator did not give when it was asked. It never says why: the car may have left, the circuit may lack that
// camera, or the simulator is busy with something else.

export interface Refusal {
  readonly carIdx: number;
  /** The name of the camera group. */
  readonly group: string;
  /** Seconds that only grow. */
  readonly at: number;
}

/** Oldest first. */
export type Refusals = readonly Refusal[];

/** With another camera the car may be there, and the camera with another car. */
const TRIES = 2;
/** A driver who is back has to be seen again. Circuits don't get new cameras. */
const CAR_LEFT_OUT_S = 60;
const CAMERA_LEFT_OUT_S = 600;

/** When the simulator gave the live picture that is on air. */
export const lastAnswerAt = ({ shot }: { readonly shot: { readonly since: number } | undefined }): number =>
  shot?.since ?? Number.NEGATIVE_INFINITY;

export function withRefusal(refusals: Refusals, refusal: Refusal): Refusals {
  return [...refusals.filter(({ at }) => refusal.at - at < CAMERA_LEFT_OUT_S), refusal];
}

/** The simulator gives pictures again, for the first time since `lastAt`. If it had refused more than one car, it was none of theirs. */
export function afterAnswer(refusals: Refusals, lastAt: number): Refusals {
  const before = refusals.filter(({ at }) => at <= lastAt);
  return refusals.length - before.length > TRIES ? before : refusals;
}

export function isCarLeftOut(refusals: Refusals, carIdx: number, now: number): boolean {
  const own = refusals.filter((refusal) => refusal.carIdx === carIdx && now - refusal.at < CAR_LEFT_OUT_S);
  return own.length >= TRIES;
}

/** For a picture of this car. */
export function isCameraLeftOut(refusals: Refusals, group: string, carIdx: number): boolean {
  const own = refusals.filter((refusal) => refusal.group === group);
  return own.length >= TRIES || own.some((refusal) => refusal.carIdx === carIdx);
}
