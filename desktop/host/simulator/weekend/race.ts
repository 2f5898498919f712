// The race: a rolling start, 32 laps with one caution, and what happens to whom.

import { SESSION_FLAG_BITS as FLAG, SESSION_STATES } from "../../../../contract/telemetry";
import { LAP_LENGTH_M } from "./circuit";
import {
  createField,
  createRunner,
  type Field,
  type Incident,
  lapOf,
  PLACE,
  type Rules,
  type Runner,
  type Stop,
  step,
} from "./drive";
import { type Entry, PACE_CAR_IDX, TOURING } from "./entries";
import { LAP_S, secondsTo } from "./lap";
import { randomFrom } from "./random";
import { type CarFlag, type Mark, RACE, recordOf, type SessionRecord } from "./session";

const GRID_S = 40;
const WARM_UP_S = 10;
const QUEUE_RATE = 0.62;
/** Whoever is not yet in the queue behind the pace car. */
const CATCHING_RATE = 0.94;
const LONGEST_S = 4500;
const RETURN_TO_PITS_S = 200;
/** Long enough for the ceremony and the results. */
const COOL_DOWN_S = 360;

const [SOFT, MEDIUM, HARD] = [0, 1, 2] as const;
const TYRES = [
  { extraS: -0.5, wearS: 0.08 },
  { extraS: 0, wearS: 0.045 },
  { extraS: 0.3, wearS: 0.028 },
];
const FUEL_S = 0.024;

/** Starting tyre, then for each stop its lap and the tyre fitted. */
const STRATEGIES: readonly { start: number; stops: readonly (readonly [number, number])[] }[] = [
  { start: MEDIUM, stops: [[17, HARD]] },
  { start: SOFT, stops: [[13, HARD]] },
  { start: MEDIUM, stops: [[19, MEDIUM]] },
  { start: HARD, stops: [[22, SOFT]] },
  {
    start: SOFT,
    stops: [
      [10, MEDIUM],
      [22, MEDIUM],
    ],
  },
  { start: MEDIUM, stops: [[16, HARD]] },
  { start: HARD, stops: [[23, SOFT]] },
];

const SPIN = [
  { seconds: 2, rate: 0.25 },
  { seconds: 5, rate: 0.02 },
  { seconds: 4, rate: 0.5 },
];
const OFF_TRACK = [
  { seconds: 4, rate: 0.55, offTrack: true },
  { seconds: 3, rate: 0.6, offTrack: true },
  { seconds: 1, rate: 0.8 },
];
const CONTACT = [
  { seconds: 3, rate: 0.3 },
  { seconds: 2, rate: 0.15, offTrack: true },
  { seconds: 300, rate: 0.8 },
];
const BREAKDOWN = [
  { seconds: 9, rate: 0.45 },
  { seconds: 45, rate: 0, offTrack: true },
];
const SLOW_DOWN = [{ seconds: 6, rate: 0.82 }];

interface Story extends Incident {
  carIdx: number;
  /** Marshals wave yellow for so long. */
  yellowS?: number;
  bringsCaution?: boolean;
  flag?: number;
  /** The flag stays until the car has stood in its stall for so long. */
  servedInS?: number;
}

const STORY: readonly Story[] = [
  { carIdx: 9, lap: 4, atM: 1400, phases: SLOW_DOWN, flag: FLAG.furled },
  { carIdx: 7, lap: 6, atM: 3640, phases: OFF_TRACK },
  { carIdx: 23, lap: 8, atM: 2100, phases: SPIN, yellowS: 24 },
  { carIdx: 14, lap: 13, atM: 2890, phases: BREAKDOWN, bringsCaution: true, retires: true },
  { carIdx: 20, lap: 18, atM: 700, phases: SLOW_DOWN, flag: FLAG.furled },
  { carIdx: 12, lap: 20, atM: 3090, phases: CONTACT, yellowS: 14, flag: FLAG.repair, servedInS: 40 },
  { carIdx: 11, lap: 23, atM: 420, phases: [], flag: FLAG.black, servedInS: 6 },
  { carIdx: 26, lap: 25, atM: 3880, phases: SPIN, yellowS: 20 },
  { carIdx: 16, lap: 27, atM: 450, phases: OFF_TRACK },
];

/** The course of the race, as race control sees it. */
type Stage = "grid" | "formation" | "green" | "catching" | "queue" | "restart" | "finished";

interface Race {
  field: Field;
  rules: Rules;
  paceCar: Runner;
  /** In the order of the grid. */
  runners: readonly Runner[];
  stage: Stage;
  greenAt: number;
  yellowUntil: number;
  cautionAt: number;
  whiteAt: number;
  chequeredAt: number;
  allFinished: boolean;
  marks: Mark[];
  carFlags: CarFlag[];
  story: Story[];
  crossingsSeen: number;
}

