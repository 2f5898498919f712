// Two people at two control panels of one host, in a hurry. Says what is wrong once their hands rest.

import type { Configuration } from "../../contract/configuration";
import type { Deed } from "./hands-deeds";
import { openDesk } from "./hands-desk";
import { openBridge, type RunningHost, startHost } from "./host";

/** What the simulator shows meanwhile. */
export const MOMENTS = [
  "race+600",
  "race+1200",
  "practice+100",
  "qualify+300",
  "recording",
  "test",
  "race+600 --teams",
  "race+600 --drive",
] as const;

export interface Burst {
  at: (typeof MOMENTS)[number];
  isHostBusy: boolean;
  deeds: ["first" | "second", Deed][];
}

/** The same for every host, so that the browser has the panel's files already. */
let port = 0;

/**
 * Nothing if all is well, otherwise what is wrong, and all that was done before. A machine that others share may stand still for so long
 * that a panel takes its host for gone, but not twice.
 */
export async function playBurst(burst: Burst, mayStandStill = true): Promise<string[]> {
  const [moment, ...flags] = burst.at.split(" ");
  const host = await startHost({ at: moment!, flags, port });
  port = Number(new URL(host.origin).port);
  const desk = await openDesk(host, burst.isHostBusy);
  for (const [whose, deed] of burst.deeds) await desk.act(whose, deed);
  const faults = await desk.faultsAtRest();
  const { config } = await desk.outcome();
  const hasLostHost = desk.hasLostHost();
  faults.push(...(await desk.leave()), ...(await lostByKilling(host, config)));
  if (hasLostHost && mayStandStill) return playBurst(burst, false);
  if (hasLostHost) faults.push("a panel has lost its host twice");
  return faults.length > 0 ? [...new Set(faults), "after this:", ...desk.done] : [];
}

async function lostByKilling(host: RunningHost, before: Configuration): Promise<string[]> {
  await host.kill();
  const next = await startHost({ data: host.dataFolder, port });
  const { call, close } = await openBridge(next);
  const after = await call("getConfig");
  close();
  await next.stop();
  await host.stop();
  // The tower's mode goes with its session, and none runs there.
  after.standings.towerMode = before.standings.towerMode;
  const sections = Object.keys(before) as (keyof Configuration)[];
  return sections
    .filter((section) => JSON.stringify(before[section]) !== JSON.stringify(after[section]))
    .map((section) => `the host that was killed has lost what was set in "${section}"`);
}
