// The simulator on the operator's PC, or the simulated weekend where there can be none.

import { createRealSimulator } from "./real/real-simulator";
import { createWindowsLink } from "./real/windows-link";
import { createSimulatedWeekend } from "./simulated-weekend";
import type { Simulator } from "./simulator";

/** `at` asks for the simulated weekend, from that moment on. */
export async function chooseSimulator(
  at: string | undefined,
  log: (line: string) => void,
): Promise<Simulator> {
  // The real one runs on Windows alone. There made-up cars would only do harm when the operator goes on air.
  if (at !== undefined || process.platform !== "win32") return createSimulatedWeekend({ at: at ?? "race" });
  const link = await createWindowsLink().catch((error: Error) => {
    throw new Error(
      `The simulator can't be read here (${error.message}). Delete the folder node_modules and start again, or try the simulated weekend with --at race.`,
    );
  });
  log("Waiting for the simulator. To see the graphics without it, start with --at race.");
  return createRealSimulator({ link, log });
}
