// Polished glass shows what hovers over it, and so tells how close the pen is. Hand and pen are a few round bodies here: the glass
// bends and softens them beyond that anyway.

import type { Material, Object3D } from "three";
import { changeShader } from "../../js/scene/shaders";
import type { Point } from "../podium-3d/materials";

type Colour = readonly [red: number, green: number, blue: number];

const LIT: Colour = [0.5, 0.28, 0.19];
const SHADED: Colour = [0.3, 0.145, 0.095];

/** The farthest from the glass first, all seen from the pen's point, as hand-rig.ts holds it. */
const BODIES: readonly (readonly [from: Point, to: Point, radius: number, colour: Colour])[] = [
  [[0.16, 0.29, -0.14], [0.36, 0.18, -0.11], 0.085, SHADED],
  [[0.017, 0.119, -0.151], [0.099, 0.106, -0.138], 0.024, SHADED],
  [[0.003, 0.197, -0.132], [-0.024, 0.127, -0.07], 0.026, SHADED],
  [[0, 0.265, -0.086], [-0.029, 0.194, -0.052], 0.026, LIT],
  [[-0.029, 0.194, -0.052], [-0.05, 0.13, -0.021], 0.023, LIT],
  [[0.195, 0.196, -0.018], [0.078, 0.171, 0.037], 0.033, LIT],
  [[0.078, 0.171, 0.037], [0.025, 0.168, 0.088], 0.029, LIT],
  [[0.005, 0.068, 0], [0.04, 0.498, 0], 0.028, [0.012, 0.011, 0.014]],
  [[-0.024, 0.127, -0.07], [-0.04, 0.076, -0.023], 0.022, SHADED],
  [[0.0024, 0.03, 0], [0.0033, 0.041, 0], 0.012, [0.6, 0.36, 0.12]],
  [[0.0005, 0.006, 0], [0.0024, 0.03, 0], 0.006, [0.6, 0.36, 0.12]],
];

export function reflectHand(glass: Material, hand: Object3D): void {
  changeShader(glass, "under a hand", {
    uniforms: { penPoint: { value: hand.position } },
    fragment: {
      common: `#include <common>\n${HAND_ABOVE}`,
      aomap_fragment: `#include <aomap_fragment>\n${REFLECTED}`,
    },
  });
}

const vec3 = (values: readonly number[]) => `vec3(${values.map((value) => value.toFixed(4)).join(", ")})`;

const HAND_ABOVE = `
uniform vec3 penPoint;
void addBody(inout vec4 seen, vec3 from, vec3 way, vec3 start, vec3 end, float radius, vec3 colour) {
  vec3 near = start + penPoint - from, along = end - start;
  float slant = dot(way, along);
  float share = (slant * dot(way, near) - dot(along, near)) / max(dot(along, along) - slant * slant, 1e-5);
  near += along * clamp(share, 0.0, 1.0);
  float away = max(dot(way, near), 0.0), soft = 0.0015 + 0.5 * away * away;
  float cover = 1.0 - smoothstep(-soft, soft, length(near - way * away) - radius);
  seen = mix(seen, vec4(colour, 1.0), cover);
}
vec4 handAbove(vec3 from, vec3 way) {
  vec4 seen = vec4(0.0);
${BODIES.map(
  ([from, to, radius, colour]) =>
    `  addBody(seen, from, way, ${vec3(from)}, ${vec3(to)}, ${radius.toFixed(4)}, ${vec3(colour)});`,
).join("\n")}
  return seen;
}`;

const REFLECTED = `
#ifdef USE_CLEARCOAT
{
  vec3 place = cameraPosition - (vec4(vViewPosition, 0.0) * viewMatrix).xyz;
  vec3 way = (vec4(reflect(-geometryViewDir, geometryClearcoatNormal), 0.0) * viewMatrix).xyz;
  vec4 seen = handAbove(place, way);
  float facing = saturate(dot(geometryClearcoatNormal, geometryViewDir));
  vec3 mirrored = seen.rgb * (0.04 + 0.96 * pow(1.0 - facing, 5.0));
  reflectedLight.indirectSpecular = mix(reflectedLight.indirectSpecular, mirrored, seen.a);
  clearcoatSpecularIndirect = mix(clearcoatSpecularIndirect, mirrored, seen.a);
}
#endif`;
