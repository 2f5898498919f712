// The band. Drums and effects are drawn once and played many times; notes are drawn for their pitch and length.

import {
  createFilter,
  createNoise,
  createSaw,
  createSine,
  draw,
  fall,
  filtered,
  held,
  pitch,
  type Samples,
  type Stereo,
  warm,
} from "./synthesis";

/**
 * Drawn while the module loads. That works because the functions below are hoisted declarations;
 * as `const` arrows they would not exist yet.
 */
export const DRUMS = {
  kick: drawDrum(0.5, { from: 190, to: 47, bend: 0.026, ring: 0.17, click: 0.3, drive: 2.2 }),
  tom: drawDrum(1, { from: 128, to: 64, bend: 0.05, ring: 0.3, click: 0.35, drive: 1.8 }),
  snare: drawSnare(),
  hat: drawCymbal(0.12, 0.022, 7800),
  openHat: drawCymbal(0.5, 0.13, 7200),
  crash: drawCymbal(3, 0.75, 4200),
  boom: drawBoom(),
};
export type Drum = keyof typeof DRUMS;

interface Skin {
  /** Its pitch falls from here to there. */
  from: number;
  to: number;
  /**
   * Seconds in which the distance to the final pitch shrinks to about a third.
   */
  bend: number;
  /**
   * The same measure for the loudness of the body.
   */
  ring: number;
  click: number;
  drive: number;
}

/**
 * A sine that drops in pitch, with a very short noise for the stick. The kick starts at 190 Hz and
 * after 0.026 s is down to 47 + 143 / e, about 100 Hz.
 */
function drawDrum(seconds: number, { from, to, bend, ring, click, drive }: Skin): Samples {
  const skin = createSine();
  const noise = createNoise(from);
  const stick = createFilter("low");
  return draw(seconds, (time) => {
    const body = skin(to + (from - to) * fall(time, bend)) * fall(time, ring);
    // The ramp of 0.8 ms comes last, so the drum starts from zero however hard `warm` drives it.
    return warm(body + stick(noise(), 3500) * fall(time, 0.006) * click, drive) * Math.min(1, time / 0.0008);
  });
}

function drawSnare(): Samples {
  const skin = createSine();
  const noise = createNoise(7);
  const wires = createFilter("band", 0.5);
  const air = createFilter("high");
  return draw(0.5, (time) => {
    const body = skin(178 + 90 * fall(time, 0.012)) * fall(time, 0.075);
    // Taken once per sample: both filters shape the same noise, and a second call would move the
    // generator on.
    const hiss = noise();
    const rattle = wires(hiss, 2100) * 1.1 + air(hiss, 5200) * 0.4;
    // Two decays at once: three quarters of the rattle go quickly, the last quarter lingers.
    return warm(body * 0.7 + rattle * (0.75 * fall(time, 0.06) + 0.25 * fall(time, 0.16)), 1.6);
  });
}

function drawCymbal(seconds: number, ring: number, edgeHz: number): Samples {
  const noise = createNoise(edgeHz);
  // Bells that agree on no common tone are what makes metal of noise.
  const bells = [317, 465, 541, 787, 1123, 1471].map((tone) => ({ tone: tone * 5.3, saw: createSaw() }));
  const air = createFilter("high", 0.9);
  return draw(seconds, (time) => {
    // Each saw keeps its own phase, so it has to be called exactly once for every sample.
    const metal = bells.reduce((sum, { tone, saw }) => sum + saw(tone), 0) / bells.length;
    return air(noise() * 0.7 + metal * 0.9, edgeHz) * fall(time, ring) * Math.min(1, time / 0.0005);
  });
}

/** What a cut lands on. */
function drawBoom(): Samples {
  const depth = createSine();
  const noise = createNoise(3);
  const air = createFilter("low", 0.8);
  return draw(3.5, (time) => {
    const body = depth(43 + 80 * fall(time, 0.1)) * fall(time, 0.5);
    const blast = air(noise(), 180 + 6500 * fall(time, 0.13)) * fall(time, 0.32);
    return warm(body + blast * 0.8, 1.8) * Math.min(1, time / 0.002);
  });
}

/** Leads to a moment: wind that climbs and gathers, and stops at its height. */
export function drawRise(seconds: number): Stereo {
  // Runs once per side. Different seeds give left and right different wind, while the tone is the
  // same on both.
  const climb = (seed: number) => {
    const noise = createNoise(seed);
    const wind = createFilter("band", 1.6);
    const tone = createSaw();
    const muffled = createFilter("low", 0.8);
    return draw(seconds, (time) => {
      const way = time / seconds;
      const tension = muffled(tone(pitch(38 + 12 * way)), 200 + 2600 * way ** 2) * 0.35;
      // The wind climbs from 350 to 7700 Hz. Its loudness is only about 0.22 halfway and greatest
      // where the sound stops.
      return (wind(noise(), 350 * 22 ** way) * 1.8 + tension) * way ** 2.2;
    });
  };
  return { left: climb(11), right: climb(12) };
}

