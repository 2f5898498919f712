// Flags as cloth, moved by the graphics card from the time alone. Those on poles fly, those over the stage only breathe.

import { DoubleSide, type IUniform, MeshStandardMaterial, type Texture } from "three";
import { changeShader } from "../../js/scene/shaders";
import { daylight } from "./evening";
import { flagMap } from "./materials";

/** For planes of 1 by 1 with the hoist at x = 0, scaled to the flag's size. */
export function flagCloth(
  country: string,
  time: IUniform<number>,
  hangs: boolean,
  picture?: Texture,
): MeshStandardMaterial {
  // A given picture wins over the country's own flag, so `country` only matters without one.
  const cloth = new MeshStandardMaterial({
    map: picture ?? flagMap(country),
    roughness: 0.85,
    side: DoubleSide,
  });
  // The material brings defines of its own, so they are spread first; HANGS alone would wipe them
  // out.
  if (hangs) cloth.defines = { ...cloth.defines, HANGS: "" };
  const { toSun, sunLight } = daylight();
  // The library runs beginnormal_vertex before begin_vertex, which is why `phase` is declared in
  // the first and reused in the second. The normal comes from two neighbours 0.01 away on the bent
  // cloth, as the plane's own normal would know nothing of the folds. In the colour, `fold` gives
  // a factor from 0.34 in a valley to 1.08 on a ridge.
  return changeShader(cloth, `flag ${hangs ? "hangs" : "flies"}`, {
    uniforms: { time, toSun, sunLight },
    vertex: {
      common: `#include <common>\n${WIND}`,
      beginnormal_vertex: `float phase = phaseOf(modelMatrix);
vec3 here = cloth(position.xy, phase);
vec3 along = cloth(position.xy + vec2(0.01, 0.0), phase) - here;
vec3 upwards = cloth(position.xy + vec2(0.0, 0.01), phase) - here;
vec3 objectNormal = normalize(cross(along, upwards));`,
      begin_vertex: "vec3 transformed = cloth(position.xy, phase);",
    },
    fragment: {
      common: "#include <common>\nuniform vec3 toSun, sunLight; varying float fold;",
      map_fragment: "#include <map_fragment>\ndiffuseColor.rgb *= 0.34 + 0.74 * smoothstep(-1.1, 0.9, fold);",
      lights_fragment_begin: `#include <lights_fragment_begin>
#ifdef HANGS
  totalEmissiveRadiance += diffuseColor.rgb * 0.16; // the lamps above the wire
#else
  // Thin cloth glows where the sun stands behind it.
  float through = max(0.0, -dot(normal, (viewMatrix * vec4(toSun, 0.0)).xyz));
  totalEmissiveRadiance += diffuseColor.rgb * sunLight * through * 0.22;
#endif`,
    },
  });
}

/**
 * A flying flag is held at the hoist: at reach 0, `free` and the drop are 0, so the point keeps
 * its place whatever the time. At reach 1 the drop is 0.09 to 0.23 of the flag's height. A hanging
 * one has `low` 0 at the top (up 0.5) and 1 at the bottom, so its folds deepen from 0.008 to
 * 0.038.
 */
const WIND = `
uniform float time;
varying float fold; // valleys are darker than normals alone would make them
// From the flag's place, or all of a country wave as one.
float phaseOf(mat4 model) {
  vec3 place = model[3].xyz;
  #ifdef USE_INSTANCING
    place = (model * instanceMatrix[3]).xyz;
  #endif
  return place.x * 1.7 + place.z * 2.9;
}
vec3 cloth(vec2 at, float phase) {
  float reach = at.x, up = at.y;
  #ifdef HANGS
    float low = 0.5 - up; // pinned along the top
    float folds = sin(reach * 19.0 + phase) + 0.6 * sin(reach * 31.0 + phase * 2.3);
    folds += 0.5 * sin(time * 0.9 + reach * 4.0 + phase);
    fold = folds * low;
    return vec3(reach + 0.012 * low * sin(time * 0.7 + phase), up, (0.008 + 0.03 * low) * folds);
  #else
    float gust = 0.85 + 0.3 * sin(time * 0.63 + phase * 1.9), free = pow(reach, 0.75);
    float run = reach * 8.2 - time * 5.8 + phase + up * (1.6 + 1.2 * sin(phase));
    float swell = sin(run) + 0.42 * sin(run * 1.7 + up * 1.2 + phase * 3.0) + 0.15 * sin(run * 3.1 + up * 2.2);
    float drop = (0.16 + 0.07 * sin(phase * 5.0)) * reach * reach;
    fold = swell * free;
    return vec3(
      reach * (0.955 - 0.03 * gust),
      up * (1.0 - 0.03 * reach) - drop + 0.075 * free * cos(run),
      0.125 * gust * free * swell);
  #endif
}`;
