// The operator's settings as the graphics' pages get them: each graphic's own section, and what it leaves open filled
// in for the page's target.

import { type Configuration, TOWER_STORED_NAMES, type TowerPatchName } from "../../../contract/configuration";
import type { DerivedSettings, TowerConfigMessage } from "../../../contract/feed";
import { GRAPHICS, type GraphicName, type GraphicRow } from "../../../contract/graphics";
import { INFORMATION_KINDS, REGION_CLIENTS, type Target } from "../../../contract/regions";
import { soundAddress } from "../server/sounds";

type Rows = typeof GRAPHICS;
type GraphicWithSettings = {
  [Name in GraphicName]: Rows[Name] extends { settings: string } ? Name : never;
}[GraphicName];
export type SettingsKind = Rows[GraphicWithSettings]["settings"];

const SECTIONS = Object.fromEntries(
  (Object.entries(GRAPHICS) as [GraphicName, GraphicRow][]).flatMap(([name, { settings }]) =>
    settings ? [[settings, name]] : [],
  ),
) as { [Name in GraphicWithSettings as Rows[Name]["settings"]]: Name };
export const SETTINGS_KINDS = Object.keys(SECTIONS) as SettingsKind[];

export function settingsMessage(kind: SettingsKind, config: Configuration, target: Target) {
  if (kind === "TowerConfig") return towerMessage(config, target);
  if (kind === "IntroConfig") {
    // Where the operator keeps the file is nobody's business on the feed.
    const { musicPath, ...intro } = config.intro;
    const derived = derivedSettings("intro", config, target);
    const musicUrl = intro.musicEnabled ? soundAddress(config, "intro") : "";
    return { ...intro, musicUrl, enabled: derived.visible, ...derived };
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

function derivedSettings(
  section: GraphicWithSettings,
  config: Configuration,
  target: Target,
): DerivedSettings {
  const { items, opacity } = config.regions[REGION_CLIENTS[section].region];
  // The notices of the information graphic have a switch each, and no common one.
  const ownItems = section === "information" ? INFORMATION_KINDS : [section];
  return {
    visible: ownItems.some((item) => items[item]?.[target]),
    ...(target === "game" ? { opacity: opacity.game } : { obsOpacity: opacity.obs }),
  };
}
