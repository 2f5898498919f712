// The light in which the film shows the podium: a low sun from the left, and a blue sky opposite.

import { Color, type IUniform, Vector3 } from "three";

/** From the stage towards the sun. */
export const TO_SUN = new Vector3(-26, 12, 15);
export const SUN = TO_SUN.clone().normalize();
/** The sky's picture stands this far turned about the vertical, in radians. */
export const SKY_TURN = 0.4;

export const LIGHT = {
  sun: new Color("#ffc78e"),
  sunIntensity: 4.6,
  /** What the sky's picture adds to everything. */
  skyIntensity: 0.34,
  above: new Color("#7fa6ea"),
  below: new Color("#6a5346"),
  aboveIntensity: 0.62,
  /** Keeps faces readable under the roof, no more. */
  front: new Color("#dfe4f2"),
  frontIntensity: 1.25,
  haze: new Color("#d8b497"),
  hazeDensity: 0.0042,
} as const;

/** For shaders that make their own light. */
export function daylight(): Record<"toSun" | "sunLight" | "above", IUniform> {
  return {
    toSun: { value: SUN },
    sunLight: { value: LIGHT.sun.clone().multiplyScalar(LIGHT.sunIntensity / Math.PI) },
    above: { value: LIGHT.above },
  };
}
