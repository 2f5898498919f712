// Sets three voices under a tune, as a choir would sing them: of all ways through the chords, the one that breaks the fewest
// rules of the craft and moves the least.

import type { Chord, Note, Score } from "./score";

const VOICES = ["tune", "alto", "tenor", "bass"] as const;
export type Voice = (typeof VOICES)[number];

/** The keys of one moment, from the tune down to the bass. */
type Stack = readonly [tune: number, alto: number, tenor: number, bass: number];

const RANGES = { alto: [53, 72], tenor: [48, 66], bass: [40, 59] } as const;

export function setVoices({ tune, chords }: Score): Record<Voice, Note[]> {
  const voices: Record<Voice, Note[]> = { tune, alto: [], tenor: [], bass: [] };
  let ways: { stack: Stack; cost: number; before: Stack[] }[] = [];
  for (const chord of chords) {
    const above = tune.filter((note) => note.at < chord.at + chord.beats && note.at + note.beats > chord.at);
    const stacks = chord.tones.length ? stacksFor(chord, above) : [unison(above[0]!)];
    ways = stacks.map((stack) => {
      const flaws = chord.tones.length ? flawsOf(stack, chord, above) : 0;
      if (!ways.length) return { stack, cost: flaws, before: [] };
      const costs = ways.map((way) => way.cost + stepCost(way.stack, stack));
      const cost = Math.min(...costs);
      const best = ways[costs.indexOf(cost)]!;
      return { stack, cost: cost + flaws, before: [...best.before, best.stack] };
    });
  }
  const best = ways.reduce((one, other) => (other.cost < one.cost ? other : one));
  for (const [index, stack] of [...best.before, best.stack].entries()) {
    const chord = chords[index]!;
    for (const [place, voice] of VOICES.entries()) {
      if (voice === "tune") continue;
      if (chord.tones.length) voices[voice].push({ key: stack[place]!, at: chord.at, beats: chord.beats });
      else if (voice === "bass") voices.bass.push(...octaveBelow(tune, chord));
    }
  }
  return voices;
}

const unison = ({ key }: Note): Stack => [key, key, key - 12, key - 12];

function octaveBelow(tune: readonly Note[], { at, beats }: Chord): Note[] {
  const notes = tune.filter((note) => note.at >= at && note.at < at + beats);
  return notes.map((note) => ({ ...note, key: note.key - 12 }));
}

function stacksFor(chord: Chord, above: readonly Note[]): Stack[] {
  const within = ([low, high]: readonly [number, number], tones: readonly number[]) =>
    Array.from({ length: high - low + 1 }, (_, step) => low + step).filter((key) => tones.includes(key % 12));
  const stacks: Stack[] = [];
  for (const bass of within(RANGES.bass, [chord.bass])) {
    for (const tenor of within(RANGES.tenor, chord.tones)) {
      for (const alto of within(RANGES.alto, chord.tones)) {
        if (bass <= tenor && tenor < alto) stacks.push([above[0]!.key, alto, tenor, bass]);
      }
    }
  }
  return stacks;
}

/** What is wrong with a chord as it stands. */
function flawsOf(
  [, alto, tenor, bass]: Stack,
  { tones, bass: lowest }: Chord,
  above: readonly Note[],
): number {
  const sung = above.filter(({ key }) => tones.includes(key % 12)).map(({ key }) => key);
  const heard = [sung[0] ?? -1, alto, tenor, bass].map((key) => key % 12);
  const [root, third, fifth, seventh] = tones;
  const times = (tone: number | undefined) => heard.filter((other) => other === tone).length;
  const top = Math.min(...above.map(({ key }) => key));
  let flaws = 0;
  if (!times(third)) flaws += 60;
  if (!times(root)) flaws += 40;
  if (!times(fifth)) flaws += 4;
  if (seventh !== undefined && times(seventh) !== 1) flaws += 40;
  // A major third wants to rise: two of it would rise side by side.
  if (times(third) > 1) flaws += (third! - root! + 12) % 12 === 4 ? 14 : 3;
  if (lowest === fifth && times(fifth) < 2 && seventh === undefined) flaws += 2;
  if (alto > top) flaws += 6 + 2 * (alto - top);
  if (alto === top) flaws += 3;
  flaws += 4 * Math.max(0, top - alto - 12) + 4 * Math.max(0, alto - tenor - 12);
  // Close and low, chords growl.
  if (tenor - bass < 7 && bass < 48) flaws += 5;
  return flaws;
}

/** What is wrong with the way from one chord to the next. */
function stepCost(from: Stack, to: Stack): number {
  let cost = 0;
  for (let high = 0; high < 4; high++) {
    const step = Math.abs(to[high]! - from[high]!);
    if (high) cost += (high === 3 ? 0.4 : 1) * step + (step > 7 && step !== 12 ? 8 : 0);
    for (let low = high + 1; low < 4; low++) {
      const before = (from[high]! - from[low]!) % 12;
      const after = (to[high]! - to[low]!) % 12;
      const bothMove = to[high] !== from[high] && to[low] !== from[low];
      // Voices that run in octaves or fifths melt into one.
      if (bothMove && before === after && (after === 0 || after === 7)) cost += 50;
    }
  }
  return cost;
}
