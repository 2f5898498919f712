// The ground as the camera sees it: the painted venue, the country that goes on beyond the picture's edge, and the sky.

import type { Mesh, PlaneGeometry, ShaderMaterial, Texture } from "three";
import { MAP_BOUNDS } from "../intro/track-layout";
import { planeLight } from "./daylight";
import { screenMesh } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";
import { HEIGHT, WIDTH } from "./timeline";

const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS.map((edge) => edge.toFixed(1));

export function createGround(
  uniforms: SceneUniforms,
  terrain: { texture: Texture },
): Mesh<PlaneGeometry, ShaderMaterial> {
  return screenMesh(GROUND, { ...uniforms, map: { value: terrain.texture } });
}

const GROUND = `
${planeLight}
uniform sampler2D map;
uniform mat3 screenToWorld;

/** Goes back and forth within the country at the picture's edge, so that there is no end to it. */
float folded(float at, float from, float to, float strip) {
  float over = max(from - at, at - to);
  if (over <= 0.0) return at;
  float back = strip - abs(mod(over, 2.0 * strip) - strip);
  return at < from ? from + back : to - back;
}

void main() {
  vec2 pixel = vec2(vUv.x * ${WIDTH.toFixed(1)}, (1.0 - vUv.y) * ${HEIGHT.toFixed(1)});
  vec3 seen = screenToWorld * vec3(pixel, 1.0);
  vec2 place = seen.xy / max(seen.z, 0.0001);
  vec2 size = vec2(${RIGHT} - ${LEFT}, ${BOTTOM} - ${TOP});
  vec2 flat_ = vec2(place.x - ${LEFT}, ${BOTTOM} - place.y) / size;
  vec2 across = dFdx(flat_);
  vec2 down = dFdy(flat_);
  vec2 at = vec2(folded(place.x, ${LEFT}, ${RIGHT}, 420.0), folded(place.y, ${TOP}, ${BOTTOM}, 460.0));
  vec3 colour = textureGrad(map, vec2(at.x - ${LEFT}, ${BOTTOM} - at.y) / size, across, down).rgb;
  colour = inHaze(colour, place);
  // Above the horizon nothing answers.
  colour = mix(HAZE, colour, smoothstep(0.0, 0.04, seen.z));
  // The camera comes down through the last clouds.
  float descent = 1.0 - smoothstep(0.1, 1.7, time);
  if (descent > 0.0) {
    vec2 drift = (vUv - 0.5) * (2.0 - 1.5 * smoothstep(0.0, 1.7, time));
    float mist = 0.6 * airPatches(3.0 * drift + 4.0) + 0.4 * airPatches(7.0 * drift + 9.0);
    colour = mix(colour, HAZE, descent * smoothstep(0.75 - 0.9 * descent, 1.2 - 0.9 * descent, mist));
  }
  gl_FragColor = vec4(colour, 1.0);
}`;
