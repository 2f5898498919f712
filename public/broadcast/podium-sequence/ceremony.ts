// What the scenes are told of a ceremony.

import type { PerspectiveCamera, Scene, Texture } from "three";
import type { CeremonyDriver } from "../../../contract/feed";

/** As the host tells of him, with what the player has found out about his country. */
export interface PodiumDriver extends CeremonyDriver {
  /** The code under which his flag is kept. */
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

/** What the film asks of each scene; that of the podium is driven by `update` and sized by its camera. */
export interface CeremonyScene {
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  resize(width: number, height: number): void;
  /** Any moment, in any order. */
  setTime(seconds: number): unknown;
  dispose(): void;
}
