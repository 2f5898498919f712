// Hears whether a recording plays its tune: nobody has to trust an ear for a mistake of an octave.

import { SAMPLE_RATE, type Samples, type Stereo } from "../sounds/synthesis";
import type { Score } from "./score";

export interface Heard {
  /** Share of the tune's notes that sound where they stand. */
  found: number;
  /** The highest sample, 1 being as loud as a file can hold. */
  peak: number;
}

/** Shorter ones are gone before they can be told from their neighbours. */
const SHORTEST_SECONDS = 0.22;
/** So much stronger than the half tones beside it, a tone is really played. */
const CLEARLY = 3;

export function listenTo({ left, right }: Stereo, score: Score, timeAt: (beat: number) => number): Heard {
  const both = left.map((sample, index) => sample + right[index]!);
  const notes = score.tune
    .map(({ key, at, beats }) => ({ key, from: timeAt(at), to: timeAt(at + beats) }))
    .filter(({ from, to }) => to - from >= SHORTEST_SECONDS);
  const found = notes.filter(({ key, from, to }) => {
    const [start, end] = [from + 0.06, Math.min(to, from + 1)];
    const power = (tone: number) => powerOf(both, 440 * 2 ** ((tone - 69) / 12), start, end);
    const beside = (power(key - 1) + power(key + 1)) / 2;
    return power(key) > CLEARLY * beside;
  });
  const peak = [left, right].reduce(
    (most, channel) => channel.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), most),
    0,
  );
  return { found: found.length / notes.length, peak };
}

/** How much of one frequency there is between two moments. */
function powerOf(sound: Samples, frequency: number, from: number, to: number): number {
  const [first, last] = [from, to].map((seconds) => Math.round(seconds * SAMPLE_RATE)) as [number, number];
  const step = (2 * Math.PI * frequency) / SAMPLE_RATE;
  let [real, imaginary] = [0, 0];
  for (let index = first; index < last; index++) {
    // Fades in and out, or every tone would be heard in its neighbours as well.
    const share = 0.5 - 0.5 * Math.cos((2 * Math.PI * (index - first)) / (last - first));
    const sample = share * sound[index]!;
    real += sample * Math.cos(step * index);
    imaginary += sample * Math.sin(step * index);
  }
  return (real ** 2 + imaginary ** 2) / (last - first) ** 2;
}
