import { TRACK_SURFACES } from "../../../contract/telemetry";

/** The simulator's code for where a car is, of which some recordings keep only the name; undefined for anything it does not know. */
export function trackSurfaceCode(surface: unknown): number | undefined {
  if (typeof surface === "string" && Object.hasOwn(TRACK_SURFACES, surface)) {
    return TRACK_SURFACES[surface as keyof typeof TRACK_SURFACES];
  }
  const code = surface === null || surface === "" ? Number.NaN : Number(surface);
  return code >= TRACK_SURFACES.NotInWorld && code <= TRACK_SURFACES.OnTrack ? code : undefined;
}
