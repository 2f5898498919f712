// Simulators that stutter: of one frame each makes none, one or two. It is soon over every time, and so nothing may be lost by it.

import type { Telemetry } from "../../contract/telemetry";
import type { SimulatorFrame } from "../../desktop/host/simulator/simulator";
import { FRAME_MS } from "./evening-time";

/** The same number makes the same evening. */
export interface Stutter {
  kind: keyof typeof STUTTERS;
  seed: number;
}

type Frames = (frame: SimulatorFrame) => SimulatorFrame[];
/** From 0 to 1. */
type Chance = () => number;

/** There are two a second. */
const FROZEN_FRAMES = 12;
/** Of a document, which comes two seconds after its news in any case. Nobody has seen a real one come later than after five. */
const LATE_FRAMES = 6;
const MISSING_FRAMES = 6;
const CARS = 4;
/** Nobody hears of anything later than that. */
export const LATE_NEWS_MS = FROZEN_FRAMES * FRAME_MS;

const STUTTERS = {
  lateDocument: (chance) => withLateDocument(() => Math.ceil(chance() * LATE_FRAMES)),

  /** It was read while it was being written. */
  cutDocument: (chance) =>
    withLateDocument(
      () => (chance() < 0.3 ? 2 : 0),
      (text) => text.slice(0, Math.floor(text.length * chance())),
    ),

  missing(chance) {
    const isNow = inSpells(chance, MISSING_FRAMES);
    let missed: string | undefined;
    return ({ telemetry, sessionText = missed }) => {
      const isMissing = isNow();
      missed = isMissing ? sessionText : undefined;
      return isMissing ? [] : [{ telemetry, ...(sessionText !== undefined && { sessionText }) }];
    };
  },

  doubled: (chance) => (frame) => (chance() < 0.1 ? [frame, { telemetry: frame.telemetry }] : [frame]),

  frozen(chance) {
    const isNow = inSpells(chance, FROZEN_FRAMES);
    let held: Telemetry | undefined;
    return ({ telemetry, ...news }) => {
      held = isNow() ? (held ?? telemetry) : undefined;
      return [{ telemetry: held ?? telemetry, ...news }];
    };
  },

  /** One value of one car, for a frame: it reads as if nobody drove there. */
  missingValue: (chance) => (frame) => {
    if (chance() > 0.1) return [frame];
    const lists = Object.entries(frame.telemetry).filter(([, value]) => Array.isArray(value));
    const [name, values] = lists[Math.floor(chance() * lists.length)] as [string, (number | boolean)[]];
    const carIdx = 1 + Math.floor(chance() * CARS);
    return [{ ...frame, telemetry: { ...frame.telemetry, [name]: values.with(carIdx, values.at(-1)!) } }];
  },
} satisfies Record<string, (chance: Chance) => Frames>;

export const STUTTER_KINDS = Object.keys(STUTTERS) as Stutter["kind"][];

export function stuttering(stutter?: Stutter): Frames {
  if (!stutter) return (frame) => [frame];
  const { kind, seed } = stutter;
  let state = seed;
  return STUTTERS[kind](() => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  });
}

/** So many frames late. That of another event is there with its first frame. `early`: what comes of it at once. */
function withLateDocument(framesLate: () => number, early?: (text: string) => string): Frames {
  let eventId: number | undefined;
  let waiting: { text: string; frames: number } | undefined;
  return ({ telemetry, sessionText }) => {
    const isSameEvent = telemetry.SessionUniqueID === eventId;
    eventId = telemetry.SessionUniqueID;
    if (sessionText !== undefined)
      waiting = { text: sessionText, frames: isSameEvent ? (waiting?.frames ?? framesLate()) : 0 };
    if (!waiting) return [{ telemetry }];
    const { text, frames } = waiting;
    waiting = frames === 0 ? undefined : { text, frames: frames - 1 };
    const read = frames === 0 ? text : sessionText && early?.(sessionText);
    return [{ telemetry, ...(read !== undefined && { sessionText: read }) }];
  };
}

/** Whether it goes on for some frames, which begins now and then. */
function inSpells(chance: Chance, longestFrames: number): () => boolean {
  let left = 0;
  return () => {
    if (left > 0) left -= 1;
    else if (chance() < 0.01) left = 2 + Math.floor(chance() * (longestFrames - 1));
    return left > 0;
  };
}
