// Everything the track map's page knows. The feed handling writes it, the pictures read it.
import type { ConfigSections } from "../../../contract/configuration";
import type { TrackHazard } from "../../../contract/positions";
import { MAX_CARS } from "../../../contract/telemetry";
import type { TrackRecord } from "../../../contract/track";
import type { OutlinePoint } from "../common/track-outline";

export interface CarSlot {
  carIdx: number;
  /** Where the last sample saw the car, as a share of the lap; -1 while it is not on the map. */
  targetPct: number;
  /** Where it is drawn, likewise. */
  renderPct: number;
  /** Shares of the lap. */
  velocityPerMs: number;
  /** When the last sample came, by the page's clock. */
  lastTeleTime: number;
  /** For how long the samples have been without it. */
  missingMs: number;
  visible: boolean;
  isPaceCar: boolean;
  isSpectator: boolean;
  /** 0 for a car that the running order leaves out, -1 before the first one. */
  position: number;
  carColor: string;
  code3: string;
  code3First: string;
}

export const NO_HAZARD: Readonly<TrackHazard> = Object.freeze({
  active: false,
  explicitYellow: false,
  hazards: [],
});

export const state = {
  trackId: undefined as number | undefined,
  trackData: undefined as TrackRecord | undefined,
  /** At equal steps of the path; the last one closes it. */
  pathPoints: [] as OutlinePoint[],

  /** One for each car index, for as long as the page lives. */
  cars: Array.from(
    { length: MAX_CARS },
    (_, carIdx): CarSlot => ({
      carIdx,
      targetPct: -1,
      renderPct: -1,
      velocityPerMs: 0,
      lastTeleTime: 0,
      missingMs: 0,
      visible: false,
      isPaceCar: false,
      isSpectator: false,
      position: -1,
      carColor: "#D4D3D8",
      code3: "DRV",
      code3First: "DRV",
    }),
  ),
  camCarIdx: -1,
  trackHazard: NO_HAZARD as TrackHazard,

  labelMode: "position" as ConfigSections["trackmap"]["labelMode"],
  highlightLeader: false,
  highlightCam: false,
  showSpectators: false,

  /** Replayed frames move the cars, and the replay's clock. */
  isReplayed: false,
};
export type MapState = typeof state;
