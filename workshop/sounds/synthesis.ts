// What every instrument is made of: samples, oscillators, noise, filters and envelopes.

export const SAMPLE_RATE = 44_100;

/** One channel, from -1 to 1. */
export type Samples = Float32Array<ArrayBuffer>;
export interface Stereo {
  left: Samples;
  right: Samples;
}

export const samplesIn = (seconds: number) => Math.round(seconds * SAMPLE_RATE);
export const silence = (seconds: number): Stereo => ({
  left: new Float32Array(samplesIn(seconds)),
  right: new Float32Array(samplesIn(seconds)),
});

/** Draws `seconds` of one channel; `sampleAt` is told the time since its beginning. */
export function draw(seconds: number, sampleAt: (time: number) => number): Samples {
  return new Float32Array(samplesIn(seconds)).map((_, index) => sampleAt(index / SAMPLE_RATE));
}

export function each({ left, right }: Stereo, change: (channel: Samples, side: -1 | 1) => Samples): Stereo {
  return { left: change(left, -1), right: change(right, 1) };
}

/** Lays a sound over what is there. `pan` goes from -1, all left, to 1. */
export function lay(onto: Stereo, sound: Samples | Stereo, at: number, gain = 1, pan = 0): void {
  const { left, right } = "left" in sound ? sound : { left: sound, right: sound };
  const angle = ((pan + 1) * Math.PI) / 4;
  layChannel(onto.left, left, samplesIn(at), gain * Math.cos(angle) * Math.SQRT2);
  layChannel(onto.right, right, samplesIn(at), gain * Math.sin(angle) * Math.SQRT2);
}

function layChannel(onto: Samples, samples: Samples, from: number, gain: number): void {
  const end = Math.min(samples.length, onto.length - from);
  for (let index = Math.max(0, -from); index < end; index++) onto[from + index]! += samples[index]! * gain;
}

/** The same noise at each run, so that a sound changes only when its script does. */
export function createNoise(seed = 1): () => number {
  let state = seed * 0x9e3779b9;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 31 - 1;
  };
}

/** A sine whose pitch may change from sample to sample. */
export function createSine(): (frequency: number) => number {
  let turn = 0;
  return (frequency) => {
    turn += frequency / SAMPLE_RATE;
    return Math.sin(turn * 2 * Math.PI);
  };
}

/** A sawtooth with rounded edges: sharp ones would fold back as whistles. */
export function createSaw(phase = 0): (frequency: number) => number {
  let turn = phase;
  return (frequency) => {
    const step = frequency / SAMPLE_RATE;
    turn = (turn + step) % 1;
    return 2 * turn - 1 - edge(turn, step);
  };
}

function edge(turn: number, step: number): number {
  if (turn < step) return -((1 - turn / step) ** 2);
  if (turn > 1 - step) return (1 - (1 - turn) / step) ** 2;
  return 0;
}

type FilterKind = "low" | "band" | "high";

/** A resonant filter whose edge may move; above a `sharpness` of 0.7 it begins to sing. */
export function createFilter(kind: FilterKind, sharpness = 0.7): (input: number, edgeHz: number) => number {
  let first = 0;
  let second = 0;
  let lastEdge = 0;
  let warped = 0;
  return (input, edgeHz) => {
    if (edgeHz !== lastEdge) {
      warped = Math.tan(Math.PI * Math.min(edgeHz / SAMPLE_RATE, 0.45));
      lastEdge = edgeHz;
    }
    const damping = 1 / sharpness;
    const high = (input - second - (warped + damping) * first) / (1 + warped * (warped + damping));
    const band = first + warped * high;
    const low = second + warped * band;
    first = 2 * band - first;
    second = 2 * low - second;
    if (kind === "low") return low;
    return kind === "high" ? high : band * damping;
  };
}

export function filtered(samples: Samples, kind: FilterKind, edgeHz: number): Samples {
  const filter = createFilter(kind);
  return samples.map((sample) => filter(sample, edgeHz));
}

/** Falls to a third within `seconds`. */
export const fall = (time: number, seconds: number) => Math.exp(-time / seconds);

/** Rises at once, holds while the note is held, and lets go. */
export function held(time: number, seconds: number, attack: number, release: number): number {
  if (time < attack) return time / attack;
  return time < seconds ? 1 : Math.max(0, 1 - (time - seconds) / release) ** 2;
}

/** Bends loud samples instead of cutting them, which warms a sound and thickens it. */
export const warm = (sample: number, drive: number) => Math.tanh(sample * drive) / Math.tanh(drive);

/** Keys count half tones; 69 is the A of 440 Hz. */
export const pitch = (key: number) => 440 * 2 ** ((key - 69) / 12);

const TONES: Record<string, number> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };
const SHIFTS: Record<string, number> = { "#": 1, b: -1 };

/** "C#5" is 73. */
export function keyOf(name: string): number {
  const [, letter, shift, octave] = /^([A-G])([#b]?)(\d)$/.exec(name)!;
  return TONES[letter!]! + (SHIFTS[shift!] ?? 0) + 12 * (Number(octave) + 1);
}
