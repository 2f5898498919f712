// One clock for the three parts of the film that are drawn from the circuit and the season: the title on a wall (intro-1), a
// globe with the season's venues and tonight's country and city (intro-2), and the circuit from the air (intro-3). When
// something happens within a part, its own timeline says.

import { clamp } from "../../js/scene/numbers";
import { DURATION as OPENING } from "../intro-1/timeline";
import { DURATION as GLOBE } from "../intro-2/timeline";
import { DURATION as CIRCUIT } from "../intro-3/timeline";

interface FilmPart {
  id: "opening" | "globe" | "track";
  label: string;
  /** Seconds. */
  start: number;
  duration: number;
}

export interface ScenePosition {
  index: 0 | 1 | 2;
  part: FilmPart;
  /** Seconds into the part. */
  localTime: number;
  time: number;
}

// Sums of such numbers end a hair beside the moments that are meant.
const exactly = (seconds: number) => Math.round(seconds * 10_000) / 10_000;

export const PARTS = Object.freeze([
  { id: "opening", label: "Abertura", start: 0, duration: OPENING },
  { id: "globe", label: "Globo", start: OPENING, duration: GLOBE },
  { id: "track", label: "Circuito", start: exactly(OPENING + GLOBE), duration: CIRCUIT },
] as const satisfies readonly FilmPart[]);
export const DURATION = exactly(OPENING + GLOBE + CIRCUIT);

const [, { start: globeStart }, { start: trackStart }] = PARTS;

/** For whoever works on the film. */
export const CUES = Object.freeze([
  { t: 2, label: "Título" },
  { t: globeStart, label: "Globo" },
  { t: globeStart + 4, label: "Calendário" },
  { t: globeStart + 11, label: "País e circuito" },
  { t: trackStart, label: "Circuito" },
  { t: trackStart + 4.5, label: "Setores" },
  { t: trackStart + 9.5, label: "Zonas" },
  { t: trackStart + 12.5, label: "Fim das zonas" },
  { t: trackStart + 18.5, label: "Pista elevada" },
  { t: trackStart + 21.4, label: "Saída" },
]);

/** Moments outside the film are its first and its last one. */
export function sceneAt(moment: unknown): ScenePosition {
  const time = clamp(Number(moment) || 0, 0, DURATION);
  const index = time < globeStart ? 0 : time < trackStart ? 1 : 2;
  const part = PARTS[index];
  const localTime = time === DURATION ? part.duration : time - part.start;
  return { index, part, localTime, time };
}
