// Reads an anthem as it is written down: one bar a line, the tune first, then the chords under it. Lengths are in beats; a
// chord without one lasts a beat. Each paragraph is a phrase, after which everybody breathes, and begins with its force.

import { keyOf } from "../sounds/synthesis";

export type Force = "quiet" | "proud" | "full";

/** Keys count half tones, 69 being the A of 440 Hz. */
export interface Note {
  key: number;
  at: number;
  beats: number;
}
export interface Chord {
  at: number;
  beats: number;
  /** Of the twelve tones, C being 0: the root first, then the third. Without any, there is only the tune. */
  tones: readonly number[];
  bass: number;
}
export interface Phrase {
  force: Force;
  at: number;
  beats: number;
}
export interface Score {
  tune: Note[];
  chords: Chord[];
  phrases: Phrase[];
  /** Where bars begin. */
  bars: number[];
  beats: number;
}

export function readScore(text: string): Score {
  const score: Score = { tune: [], chords: [], phrases: [], bars: [], beats: 0 };
  const written = text.replace(/^#.*\n/gm, "").trim();
  for (const paragraph of written.split(/\n{2,}/)) {
    const [force, ...bars] = paragraph.split("\n");
    const phrase = { force: force as Force, at: score.beats, beats: 0 };
    for (const bar of bars) readBar(score, phrase, bar);
    phrase.beats = score.beats - phrase.at;
    score.phrases.push(phrase);
  }
  return score;
}

/** What is shorter and begins a phrase leads into the first bar. */
const SHORTEST_BAR = 3;

function readBar(score: Score, phrase: Phrase, bar: string): void {
  const [tune, chords] = bar.split("|").map((half) =>
    half
      .trim()
      .split(/\s+/)
      .map((word) => word.split(":")),
  );
  const start = score.beats;
  let at = start;
  for (const [name, beats] of tune!) {
    if (name !== "R") score.tune.push({ key: keyOf(name!), at, beats: Number(beats) });
    at += Number(beats);
  }
  for (const [name, beats = "1"] of chords!) {
    score.chords.push({ ...readChord(name!), at: score.beats, beats: Number(beats) });
    score.beats += Number(beats);
  }
  const isUpbeat = start === phrase.at && at - start < SHORTEST_BAR;
  if (!isUpbeat) score.bars.push(start);
  if (at !== score.beats) throw new Error(`Tune and chords differ in length: ${bar}`);
}

const KINDS: Record<string, readonly number[]> = {
  "": [0, 4, 7],
  m: [0, 3, 7],
  7: [0, 4, 7, 10],
  m7: [0, 3, 7, 10],
};

/** In any octave. */
const toneOf = (name: string): number => keyOf(`${name}4`) % 12;

function readChord(name: string): Pick<Chord, "tones" | "bass"> {
  if (name === "unison") return { tones: [], bass: 0 };
  const [, root, kind, bass] = /^([A-G][#b]?)(m?7?)(?:\/([A-G][#b]?))?$/.exec(name)!;
  const tones = KINDS[kind!]!.map((step) => (toneOf(root!) + step) % 12);
  return { tones, bass: bass ? toneOf(bass) : tones[0]! };
}
