// Which regions show the race of a replay while that is the picture, and which go on with the live race above it.

import { REGIONS, type Region } from "../../../contract/regions";
import type { Circumstances } from "./regions";

/** Regions follow a replay when they are switched to it, and a highlight clip always. */
export type Picture = "live" | "replay" | "clip";

export type PlaybackSwitches = Record<Region, boolean>;

export interface Playback {
  readonly picture: Picture;
  /** `isOfRace`: it shows the very race that the host follows, on a tape or live. */
  show(picture: Picture, isOfRace: boolean): void;
  /** Off at every start, never stored. */
  switch(region: Region, isOn: boolean): void;
  switches(): PlaybackSwitches;
  /** The region would follow a replay. */
  isSwitched(region: Region): boolean;
  followersOf(picture: Picture): Region[];
  /** The picture is a replay, and this region goes on with the live race. */
  isAhead(region: Region): boolean;
}

export function createPlayback(now: () => Pick<Circumstances, "isTape" | "isRewound">): Playback {
  const switched = new Set<Region>();
  let picture: Picture = "live";
  let isOfRace = true;

  /**
   * A saved replay is the race itself. What comes by itself comes with that, and would wait for ever for a live one behind it. There is
   * only something to follow while the director goes back in it, or it runs backwards, and sequences don't come then.
   */
  function isSwitched(region: Region): boolean {
    const { isTape, isRewound } = now();
    const isElsewhere = !isOfRace || isRewound === true;
    return switched.has(region) && (!isTape || (isElsewhere && region !== "fullscreen"));
  }

  function followersOf(other: Picture): Region[] {
    return REGIONS.filter((region) => other === "clip" || (other === "replay" && isSwitched(region)));
  }

  return {
    get picture() {
      return picture;
    },
    show(next, isRace) {
      picture = next;
      isOfRace = isRace;
    },
    switch(region, isOn) {
      if (isOn) switched.add(region);
      else switched.delete(region);
    },
    switches: () =>
      Object.fromEntries(REGIONS.map((region) => [region, switched.has(region)])) as PlaybackSwitches,
    isSwitched,
    followersOf,
    isAhead: (region) => picture === "replay" && !isOfRace && !isSwitched(region),
  };
}
