// Turns telemetry into the running order. The parts of this engine stand beside this file.

import type { LivePositions } from "../../../contract/positions";
import type { SessionInfoRecord } from "../../../contract/session-info";
import type { Telemetry } from "../../../contract/telemetry";

export interface Timing {
  /** Takes one frame in; call it for every frame, since gaps come from a history of all of them. */
  step(telemetry: Telemetry, session: SessionInfoRecord): void;
  /** The order at the last frame. */
  positions(): LivePositions;
  /** The same with one class alone: places from 1, gaps and laps measured within it. */
  positionsOfClass(carClassId: number): LivePositions;
  /** A new event: nothing of the old one counts any more. */
  reset(): void;
}