export function planRace(entries: readonly Entry[], grid: readonly number[]): SessionRecord {
  const rules = raceRules(entries);
  const paceCar = createRunner(PACE_CAR_IDX, entries.length);
  paceCar.progress = secondsTo(14) - LAP_S;
  paceCar.stops = [{ lap: 0, standS: 1e6, compound: 0, garage: true }];
  const runners = gridRunners(entries, grid, rules);
  const race: Race = {
    field: createField([paceCar, ...runners], LONGEST_S, 77),
    rules,
    paceCar,
    runners,
    stage: "grid",
    greenAt: Number.POSITIVE_INFINITY,
    yellowUntil: 0,
    cautionAt: Number.POSITIVE_INFINITY,
    whiteAt: Number.POSITIVE_INFINITY,
    chequeredAt: Number.POSITIVE_INFINITY,
    allFinished: false,
    marks: [],
    carFlags: [],
    story: [...STORY],
    crossingsSeen: 0,
  };
  while (race.field.time < Math.min(LONGEST_S - 1, race.chequeredAt + RETURN_TO_PITS_S)) {
    control(race);
    step(race.field, rules);
  }
  return recordOf(race.field, entries, {
    ...RACE,
    durationS: race.chequeredAt + COOL_DOWN_S,
    marks: race.marks,
    carFlags: race.carFlags,
    grid,
  });
}

function raceRules(entries: readonly Entry[]): Rules {
  const random = randomFrom(20_451);
  const byIdx = new Map(entries.map((entry) => [entry.carIdx, entry]));
  return {
    neutral: false,
    abreast: true,
    closestS: 0.1,
    lapTimeS(runner, lap) {
      const entry = byIdx.get(runner.carIdx);
      if (!entry) return LAP_S;
      const tyre = TYRES[runner.compound]!;
      const base = (entry.carClass === TOURING ? 90 : 85.2) + entry.deficitS;
      const form = (random() + random() - 1) * 0.4;
      return base + tyre.extraS + tyre.wearS * runner.tyreLaps + FUEL_S * (RACE.laps - lap) + form;
    },
  };
}

function gridRunners(entries: readonly Entry[], grid: readonly number[], rules: Rules): Runner[] {
  const random = randomFrom(4127);
  return grid.map((carIdx, place) => {
    const runner = createRunner(carIdx, entries.length);
    const strategy = STRATEGIES[(carIdx * 5) % STRATEGIES.length]!;
    runner.progress = secondsTo(LAP_LENGTH_M - 9 - 8 * place) - 2 * LAP_S;
    runner.compound = strategy.start;
    runner.stops = strategy.stops.map(([lap, compound]): Stop => {
      return { lap: lap + Math.floor(random() * 3) - 1, compound, standS: 13 + random() * 4 };
    });
    runner.cleanRate = LAP_S / rules.lapTimeS(runner, 1);
    return runner;
  });
}

function control(race: Race): void {
  const { field, rules, paceCar, runners } = race;
  const { time } = field;
  switch (race.stage) {
    case "grid":
      for (const runner of field.runners) runner.order = 0;
      if (time >= GRID_S + WARM_UP_S) race.stage = "formation";
      break;
    case "formation":
      holdFormation(paceCar, runners);
      if (runners[0]!.progress > -3) giveGreen(race);
      break;
    case "green":
      // Two abreast to the first corner, then the field sorts itself out.
      rules.abreast = time - race.greenAt < 9 && lapOf(runners[0]!) <= 1;
      rules.closestS = Math.min(0.3, 0.1 + (time - race.greenAt) * 0.006);
      tellStory(race);
      if (time >= race.cautionAt) callCaution(race);
      break;
    case "catching":
    case "queue":
    case "restart":
      leadQueue(race);
      break;
    case "finished":
      break;
  }
  closeServedFlags(race);
  countFinishers(race);
  writeMark(race);
}

function holdFormation(paceCar: Runner, runners: readonly Runner[]): void {
  if (paceCar.place === PLACE.track) paceCar.order = QUEUE_RATE;
  runners.forEach((runner, place) => {
    const leader = runners[0]!;
    const wanted = place === 0 ? paceCar.progress - 1 : leader.progress - 0.115 * place;
    const free = place === 0 && paceCar.place !== PLACE.track;
    runner.order = free
      ? QUEUE_RATE
      : Math.max(0, Math.min(0.9, QUEUE_RATE + (wanted - runner.progress) * 0.35));
  });
}

function giveGreen(race: Race): void {
  race.stage = "green";
  race.greenAt = race.field.time;
  race.cautionAt = Number.POSITIVE_INFINITY;
  race.rules.neutral = false;
  for (const runner of race.runners) {
    runner.order = undefined;
    runner.limit = Number.POSITIVE_INFINITY;
  }
}

