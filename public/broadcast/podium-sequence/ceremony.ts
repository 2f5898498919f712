// What the scenes are told of a ceremony.

import type { Texture } from "three";

/** One of the three, or another driver whose flag flies in the crowd. */
export interface PodiumDriver {
  rank: number;
  name: string;
  number?: string;
  /** As the host knows it, for drivers whose country has no anthem's entry. */
  countryCode?: string;
  flairName?: string;
  /** The address of the car's cut-out picture. */
  carImage?: string;
  color?: string;
  accent?: string;
  trim?: string;
  skin?: string;
  handOnChest?: boolean;
  /** Where the step is, and how high. */
  x?: number;
  height?: number;
  /** The code under which flags are kept. */
  country?: string;
  /** In capitals. */
  countryName?: string;
}

/** What is written on the bottle, and on the wall behind it. */
export interface CeremonySignature extends Partial<PodiumDriver> {
  name: string;
  /** "Spa-Francorchamps" */
  track: string;
  /** "2024-07-21", perhaps with a time after it. */
  date: string;
  /** "-" where the race has none. */
  round: number | string;
}

export interface CeremonyEvent {
  /** In finishing order. */
  names: readonly string[];
  /** From left to right: second, winner, third. */
  drivers: readonly PodiumDriver[];
  seriesName: string;
  track: string;
  countryName: string;
  year: string;
  /** By country code. */
  flagMaps: Readonly<Record<string, Texture>>;
  flagDrivers: readonly PodiumDriver[];
  signature: CeremonySignature;
}
