// How a caution goes on an oval. The field gathers behind the pace car in one line, lapped cars among the others; who is ahead of the
// leader goes round to its end. Then the pits open, and for the last lap the line forms two lanes.

import { type Field, lastStop, PLACE, type Runner } from "./field";
import { type Lap, wrap } from "./lap";

/** Metres a second on a lap of a kilometre, and how much more on each further one. */
const PACE = 27;
const PACE_BY_KM = 3;
/** The leader to the pace car, and everybody to the car ahead. */
const LEADER_M = 20;
const DISTANCE_M = 12;
/** Nobody holds it exactly, and of two side by side now one and now the other is ahead. */
const UNSTEADY_M = 1.5;
/** Whoever is further ahead than that goes round. */
const BESIDE_M = 15;
const HURRYING_RATE = 0.85;
const PULLS_AWAY_S = 3;
/** Of the pace car's way: then the pits open, and the lanes form at the end of a lap after that. */
const PITS_OPEN_AFTER_M = 1000;
const LINE_UP_AFTER_M = 3000;
const LANE_M = 2.9;
/** Share of the pace car's speed: nobody drives back to his place. */
const SLOWEST = 0.5;
/** Whoever is a metre too far back drives so many metres a second faster. */
const CORRECTION = 0.3;
/** Whoever stands for longer has retired, and nobody waits for him. */
const LONGEST_STOP_S = 60;
/** The outside is the slower way round, and now and then somebody doesn't want it. */
const STAYS_INSIDE = 5;
const GREEN_M = 45;

export interface OvalCaution {
  /** The pace car's progress as it came out; undefined before. */
  from?: number;
  arePitsOpen: boolean;
  /** Inside and outside, as long as they last. */
  lanes?: readonly [Runner[], Runner[]];
}

export type CautionStage = "catching" | "queue" | "restart" | "green";

const paceOn = ({ lengthM }: Lap): number => PACE + PACE_BY_KM * Math.max(0, lengthM / 1000 - 1);

const paceRateAt = (lap: Lap, runner: Runner): number =>
  paceOn(lap) / lap.speedAt(lap.metresAt(runner.lapAt));

/** Moves the caution on by a step, and says how far it is. */
export function leadOvalCaution(
  caution: OvalCaution,
  field: Field,
  paceCar: Runner,
  openPits: () => void,
): CautionStage {
  const { lap } = field;
  const line = lineBehindLeader(field, paceCar);
  const leader = line[0]!;
  const leaderM = lap.metresAt(leader.lapAt);
  if (caution.from === undefined) {
    holdLine(field, line, paceRateAt(lap, leader));
    const { exitM, firstStallM } = lap.circuit.pitLane;
    const outInS = (exitM - firstStallM) / lap.pitLane.speed + PULLS_AWAY_S;
    // It leaves its stall just in time to come out ahead of the leader.
    if (wrap(exitM - leaderM, lap.lengthM) > outInS * paceOn(lap) + LEADER_M) return "catching";
    paceCar.leaveAt = field.time;
    caution.from = paceCar.progress;
    return "catching";
  }
  const isLed = paceCar.place === PLACE.track;
  if (isLed) paceCar.order = paceRateAt(lap, paceCar);
  holdLine(
    field,
    line,
    isLed ? rateTo(lap, leader, paceCar, LEADER_M) : paceRateAt(lap, leader),
    caution.lanes,
  );
  const ledM = ((paceCar.progress - caution.from) / lap.seconds) * lap.lengthM;
  if (caution.lanes) return !isLed && lap.lengthM - leaderM < GREEN_M ? "green" : "restart";
  if (ledM < PITS_OPEN_AFTER_M) return isLed ? "queue" : "catching";
  if (!caution.arePitsOpen) openPits();
  caution.arePitsOpen = true;
  const isComplete = field.runners.every((runner) => runner === paceCar || !isUnderWay(runner));
  const hasPassedLine = paceCar.lapAt < lap.seconds / 4;
  if (ledM < LINE_UP_AFTER_M || !isComplete || !hasPassedLine) return "queue";
  caution.lanes = formLanes(line);
  // At the end of this lap it leaves the road.
  paceCar.stops = [lastStop(0)];
  return "restart";
}

function isUnderWay({ place, incident, stops }: Runner): boolean {
  const isStopping = place === PLACE.stall && stops[0]!.standS < LONGEST_STOP_S;
  return place === PLACE.pitLane || isStopping || incident !== undefined;
}

/** The cars on the road, the leader first and whoever is right ahead of him last. */
function lineBehindLeader({ runners, lap }: Field, paceCar: Runner): Runner[] {
  const onRoad = runners.filter(
    (runner) => runner !== paceCar && runner.place === PLACE.track && !runner.incident && !runner.retired,
  );
  const leader = onRoad.reduce((first, runner) => (runner.progress > first.progress ? runner : first));
  const behind = (runner: Runner) => wrap(leader.progress - runner.progress, lap.seconds);
  return onRoad.sort((one, other) => behind(one) - behind(other));
}

function holdLine(
  { lap, runners, time }: Field,
  line: readonly Runner[],
  leadersRate: number,
  lanes?: OvalCaution["lanes"],
): void {
  for (const runner of runners) if (runner.incident) runner.order = undefined;
  const leader = line[0]!;
  const rows = lanes?.map((lane) => lane.filter((runner) => line.includes(runner)));
  const rest = rows ? line.filter((runner) => !rows.flat().includes(runner)) : line;
  const longest = rows ? Math.max(...rows.map(({ length }) => length)) : 0;
  for (const [row, runner] of rest.entries()) follow(runner, longest + row);
  for (const [side, lane] of (rows ?? []).entries())
    for (const [row, runner] of lane.entries()) {
      runner.column = side === 0 ? LANE_M : -LANE_M;
      follow(runner, row);
    }
  leader.order = leadersRate;

  function follow(runner: Runner, row: number): void {
    const unsteadyM = UNSTEADY_M * Math.sin(time / 4 + runner.phase);
    runner.order = rateTo(lap, runner, leader, row * DISTANCE_M + unsteadyM);
  }
}

/** The rate that brings a car to its distance behind another one, wherever on the lap it is. */
function rateTo(lap: Lap, runner: Runner, ahead: Runner, distanceM: number): number {
  const speed = lap.speedAt(lap.metresAt(runner.lapAt));
  const behindM =
    wrap(lap.metresAt(ahead.lapAt) - lap.metresAt(runner.lapAt) + BESIDE_M, lap.lengthM) - BESIDE_M;
  const tooFarM = behindM - distanceM;
  const pace = paceOn(lap);
  const wanted = Math.min(HURRYING_RATE * speed, pace + CORRECTION * tooFarM);
  return Math.max(SLOWEST * pace, wanted) / speed;
}

function formLanes(line: readonly Runner[]): [Runner[], Runner[]] {
  const lanes: [Runner[], Runner[]] = [[], []];
  for (const [at, runner] of line.entries()) {
    const isInside = lanes[0].length <= lanes[1].length || at % STAYS_INSIDE === STAYS_INSIDE - 1;
    lanes[isInside ? 0 : 1].push(runner);
  }
  return lanes;
}
