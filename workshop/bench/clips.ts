// How long the host needs to cut a highlight reel: nobody may notice it on air.

import type { ClipEventType } from "../../contract/highlights";
import { clipsOf } from "../../desktop/host/direction/clips";
import { planReel } from "../../desktop/host/direction/scenes";
import type { KeyMoment } from "../../desktop/host/events/key-moment";
import { type Figure, percentile } from "./measuring";

const MOMENTS = 1000;
const REELS = 20;
const NO_CHOICES = new Map<string, never>();

export function benchClips(): Figure {
  const moments = Array.from({ length: MOMENTS }, (_, i) => moment(i));
  const times = Array.from({ length: REELS }, () => {
    const beganMs = performance.now();
    const scenes = planReel(moments, { mode: "extended", maxSeconds: 86_400, choices: NO_CHOICES });
    clipsOf(scenes, "extended", { groups: [], chosen: NO_CHOICES });
    return performance.now() - beganMs;
  });
  return {
    name: `highlights: a reel from ${MOMENTS} moments`,
    value: percentile(times, 0.5),
    unit: "ms",
    limit: 50,
  };
}

/** Somebody overtakes somebody every ten seconds, and now and then a car leaves the track. */
export function moment(i: number): KeyMoment {
  const type: ClipEventType = i === 0 ? "START" : i % 12 === 5 ? "INCIDENT" : "OVERTAKE";
  const cars = [i * 7, i * 7 + 1].map((at) => {
    const place = 1 + (at % 60);
    return { carIdx: place, carNum: String(place), name: `Driver ${place}`, place, placeInClass: place };
  });
  const about = { id: String(i), type, sessionNum: 2, sessionTime: 100 + i * 10, lap: 1 + Math.floor(i / 9) };
  return type === "INCIDENT" ? { ...about, cars, incident: "offTrack" } : { ...about, cars };
}
