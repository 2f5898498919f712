// A moment of a race that is worth seeing again.

import type { NoticePayloads } from "../../../contract/feed";
import type { ClipEventType } from "../../../contract/highlights";

export type Incident = NoticePayloads["offTrack"]["incident"];

export interface KeyMoment {
  /** Stays the same as long as the moment is remembered. */
  readonly id: string;
  readonly type: ClipEventType;
  readonly sessionNum: number;
  /** Session seconds; of an incident, when it began. */
  readonly sessionTime: number;
  /** The one that the leader was driving, from 1. */
  readonly lap: number;
  /**
   * First the car that it is about: whoever overtook, had the incident, led at the start, or won. Then the one that was
   * overtaken, or whoever else had a part in the incident. With the places that they then had.
   */
  readonly cars: readonly MomentCar[];
  /** Of an incident: the gravest thing that happened in it. */
  readonly incident?: Incident;
}

export interface MomentCar {
  readonly carIdx: number;
  readonly carNum: string;
  readonly name: string;
  readonly place: number;
  readonly placeInClass: number;
}
