// From the band's tracks to one finished sound. Nobody has to trust an ear: each layer is set to a measured loudness.

import { LAYERS, type Layer, type Performance } from "./band";
import {
  createFilter,
  each,
  fall,
  filtered,
  SAMPLE_RATE,
  type Samples,
  type Stereo,
  samplesIn,
} from "./synthesis";

/** Music lies under a commentator's voice, and all of ours equally loud (LUFS). */
const LOUDNESS = -16;
/** As far as a sample may go: encoding adds a little to the peaks. */
const CEILING = 10 ** (-1.5 / 20);

/** How loud each layer is beside the drums, and how much of the hall is heard with it, in decibels. */
const BALANCE: Record<Layer, { level: number; hall: number }> = {
  drums: { level: 0, hall: -17 },
  bass: { level: -3, hall: -60 },
  plucks: { level: -8, hall: -7 },
  strings: { level: -8, hall: -6 },
  tune: { level: -3, hall: -10 },
  effects: { level: -5, hall: -9 },
};
const gainOf = (decibels: number) => 10 ** (decibels / 20);

export interface Track {
  sound: Stereo;
  level: number;
  hall: number;
  /** How much of each sample stays, where something else needs room. */
  room?: Samples;
}

export function mix({ layers, kicks }: Performance): Stereo {
  const room = roomForKicks(kicks, layers.drums.left.length);
  return blend(
    LAYERS.map((layer) => {
      const givesWay = layer !== "drums" && layer !== "effects";
      return { sound: layers[layer], ...BALANCE[layer], room: givesWay ? room : undefined };
    }),
  );
}

/** Sets each track to its level, whatever it was played at, and all of them into one hall. */
export function blend(tracks: readonly Track[]): Stereo {
  const length = tracks[0]!.sound.left.length;
  const dry: Stereo = { left: new Float32Array(length), right: new Float32Array(length) };
  const hall: Stereo = { left: new Float32Array(length), right: new Float32Array(length) };
  for (const { sound, level, hall: hallLevel, room } of tracks) {
    const measured = loudness(sound);
    if (measured === Number.NEGATIVE_INFINITY) continue;
    const gain = gainOf(level - 20 - measured);
    for (const side of ["left", "right"] as const) {
      for (let index = 0; index < length; index++) {
        const sample = sound[side][index]! * gain * (room?.[index] ?? 1);
        dry[side][index]! += sample;
        hall[side][index]! += sample * gainOf(hallLevel);
      }
    }
  }
  const echo = reverberate(hall);
  return {
    left: dry.left.map((sample, index) => sample + echo.left[index]!),
    right: dry.right.map((sample, index) => sample + echo.right[index]!),
  };
}

/** Everything else steps back for a moment at each kick, which gives the music its pull. */
function roomForKicks(kicks: readonly number[], length: number): Samples {
  const room = new Float32Array(length).fill(1);
  for (const kick of kicks) {
    const first = samplesIn(kick);
    for (let index = 0; index < samplesIn(0.4) && first + index < length; index++) {
      const left = 1 - 0.55 * fall(index / SAMPLE_RATE, 0.09);
      room[first + index] = Math.min(room[first + index]!, left);
    }
  }
  return room;
}

// Eight echoes that feed each other; lengths without a common measure keep the hall from ringing on one tone.
const ECHOES = [1423, 1777, 2137, 2473, 2801, 3209, 3623, 4027];
const HALL_SECONDS = 2.1;

function reverberate({ left, right }: Stereo): Stereo {
  const lines = ECHOES.map((length) => ({
    samples: new Float32Array(length),
    loss: 10 ** ((-3 * length) / (HALL_SECONDS * SAMPLE_RATE)),
    dull: createFilter("low"),
    place: 0,
  }));
  const thin = { left: filtered(left, "high", 220), right: filtered(right, "high", 220) };
  const out: Stereo = { left: new Float32Array(left.length), right: new Float32Array(right.length) };
  for (let index = 0; index < left.length; index++) {
    let sum = 0;
    for (const line of lines) sum += line.samples[line.place]!;
    for (const [place, line] of lines.entries()) {
      const heard = line.samples[line.place]!;
      const side = place % 2 ? "right" : "left";
      out[side][index]! += heard * (place % 4 < 2 ? 0.5 : -0.5);
      const fed = thin[side][index]! + (heard - sum / 4) * line.loss;
      line.samples[line.place] = line.dull(fed, 5200);
      line.place = (line.place + 1) % line.samples.length;
    }
  }
  return out;
}