function tellStory(race: Race): void {
  const { time } = race.field;
  race.story = race.story.filter((event) => {
    const runner = race.runners.find(({ carIdx }) => carIdx === event.carIdx);
    if (!runner) return false;
    if (runner.progress < (event.lap - 1) * LAP_S + secondsTo(event.atM) || runner.place !== PLACE.track) {
      return true;
    }
    if (event.phases.length > 0) runner.incidents.push(event);
    if (event.yellowS) race.yellowUntil = time + event.yellowS;
    if (event.bringsCaution) {
      race.yellowUntil = time + 22;
      race.cautionAt = time + 22;
    }
    if (event.flag) {
      const to = event.servedInS ? Number.POSITIVE_INFINITY : time + 9;
      race.carFlags.push({ carIdx: event.carIdx, from: time + 1.5, to, flag: event.flag });
    }
    if (event.servedInS) {
      runner.stops.unshift({ lap: event.lap, standS: event.servedInS, compound: runner.compound });
    }
    return false;
  });
}

function closeServedFlags(race: Race): void {
  for (const flag of race.carFlags) {
    if (flag.to !== Number.POSITIVE_INFINITY) continue;
    const runner = race.runners.find(({ carIdx }) => carIdx === flag.carIdx)!;
    if (runner.place === PLACE.stall && runner.leaveAt <= race.field.time + 0.5) flag.to = race.field.time;
  }
}

function callCaution(race: Race): void {
  race.stage = "catching";
  race.rules.neutral = true;
  race.rules.closestS = 0.42;
  for (const runner of race.runners) {
    const next = runner.stops[0];
    // Whoever has to stop soon does it now, while the others are slow.
    if (next && next.lap - lapOf(runner) <= 5 && runner.carIdx % 3 !== 0) next.lap = lapOf(runner);
  }
}

function leadQueue(race: Race): void {
  const { paceCar, runners, field } = race;
  const leader = runners.reduce((first, runner) => (runner.progress > first.progress ? runner : first));
  for (const runner of runners) runner.limit = CATCHING_RATE;
  if (race.stage === "catching") {
    leader.limit = QUEUE_RATE;
    // The pace car leaves its stall just in time to come out ahead of the leader.
    if (leader.lapAt > LAP_S - 9) {
      paceCar.leaveAt = field.time;
      paceCar.stops.push({ ...paceCar.stops[0]! });
      race.stage = "queue";
    }
  } else if (race.stage === "queue") {
    paceCar.order = QUEUE_RATE;
    if (paceCar.place !== PLACE.track) leader.limit = QUEUE_RATE;
    if (paceCar.place === PLACE.pitLane && paceCar.lapAt > LAP_S / 2) race.stage = "restart";
  } else {
    leader.limit = QUEUE_RATE;
    if (leader.lapAt > LAP_S - 3) giveGreen(race);
  }
}

function countFinishers(race: Race): void {
  const { crossings, time } = race.field;
  for (; race.crossingsSeen < crossings.length; race.crossingsSeen++) {
    const crossing = crossings[race.crossingsSeen]!;
    if (crossing.lap === RACE.laps - 1) race.whiteAt = Math.min(race.whiteAt, crossing.time);
    if (crossing.lap === RACE.laps && race.chequeredAt === Number.POSITIVE_INFINITY) {
      race.chequeredAt = crossing.time;
      race.stage = "finished";
    }
    if (crossing.time < race.chequeredAt) continue;
    const runner = race.runners.find(({ carIdx }) => carIdx === crossing.carIdx);
    if (!runner || runner.finished) continue;
    runner.finished = true;
    runner.cleanRate = 0.72;
    runner.bid = undefined;
    runner.incidents = [];
    runner.stops = [{ lap: crossing.lap + 1, standS: 1e6, compound: runner.compound, garage: true }];
  }
  const isDone = (runner: Runner) => runner.finished || runner.retired;
  race.allFinished = race.runners.every(isDone) || time > race.chequeredAt + 150;
}

function writeMark(race: Race): void {
  const { time } = race.field;
  const mark = { time, state: SESSION_STATES[stateName(race)], flags: flagsOf(race) };
  const last = race.marks.at(-1);
  if (last?.state !== mark.state || last.flags !== mark.flags) race.marks.push(mark);
}

function stateName(race: Race): keyof typeof SESSION_STATES {
  if (race.stage === "grid") return race.field.time < GRID_S ? "getincar" : "warmup";
  if (race.stage === "formation") return "paradelaps";
  if (race.stage !== "finished") return "racing";
  return race.allFinished ? "cooldown" : "checkered";
}

function flagsOf(race: Race): number {
  const { time } = race.field;
  if (race.stage === "formation") return FLAG.startHidden | FLAG.oneLapToGreen;
  if (race.stage === "finished") return FLAG.startHidden | FLAG.checkered;
  let flags = time - race.greenAt < 6 ? FLAG.startGo : FLAG.startHidden;
  if (time >= race.greenAt && time - race.greenAt < 20) flags |= FLAG.green;
  if (time >= race.whiteAt) flags |= FLAG.white;
  if (race.stage === "catching") flags |= FLAG.cautionWaving;
  else if (race.stage === "queue" || race.stage === "restart") flags |= FLAG.caution | FLAG.oneLapToGreen;
  else if (time < race.yellowUntil) flags |= FLAG.yellowWaving;
  // The last flag's bit is the sign of a 32-bit number; the simulator counts it as positive.
  return flags >>> 0;
}
