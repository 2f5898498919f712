// The cloth of a race suit. Its pattern follows the cut, so that it stays sewn on in every pose.

import { Color, DoubleSide, MeshPhysicalMaterial, type Texture } from "three";
import { changeShader } from "../../js/scene/shaders";

/** What a driver wears who has no colours of his own. */
export const PLAIN = { color: "#1c2733", accent: "#e2762b" };

/** Teams choose colours for screens. As cloth in the sun they would glow like plastic. */
const DYE = { strength: 0.6, grey: 0.1 };

export function dyed(color: string): Color {
  const cloth = new Color(color);
  const grey = 0.21 * cloth.r + 0.72 * cloth.g + 0.07 * cloth.b;
  return cloth.lerp(new Color(grey, grey, grey), DYE.grey).multiplyScalar(DYE.strength);
}

/** `accent` is the yoke's colour, `trim` that of the piping below it. */
export function racingSuitMaterial(
  color = PLAIN.color,
  accent = PLAIN.accent,
  weave?: Texture,
  trim?: string,
): MeshPhysicalMaterial {
  // A car of one colour would make a pair of pyjamas.
  const isPlain = !trim || new Set([color, accent, trim].map((text) => text.toLowerCase())).size === 1;
  const suit = new MeshPhysicalMaterial({
    roughness: 0.9,
    side: DoubleSide,
    specularIntensity: 0.3,
    sheen: 0.3,
    sheenRoughness: 0.5,
    sheenColor: new Color("#8d857c"),
    ...(weave && { bumpMap: weave, bumpScale: 0.00005 }),
  });
  return changeShader(suit, "race suit", {
    uniforms: {
      mainCloth: { value: dyed(color) },
      yokeCloth: { value: dyed(accent) },
      piping: { value: dyed(isPlain ? readableBeside(color, accent) : trim) },
    },
    vertex: {
      common: "#include <common>\nattribute vec3 tailoring;\nvarying vec3 cut;",
      begin_vertex: "#include <begin_vertex>\ncut = tailoring;",
    },
    fragment: {
      common: `#include <common>\n${PATTERN}`,
      color_fragment: "diffuseColor.rgb = sewn(cut);",
      normal_fragment_maps: `#include <normal_fragment_maps>\n${CREASES}`,
    },
  });
}

function readableBeside(color: string, accent: string): string {
  const light = [color, accent].map((text) => {
    const { r, g, b } = new Color(text);
    return r + g + b;
  });
  return Math.min(...light) > 1.2 ? "#15171c" : "#e9e7e0";
}

// Folds finer than the suit's triangles.
const CREASES = `
vec3 right = dFdx(-vViewPosition), upwards = dFdy(-vViewPosition);
vec3 one = cross(upwards, normal), other = cross(normal, right);
float turned = dot(right, one) * faceDirection, fold = creases(cut);
normal = normalize(abs(turned) * normal - sign(turned) * (dFdx(fold) * one + dFdy(fold) * other));`;

