// Lets Debian's fluidsynth play parts with the instruments of fluid-soundfont-gm.

import { execFileSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installSystemPackages } from "../setup.mjs";
import { SAMPLE_RATE, type Stereo, samplesIn, silence } from "../sounds/synthesis";
import type { Part } from "./orchestra";

const INSTRUMENTS = "/usr/share/sounds/sf2/FluidR3_GM.sf2";

export function playParts(parts: readonly Part[], seconds: number): Stereo {
  if (!existsSync(INSTRUMENTS)) installSystemPackages("fluidsynth", "fluid-soundfont-gm");
  const folder = mkdtempSync(join(tmpdir(), "anthem-"));
  const [score, sound] = [join(folder, "score.mid"), join(folder, "sound.raw")];
  writeFileSync(score, midiFile(parts, seconds));
  // Dry: the hall is added to the whole orchestra at once.
  const settings = ["-R", "0", "-C", "0", "-g", "0.3", "-r", String(SAMPLE_RATE), "-T", "raw", "-O", "float"];
  execFileSync("fluidsynth", ["-niq", ...settings, "-F", sound, INSTRUMENTS, score]);
  const bytes = readFileSync(sound);
  rmSync(folder, { recursive: true });
  const samples = new Float32Array(bytes.buffer, bytes.byteOffset, bytes.length / 4);
  const { left, right } = silence(seconds);
  for (let index = 0; index < Math.min(samplesIn(seconds), samples.length / 2); index++) {
    left[index] = samples[2 * index]!;
    right[index] = samples[2 * index + 1]!;
  }
  return { left, right };
}

const [NOTE, CONTROL, PROGRAM, BEND] = [0x90, 0xb0, 0xc0, 0xe0];
const [VOLUME, PAN, EXPRESSION] = [7, 10, 11];
const DRUM_CHANNEL = 9;

type Message = readonly [seconds: number, ...bytes: number[]];

/** One tick is a millisecond. */
function midiFile(parts: readonly Part[], seconds: number): Buffer {
  const messages = parts
    .flatMap((part, index) => messagesOf(part, part.isDrumSet ? DRUM_CHANNEL : index))
    .sort(([one], [other]) => one - other);
  const track: number[] = [];
  let now = 0;
  const write = (at: number, bytes: readonly number[]) => {
    const tick = Math.max(now, Math.round(1000 * at));
    track.push(...lengthBytes(tick - now), ...bytes);
    now = tick;
  };
  write(0, [0xff, 0x51, 3, 0x0f, 0x42, 0x40]);
  for (const [at, ...bytes] of messages) write(at, bytes);
  write(seconds, [0xff, 0x2f, 0]);
  const head = Buffer.from("MThd\0\0\0\x06\0\0\0\x01\x03\xe8MTrk", "latin1");
  const size = Buffer.alloc(4);
  size.writeUInt32BE(track.length);
  return Buffer.concat([head, size, Buffer.from(track)]);
}

function messagesOf({ instrument, pan, cents = 0, strokes, swell = [] }: Part, channel: number): Message[] {
  const bend = 8192 + Math.round((cents / 200) * 8192);
  return [
    [0, PROGRAM | channel, instrument],
    [0, CONTROL | channel, VOLUME, 100],
    [0, CONTROL | channel, PAN, Math.round(64 + 63 * pan)],
    [0, BEND | channel, bend & 127, bend >> 7],
    ...swell.map(({ at, level }): Message => [at, CONTROL | channel, EXPRESSION, Math.round(127 * level)]),
    ...strokes.flatMap(({ key, at, seconds, force }): Message[] => {
      // A key that is let go silences all that sounds on it, so it must be up before it is struck again.
      const again =
        strokes.find((other) => other.key === key && other.at > at)?.at ?? Number.POSITIVE_INFINITY;
      return [
        [at, NOTE | channel, key, Math.round(Math.min(127, Math.max(1, force)))],
        [Math.min(at + seconds, again - 0.01), NOTE | channel, key, 0],
      ];
    }),
  ];
}

/** Seven bits a byte, the highest first. */
function lengthBytes(ticks: number): number[] {
  const bytes = [ticks & 127];
  for (let rest = ticks >> 7; rest; rest >>= 7) bytes.unshift((rest & 127) | 128);
  return bytes;
}
