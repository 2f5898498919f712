// The light on the venue and the air above it. All that lies or stands there is shaded with this, and so belongs to one place.

import { NOISE } from "../intro/noise";
import { LIGHT } from "../intro/palette";
import { WIDTH } from "./timeline";

/**
 * For fragment shaders: `inHaze` is the colour of something at a place on the plane as the camera sees it. Reads the shared uniforms
 * of the circuit's part, and declares them.
 */
export const planeLight = `
uniform mat3 worldToScreen;
uniform float cameraScale;
uniform float time;
uniform vec3 greenTint;

const vec3 HAZE = vec3(${(LIGHT - 0.045).toFixed(3)}, ${(LIGHT - 0.022).toFixed(3)}, ${LIGHT.toFixed(3)});

${NOISE}

const float WIDE = ${WIDTH.toFixed(1)};

/** From 0 to 1. */
float airPatches(vec2 place) {
  // Turned, or rows of them would lie along the frame.
  return noise(mat2(0.8, 0.6, -0.6, 0.8) * place);
}

/** What is left to see of the ground at the beginning, when the camera comes down through the last clouds. */
float throughClouds(vec2 framePixel) {
  float descent = 1.0 - smoothstep(0.1, 1.75, time);
  if (descent <= 0.0) return 1.0;
  // They pass on all sides.
  vec2 drift = (framePixel / WIDE - 0.5) * mix(0.5, 2.0, descent);
  float cloud = 0.65 * airPatches(3.0 * drift + 4.0) + 0.35 * airPatches(7.0 * drift + 9.0);
  float cover = smoothstep(0.0, 0.5, descent);
  return 1.0 - cover * smoothstep(0.85 - 1.1 * descent, 1.75 - 1.1 * descent, cloud);
}

vec3 inHaze(vec3 colour, vec2 place) {
  vec3 seen = worldToScreen * vec3(place, 1.0);
  vec2 drift = place / 520.0 + time * vec2(0.016, 0.007);
  float cloud = smoothstep(0.5, 0.78, 0.68 * airPatches(drift) + 0.32 * airPatches(2.3 * drift + 7.0));
  colour *= mix(vec3(1.02, 1.01, 1.0), vec3(0.94, 0.955, 0.97), cloud);
  // The light of each moment only tints the ground: its brightness would flicker.
  colour *= mix(vec3(1.0), clamp(greenTint / dot(greenTint, vec3(0.333)), 0.7, 1.3), 0.1);
  // The distance is 1 where the camera looks straight down from its usual height.
  float clear = exp(-0.13 * max(0.0, seen.z / cameraScale - 0.35)) * throughClouds(seen.xy / seen.z);
  return mix(HAZE, colour, clear);
}`;
