// The music as it is written down. Bars have sixteen steps; a line of a groove says what sounds on each of them: "x"
// loud, "o" soft.

import { introTimeline } from "../../public/js/intro/timeline";
import type { Drum } from "./instruments";

/** Keys count half tones, 69 being the A of 440 Hz: the bass first, then the notes above it. */
export const CHORDS = {
  Dm: [38, 62, 65, 69],
  F: [41, 60, 65, 69],
  Gm: [43, 62, 67, 70],
  A: [33, 61, 64, 69],
  Bb: [34, 62, 65, 70],
  C: [36, 60, 64, 67],
} as const;
export type Chord = keyof typeof CHORDS;

/** Eight bars that ask on C and answer on A, which leads home. Each note with its steps. */
export const TUNE = `
  D5.3 A4.3 D5.2 F5.6 E5.2   D5.3 E5.3 C5.2 A4.8   Bb4.3 D5.3 F5.2 G5.6 F5.2   E5.3 F5.3 E5.2 C5.8
  D5.3 A4.3 D5.2 F5.6 G5.2   A5.6 G5.2 F5.3 E5.3 F5.2   G5.3 F5.3 D5.2 Bb5.6 A5.2   A5.6 E5.2 C#5.8`;
const TUNE_CHORDS: readonly Chord[] = ["Dm", "Dm", "Bb", "C", "Dm", "F", "Gm", "A"];

/** The same steps at half the pace, for a moment to breathe. */
const BRIDGE = `
  F5.6 E5.2 D5.8   G5.6 F5.2 E5.8   A5.8 F5.4 C5.4   D5.16
  Bb5.6 A5.2 F5.8   G5.6 A5.2 E5.8   F5.8 E5.4 D5.4   C#5.8 E5.8`;
const BRIDGE_CHORDS: readonly Chord[] = ["Bb", "C", "F", "Dm", "Gm", "C", "Dm", "A"];

/** The tune's second half, turned home. */
const CLOSE = `
  D5.3 A4.3 D5.2 F5.6 G5.2   A5.6 G5.2 F5.3 E5.3 F5.2   G5.3 F5.3 D5.2 Bb5.6 A5.2   G5.6 C5.2 E5.8`;
const CLOSE_CHORDS: readonly Chord[] = ["Dm", "F", "Gm", "C"];

type Groove = Partial<Record<Drum, string>>;

export const GROOVES = {
  heartbeat: { tom: "x..o............" },
  march: {
    kick: "x.....x...x.....",
    tom: "...o.....o....oo",
    hat: "o.o.o.o.o.o.o.o.",
  },
  drive: {
    kick: "x..x..x.x.....x.",
    snare: "....x.......x..o",
    hat: "x.oox.oox.oox.oo",
    openHat: "..............o.",
  },
  run: {
    kick: "x...x...x...x...",
    snare: "....x.......x...",
    hat: "xooox.ooxooox.oo",
    openHat: "..o...o...o...o.",
  },
  half: {
    kick: "x.........x.....",
    snare: "........x.......",
    hat: "o..o..o.o..o..oo",
  },
  still: {},
} satisfies Record<string, Groove>;

/** Played instead of the groove in the last bar of a part, growing louder. */
export const FILL: Groove = { kick: "x...x...x.......", snare: "x..x..x.xxx.xxxx", tom: "..........x..x.x" };

/** "1" is the chord's root, "8" the same an octave higher. */
export const BASS_LINES = {
  pulse: "1.1.1.1.1.1.1.1.",
  gallop: "1.111.181.111.81",
  long: "1.............1.",
  once: "1...............",
} as const;

/** Numbers are the chord's notes from below, "3" being the first an octave higher. In threes, like the tune. */
export const PATTERN = "0120123201201232";
/** Those of its sixteen steps where a three begins. */
export const PATTERN_ACCENTS = [0, 3, 6, 8, 11, 14];

