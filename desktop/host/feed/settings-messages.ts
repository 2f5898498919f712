// The operator's settings as the graphics' pages get them: each graphic's own section, and what it leaves open filled
// in for the page's target.

import { type Configuration, TOWER_STORED_NAMES, type TowerPatchName } from "../../../contract/configuration";
import type { DerivedSettings, HostMessageKind, TowerConfigMessage } from "../../../contract/feed";
import { REGION_COMPONENTS, REGION_ITEMS, REGIONS, type Target } from "../../../contract/regions";
import { soundAddress } from "../server/sounds";

const SECTIONS = {
  TowerConfig: "standings",
  NametagConfig: "nametag",
  LaptimingConfig: "laptiming",
  Last4LapsConfig: "last4laps",
  LivePointsConfig: "livepoints",
  PitstopConfig: "pitstop",
  CornerConfig: "corner",
  RelativeConfig: "relative",
  InformationConfig: "information",
  TrackMapConfig: "trackmap",
  TrackMap3dConfig: "trackmap3d",
  IntroConfig: "intro",
  PodiumConfig: "podium",
  ChampionshipConfig: "championship",
  PointsByRoundConfig: "pointsbyround",
  RaceResultsConfig: "raceresults",
} as const satisfies Partial<Record<HostMessageKind, keyof Configuration>>;

export type SettingsKind = keyof typeof SECTIONS;
export const SETTINGS_KINDS = Object.keys(SECTIONS) as SettingsKind[];

export function settingsMessage(kind: SettingsKind, config: Configuration, target: Target) {
  if (kind === "TowerConfig") return towerMessage(config, target);
  if (kind === "IntroConfig") {
    // Where the operator keeps the file is nobody's business on the feed.
    const { musicPath, ...intro } = config.intro;
    const derived = derivedSettings("intro", config, target);
    return { ...intro, musicUrl: soundAddress(config, "intro"), enabled: derived.visible, ...derived };
  }
  const section = SECTIONS[kind];
  const derived = derivedSettings(section, config, target);
  // The stored switch says whether the graphic is on anywhere; a page wants to know of its own target.
  return { ...config[section], enabled: derived.visible, ...derived };
}

function towerMessage(config: Configuration, target: Target): TowerConfigMessage {
  const names = Object.entries(TOWER_STORED_NAMES) as [TowerPatchName, keyof Configuration["standings"]][];
  return {
    ...Object.fromEntries(names.map(([name, stored]) => [name, config.standings[stored]])),
    ...derivedSettings("standings", config, target),
  };
}

function derivedSettings(section: string, config: Configuration, target: Target): DerivedSettings {
  const region = REGIONS.find((name) => (REGION_COMPONENTS[name] as readonly string[]).includes(section))!;
  const { items, opacity } = config.regions[region];
  // The notices of the information graphic have a switch each, and no common one.
  const ownItems = section === "information" ? REGION_ITEMS.top : [section];
  return {
    visible: ownItems.some((item) => items[item]?.[target]),
    ...(target === "game" ? { opacity: opacity.game } : { obsOpacity: opacity.obs }),
  };
}
