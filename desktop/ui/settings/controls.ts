// What a control of a settings card is: which field it changes, how it looks, and how long it waits before it tells the host.

import {
  CONFIG_FIELDS,
  type ConfigField,
  TOWER_STORED_NAMES,
  type TowerPatchName,
} from "../../../contract/configuration";
import type { RegionItem } from "../../../contract/regions";

/** The sections edited here, with the operation that changes each. */
export const SECTION_SETTERS = {
  standings: "setTowerConfig",
  nametag: "setNametagConfig",
  racewinner: "setRaceWinnerConfig",
  last4laps: "setLast4LapsConfig",
  livepoints: "setLivePointsConfig",
  laptiming: "setLaptimingConfig",
  relative: "setRelativeConfig",
  trackmap: "setTrackMapConfig",
  trackmap3d: "setTrackMap3dConfig",
  intro: "setIntroConfig",
  podium: "setPodiumConfig",
  championship: "setChampionshipConfig",
  pointsbyround: "setPointsByRoundConfig",
  raceresults: "setRaceResultsConfig",
  replay: "setReplayConfig",
  highlights: "setHighlightsConfig",
  browser: "setBrowserConfig",
  streamlabs: "setStreamlabsConfig",
} as const;
export type EditedSection = keyof typeof SECTION_SETTERS;

/** A key of the catalogue, or a text that is the same in every language. */
export type Label = string | { fixed: string };

/** Two of the highlight reels have settings of their own, as records within that section. */
export type ReelName = "miniclip" | "dynamic";

interface Setting {
  id: string;
  /** Long texts take the whole row, below their label. */
  isWide?: boolean;
  section: EditedSection;
  reel?: ReelName;
  field: string;
  label: Label;
  /** Goes on from the control: "8" "seconds". */
  hint?: string;
}
export interface SwitchControl extends Setting {
  kind: "switch";
  /** Keeps its look until the host has stored the change. */
  waitsForHost?: boolean;
  /** A text beside the switch that says its state in words. */
  stateId?: string;
}
export interface NumberControl extends Setting {
  kind: "number";
  /** What an entry counts as that is empty, zero or no number; otherwise the field's default. */
  emptyCountsAs?: number;
  decimals?: number;
}
export interface ListControl extends Setting {
  kind: "list";
  /** Missing where the choices are filled in elsewhere. */
  choices?: readonly [value: string | number, label: Label][];
}
export interface SliderControl extends Setting {
  kind: "slider";
  valueId: string;
  shows: SliderUnit;
  /** `REST_MS` or `WATCHED_REST_MS`. */
  waitMs: number;
}
/** How long a slider must rest before its value is sent. */
export const REST_MS = 120;
/** Of colours and of the 3D map, which the operator watches while he chooses. */
export const WATCHED_REST_MS = 80;
export type SliderUnit = "seconds" | "percent" | "zoom" | "hour";
export interface SessionsControl extends Setting {
  kind: "sessions";
  /** The five checkboxes carry ids with this beginning, or their session in this attribute. */
  boxes: { idPrefix: string } | { attribute: string };
  /** The card's title says already what they are for. */
  isTitled?: boolean;
}
export interface SoundControl extends Setting {
  kind: "sound";
  placeholder: string;
  chooseId: string;
  choose: "chooseIntroMusic" | "chooseReplayAudio" | "chooseHighlightsAudio";
  chooseLabel?: string;
  chooseTitle?: string;
  defaultId: string;
  defaultLabel?: string;
  defaultTitle?: string;
  /** Empty for no sound. */
  defaultPath: string;
}
export interface ColourControl extends Setting {
  kind: "colour";
}
export type Control =
  | SwitchControl
  | NumberControl
  | ListControl
  | SliderControl
  | SessionsControl
  | SoundControl
  | ColourControl;

/** Applies while the named control shows this value; otherwise the rows are dimmed or hidden. */
export interface Condition {
  control: string;
  is: string | boolean;
  otherwise: "dimmed" | "hidden";
}
export type Row =
  | Control
  | { kind: "heading"; label: Label }
  | { kind: "hint"; label: string; id?: string }
  /** Without rows of its own, a place that another module fills. */
  | { kind: "group"; id: string; when?: Condition; rows: readonly Row[] };

export interface SettingsCard {
  title: Label;
  rows: readonly Row[];
}
/** In the drawer of this graphic. */
export interface ItemCard extends SettingsCard {
  item: RegionItem;
}

type FieldOf<Section extends EditedSection, Reel> = Reel extends ReelName
  ? keyof (typeof CONFIG_FIELDS)["highlights"][Reel]["fields"]
  : Section extends "standings"
    ? TowerPatchName
    : Extract<keyof (typeof CONFIG_FIELDS)[Section], string>;

/** Makes the controls of one section. The compiler knows its fields. */
export function settingsOf<Section extends EditedSection, Reel extends ReelName | undefined = undefined>(
  section: Section,
  reel?: Reel,
) {
  type Field = FieldOf<Section, Reel>;
  const make =
    <Made extends Control>(kind: Made["kind"]) =>
    (id: string, field: Field, label: Label, more: Partial<Made> = {}) =>
      ({ kind, id, section, reel, field, label, ...more }) as Made;
  return {
    toggle: make<SwitchControl>("switch"),
    number: make<NumberControl>("number"),
    colour: make<ColourControl>("colour"),
    list: (
      id: string,
      field: Field,
      label: Label,
      choices?: ListControl["choices"],
      more?: Partial<ListControl>,
    ) => make<ListControl>("list")(id, field, label, { choices, ...more }),
    slider: (id: string, field: Field, label: Label, shows: SliderUnit, more?: Partial<SliderControl>) =>
      make<SliderControl>("slider")(id, field, label, {
        shows,
        valueId: id.replace("slider", "val"),
        waitMs: REST_MS,
        ...more,
      }),
    sessions: (
      boxes: SessionsControl["boxes"],
      label: Label,
      more: Partial<SessionsControl> = {},
    ): SessionsControl => ({
      kind: "sessions",
      id: `${section}Sessions`,
      section,
      reel,
      field: "sessionFilter",
      label,
      boxes,
      ...more,
    }),
    sound: (
      more: Omit<SoundControl, "kind" | "section" | "label" | "field"> & { field: Field; label?: Label },
    ): SoundControl => ({ kind: "sound", section, reel, label: "overlays.common.localFile", ...more }),
  };
}

export const hint = (label: string, id?: string): Row => ({ kind: "hint", label, id });
export const heading = (label: Label): Row => ({ kind: "heading", label });
export const group = (id: string, when: Condition | undefined, ...rows: Row[]): Row => ({
  kind: "group",
  id,
  when,
  rows,
});

/** The tower's patches have short names; everywhere else a field is stored under the name it is sent with. */
export function storedName({ section, field }: Setting): string {
  return section === "standings" ? TOWER_STORED_NAMES[field as TowerPatchName] : field;
}

export function fieldRule(control: Setting): ConfigField {
  const fields: Record<string, ConfigField> = control.reel
    ? CONFIG_FIELDS.highlights[control.reel].fields
    : CONFIG_FIELDS[control.section];
  const rule = fields[storedName(control)];
  if (!rule) throw new Error(`${control.id} edits ${control.section}.${control.field}, which is not stored`);
  return rule;
}
