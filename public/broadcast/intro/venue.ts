// A circuit's venue, as the film lays it out: its grounds, and what stands on them and around them.

import type { Points, VenueRect, VenueRoad } from "./plane-shapes";
import type { FittedCircuit, PlaneBounds, PlanePoint } from "./track-layout";

export type VenueCircuit = Pick<FittedCircuit, "points" | "arc"> & { turns?: Points };

export type BuildingKind = "pavilion" | "garages" | "lookout" | "stand" | "house" | "cottage" | "hall";
export interface VenueBuilding extends VenueRect {
  z: number;
  angle: number;
  kind: BuildingKind;
  /** How bright its walls are. */
  shade: number;
  /** The side of the circuit on which it stands. */
  sign?: Side;
}

export interface PavedArea extends VenueRect {
  kind: "court" | "apron" | "stand" | "industrial";
  angle: number;
}

export interface Paddock extends VenueRect {
  angle: number;
  sign: Side;
}

export interface TerrainLayout {
  /** The venue's own grounds. */
  estate: PlanePoint[];
  bounds: PlaneBounds;
  contains(x: number, y: number): boolean;
  /** To the middle of the road. */
  distance(x: number, y: number): number;
  roads: VenueRoad[];
  buildings: VenueBuilding[];
  paved: PavedArea[];
  paddock: Paddock | null;
  stands: VenueBuilding[];
  courts: PavedArea[];
  /** The real venue is drawn, and nothing needs to be made up on its grounds. */
  official?: true;
  surroundingCounts?: { roads: number; buildings: number; lots: number; woods: number };
}

export type Side = 1 | -1;
export type Draw = () => number;
