// When a car passed each point of the track. A gap is the time since the car ahead was where this one is now, so it
// holds steady through slow corners, where the distance between two cars shrinks.

export interface PassingTimes {
  /** Takes in that the car drove from one place to another. Places are laps, whole and part. */
  record(fromLaps: number, fromTime: number, toLaps: number, toTime: number): void;
  /** NaN for a place that the car was never seen to pass. */
  timeAt(laps: number): number;
  /** What it all follows from, as plain data. */
  points(): PassedPoints;
}

export interface PassedPoints {
  times: Float64Array;
  /** When the car began each of its laps: enough to place cars that are many laps behind. */
  lapStarts: number[];
  oldest: number;
  newest: number;
  lastLaps: number;
  lastTime: number;
}

/** Two, and a little more for a car that stays close to two laps behind. */
const LAPS_KEPT = 2.25;
const POINT_M = 5;
/** In a lap: enough for the shortest oval, and no more memory for the longest road. */
const FEWEST_POINTS = 256;
const MOST_POINTS = 4096;
/** In so short a time a car hardly changes its speed. */
const DRIVES_EVENLY_S = 2;
/** Without a stop, it needs as long as a lap before, give or take this share. */
const SAME_PACE = 0.1;

export function createPassingTimes(trackLengthM: number, known?: PassedPoints): PassingTimes {
  const pointsPerLap = Math.min(MOST_POINTS, Math.max(FEWEST_POINTS, Math.round(trackLengthM / POINT_M)));
  const size = Math.ceil(LAPS_KEPT * pointsPerLap);
  const { times, lapStarts } = known ?? { times: new Float64Array(size), lapStarts: [] };
  let oldest = known?.oldest ?? Number.POSITIVE_INFINITY;
  let newest = known?.newest ?? Number.NEGATIVE_INFINITY;
  let lastLaps = known?.lastLaps ?? Number.NaN;
  let lastTime = known?.lastTime ?? Number.NaN;

  const slot = (point: number) => ((point % size) + size) % size;

  function recentTimeAt(laps: number): number {
    const place = laps * pointsPerLap;
    const point = Math.floor(place);
    if (point < oldest || laps > lastLaps) return Number.NaN;
    const time = times[slot(point)]!;
    if (point < newest) return time + (times[slot(point + 1)]! - time) * (place - point);
    const driven = lastLaps * pointsPerLap - point;
    return driven > 0 ? time + (lastTime - time) * ((place - point) / driven) : time;
  }

  /** As if that lap had been driven in the rhythm of the last one. */
  function earlierTimeAt(laps: number): number {
    const lap = Math.floor(laps);
    const lapStart = lapStarts[lap] ?? Number.NaN;
    const lapTime = (lapStarts[lap + 1] ?? Number.NaN) - lapStart;
    const lastLap = Math.floor(newest / pointsPerLap) - 1;
    const lastStart = recentTimeAt(lastLap);
    const sharePassed =
      (recentTimeAt(lastLap + laps - lap) - lastStart) / (recentTimeAt(lastLap + 1) - lastStart);
    return lapStart + lapTime * sharePassed;
  }

  return {
    record(fromLaps, fromTime, toLaps, toTime) {
      const from = fromLaps * pointsPerLap;
      const end = Math.floor(toLaps * pointsPerLap);
      const start = Math.max(Math.floor(from) + 1, end - size + 1);
      const secondsPerPoint = (toTime - fromTime) / (toLaps * pointsPerLap - from);
      // Through corners and straights that nobody saw, the car drove as on its last lap, unless either had a stop in it.
      const lastFromTime = recentTimeAt(fromLaps - 1);
      const pace = (toTime - fromTime) / (recentTimeAt(toLaps - 1) - lastFromTime);
      const isAsBefore = toTime - fromTime > DRIVES_EVENLY_S && Math.abs(pace - 1) < SAME_PACE;
      for (let point = start; point <= end; point++) {
        const time = isAsBefore
          ? fromTime + (recentTimeAt(point / pointsPerLap - 1) - lastFromTime) * pace
          : fromTime + (point - from) * secondsPerPoint;
        times[slot(point)] = time;
        if (point >= 0 && point % pointsPerLap === 0) lapStarts[point / pointsPerLap] = time;
      }
      if (end >= start) {
        newest = end;
        oldest = Math.max(Math.min(oldest, start), end - size + 1);
      }
      lastLaps = toLaps;
      lastTime = toTime;
    },
    timeAt(laps) {
      const recent = recentTimeAt(laps);
      return Number.isNaN(recent) && laps >= 0 && laps < lastLaps ? earlierTimeAt(laps) : recent;
    },
    points: () => ({ times, lapStarts, oldest, newest, lastLaps, lastTime }),
  };
}
