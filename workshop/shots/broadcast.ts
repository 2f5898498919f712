// The whole picture as viewers see it: every region in a source as large as the canvas, as the README tells operators.

import { REGIONS, TARGETS } from "../../contract/regions";
import { type Call, chequered, green, inRace, type Moment } from "./moment";

export const BROADCAST_PATH = "/broadcast.html";

const EVERY_SESSION = { PRACTICE: true, QUALIFY: true, RACE: true, WARMUP: true, TESTING: true };

export const BROADCAST: readonly Moment[] = [
  { name: "broadcast-race", at: inRace(green + 940), address: BROADCAST_PATH, waitMs: 12_000 },
  { name: "broadcast-qualifying", at: "qualify+560", address: BROADCAST_PATH, waitMs: 12_000 },
  ...Object.entries({
    alone: "test+430",
    practice: "practice+500",
    qualifying: "qualify+400",
    grid: inRace(20),
    start: inRace(green + 2),
    race: inRace(green + 940),
    flag: inRace(chequered + 8),
  }).flatMap(([name, at]) =>
    TARGETS.map((target) => ({
      name: `driver-${name}-${target}`,
      at,
      address: `${BROADCAST_PATH}?target=${target}`,
      waitMs: 12_000,
      isDriver: true,
      // In tests operators have to ask for lap cards.
      prepare: (call: Call) => call("setLaptimingConfig", { sessionFilter: EVERY_SESSION }),
    })),
  ),
];

/** Its address names the output. */
export function broadcastPage({ search }: URL): string {
  const sources = REGIONS.toReversed().map(
    (region) => `<iframe src="/${region}.html${search || "?target=obs"}"></iframe>`,
  );
  return `<!doctype html><style>
    body { margin: 0; overflow: hidden; }
    iframe { position: absolute; width: 100%; height: 100%; border: 0; }
  </style>${sources.join("")}`;
}
