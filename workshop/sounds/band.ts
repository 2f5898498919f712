// Plays a score: each layer of the music on a track of its own, for the mix to balance.

import { DRUMS, type Drum, drawRise, playBass, playHorn, playPluck, playStrings } from "./instruments";
import { BASS_LINES, CHORDS, FILL, GROOVES, PATTERN, PATTERN_ACCENTS, type Part } from "./scores";
import { createNoise, keyOf, lay, type Stereo, silence } from "./synthesis";

export const LAYERS = ["drums", "bass", "plucks", "strings", "tune", "effects"] as const;
export type Layer = (typeof LAYERS)[number];
/**
 * One track for each layer, all of the same length: `blend` measures every track by itself and
 * then runs a single index over all of them.
 */
export interface Performance {
  layers: Record<Layer, Stereo>;
  /** The other layers make room for these, in seconds. */
  kicks: number[];
}

const BAR_STEPS = 16;
const BEAT_STEPS = 4;

interface Bar {
  part: Part;
  chord: readonly number[];
  /** Fewer than sixteen where the part ends earlier. */
  steps: number;
  stepSeconds: number;
  isFill: boolean;
  /** When a step of this bar sounds. */
  at(step: number): number;
}

/**
 * Walks the parts in order and adds every sound into shared tracks, while `start` carries the time
 * from part to part. The tail leaves room for the last notes to ring; `lay` drops whatever reaches
 * beyond it.
 */
export function perform(parts: readonly Part[], tailSeconds: number): Performance {
  const seconds = parts.reduce((sum, part) => sum + part.seconds, tailSeconds);
  const tracks = LAYERS.map((layer) => [layer, silence(seconds)]);
  const music: Performance = { layers: Object.fromEntries(tracks), kicks: [] };
  let start = 0;
  for (const part of parts) {
    playEffects(music, part, start);
    for (const bar of barsOf(part, start)) {
      playDrums(music, bar);
      playBassLine(music, bar);
      playPattern(music, bar);
      playHarmony(music, bar);
    }
    // Counted over the whole part and not by bar, so a note of the tune may cross a bar line.
    playTune(music, part, start);
    start += part.seconds;
  }
  return music;
}

/**
 * The tempo follows from the part: 32 beats in 15 seconds make 128 steps of about 0.117 s. With 27
 * beats the seventh bar has 12 steps; with 29 the last 4 steps get no bar.
 */
function barsOf(part: Part, start: number): Bar[] {
  const all = part.beats * BEAT_STEPS;
  const stepSeconds = part.seconds / all;
  const bars: Bar[] = [];
  // A single beat at the end is a breath: nobody plays.
  for (let first = 0; all - first > BEAT_STEPS; first += BAR_STEPS) {
    // `bars.length` is still this bar's own index here, and the chords start over when they run
    // out. The fill is the last bar made, even if a leftover beat follows: of 116 steps, the bar
    // at 96 has exactly 20 left. `at` keeps the right `first` because `let` binds anew in each
    // round.
    bars.push({
      part,
      chord: CHORDS[part.chords[bars.length % part.chords.length]!],
      steps: Math.min(BAR_STEPS, all - first),
      stepSeconds,
      isFill: part.fill === true && all - first <= BAR_STEPS + BEAT_STEPS,
      at: (step) => start + (first + step) * stepSeconds,
    });
  }
  return bars;
}

function playEffects({ layers }: Performance, { seconds, lands, rise }: Part, start: number): void {
  if (lands) {
    lay(layers.effects, DRUMS.boom, start, LEVELS.boom);
    lay(layers.effects, DRUMS.crash, start, LEVELS.crash, PANS.crash);
  }
  // Placed backwards from the part's end, so that its height meets the start of the next part.
  if (rise) lay(layers.effects, drawRise(rise), start + seconds - rise, RISE_LEVEL);
}

const PANS: Partial<Record<Drum, number>> = { hat: 0.25, openHat: -0.3, tom: -0.15, crash: 0.2 };
const LEVELS: Record<Drum, number> = {
  kick: 1,
  snare: 0.62,
  tom: 0.55,
  hat: 0.16,
  openHat: 0.15,
  crash: 0.3,
  boom: 0.8,
};
const RISE_LEVEL = 0.5;
/** A stroke that is written small. */
const SOFT = 0.45;
/** A fill grows from here to full strength. */
const FILL_FROM = 0.45;
/** Left and right in turn. */
const PLUCKS_ASIDE = 0.55;
/** Notes end just before the next one. */
const HELD = { bass: 0.92, tune: 0.94 };
// Nobody hits twice alike.
const chance = createNoise(99);

