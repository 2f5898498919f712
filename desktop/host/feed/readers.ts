// Which pages read which messages. Whoever adds a kind of message names its readers here.

import type { HostMessageKind } from "../../../contract/feed";
import { REGION_CLIENTS, type RegionClientName } from "../../../contract/regions";

type Readers = "every page" | readonly RegionClientName[];

const GRAPHICS = Object.keys(REGION_CLIENTS) as RegionClientName[];
const TOWER: readonly RegionClientName[] = ["tower", "standings"];
const FOLLOW_CARS: readonly RegionClientName[] = [
  ...TOWER,
  "trackmap",
  "trackmap3d",
  "laptiming",
  "nametag",
  "corner",
  "relative",
  "intro",
];

/** Their card comes whole from the host; they only note at which moment of the session they show it. */
const NOTE_TIME: readonly RegionClientName[] = [
  "poleposition",
  "last4laps",
  "livepoints",
  "racewinner",
  "pitstop",
  "championship",
  "raceresults",
];

const READERS: Record<HostMessageKind, Readers> = {
  Ping: "every page",
  ServerReady: "every page",
  RegionState: "every page",
  RegionConfig: "every page",
  OverlaysHiddenState: "every page",
  MiniclipPresentation: "every page",

  SessionInfo: FOLLOW_CARS,
  SessionRestart: GRAPHICS,
  Telemetry: [...FOLLOW_CARS.filter((client) => client !== "relative"), ...NOTE_TIME],
  LivePositions: FOLLOW_CARS,

  PlaybackModeState: GRAPHICS,
  PlaybackSessionInfo: FOLLOW_CARS,
  HighlightSnapshot: GRAPHICS,
  HighlightSnapshotEnd: GRAPHICS,
  LivePresentationBaseline: ["laptiming"],

  TowerConfig: TOWER,
  TowerMode: TOWER,
  TowerPreviewState: TOWER,
  NametagConfig: ["nametag"],
  NametagRequest: ["nametag"],
  LaptimingConfig: ["laptiming"],
  LaptimingPreview: ["laptiming"],
  Last4LapsConfig: ["last4laps"],
  LivePointsConfig: ["livepoints"],
  PitstopConfig: ["pitstop"],
  CornerConfig: ["corner"],
  RelativeConfig: ["relative"],
  InformationConfig: ["information"],
  TrackMapConfig: ["trackmap"],
  TrackMap3dConfig: ["trackmap3d"],
  IntroConfig: ["intro"],
  PodiumConfig: ["podium"],
  ChampionshipConfig: ["championship"],
  PointsByRoundConfig: ["pointsbyround"],
  RaceResultsConfig: ["raceresults"],

  // Only the sockets of the mirror pages carry it.
  ExternalOverlayConfig: [],
};

export function readsOnlyTime(client: string): boolean {
  return (NOTE_TIME as readonly string[]).includes(client);
}

export function reads(client: string, kind: HostMessageKind): boolean {
  const readers = READERS[kind];
  return readers === "every page" || (readers as readonly string[]).includes(client);
}
