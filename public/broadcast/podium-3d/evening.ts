// The hour of the ceremony: a low sun from the left, a blue sky opposite, and how much of both reaches a place on the stage.

import { Color, type IUniform, type Material, Vector3 } from "three";
import { changeShader } from "../../js/scene/shaders";

/** From the stage towards the sun. */
export const TO_SUN = new Vector3(-26, 12, 15);
export const SUN = TO_SUN.clone().normalize();
/** The sky's picture stands this far turned about the vertical, in radians. */
export const SKY_TURN = 0.4;

export const LIGHT = {
  sun: new Color("#ffc78e"),
  sunIntensity: 4.6,
  above: new Color("#7fa6ea"),
  below: new Color("#6a5346"),
  /** Keeps faces readable, no more. */
  front: new Color("#dfe4f2"),
  haze: new Color("#d8b497"),
  hazeDensity: 0.0042,
} as const;

/** The height of the stage's floor. */
export const DECK = 2.53;
/** For shaders that make their own light. */
export function daylight(): Record<
  "sun" | "sunLight" | "above" | "below" | "haze" | "hazeDensity",
  IUniform
> {
  return {
    sun: { value: SUN },
    sunLight: { value: LIGHT.sun.clone().multiplyScalar(LIGHT.sunIntensity / Math.PI) },
    above: { value: LIGHT.above },
    below: { value: LIGHT.below },
    haze: { value: LIGHT.haze },
    hazeDensity: { value: LIGHT.hazeDensity },
  };
}

const seeing = new WeakSet<Material>();

/**
 * Less light from the sky under the roof, beside the steps and under boots. Worked out from the place, it costs no pass, and without
 * it everything on the stage floats.
 */
export function seeSky(material: Material): void {
  if (seeing.has(material)) return;
  seeing.add(material);
  changeShader(material, "sees the sky", {
    vertex: {
      common: "#include <common>\nvarying vec3 placeInWorld;",
      project_vertex: `#include <project_vertex>
vec4 placed = vec4(transformed, 1.0);
#ifdef USE_INSTANCING
  placed = instanceMatrix * placed;
#endif
placeInWorld = (modelMatrix * placed).xyz;`,
    },
    fragment: {
      common: `#include <common>\nvarying vec3 placeInWorld;\n${OPENNESS}`,
      aomap_fragment: `#include <aomap_fragment>
float open = openness(placeInWorld, inverseTransformDirection(normal, viewMatrix));
reflectedLight.indirectDiffuse *= open;
reflectedLight.indirectSpecular *= open;`,
    },
  });
}

/** The steps, whoever stands on them and the cups' tables are where `stage-set.ts` puts them. */
const OPENNESS = `
float openness(vec3 place, vec3 facing) {
  if (place.y < 2.5) return mix(0.25, 1.0, smoothstep(0.2, 2.4, place.y));
  if (abs(place.x) > 9.9 || place.y > 9.4 || place.z < -3.3 || place.z > 4.3) return 1.0;
  float open = mix(0.3, 1.0, smoothstep(-3.6, 4.6, place.z)) * mix(1.0, 0.6, smoothstep(6.0, 9.4, place.y));
  float up = place.y - ${DECK.toFixed(2)}, level = max(facing.y, 0.0);
  for (int i = -1; i <= 1; i++) {
    vec2 step = vec2(2.2 * float(i), 0.6);
    float top = i == 0 ? 1.0 : 0.6;
    float away = length(max(abs(place.xz - step) - vec2(1.07, 0.82), 0.0));
    if (up < top - 0.02) open *= 1.0 - 0.6 * exp(-3.5 * away) * level;
    vec2 boots = (place.xz - step - vec2(0.0, 0.06)) / vec2(0.26, 0.2);
    if (abs(up - top - 0.04) < 0.03) open *= 1.0 - 0.75 * exp(-dot(boots, boots)) * level;
  }
  for (int i = -1; i <= 1; i += 2) { // the tables of the cups
    float away = length(max(abs(place.xz - vec2(6.7 * float(i), 0.7)) - vec2(0.65, 0.5), 0.0));
    if (up < 0.8) open *= 1.0 - 0.55 * exp(-3.5 * away) * level;
  }
  return open * mix(0.55, 1.0, smoothstep(0.0, 0.7, up + 2.0 * level));
}`;
