// Which pages read which messages. Each graphic's row says what it reads; only what every page hears is named here.

import type { HostMessageKind } from "../../../contract/feed";
import type { GraphicRow } from "../../../contract/graphics";
import { graphicOf } from "../../../contract/graphics";
import { REGION_CLIENTS, REGION_PAGE, type Region } from "../../../contract/regions";

const EVERY_PAGE: readonly HostMessageKind[] = [
  "Ping",
  "ServerReady",
  "RegionState",
  "RegionConfig",
  "OverlaysHiddenState",
  "MiniclipPresentation",
];
const EVERY_GRAPHIC: readonly HostMessageKind[] = [
  ...EVERY_PAGE,
  "PlaybackModeState",
  "HighlightSnapshot",
  "HighlightSnapshotEnd",
];
// Whoever reads nothing of the session has nothing to forget with it: a ceremony goes on when the simulator is closed.
const OF_THE_SESSION: Record<NonNullable<GraphicRow["follows"]>, readonly HostMessageKind[]> = {
  cars: ["SessionRestart", "SessionInfo", "PlaybackSessionInfo", "LivePositions", "Telemetry"],
  order: ["SessionRestart", "SessionInfo", "PlaybackSessionInfo", "LivePositions"],
  // They only note at which moment of the session they show their card.
  time: ["SessionRestart", "Telemetry"],
};

export function isPageOf(region: Region, { client, path }: { client: string; path: string }): boolean {
  return client === REGION_PAGE && path === `/${region}.html`;
}

export function readsOnlyTime(client: string): boolean {
  return graphicOf(client)?.follows === "time";
}

/** All others find what they show in the host's order, or in messages of their own. */
export function readsCars(client: string): boolean {
  return graphicOf(client)?.follows === "cars";
}

export function readsResults(client: string): boolean {
  return graphicOf(client)?.readsResults === true;
}

export function reads(client: string, kind: HostMessageKind): boolean {
  return (readBy.get(client) ?? EVERY_PAGE).includes(kind);
}

const readBy = new Map<string, readonly HostMessageKind[]>(
  Object.keys(REGION_CLIENTS).map((client) => {
    const { follows, settings, hears = [] } = graphicOf(client)!;
    const own = settings ? [settings, ...hears] : hears;
    return [client, [...EVERY_GRAPHIC, ...(follows ? OF_THE_SESSION[follows] : []), ...own]];
  }),
).set(REGION_PAGE, [...EVERY_PAGE, "ReplayTransitionState"]);
