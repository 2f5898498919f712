// Where a car is at the line. For a frame the simulator may put it at -0.00004 or 1.00002 of a lap there, which is not the
// -1 of a car that is gone, nor another lap.

import type { Telemetry } from "../../../contract/telemetry";

/** The frame with every car's share of its lap from 0 to below 1, or -1. */
export function withWholeLaps(telemetry: Telemetry): Telemetry {
  const shares = telemetry.CarIdxLapDistPct;
  if (shares.every((share) => share === -1 || (share >= 0 && share < 1))) return telemetry;
  return { ...telemetry, CarIdxLapDistPct: shares.map(wholeLap) };
}

function wholeLap(share: number): number {
  if (share < -0.5) return -1;
  if (share < 0) return share + 1;
  return share < 1 ? share : share - 1;
}