function playDrums({ layers, kicks }: Performance, { part, steps, isFill, at }: Bar): void {
  const groove = Object.entries(isFill ? FILL : GROOVES[part.groove]) as [Drum, string][];
  for (const [drum, line] of groove) {
    for (const [step, mark] of [...line.slice(0, steps)].entries()) {
      if (mark === ".") continue;
      // Measured against the bar's real length, so a shortened fill still grows nearly to full
      // strength. Halfway it stands at 0.45 + 0.55 × 0.5 = 0.725.
      const growing = isFill ? FILL_FROM + ((1 - FILL_FROM) * step) / steps : 1;
      const strength = (part.force ?? 1) * (mark === "x" ? 1 : SOFT) * growing * (1 + chance() * 0.08);
      lay(layers.drums, DRUMS[drum], at(step), LEVELS[drum] * strength, PANS[drum]);
      if (drum === "kick") kicks.push(at(step));
    }
  }
}

function playBassLine({ layers }: Performance, { part, chord, steps, stepSeconds, at }: Bar): void {
  if (!part.bass) return;
  const line = BASS_LINES[part.bass].slice(0, steps);
  const starts = [...line].flatMap((mark, step) => (mark === "." ? [] : [step]));
  for (const [place, step] of starts.entries()) {
    // A note lasts until the next one starts or the bar ends, so none is held into the following
    // chord. In the gallop the first note has two steps and is held for 1.84.
    const ring = ((starts[place + 1] ?? steps) - step) * stepSeconds * HELD.bass;
    const key = chord[0]! + (line[step] === "8" ? 12 : 0);
    const accent = step % BEAT_STEPS === 0 ? 1 : 0.5;
    lay(layers.bass, playBass(key, ring, accent), at(step), part.force);
  }
}

function playPattern({ layers }: Performance, { part, chord, steps, at }: Bar): void {
  const { plucks = 0, force = 1 } = part;
  if (plucks === 0) return;
  for (const [step, tone] of [...PATTERN.slice(0, steps)].entries()) {
    // Index 0 is the bass and is left out. On Dm "0" gives 62 + 12 = 74, while "3" wraps to the
    // same note and gives 62 + 24 = 86.
    const key = chord[1 + (Number(tone) % 3)]! + (tone === "3" ? 24 : 12);
    const accent = PATTERN_ACCENTS.includes(step) ? 1 : 0.4;
    const gain = force * plucks * (0.5 + accent / 2);
    lay(layers.plucks, playPluck(key, accent), at(step), gain, step % 2 ? PLUCKS_ASIDE : -PLUCKS_ASIDE);
  }
}

function playHarmony({ layers }: Performance, { part, chord, steps, stepSeconds, at }: Bar): void {
  const { strings = 0, force = 1 } = part;
  if (strings === 0) return;
  const [root, ...notes] = chord;
  for (const key of [root! + 12, ...notes]) {
    lay(layers.strings, playStrings(key, steps * stepSeconds), at(0), force * strings);
  }
}

function playTune({ layers }: Performance, { tune = "", by, beats, seconds }: Part, start: number): void {
  const all = beats * BEAT_STEPS;
  const stepSeconds = seconds / all;
  let step = 0;
  for (const { key, steps } of notesOf(tune)) {
    if (step >= all) return;
    const at = start + step * stepSeconds;
    // Shortens a note that would outlast the part; those that would begin after it are never
    // reached. A part of 28 beats plays 112 of the 128 steps in `TUNE`.
    const ring = Math.min(steps, all - step) * stepSeconds * HELD.tune;
    if (by === "plucks") lay(layers.tune, playPluck(key + 12, 0.8), at, 0.8);
    else lay(layers.tune, playHorn(key, ring, steps > 3 ? 1 : 0.7), at);
    step += steps;
  }
}

/** "C#5.8" is held for eight steps. */
function notesOf(tune: string): { key: number; steps: number }[] {
  // Text that doesn't fit the pattern is skipped, which moves all later notes earlier. A piece
  // that fits but has an unknown note name makes `keyOf` throw.
  return [...tune.matchAll(/(\S+)\.(\d+)/g)].map(([, name, steps]) => ({
    key: keyOf(name!),
    steps: Number(steps),
  }));
}
