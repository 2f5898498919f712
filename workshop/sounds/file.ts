// Writes a sound as MP3, and says how loud it is.

import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { createMp3Encoder } from "wasm-media-encoders";
import { loudness } from "./mix";
import { SAMPLE_RATE, type Stereo } from "./synthesis";

export async function writeSound(path: string, sound: Stereo): Promise<void> {
  const encoder = await createMp3Encoder();
  // At a constant rate a player finds any moment without having read the whole file.
  encoder.configure({ channels: 2, sampleRate: SAMPLE_RATE, bitrate: 112 });
  // The encoder uses its memory again at the next call, and would write the end over the beginning.
  const beginning = encoder.encode([sound.left, sound.right]).slice();
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, Buffer.concat([beginning, encoder.finalize()]));
  const seconds = sound.left.length / SAMPLE_RATE;
  console.log(`${path}: ${seconds.toFixed(1)} s, ${loudness(sound).toFixed(1)} LUFS`);
}