/** Something passes by, from left to right. */
export function drawPass(seconds: number, lowestHz: number, highestHz: number, closest = 0.5): Stereo {
  // The delay is a share of the whole length. With `closest` at 0.5 the left side peaks at 0.44
  // and the right at 0.56, which is heard as movement.
  const side = (seed: number, delay: number) => {
    const noise = createNoise(seed);
    const wind = createFilter("band", 0.9);
    return draw(seconds, (time) => {
      const way = time / seconds - delay;
      // Each flank is scaled by its own width, so the curve is down to about 0.01 at both 0 and 1,
      // wherever between them `closest` lies.
      const nearness = Math.exp(-(((way - closest) / (way < closest ? closest : 1 - closest)) ** 2) * 4.5);
      return wind(noise(), lowestHz + (highestHz - lowestHz) * nearness) * nearness * 1.6;
    });
  };
  return { left: side(21, -0.06), right: side(22, 0.06) };
}

/** One bass note: a growl over its own depth. */
export function playBass(key: number, seconds: number, accent: number): Samples {
  const [growl, body] = [createSaw(), createSaw(0.5)];
  const depth = createSine();
  const filter = createFilter("low", 1.3);
  const frequency = pitch(key);
  // The extra 0.03 s holds the release given to `held` below; change both together.
  return draw(seconds + 0.03, (time) => {
    const strings = growl(frequency) * 0.6 + body(frequency * 1.004) * 0.4;
    const open = 170 + (500 + 1500 * accent) * fall(time, 0.09);
    // The sine goes around the filter and the drive, so the depth remains when the filter closes.
    const tone = warm(filter(strings, open), 2.4) * 0.6 + depth(frequency) * 0.6;
    return tone * held(time, seconds, 0.003, 0.03) * (0.65 + 0.35 * fall(time, 0.15));
  });
}

/** A short bright string, for patterns in quick notes. */
export function playPluck(key: number, accent: number): Samples {
  const [first, second] = [createSaw(), createSaw(0.3)];
  const filter = createFilter("low", 1.5);
  const frequency = pitch(key);
  // The length is fixed, whatever the tempo: by 0.6 s the loudness has fallen to about 0.014, so
  // the cut is slight.
  return draw(0.6, (time) => {
    const strings = first(frequency * 0.997) + second(frequency * 1.003);
    return filter(strings, 300 + (1800 + 3800 * accent) * fall(time, 0.07)) * fall(time, 0.14) * 0.5;
  });
}

/** Many voices on one note: each a little off, and others on the left than on the right. */
export function playStrings(key: number, seconds: number): Stereo {
  const side = (seed: number) => {
    // Seeded by side and key: a note comes out the same at each run, yet its voices differ between
    // left and right.
    const chance = createNoise(seed + key);
    const voices = Array.from({ length: 4 }, () => ({
      frequency: pitch(key + chance() * 0.13),
      saw: createSaw((chance() + 1) / 2),
    }));
    const sum = draw(seconds + 0.5, (time) => {
      const together = voices.reduce((total, { frequency, saw }) => total + saw(frequency), 0);
      return (together / voices.length) * held(time, seconds, 0.09, 0.5);
    });
    return filtered(sum, "low", 2600);
  };
  return { left: side(31), right: side(32) };
}

/** The voice that carries the tune: brass that speaks, opens and then trembles a little. */
export function playHorn(key: number, seconds: number, accent: number): Samples {
  // Shifts are in half tones: three voices close together and one an octave below.
  const voices = [-0.07, 0, 0.06, -12].map((shift) => ({ shift, saw: createSaw(Math.abs(shift) % 1) }));
  const filter = createFilter("low", 0.9);
  return draw(seconds + 0.18, (time) => {
    // Sets in after 0.22 s and takes another 0.3 s to reach its full 0.12 half tones, so short
    // notes stay steady.
    const tremble = 0.12 * Math.sin(time * 2 * Math.PI * 5.4) * Math.min(1, Math.max(0, time - 0.22) / 0.3);
    // Every note starts half a key too low and slides up within a few hundredths of a second.
    const bend = -0.5 * fall(time, 0.022) + tremble;
    const breath = voices.reduce((sum, { shift, saw }) => sum + saw(pitch(key + shift + bend)), 0) / 3;
    // Opens over 0.05 s, then closes partly: at accent 1 the edge settles towards 420 + 3800 ×
    // 0.55 = 2510 Hz.
    const open = 420 + (1500 + 2300 * accent) * Math.min(1, time / 0.05) * (0.55 + 0.45 * fall(time, 0.3));
    return filter(breath, open) * held(time, seconds, 0.018, 0.18);
  });
}
