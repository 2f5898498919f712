// The cloth of a race suit. Its pattern follows the cut, so that it stays sewn on in every pose.

import { Color, DoubleSide, MeshPhysicalMaterial, type Texture } from "three";
import { changeShader } from "../../js/scene/shaders";

/** Teams choose colours for screens. As cloth in the sun they would glow like plastic. */
const DYE = 0.66;

export function dyed(color: string): Color {
  return new Color(color).multiplyScalar(DYE);
}

/** `accent` is the yoke's colour, `trim` that of the piping below it. */
export function racingSuitMaterial(
  color = "#1c2733",
  accent = "#e2762b",
  weave?: Texture,
  trim = readableBeside(color, accent),
): MeshPhysicalMaterial {
  const suit = new MeshPhysicalMaterial({
    ...{ roughness: 0.78, side: DoubleSide, specularIntensity: 0.35 },
    ...{ sheen: 0.3, sheenRoughness: 0.5, sheenColor: dyed(color) },
    ...(weave && { bumpMap: weave, bumpScale: 0.00015 }),
  });
  return changeShader(suit, "race suit", {
    uniforms: {
      mainCloth: { value: dyed(color) },
      yokeCloth: { value: dyed(accent) },
      piping: { value: dyed(trim) },
    },
    vertex: {
      common: "#include <common>\nattribute vec3 tailoring;\nvarying vec3 cut;",
      begin_vertex: "#include <begin_vertex>\ncut = tailoring;",
    },
    fragment: { common: `#include <common>\n${PATTERN}`, color_fragment: "diffuseColor.rgb = sewn(cut);" },
  });
}

function readableBeside(color: string, accent: string): string {
  const light = [color, accent].map((text) => {
    const { r, g, b } = new Color(text);
    return r + g + b;
  });
  return Math.min(...light) > 1.2 ? "#15171c" : "#e9e7e0";
}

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
vec3 sewn(vec3 at) {
  float side = abs(at.x), up = at.y, slope = up + 0.45 * side;
  float trunk = 1.0 - past(0.225, side), sleeve = 1.0 - trunk, above = past(1.04, up);
  float flank = side - 0.1 * abs(up - 1.12);
  vec3 cloth = mainCloth;
  cloth = mix(cloth, yokeCloth, past(0.128, flank) * above * trunk);
  cloth = mix(cloth, piping, line(0.128, 0.005, flank) * above * trunk);
  cloth = mix(cloth, piping, past(1.487, slope));
  cloth = mix(cloth, yokeCloth, past(1.5, slope));
  // Flat seams: along the shoulder, around the trousers' yoke and down both legs.
  float seam = line(1.472, 0.0016, slope) + line(1.515, 0.0016, slope) + line(1.478, 0.0012, slope);
  seam += (line(0.0, 0.002, at.z - 0.012) * (1.0 - past(0.95, up)) * past(0.1, side)) + line(0.9, 0.0018, up + 0.3 * side) * trunk;
  cloth *= 1.0 - 0.45 * min(seam, 1.0);
  // The belt, its edge stitched and its buckle closed.
  float belt = past(1.0, up) * (1.0 - above) * trunk;
  cloth = mix(cloth, vec3(0.012), belt);
  cloth = mix(cloth, vec3(0.05), belt * (line(1.005, 0.0015, up) + line(1.035, 0.0015, up)));
  // The zip under its flap.
  float front = past(0.02, at.z) * past(0.88, up) * (1.0 - belt);
  cloth *= 1.0 - front * (0.7 * line(0.0, 0.005, at.x) + 0.3 * line(0.016, 0.0015, side));
  return cloth;
}`;
