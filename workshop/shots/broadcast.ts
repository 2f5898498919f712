// The whole picture as viewers see it: every region in a source as large as the canvas, as the README tells operators.

import { REGIONS } from "../../contract/regions";
import { green, inRace, type Moment } from "./moment";
import { frameOf } from "./takes";

export const BROADCAST_PATH = "/broadcast.html";

const RACE: Moment = {
  name: "broadcast-race",
  at: inRace(green + 940),
  address: BROADCAST_PATH,
  waitMs: 12_000,
};

/** For the README, and only for whoever asks for it by its name. The camera is on the car that lies behind the graphics. */
export const ON_AIR: Moment = {
  name: "on-air",
  at: inRace(green + 525),
  address: BROADCAST_PATH,
  keptAs: "assets/on-air.jpg",
  async take(page) {
    await frameOf(page, "nametag").getByText("ADEBANJO").first().waitFor({ timeout: 90_000 });
    await page.waitForTimeout(2500);
    return page.screenshot({ type: "jpeg", quality: 84 });
  },
};

export const BROADCAST: readonly Moment[] = [
  RACE,
  { name: "broadcast-qualifying", at: "qualify+560", address: BROADCAST_PATH, waitMs: 12_000 },
];

export function broadcastPage(): string {
  const sources = REGIONS.toReversed().map((region) => `<iframe src="/${region}.html?target=obs"></iframe>`);
  return `<!doctype html><style>
    body { margin: 0; overflow: hidden; }
    iframe { position: absolute; width: 100%; height: 100%; border: 0; }
  </style>${sources.join("")}`;
}
