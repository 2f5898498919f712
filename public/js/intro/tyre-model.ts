// The session's tyres as the film names, colours and orders them, and what happens while they show.

import type { SessionInfoRecord } from "../../../contract/session-info";
import { dynamicField, listIn, numberIn } from "../common/session-document";
import { marqueFontText, TYRE_TABLE } from "../driver-format-core";
import { clamp, smoothstep } from "../scene/numbers";

/** The music is cut to both. */
export const TYRE_DURATION_MS = 13_700;
export const SESSION_CARD_DURATION_MS = 10_500;

export interface AvailableTyre {
  /** The simulator's number of the compound. */
  index: number;
  name: string;
  color: string;
  order: number;
  letter: string;
  /** Empty for none. */
  description: string;
  badgeColor: string;
  wet: boolean;
}

/** Each weight from 0 to 1. */
export interface TyreFrame {
  elapsedMs: number;
  /** Back from the rubber of one tyre. */
  reveal: number;
  /** Around all of them. */
  orbit: number;
  lower: number;
  /** Into a hub. */
  dive: number;
  labels: number;
  blackout: number;
}

type Style = readonly [
  color: string,
  order: number,
  letter: string,
  description: string,
  badgeColor?: string,
];

const { S, M, H, I } = TYRE_TABLE;
const RED_BADGE = "#e32636";
const WHITE_BADGE = "#f3f4f5";

const STYLES: Readonly<Record<string, Style>> = Object.freeze({
  soft: [S.color, 0, "S", "FASTEST GRIP", RED_BADGE],
  medium: [M.color, 1, "M", "BALANCED", M.color],
  hard: [H.color, 2, "H", "LONG LASTING", WHITE_BADGE],
  primary: [H.color, 2, "P", "RACE DISTANCE", WHITE_BADGE],
  alternate: [S.color, 0, "A", "FASTEST", RED_BADGE],
  intermediate: [I.color, 3, "I", "DAMP TRACK", I.color],
  wet: ["#419dff", 4, "W", "MONSOON", "#1f7fe0"],
  dry: [H.color, 2, "D", "DRY TRACK", H.color],
  allpurpose: [H.color, 2, "H", "ALL WEATHER", H.color],
  qualifying: ["#d981ee", 0, "Q", "ONE FAST LAP", "#b552d0"],
});
const UNKNOWN_STYLE: Style = ["#9aa0ab", 5, "", ""];
const WET_TYRES = ["wet", "intermediate"];

export function availableTyres({ DriverInfo }: SessionInfoRecord = {}): AvailableTyre[] {
  const tyres = new Map<number, AvailableTyre>();
  for (const row of listIn(DriverInfo?.DriverTires)) {
    const index = numberIn(dynamicField(row, "TireIndex"));
    const name = marqueFontText(dynamicField(row, "TireCompoundType")).trim();
    if (index >= 0 && name && !tyres.has(index)) tyres.set(index, tyreOf(index, name));
  }
  return [...tyres.values()].sort((one, other) => one.order - other.order || one.index - other.index);
}

function tyreOf(index: number, name: string): AvailableTyre {
  const key = name.toLowerCase().replace(/[^a-z]/g, "");
  const style = Object.hasOwn(STYLES, key) ? STYLES[key]! : UNKNOWN_STYLE;
  const [color, order, letter, description, badgeColor = color] = style;
  return {
    index,
    name: name.replace(/(\p{Ll})(\p{Lu})/gu, "$1 $2").toUpperCase(),
    color,
    order,
    letter: letter || name.charAt(0).toUpperCase(),
    description,
    badgeColor,
    wet: WET_TYRES.includes(key),
  };
}

export function tyreFrame(ms: number): TyreFrame {
  return {
    elapsedMs: ms,
    reveal: smoothstep(0, 3500, ms),
    orbit: smoothstep(3500, 10_500, ms),
    lower: smoothstep(10_500, 11_900, ms),
    dive: clamp((ms - 11_900) / 1800) ** 2,
    labels: smoothstep(3900, 4500, ms) * (1 - smoothstep(10_000, 10_500, ms)),
    blackout: 1 - smoothstep(0, 120, ms) + smoothstep(TYRE_DURATION_MS - 130, TYRE_DURATION_MS, ms),
  };
}
