// What can be set for the two windows with content from outside, in the table that all settings of the panel share.

import type { MirrorKind } from "../../../contract/feed";
import type { Target } from "../../../contract/regions";
import { type ColourControl, type Control, settingsOf } from "../settings/controls";

interface MirrorControls {
  appearance: Record<Target, readonly Control[]>;
  size: readonly Control[];
  position: readonly Control[];
  colours: readonly ColourControl[];
}

export const MIRROR_CONTROLS: Record<MirrorKind, MirrorControls> = {
  browser: controlsOf("browser", "Browser"),
  streamlabs: { ...controlsOf("streamlabs", "Streamlabs"), colours: chatColours() },
};

function controlsOf(kind: MirrorKind, name: string): MirrorControls {
  const { slider, number } = settingsOf(kind);
  const scale = "regions.scale.scale";
  const opacity = "regions.scale.opacity";
  return {
    appearance: {
      game: [
        slider(`slider${name}Scale`, "scale", scale, "percent"),
        slider(`slider${name}Opacity`, "opacity", opacity, "percent"),
      ],
      obs: [
        slider(`slider${name}ObsScale`, "obsScale", scale, "percent"),
        slider(`slider${name}ObsOpacity`, "obsOpacity", opacity, "percent"),
      ],
    },
    size: [
      number(`input${name}Width`, "width", "common.width"),
      number(`input${name}Height`, "height", "common.height"),
    ],
    position: [
      number(`input${name}PosX`, "posX", { fixed: "X" }, { emptyCountsAs: 0 }),
      number(`input${name}PosY`, "posY", { fixed: "Y" }, { emptyCountsAs: 0 }),
    ],
    colours: [],
  };
}

function chatColours(): ColourControl[] {
  const { colour } = settingsOf("streamlabs");
  return [
    colour("inputStreamlabsNameColor", "nameColor", "streamlabs.colorName"),
    colour("inputStreamlabsBackgroundColor", "backgroundColor", "streamlabs.colorBackground"),
    colour("inputStreamlabsMessageColor", "messageColor", "streamlabs.colorMessage"),
  ];
}

export const allControls = ({ appearance, size, position, colours }: MirrorControls): Control[] => [
  ...appearance.game,
  ...appearance.obs,
  ...size,
  ...position,
  ...colours,
];
