// How a lap of the circuit is driven. Cars are moved in "reference seconds": the time that the reference car needs
// from the line to a point. A gap of half a second then stays half a second through fast and slow corners, while the
// metres between two cars open and close as they do on a real track.

import { CIRCUIT, type Circuit, isCorner, lapLengthM, sectionLengthM } from "./circuit";

const SAMPLE_M = 2;

/** Metres a second, and how many of them a car can lose or win in one. */
const TOP_SPEED = 84;
const BRAKING = 27;
const TRACTION = 12;
/** A racing line cuts each corner and begins before it: that much distance blends into the corner on both sides. */
const LINE_BLEND_M = 30;

export interface Lap {
  circuit: Circuit;
  lengthM: number;
  /** Reference seconds to the pit lane's ends, and metres a second in between. */
  pitLane: { entry: number; exit: number; speed: number };
  /** Reference seconds of a whole lap. */
  seconds: number;
  /** How many times longer it takes than a lap of the usual circuit. */
  stretch: number;
  /** Metres from the line after this many reference seconds of a lap. */
  metresAt(lapSeconds: number): number;
  /** Reference seconds to a point on the lap. */
  secondsTo(metres: number): number;
  /** Metres a second of the reference car at a point on the lap. */
  speedAt(metres: number): number;
  /** Signed curvature of the line driven, per metre, positive to the left as the steering is. */
  curvatureAt(metres: number): number;
}

export function createLap(circuit: Circuit): Lap {
  const lengthM = lapLengthM(circuit);
  const samples = Math.round(lengthM / SAMPLE_M);
  const stepM = lengthM / samples;
  const curvature = lineCurvature(circuit, samples, stepM);
  const speed = speedProfile(curvature, stepM, circuit.grip);
  const secondsAtSample = cumulativeSeconds(speed, stepM);
  const seconds = secondsAtSample[samples]!;
  const metresAtTick = invert(secondsAtSample, stepM);
  const sampleOf = (metres: number) => Math.floor(wrap(metres, lengthM) / stepM) % samples;
  const secondsTo = (metres: number) => {
    const sample = wrap(metres, lengthM) / stepM;
    const index = Math.min(samples - 1, Math.floor(sample));
    return mix(secondsAtSample[index]!, secondsAtSample[index + 1]!, sample - index);
  };
  const { entryM, exitM, speedKmh } = circuit.pitLane;
  return {
    circuit,
    lengthM,
    pitLane: { entry: secondsTo(entryM), exit: secondsTo(exitM), speed: speedKmh / 3.6 },
    seconds,
    stretch: circuit === CIRCUIT ? 1 : seconds / HOME_LAP.seconds,
    metresAt(lapSeconds) {
      const tick = (lapSeconds / seconds) * samples;
      const index = Math.min(samples - 1, Math.floor(tick));
      return mix(metresAtTick[index]!, metresAtTick[index + 1]!, tick - index);
    },
    secondsTo,
    speedAt: (metres) => speed[sampleOf(metres)]!,
    curvatureAt: (metres) => curvature[sampleOf(metres)]!,
  };
}

/** On the circuit where the weekend usually takes place. */
export const HOME_LAP = createLap(CIRCUIT);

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

function lineCurvature({ sections }: Circuit, samples: number, stepM: number): Float64Array {
  const centre = new Float64Array(samples);
  let from = 0;
  for (const section of sections) {
    const to = from + sectionLengthM(section);
    if (isCorner(section)) {
      for (let i = Math.ceil(from / stepM); i * stepM < to && i < samples; i++) {
        centre[i] = -Math.sign(section.turn) / section.radiusM;
      }
    }
    from = to;
  }
  const reach = Math.round(LINE_BLEND_M / stepM);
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

function speedProfile(bend: Float64Array, stepM: number, grip: Circuit["grip"]): Float64Array {
  const samples = bend.length;
  const limit = bend.map((k) => {
    const held = Math.max(Math.abs(k) - grip.downforce, 1e-6);
    return Math.min(TOP_SPEED, Math.sqrt(grip.tyres / held));
  });
  // Twice round, so that the end of the lap knows about its beginning.
  for (let i = 1; i <= 2 * samples; i++) {
    const before = limit[(i - 1) % samples]!;
    const pull = TRACTION * Math.max(0.06, 1 - (before / TOP_SPEED) ** 2);
    limit[i % samples] = Math.min(limit[i % samples]!, Math.sqrt(before ** 2 + 2 * pull * stepM));
  }
  for (let i = 2 * samples; i > 0; i--) {
    const after = limit[i % samples]!;
    limit[(i - 1) % samples] = Math.min(
      limit[(i - 1) % samples]!,
      Math.sqrt(after ** 2 + 2 * BRAKING * stepM),
    );
  }
  return limit;
}

function cumulativeSeconds(speeds: Float64Array, stepM: number): Float64Array {
  const samples = speeds.length;
  const seconds = new Float64Array(samples + 1);
  for (let i = 0; i < samples; i++) {
    seconds[i + 1] = seconds[i]! + (2 * stepM) / (speeds[i]! + speeds[(i + 1) % samples]!);
  }
  return seconds;
}

function invert(seconds: Float64Array, stepM: number): Float64Array {
  const samples = seconds.length - 1;
  const metres = new Float64Array(samples + 1);
  let sample = 0;
  for (let tick = 0; tick <= samples; tick++) {
    const wanted = (tick / samples) * seconds[samples]!;
    while (sample < samples - 1 && seconds[sample + 1]! < wanted) sample++;
    const from = seconds[sample]!;
    metres[tick] = (sample + (wanted - from) / (seconds[sample + 1]! - from)) * stepM;
  }
  return metres;
}
