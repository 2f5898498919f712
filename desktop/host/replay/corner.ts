// Whether the car on camera was in a corner at a past moment that no page over the game has noted. The corner's own page goes by the
// same rule, but says nothing of a replay to the host, which has to know whether the graphic needs its place.

import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";
import type { TrackRecord } from "../../../contract/track";
import {
  buildCornerZones,
  type CornerZone,
  findActiveCorner,
  placeOnTrack,
} from "../../../public/js/corner-logic";
import type { CornerPresentation } from "../../../public/js/corner-presentation";
import { sampleTrackGeometry } from "../../../public/js/track-geometry";

/** Undefined for a circuit that the maps don't know. */
export type ReadTrack = (trackId: number) => Promise<TrackRecord | undefined>;

export interface CornerWatch {
  /** To be told of every frame's session: it takes a moment to read another circuit. */
  follow(session: SessionInfoRecord): void;
  at(frame: Telemetry): Pick<CornerPresentation, "phase">;
}

export function createCornerWatch(readTrack: ReadTrack): CornerWatch {
  let session: SessionInfoRecord | undefined;
  let circuit = "";
  let zones: CornerZone[] = [];
  let label: string | null = null;

  /** One that could not be read is asked for again with the next session document. */
  async function readZones(): Promise<void> {
    const { TrackID: trackId = 0, TrackNumTurns: turnCount = 0 } = session?.WeekendInfo ?? {};
    const wanted = `${trackId} ${turnCount}`;
    if (circuit === wanted) return;
    circuit = wanted;
    const track = await readTrack(trackId).catch(() => undefined);
    if (circuit !== wanted) return;
    const geometry = sampleTrackGeometry(track ?? null, { turnCount });
    if (!geometry) circuit = "";
    zones = buildCornerZones(geometry?.corners ?? []);
  }

  return {
    follow(next) {
      if (next === session) return;
      session = next;
      void readZones();
    },
    at(frame) {
      label = findActiveCorner(zones, placeOnTrack(frame, frame.CamCarIdx), label)?.label ?? null;
      return { phase: label === null ? "hidden" : "stable" };
    },
  };
}