/** Brings a sound to the common loudness, without a peak beyond the ceiling, and lets its end fade. */
export function master(sound: Stereo, fadeSeconds: number): Stereo {
  const length = sound.left.length;
  const clean = each(sound, (channel) => filtered(channel, "high", 28));
  let gain = gainOf(LOUDNESS - loudness(clean));
  let finished = clean;
  // Held peaks take a little of the loudness with them.
  for (let round = 0; round < 3; round++) {
    const loud = each(clean, (channel) => channel.map((sample) => sample * gain));
    const hold = limiter(loud);
    finished = each(loud, (channel) => channel.map((sample, index) => sample * hold[index]!));
    gain *= gainOf(LOUDNESS - loudness(finished));
  }
  const fade = samplesIn(fadeSeconds);
  return each(finished, (channel) =>
    channel.map((sample, index) => sample * Math.min(1, (length - index) / fade) ** 2),
  );
}

const BLOCK = 128;
/** How much of the way back a held sound comes with each block: slowly, or the music would pump. */
const RECOVERY = 0.04;

/** How far each moment must be held back, before its peak comes and for a while after it. */
function limiter({ left, right }: Stereo): Samples {
  const needed = Array.from({ length: Math.ceil(left.length / BLOCK) }, (_, block) => {
    let peak = CEILING;
    for (let index = block * BLOCK; index < Math.min((block + 1) * BLOCK, left.length); index++) {
      peak = Math.max(peak, Math.abs(left[index]!), Math.abs(right[index]!));
    }
    return CEILING / peak;
  });
  let last = 1;
  const held = needed.map((_, block) => {
    last = Math.min(last + (1 - last) * RECOVERY, ...needed.slice(Math.max(0, block - 1), block + 2));
    return last;
  });
  // Both neighbours of a block are held for its peak too, so every way between them is low enough.
  return left.map((_, index) => {
    const place = index / BLOCK - 0.5;
    const block = Math.floor(place);
    const [from, to] = [held[Math.max(0, block)]!, held[Math.min(held.length - 1, block + 1)]!];
    return from + (to - from) * (place - block);
  });
}

/** As broadcasters measure it: by the ear's weights, over what is not silence. In LUFS. */
export function loudness(sound: Stereo): number {
  const powers = [sound.left, sound.right].map((channel) => {
    const weighted = earWeighted(channel);
    const step = samplesIn(0.1);
    const tenths = Array.from({ length: Math.floor(weighted.length / step) }, (_, tenth) => {
      let power = 0;
      for (let index = tenth * step; index < (tenth + 1) * step; index++) power += weighted[index]! ** 2;
      return power / step;
    });
    return tenths.slice(3).map((_, index) => average(tenths.slice(index, index + 4)));
  });
  const blocks = powers[0]!.map((power, index) => power + powers[1]![index]!);
  const loud = blocks.filter((power) => inLufs(power) > -70);
  const threshold = inLufs(average(loud)) - 10;
  return inLufs(average(loud.filter((power) => inLufs(power) > threshold)));
}

const average = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const inLufs = (power: number) => (power > 0 ? 10 * Math.log10(power) - 0.691 : Number.NEGATIVE_INFINITY);

/** The head lifts what lies above 1.5 kHz by four decibels, and the ear is dull to the lowest tones. */
function earWeighted(channel: Samples): Samples {
  const lifted = createFilter("high");
  const heard = createFilter("high", 0.5);
  return channel.map((sample) => heard(sample + 0.585 * lifted(sample, 1682), 38));
}
