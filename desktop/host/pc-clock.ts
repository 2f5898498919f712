// When something was, for other processes of this PC: those beside this one, and the host that is started after it. Somebody may put
// the clock on the wall right meanwhile, by hours, but nobody sets the time since the PC was started.

import { uptime } from "node:os";
import { wallClockMs } from "../../public/js/common/wall-clock";

export interface PcMoment {
  wallMs: number;
  /** Since the PC was started. */
  upS: number;
}

/** As this process began. */
const BEGAN_AT_UP_S = uptime() - performance.now() / 1000;

/** `atMs` as `performance.now()` said it here. */
export function pcMoment(atMs = performance.now()): PcMoment {
  return { wallMs: wallClockMs() - (performance.now() - atMs), upS: BEGAN_AT_UP_S + atMs / 1000 };
}

/** Of what was before the PC was started, only the clock on the wall can tell how long ago it was. */
export function secondsSince({ wallMs, upS }: PcMoment): number {
  const upNowS = BEGAN_AT_UP_S + performance.now() / 1000;
  const onWallS = (wallClockMs() - wallMs) / 1000;
  return upS <= upNowS && onWallS < upNowS ? upNowS - upS : onWallS;
}