export interface Part {
  seconds: number;
  /** A last bar of fewer than four beats cuts the fill short; a single beat is a breath of silence. */
  beats: number;
  chords: readonly Chord[];
  groove: keyof typeof GROOVES;
  fill?: boolean;
  bass?: keyof typeof BASS_LINES;
  /** How present these are, from 0 to 1. */
  plucks?: number;
  strings?: number;
  tune?: string;
  /** Who plays the tune. */
  by?: "horn" | "plucks";
  /** Begins with a blow. */
  lands?: boolean;
  /** Its last seconds lead to the next part. */
  rise?: number;
  /** How hard everybody plays, 1 being all they have. */
  force?: number;
}

/** How the band plays, for all its parts. */
const full = {
  groove: "drive",
  bass: "gallop",
  plucks: 0.6,
  strings: 0.7,
  by: "horn",
  lands: true,
  fill: true,
} as const;
const pushing = { groove: "run", bass: "gallop", plucks: 1, lands: true, fill: true } as const;
const calm = { groove: "half", bass: "long", plucks: 0.6, strings: 1, by: "plucks", fill: true } as const;

const tune = { chords: TUNE_CHORDS, tune: TUNE };
const bridge = { chords: BRIDGE_CHORDS, tune: BRIDGE };
const close = { chords: CLOSE_CHORDS, tune: CLOSE };
/** One bar that rings for as long as it must. */
const lastChord = (seconds: number): Part => ({
  ...full,
  seconds,
  beats: 4,
  chords: ["Dm"],
  tune: "D5.13",
  groove: "still",
  bass: "once",
  plucks: 0,
  strings: 1,
  fill: false,
});

// Every part of the intro's music ends on a cut of its picture, so its beats are a hair longer or shorter than those of the part
// before.
const film = introTimeline(true);
const [GLOBE, CIRCUIT, TYRES, CARD, END] = [
  film.globeStartMs,
  film.trackStartMs,
  film.tyreStartMs,
  film.sessionCardStartMs,
  film.durationMs,
].map((ms) => ms / 1000) as [number, number, number, number, number];
const LAST_CHORD = 2.9;

export const INTRO: readonly Part[] = [
  {
    seconds: GLOBE,
    beats: 9,
    chords: ["Dm"],
    groove: "heartbeat",
    strings: 0.8,
    lands: true,
    rise: 3.4,
  },
  {
    ...pushing,
    seconds: CIRCUIT - GLOBE,
    beats: 27,
    chords: TUNE_CHORDS,
    groove: "march",
    bass: "pulse",
    strings: 0.6,
    rise: 1.9,
    force: 0.65,
  },
  { ...tune, ...full, seconds: TYRES - CIRCUIT, beats: 28 },
  { ...bridge, ...calm, seconds: CARD - TYRES, beats: 29, lands: true, rise: 3.7, force: 0.75 },
  { ...close, ...full, seconds: END - CARD - LAST_CHORD, beats: 16 },
  lastChord(LAST_CHORD),
];

const eightBars = { seconds: 15, beats: 32 };
const run = { ...full, groove: "run" } as const;

/** Long enough for most reels: nothing plays it a second time. */
export const REEL: readonly Part[] = [
  { ...eightBars, ...pushing, chords: TUNE_CHORDS },
  { ...eightBars, ...tune, ...run },
  { ...eightBars, ...bridge, ...full },
  { ...eightBars, ...tune, ...calm, rise: 3.7 },
  { ...eightBars, ...tune, ...run },
  { ...eightBars, ...pushing, chords: BRIDGE_CHORDS, groove: "drive", bass: "pulse", strings: 0.4 },
  { ...eightBars, ...bridge, ...run },
  { ...eightBars, ...tune, ...calm, groove: "march", rise: 3.7 },
  { ...eightBars, ...tune, ...run },
  { ...eightBars, ...bridge, ...full },
  { ...eightBars, ...tune, ...run },
  { ...eightBars, ...close, ...run, seconds: 7.5, beats: 16 },
  lastChord(2.8),
];
