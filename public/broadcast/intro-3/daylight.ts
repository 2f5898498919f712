// The light on the venue and the air above it. All that lies or stands there is shaded with this, and so belongs to one place.

import { NOISE } from "../intro/noise";
import { LIGHT } from "../intro/palette";
import { PLANE_CENTER } from "../intro/track-layout";
import { WIDTH } from "./timeline";

/** For shaders. */
export const NIGHT_HAZE = "vec3(0.045, 0.055, 0.105)";

/**
 * For fragment shaders: `inHaze` is the colour of something at a place on the plane as the camera sees it, with the light of lamps that
 * falls on it at night. Reads the shared uniforms of the circuit's part, and declares them.
 */
export const planeLight = `
uniform mat3 worldToScreen;
uniform float heightScale;
uniform float time;
uniform vec3 greenTint;
uniform float evening;
uniform float night;
uniform float overcast;

const vec3 NOON_HAZE = vec3(${(LIGHT - 0.045).toFixed(3)}, ${(LIGHT - 0.022).toFixed(3)}, ${LIGHT.toFixed(3)});

vec3 hazeNow() {
  vec3 low = mix(NOON_HAZE, vec3(0.93, 0.76, 0.62), 0.8 * evening);
  low = mix(low, vec3(0.78, 0.8, 0.83), 0.8 * overcast);
  return mix(low, ${NIGHT_HAZE}, night);
}

${NOISE}

const vec2 CENTRE = vec2(${PLANE_CENTER.map((value) => value.toFixed(1)).join()});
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

/** Floodlights stand around the circuit, and the country has lamps of its own. */
vec3 atThisHour(vec3 colour, vec2 place, float aside, float lamps) {
  vec3 dull = mix(colour, vec3(dot(colour, vec3(0.3, 0.59, 0.11))), 0.3) * vec3(0.74, 0.78, 0.83);
  colour = mix(colour, dull, overcast) * mix(vec3(1.0), vec3(1.13, 0.9, 0.72), evening);
  if (night <= 0.0) return colour;
  vec3 lampColour = mix(vec3(1.0, 0.62, 0.3), vec3(1.0, 0.88, 0.7), airPatches(place / 31.0 + 5.0));
  float flood = exp(-aside * aside / 130000.0);
  vec3 dark = colour * mix(vec3(0.125, 0.158, 0.27), vec3(0.38, 0.41, 0.48), flood);
  // Some quarters are brighter than others.
  dark += lampColour * lamps * (0.55 + 0.9 * airPatches(place / 75.0));
  return mix(colour, dark, night);
}

vec3 inHaze(vec3 colour, vec2 place, float lamps) {
  vec3 seen = worldToScreen * vec3(place, 1.0);
  vec2 drift = place / 520.0 + time * vec2(0.016, 0.007);
  float cloud = smoothstep(0.5, 0.78, 0.68 * airPatches(drift) + 0.32 * airPatches(2.3 * drift + 7.0));
  colour = mix(vec3(dot(colour, vec3(0.3, 0.59, 0.11))), colour, 0.82);
  colour *= mix(vec3(1.19, 1.15, 1.1), vec3(0.97, 0.985, 1.01), cloud);
  // The hour only tints the ground: its brightness would flicker.
  colour *= mix(vec3(1.0), clamp(greenTint / dot(greenTint, vec3(0.333)), 0.7, 1.3), 0.1);
  // Around the venue the air is thicker, so that the eye stays where it belongs.
  float aside = length((place - CENTRE) * vec2(1.0, 1.5));
  colour = atThisHour(colour, place, aside, lamps);
  float clear = 1.0 - 0.34 * smoothstep(620.0, 1900.0, aside);
  // The distance is 1 where the camera looks straight down from its usual height.
  clear *= exp(-0.13 * max(0.0, seen.z / heightScale - 0.35)) * throughClouds(seen.xy / seen.z);
  return mix(hazeNow(), colour, clear);
}`;
