// Which picture shows a driver's car. Whoever tells a graphic of a driver names the picture by this address, and the
// host paints it when it is first asked for.

import { driverAccentColor, parseDriverColors } from "../driver-format-core";
import { dynamicField } from "./session-document";

export const CAR_KINDS = ["gt", "single-seater", "prototype", "stock-car"] as const;
export type CarKind = (typeof CAR_KINDS)[number];

/** From the front, for cards; or from above and without a shadow, for the podium's own ground. */
export const CAR_VIEWS = ["front", "podium"] as const;
export type CarView = (typeof CAR_VIEWS)[number];

export interface CarDesign {
  kind: CarKind;
  /** Six capital hex digits each. */
  colors: readonly [string, string, string];
  /** Up to three digits, or none. "07" and "7" are two cars. */
  number: string;
}

// The first row with a word from the names of the car and its class. Touring cars look most like a GT car, and so does
// whatever is named nowhere here.
const KINDS: readonly [kind: CarKind, words: readonly string[]][] = [
  [
    "stock-car",
    [
      "nascar",
      "stock ?cars?",
      "arca",
      "late models?",
      "modifieds?",
      "trucks?",
      "street stock",
      "legends",
      "next gen",
      "xfinity",
      "cup series",
      "o'reilly",
    ],
  ],
  [
    "prototype",
    [
      "proto(?:type)?s?",
      "gtp",
      "lmp\\d?",
      "lmp?h",
      "lmdh",
      "dpi",
      "p[123]",
      "hypercars?",
      "group c",
      "radical",
      "sr8",
      "sr10",
      "arx-?\\d+c?",
      "p217",
      "p320",
      "m hybrid",
      "499p",
      "r18",
      "919 hybrid",
    ],
  ],
  [
    "single-seater",
    [
      "formula",
      "f[1-4]",
      "ff ?1600",
      "usf",
      "indy\\w*",
      "ir-?\\d\\d",
      "dw-?12",
      "open[- ]wheel",
      "skip barber",
      "single[- ]seater",
      "vee",
      "sf23",
      "mp4-30",
      "fw31",
      "w1[23]",
      "pro mazda",
      "pm-18",
      "sprint cars?",
      "midgets?",
      "silver crown",
    ],
  ],
];
const WORDS = KINDS.map(([kind, words]) => [kind, new RegExp(`\\b(?:${words.join("|")})\\b`, "i")] as const);

export function carKindOf(...names: readonly unknown[]): CarKind {
  const text = names.join(" ").replaceAll("_", " ");
  return WORDS.find(([, words]) => words.test(text))?.[0] ?? "gt";
}

/** The address of a driver's car as the graphics show it. `index` is the entry's place in the list, counted from 1. */
export function carImageUrl(driver: unknown, index?: number, view: CarView = "front"): string {
  return carAddress(carDesignOf(driver, index), view);
}

export function carDesignOf(driver: unknown, index?: number): CarDesign {
  const get = (key: string) => dynamicField(driver, key, index);
  const given = parseDriverColors(get("CarDesignStr"));
  // A colour that is missing or broken is the one that the graphics give this driver everywhere else.
  const colorOf = (color: string | null) => (color ?? driverAccentColor(given)).slice(1);
  return {
    kind: carKindOf(
      get("CarScreenName"),
      get("CarScreenNameShort"),
      get("CarClassShortName"),
      get("CarPath"),
    ),
    colors: [colorOf(given.primary), colorOf(given.secondary), colorOf(given.tertiary)],
    number: String(get("CarNumber") ?? "")
      .replace(/\D/g, "")
      .slice(0, 3),
  };
}

export function carAddress({ kind, colors, number }: CarDesign, view: CarView): string {
  return `/cars/${view}/${[kind, ...colors, number].join("_")}.png`;
}

const ADDRESS = new RegExp(
  `^/cars/(${CAR_VIEWS.join("|")})/(${CAR_KINDS.join("|")})_([0-9A-F]{6})_([0-9A-F]{6})_([0-9A-F]{6})_(\\d{0,3})\\.png$`,
);

/** Undefined for anything that `carAddress` would not write. */
export function readCarAddress(address: string): { view: CarView; design: CarDesign } | undefined {
  const [, view, kind, first, second, third, number] = ADDRESS.exec(address) ?? [];
  if (first === undefined || second === undefined || third === undefined) return undefined;
  return {
    view: view as CarView,
    design: { kind: kind as CarKind, colors: [first, second, third], number: number ?? "" },
  };
}
