// What the operator has chosen, and what follows from it from moment to moment.

import type { ConfigSections } from "../../../contract/configuration";
import type { Trackmap3dFormat } from "../../../contract/regions";

/** By the operator's names; the page's element and its styles know them by these. */
export const FORMAT_NAMES: Readonly<Record<Trackmap3dFormat, Shape>> = Object.freeze({
  wide: "16:9",
  vertical: "9:16",
  column: "column",
  square: "1:1",
});
export const FORMATS = ["16:9", "9:16", "column", "1:1"] as const;
export type Shape = (typeof FORMATS)[number];

export type FollowMode = ConfigSections["trackmap3d"]["follow"];

export interface MapView {
  format: Shape;
  /** From the whole track to `ZOOM_MAX`. */
  zoom: number;
  /** The same from 0 to 1, whatever the shape; absent when the factor was set by itself. */
  zoomFraction?: number;
  /** What the operator asked for, while the zoom swings by itself. */
  zoomFixed?: number;
  zoomAuto: boolean;
  /** Seconds into the swing. */
  zoomAutoT: number;
  hour: number;
  /** The hour stands still instead of following the session. */
  hourManual: boolean;
  /** From 0 at night to 1. */
  day: number;
  trailGlow: number;
  trailSolid: number;
  /** Rings where simulated cars truly are. */
  showTruth: boolean;
  shown: boolean;
}

export function createView(): MapView {
  return {
    format: "16:9",
    zoom: 1,
    zoomAuto: false,
    zoomAutoT: 0,
    hour: 15,
    hourManual: false,
    day: 1,
    trailGlow: 0.95,
    trailSolid: 0,
    showTruth: false,
    shown: true,
  };
}

/** How much a picture may cost. */
export interface PerformanceLevel {
  /** At most so many pictures a second; 0 for as many as the screen shows. */
  fps: number;
  shadows: boolean;
  /** Pixels along each side. */
  shadowMap: number;
  /** Pixels for each one on screen. */
  ratio: number;
}

export const PERFORMANCE = Object.freeze({
  light: Object.freeze({ fps: 30, shadows: false, shadowMap: 1024, ratio: 1 }),
  balanced: Object.freeze({ fps: 30, shadows: true, shadowMap: 1024, ratio: 1.25 }),
  high: Object.freeze({ fps: 60, shadows: true, shadowMap: 2048, ratio: 1.5 }),
  full: Object.freeze({ fps: 0, shadows: true, shadowMap: 2048, ratio: 2 }),
}) satisfies Readonly<Record<string, PerformanceLevel>>;
export type PerformanceName = keyof typeof PERFORMANCE;
