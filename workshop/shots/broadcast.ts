// The whole picture as viewers see it: every region in a source as large as the canvas, as the README tells operators.

import { REGIONS } from "../../contract/regions";
import { green, inRace, type Moment } from "./moment";

export const BROADCAST_PATH = "/broadcast.html";

export const BROADCAST: readonly Moment[] = [
  { name: "broadcast-race", at: inRace(green + 940), address: BROADCAST_PATH, waitMs: 12_000 },
  { name: "broadcast-qualifying", at: "qualify+560", address: BROADCAST_PATH, waitMs: 12_000 },
];

export function broadcastPage(): string {
  const sources = REGIONS.toReversed().map((region) => `<iframe src="/${region}.html?target=obs"></iframe>`);
  return `<!doctype html><style>
    body { margin: 0; overflow: hidden; }
    iframe { position: absolute; width: 100%; height: 100%; border: 0; }
  </style>${sources.join("")}`;
}
