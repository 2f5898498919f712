// Plays and writes the sounds that come with the program: node workshop/run.mjs workshop/sounds.ts
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { createMp3Encoder } from "wasm-media-encoders";
import { INCLUDED_SOUNDS } from "../contract/configuration";
import { perform } from "./sounds/band";
import { loudness, master, mix } from "./sounds/mix";
import { INTRO, REEL } from "./sounds/scores";
import { SAMPLE_RATE, type Stereo } from "./sounds/synthesis";
import { drawTransition } from "./sounds/transition";

await write(INCLUDED_SOUNDS.intro, master(mix(perform(INTRO, 4)), 3));
await write(INCLUDED_SOUNDS.transition, master(drawTransition(), 0.2));
await write(INCLUDED_SOUNDS.reel, master(mix(perform(REEL, 3)), 2));

async function write(path: string, sound: Stereo): Promise<void> {
  const encoder = await createMp3Encoder();
  // At a constant rate a player finds any moment without having read the whole file.
  encoder.configure({ channels: 2, sampleRate: SAMPLE_RATE, bitrate: 112 });
  // The encoder uses its memory again at the next call.
  const parts = [encoder.encode([sound.left, sound.right]), encoder.finalize()].map((part) => part.slice());
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, Buffer.concat(parts));
  const seconds = sound.left.length / SAMPLE_RATE;
  console.log(`${path}: ${seconds.toFixed(1)} s, ${loudness(sound).toFixed(1)} LUFS`);
}
