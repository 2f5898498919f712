// The stinger's sound: the card strikes at once, stands, and is swept away after a good second.

import { DRUMS, drawPass, playHorn, playPluck } from "./instruments";
import { lay, type Stereo, silence } from "./synthesis";

const STRIKES = 0.07;
const SWEEPS_AWAY = 1.02;

export function drawTransition(): Stereo {
  const sound = silence(1.5);
  lay(sound, drawPass(0.32, 500, 6500, 0.3), 0, 0.5);
  lay(sound, DRUMS.boom, STRIKES, 0.42);
  lay(sound, DRUMS.snare, STRIKES, 0.3);
  lay(sound, DRUMS.crash, STRIKES, 0.16, 0.2);
  // The first leap of our tune, turned upwards.
  for (const [index, key] of [62, 69, 74].entries()) {
    lay(sound, playHorn(key, 0.5, 1), STRIKES, 0.16, (index - 1) * 0.5);
    lay(sound, playPluck(key + 12, 1), STRIKES + index * 0.09, 0.22, (index - 1) * 0.7);
  }
  lay(sound, drawPass(0.46, 300, 4600, 0.45), SWEEPS_AWAY, 0.36);
  return sound;
}
