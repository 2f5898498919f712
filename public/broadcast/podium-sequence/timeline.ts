// The ceremony's older cut, which no page plays: seven segments, four of them at the podium.

import { clamp } from "../../js/scene/numbers";
import type { CameraShot } from "../podium-3d/scene";
import { DURATION as WRITING } from "../podium-champagne/handwriting";
import { DURATION as SCREEN } from "../podium-room/screen-timeline";
import { EXIT, podiumCardsAt } from "../podium-timeline";

interface Segment {
  id: "cars" | "champagne" | "room" | CameraShot;
  label: string;
  duration: number;
  start: number;
  end: number;
  /** The podium's camera; the other scenes have their own. */
  shot: CameraShot | null;
}

export interface SegmentFrame {
  time: number;
  index: number;
  segment: Segment;
  localTime: number;
  sceneTime: number;
  /** Negative before the podium. */
  podiumTime: number;
  tagTime: number;
  tagOpacity: number;
  tagVisible: boolean;
}

const PLAN: readonly (readonly [Segment["id"], label: string, duration: number])[] = [
  ["cars", "Chegada dos carros", 4],
  ["champagne", "Assinatura do champagne", 6],
  ["room", "Sala dos pilotos", 8],
  ["crowd", "Pódio 1 · Geral / torcida", 8],
  ["broadcast", "Pódio 2 · Palco", 8],
  ["anthem", "Pódio 3 · Hino / pilotos", 16],
  ["podium", "Pódio 4 · Encerramento", 8],
];
/** How long each scene's own animation takes, where it has to fill its segment. */
const ANIMATIONS: Readonly<Partial<Record<Segment["id"], number>>> = { champagne: WRITING, room: SCREEN };

let cursor = 0;
export const SEGMENTS: readonly Segment[] = Object.freeze(
  PLAN.map(([id, label, duration]) => {
    const start = cursor;
    cursor += duration;
    const shot = id === "cars" || id === "champagne" || id === "room" ? null : id;
    return Object.freeze({ id, label, duration, start, end: cursor, shot });
  }),
);
export const DURATION = cursor;
export const PODIUM_START = SEGMENTS.find(({ shot }) => shot)!.start;

export function sequenceAt(given: number, anthem = false): SegmentFrame {
  const time = Number.isFinite(given) ? clamp(given, 0, DURATION) : 0;
  const next = SEGMENTS.findIndex(({ end }) => time < end);
  const index = next < 0 ? SEGMENTS.length - 1 : next;
  const segment = SEGMENTS[index]!;
  const localTime = time - segment.start;
  const podiumTime = time - PODIUM_START;
  const tagTime = Math.max(0, podiumTime);
  return {
    time,
    index,
    segment,
    localTime,
    podiumTime,
    sceneTime: (localTime * (ANIMATIONS[segment.id] ?? segment.duration)) / segment.duration,
    // With an anthem the cards go through their whole film.
    tagTime: anthem ? tagTime : podiumCardsAt(tagTime, DURATION - time),
    tagOpacity: anthem ? clamp((DURATION - time) / EXIT) : 1,
    tagVisible: segment.shot !== null && time < DURATION,
  };
}
