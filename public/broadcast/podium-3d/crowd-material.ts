// What spectators wear. One body serves for all of them, and each colours it for himself.

import { DoubleSide, MeshStandardMaterial } from "three";
import { changeShader } from "../../js/scene/shaders";

const SHOULDERS = 1.555;

export function crowdMaterial(isHead: boolean, headHeight: number): MeshStandardMaterial {
  const material = new MeshStandardMaterial({
    name: isHead ? "audience-heads" : "audience-clothes",
    side: DoubleSide,
    roughness: isHead ? 0.84 : 0.94,
  });
  const worn = isHead
    ? "part < 3.5 ? diffuseColor.rgb : second"
    : "part < 0.5 ? diffuseColor.rgb : part < 1.5 ? second : part < 2.5 ? vec3(0.03) : skin";
  return changeShader(material, isHead ? "audience-anatomical-hair-v1" : "audience-separate-clothes-v1", {
    // In a head's own coordinates they lie below it.
    uniforms: { shoulders: { value: isHead ? SHOULDERS - headHeight : SHOULDERS } },
    vertex: {
      common: `#include <common>
attribute float part; // 0 shirt, 1 trousers, 2 shoes, 3 skin, 4 hair
attribute vec3 secondaryColor, skinColor;
uniform float shoulders;
varying float wornPart, belowShoulders;
varying vec3 second, skin;`,
      begin_vertex: `#include <begin_vertex>
wornPart = part;
belowShoulders = shoulders - position.y;
second = secondaryColor;
skin = skinColor;`,
    },
    fragment: {
      common: "#include <common>\nvarying float wornPart, belowShoulders;\nvarying vec3 second, skin;",
      color_fragment: `#include <color_fragment>
float part = wornPart;
diffuseColor.rgb = ${worn};
// Among so many, little light comes down between them.
diffuseColor.rgb *= mix(1.0, 0.12, smoothstep(0.05, 0.75, belowShoulders));`,
    },
  });
}
