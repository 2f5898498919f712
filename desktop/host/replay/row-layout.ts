// What stands where in the rows of a race. Each version of Tarvel may have other columns, so a race is kept with the layout of its rows,
// and whoever takes it up later brings them into his own.

import { createHash } from "node:crypto";
import { MAX_CARS } from "../../../contract/telemetry";

export interface RowLayout {
  id: string;
  /** Each with its rule, such as "SessionTime=10000". */
  moment: readonly string[];
  /** After those of the moment, and once for each car. */
  cars: readonly string[];
}

/** Of a value that nobody knew. */
export const MISSING = -(2 ** 31);

export function layoutOf(moment: readonly string[], cars: readonly string[]): RowLayout {
  const id = createHash("sha256")
    .update(JSON.stringify([moment, cars]))
    .digest("hex")
    .slice(0, 8);
  return { id, moment, cars };
}

interface Column {
  at: number;
  width: number;
  rule: string;
}

function columnsIn({ moment, cars }: RowLayout): Map<string, Column> {
  const place = (name: string, at: number, width: number): [string, Column] => {
    const [key = "", rule = ""] = name.split("=");
    return [key, { at, width, rule }];
  };
  return new Map([
    ...moment.map((name, at) => place(name, at, 1)),
    ...cars.map((name, at) => place(name, moment.length + at * MAX_CARS, MAX_CARS)),
  ]);
}

/** Brings rows from one layout into another. What the first one doesn't have is missing there. */
export function rowsBetween(from: RowLayout, to: RowLayout): (row: Int32Array) => Int32Array {
  const known = columnsIn(from);
  const columns = [...columnsIn(to)].map(([key, column]) => ({ ...column, known: known.get(key) }));
  const length = to.moment.length + to.cars.length * MAX_CARS;
  return (row) => {
    const next = new Int32Array(length);
    for (const { at, width, rule, known } of columns) {
      const steps = Number(rule) / Number(known?.rule);
      const isSame = known?.rule === rule;
      for (let place = 0; place < width; place++) {
        const value = known ? row[known.at + place]! : MISSING;
        if (isSame) next[at + place] = value;
        else if (rule !== "bits") next[at + place] = value === MISSING || !steps ? MISSING : value * steps;
      }
    }
    return next;
  };
}

const FIRST_COLUMNS = {
  moment:
    `SessionNum=1 SessionTime=10000 SessionTimeRemain=1000 SessionTimeTotal=1000 SessionTimeOfDay=1000 SessionState=1
    SessionFlags=bits SessionUniqueID=bits SessionLapsRemainEx=1 SessionLapsTotal=1 PlayerCarIdx=1 CarLeftRight=1
    LapCurrentLapTime=10000 LapDeltaToSessionBestLap=10000 LapDeltaToSessionBestLap_OK=[false,true] LapDeltaToBestLap=10000
    LapDeltaToBestLap_OK=[false,true] LapDeltaToOptimalLap=10000 LapDeltaToOptimalLap_OK=[false,true]
    mode=["PRACTICE","QUALIFY","RACE","WARMUP","TESTING"] sessionNum=1 sessionTime=10000 sessionTimeTotal=1000
    sessionTimeRemain=1000 sessionState=1 sessionLapsRemainEx=1 sessionLapsTotal=1 leaderLap=1 raceIsLapBased=[false,true]
    preStart=[false,true] raceOver=[false,true] showGaps=[false,true] isCheckered=[false,true] timeIsUpAt=10000
    sessionFlags=bits camCarIdx=1 watchedSince=10000 trackHazard=text sessionBestLapTime=10000 sessionBestLapCarIdx=1
    sessionBestLapDriver=text rawReplay=[false,true] lapCurrentLapTime=10000 lapDeltaToSessionBestLap=10000
    lapDeltaToSessionBestLap_OK=[false,true] lapDeltaToBestLap=10000 lapDeltaToBestLap_OK=[false,true]
    lapDeltaToOptimalLap=10000 lapDeltaToOptimalLap_OK=[false,true] sectorData=text`.split(/\s+/),
  cars: `CarIdxLap=1 CarIdxLapCompleted=1 CarIdxLapDistPct=1000000 CarIdxTrackSurface=1 CarIdxOnPitRoad=[false,true]
    CarIdxPosition=1 CarIdxClassPosition=1 CarIdxClass=1 CarIdxLastLapTime=10000 CarIdxBestLapTime=10000 CarIdxBestLapNum=1
    CarIdxEstTime=1000 CarIdxF2Time=1000 CarIdxTireCompound=1 CarIdxSessionFlags=bits CarIdxSteer=1000 CarIdxFastRepairsUsed=1
    pos=1 carClassId=1 raceDistance=1000000 gapToLeader=1000 interval=1000 lapsBehind=1 lapsComplete=1 bestLapTime=10000
    lastLapTime=10000 tyre=1 tyreCompound=text tyreAge=1 pitStops=1 pitStatus=[null,"pit","outlap","out","gone"]
    isInPit=[false,true] isOutLap=[false,true] isFinished=[false,true] isOut=[false,true]
    penaltyFlag=[null,"repair","slowdown","black"] lapDistPct=1000000 estTime=1000
    ls=10000 ss=10000 s=1 st=text iv=[false,true] il=[false,true]`.split(/\s+/),
};

const withoutMoment = (id: string, ...missing: string[]): RowLayout => ({
  id,
  moment: FIRST_COLUMNS.moment.filter((column) => !missing.includes(column)),
  cars: FIRST_COLUMNS.cars,
});

/** Of the first files, which don't say it themselves. */
export const FIRST_LAYOUTS: readonly RowLayout[] = [
  withoutMoment("19227a84", "timeIsUpAt=10000", "watchedSince=10000"),
  withoutMoment("fc5ab9c6", "timeIsUpAt=10000", "watchedSince=10000"),
  withoutMoment("147a761a", "timeIsUpAt=10000"),
  withoutMoment("bd29024b"),
];