// Places are metres on the body as it stands with its arms down: x from its middle, y from the ground.
const PATTERN = `
varying vec3 cut;
uniform vec3 mainCloth, yokeCloth, piping;
float past(float edge, float x) {
  float soft = fwidth(x) * 0.8 + 1e-5;
  return smoothstep(edge - soft, edge + soft, x);
}
float line(float middle, float width, float x) {
  // Thinner than a pixel it grows paler, not narrower, or it would flicker.
  float soft = max(fwidth(x), 1e-5), wide = max(width, soft);
  return (1.0 - smoothstep(0.5 * wide - 0.5 * soft, 0.5 * wide + 0.5 * soft, abs(x - middle))) * width / wide;
}
float cellNumber(vec3 cell) {
  cell = fract(cell * vec3(0.1031, 0.1030, 0.0973));
  cell += dot(cell, cell.yxz + 33.33);
  return fract((cell.x + cell.y) * cell.z);
}
float softNoise(vec3 at) {
  vec3 cell = floor(at), f = at - cell;
  f = f * f * f * (f * (f * 6.0 - 15.0) + 10.0);
  vec4 low, high;
  for (int i = 0; i < 4; i++) {
    vec3 corner = cell + vec3(float(i & 1), float(i >> 1), 0.0);
    low[i] = cellNumber(corner);
    high[i] = cellNumber(corner + vec3(0.0, 0.0, 1.0));
  }
  vec4 layer = mix(low, high, f.z);
  vec2 row = mix(layer.xz, layer.yw, f.x);
  return mix(row.x, row.y, f.y);
}
// Threads, quilting and ribs show as long as the lens can tell them apart.
float near(float up) {
  return 1.0 - smoothstep(0.0008, 0.0025, fwidth(up));
}
// In metres. Cloth gathers above the belt and hangs smoothly from the shoulders.
float creases(vec3 at) {
  float gathered = mix(0.35, 1.0, exp(-pow((at.y - 1.1) / 0.16, 2.0)));
  vec3 bent = at + 0.02 * vec3(sin(at.y * 17.0), sin(at.x * 13.0), 0.0);
  float broad = softNoise(bent * vec3(7.0, 19.0, 7.0) + 40.0), fine = softNoise(bent * vec3(15.0, 41.0, 15.0) + 80.0);
  float quilt = near(at.y) * 0.00017 * (sin((at.x + 0.8 * at.z) * 620.0) * sin(at.y * 620.0) + softNoise(at * 420.0));
  return gathered * (0.0065 * broad + 0.0032 * fine) + quilt;
}
vec3 sewn(vec3 at) {
  float side = abs(at.x), up = at.y, slope = up + 0.45 * side;
  float trunk = 1.0 - past(0.225, side), sleeve = 1.0 - trunk, above = past(1.049, up);
  float flank = side - 0.1 * abs(up - 1.12);
  vec3 cloth = mainCloth;
  cloth = mix(cloth, yokeCloth, past(0.128, flank) * above * trunk);
  cloth = mix(cloth, piping, line(0.128, 0.005, flank) * above * trunk);
  cloth = mix(cloth, piping, past(1.487, slope));
  cloth = mix(cloth, yokeCloth, past(1.5, slope));
  // Knitted cuffs, ribbed along the arm.
  float wrist = dot(vec3(side, up, at.z), vec3(0.42, -0.3, 0.85));
  vec3 arm = vec3(side, up, at.z) - vec3(0.476, 1.133, 0.19);
  float around = atan(dot(arm, vec3(-0.5, 0.5, 0.707)), dot(arm, vec3(0.707, 0.707, 0.0)));
  cloth = mix(cloth, yokeCloth * (0.75 + 0.25 * near(up) * sin(around * 40.0)), past(0.008, wrist) * sleeve * above);
  // Flat seams: along the shoulder, around the trousers' yoke and down both legs.
  float seam = line(1.472, 0.0016, slope) + line(1.515, 0.0016, slope) + line(1.478, 0.0012, slope);
  seam += (line(0.0, 0.002, at.z - 0.012) * (1.0 - past(0.95, up)) * past(0.1, side)) + line(0.9, 0.0018, up + 0.3 * side) * trunk;
  cloth *= 1.0 - 0.45 * min(seam, 1.0);
  // The belt, its edge stitched and its buckle closed.
  float belt = past(1.009, up) * (1.0 - above) * trunk;
  cloth = mix(cloth, vec3(0.012), belt);
  cloth = mix(cloth, vec3(0.05), belt * (line(1.014, 0.0015, up) + line(1.044, 0.0015, up)));
  // The zip under its flap.
  float front = past(0.02, at.z) * past(0.88, up) * (1.0 - belt);
  cloth *= 1.0 - front * (0.7 * line(0.0, 0.005, at.x) + 0.3 * line(0.016, 0.0015, side) * (1.0 - past(1.49, up)));
  return cloth;
}`;
