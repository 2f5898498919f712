// Which pages read which messages. Each graphic's row says what it reads; only what every page hears is named here.

import type { HostMessageKind } from "../../../contract/feed";
import { GRAPHICS, type GraphicRow } from "../../../contract/graphics";
import { REGION_CLIENTS, type RegionClientName } from "../../../contract/regions";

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
  "SessionRestart",
  "PlaybackModeState",
  "HighlightSnapshot",
  "HighlightSnapshotEnd",
];
const OF_THE_SESSION: Record<NonNullable<GraphicRow["follows"]>, readonly HostMessageKind[]> = {
  cars: ["SessionInfo", "PlaybackSessionInfo", "LivePositions", "Telemetry"],
  order: ["SessionInfo", "PlaybackSessionInfo", "LivePositions"],
  // They only note at which moment of the session they show their card.
  time: ["Telemetry"],
};

export function readsOnlyTime(client: string): boolean {
  return rowOf(client)?.follows === "time";
}

export function reads(client: string, kind: HostMessageKind): boolean {
  return (readBy.get(client) ?? EVERY_PAGE).includes(kind);
}

const readBy = new Map(
  Object.keys(REGION_CLIENTS).map((client) => {
    const { follows, settings, hears = [] } = rowOf(client)!;
    const own = settings ? [settings, ...hears] : hears;
    return [client, [...EVERY_GRAPHIC, ...(follows ? OF_THE_SESSION[follows] : []), ...own]];
  }),
);

function rowOf(client: string): GraphicRow | undefined {
  if (!Object.hasOwn(REGION_CLIENTS, client)) return undefined;
  return GRAPHICS[REGION_CLIENTS[client as RegionClientName].overlay];
}
