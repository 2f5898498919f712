// How much garbage may gather in the host. It runs beside a simulator, which has more use for the memory.

import { setFlagsFromString } from "node:v8";

/**
 * Left alone, the engine clears away older objects only once they take four times the memory of those in use: fifty megabytes of
 * nothing in a long race. The younger ones, of which there are far more, stay as they are: there it would cost time.
 */
export function keepHeapSmall(): void {
  setFlagsFromString("--heap-growing-percent=50");
}
