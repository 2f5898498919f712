// How a lap of the circuit is driven. Cars are moved in "reference seconds": the time that the reference car needs
// from the line to a point. A gap of half a second then stays half a second through fast and slow corners, while the
// metres between two cars open and close as they do on a real track.

import { CIRCUIT, isCorner, LAP_LENGTH_M, sectionLengthM } from "./circuit";

const SAMPLE_M = 2;
const SAMPLES = Math.round(LAP_LENGTH_M / SAMPLE_M);
const STEP_M = LAP_LENGTH_M / SAMPLES;

const TOP_SPEED = 84;
const CORNER_GRIP = 24;
const BRAKING = 27;
const TRACTION = 12;
/** A racing line cuts each corner and begins before it: that much distance blends into the corner on both sides. */
const LINE_BLEND_M = 30;

/** Signed curvature of the line driven, per metre, positive to the left as the steering is. */
const curvature = lineCurvature();
const speed = speedProfile(curvature);
const secondsAtSample = cumulativeSeconds(speed);

/** Reference seconds of a whole lap. */
export const LAP_S = secondsAtSample[SAMPLES]!;

const metresAtTick = invert(secondsAtSample);

/** Metres from the line after this many reference seconds of a lap. */
export function metresAt(lapSeconds: number): number {
  const tick = (lapSeconds / LAP_S) * SAMPLES;
  const index = Math.min(SAMPLES - 1, Math.floor(tick));
  return mix(metresAtTick[index]!, metresAtTick[index + 1]!, tick - index);
}

/** Reference seconds to a point on the lap. */
export function secondsTo(metres: number): number {
  const sample = wrap(metres, LAP_LENGTH_M) / STEP_M;
  const index = Math.min(SAMPLES - 1, Math.floor(sample));
  return mix(secondsAtSample[index]!, secondsAtSample[index + 1]!, sample - index);
}

/** Metres a second of the reference car at a point on the lap. */
export function speedAt(metres: number): number {
  return speed[sampleOf(metres)]!;
}

export function curvatureAt(metres: number): number {
  return curvature[sampleOf(metres)]!;
}

export function wrap(value: number, length: number): number {
  // Nearly every value is within a lap of its place, and a remainder costs ten times as much.
  if (value >= 0 && value < length) return value;
  if (value >= length && value < 2 * length) return value - length;
  if (value < 0 && value >= -length) return Math.min(value + length, length * (1 - Number.EPSILON));
  const rest = value % length;
  return rest < 0 ? rest + length : rest;
}

export function mix(from: number, to: number, share: number): number {
  return from + (to - from) * share;
}

function sampleOf(metres: number): number {
  return Math.floor(wrap(metres, LAP_LENGTH_M) / STEP_M) % SAMPLES;
}

function lineCurvature(): Float64Array {
  const centre = new Float64Array(SAMPLES);
  let from = 0;
  for (const section of CIRCUIT.sections) {
    const to = from + sectionLengthM(section);
    if (isCorner(section)) {
      for (let i = Math.ceil(from / STEP_M); i * STEP_M < to && i < SAMPLES; i++) {
        centre[i] = -Math.sign(section.turn) / section.radiusM;
      }
    }
    from = to;
  }
  const reach = Math.round(LINE_BLEND_M / STEP_M);
  return movingAverage(movingAverage(centre, reach), Math.round(reach / 2));
}

function movingAverage(values: Float64Array, reach: number): Float64Array {
  const size = values.length;
  return values.map((_, i) => {
    let sum = 0;
    for (let k = -reach; k <= reach; k++) sum += values[(i + k + size) % size]!;
    return sum / (2 * reach + 1);
  });
}

function speedProfile(bend: Float64Array): Float64Array {
  const limit = bend.map((k) => Math.min(TOP_SPEED, Math.sqrt(CORNER_GRIP / Math.max(Math.abs(k), 1e-6))));
  // Twice round, so that the end of the lap knows about its beginning.
  for (let i = 1; i <= 2 * SAMPLES; i++) {
    const before = limit[(i - 1) % SAMPLES]!;
    const pull = TRACTION * Math.max(0.06, 1 - (before / TOP_SPEED) ** 2);
    limit[i % SAMPLES] = Math.min(limit[i % SAMPLES]!, Math.sqrt(before ** 2 + 2 * pull * STEP_M));
  }
  for (let i = 2 * SAMPLES; i > 0; i--) {
    const after = limit[i % SAMPLES]!;
    limit[(i - 1) % SAMPLES] = Math.min(
      limit[(i - 1) % SAMPLES]!,
      Math.sqrt(after ** 2 + 2 * BRAKING * STEP_M),
    );
  }
  return limit;
}

function cumulativeSeconds(speeds: Float64Array): Float64Array {
  const seconds = new Float64Array(SAMPLES + 1);
  for (let i = 0; i < SAMPLES; i++) {
    seconds[i + 1] = seconds[i]! + (2 * STEP_M) / (speeds[i]! + speeds[(i + 1) % SAMPLES]!);
  }
  return seconds;
}

function invert(seconds: Float64Array): Float64Array {
  const metres = new Float64Array(SAMPLES + 1);
  let sample = 0;
  for (let tick = 0; tick <= SAMPLES; tick++) {
    const wanted = (tick / SAMPLES) * seconds[SAMPLES]!;
    while (sample < SAMPLES - 1 && seconds[sample + 1]! < wanted) sample++;
    const from = seconds[sample]!;
    metres[tick] = (sample + (wanted - from) / (seconds[sample + 1]! - from)) * STEP_M;
  }
  return metres;
}
