// The light of the title, as shader code: everything that stands on the wall is lit by the same sun, and goes under in the same
// white in the end. Places are on the plane: x to the right, y down, z into the wall.

import { Color } from "three";
import { PALETTE } from "../intro/palette";
import { HEIGHT, WIPE } from "./timeline";

/** As shaders reckon with it: in linear light. */
export function linear(colour: string): string {
  const channels = new Color(colour).toArray().map((channel) => channel.toFixed(4));
  return `vec3(${channels.join(", ")})`;
}

export const LIGHT = `
uniform float time;
const vec3 TO_SUN = vec3(-0.62, -0.62, -0.48);
/** Between the sun and whoever looks at the wall. */
const vec3 SHINE = vec3(-0.36, -0.36, -0.86);
/** Light falls, and slabs lie, at 45 degrees: the sine and cosine of that. */
const float SLANT = 0.7071;

/** The grey in which the parts of the film meet. */
const vec3 HALL = ${linear(PALETTE.light)};

/** How fast the camera dives along the wall. */
float diveSpeed() {
  return smoothstep(3.45, 3.85, time);
}

/** A beam from the upper left. It rests on the logo, then opens over the whole sign. */
float beam(vec2 place) {
  float open = smoothstep(0.25, 1.5, time);
  vec2 away = place - mix(vec2(630.0, 225.0), vec2(690.0, 400.0), open);
  vec2 along = vec2(away.x + away.y, away.x - away.y) * SLANT;
  along /= mix(vec2(380.0, 250.0), vec2(640.0, 520.0), open);
  return exp(-dot(along, along));
}

/** Slats far above break the beam. Their shafts wander, so that a sign at rest is still alive. */
float shafts(vec2 place) {
  float across = (place.x + place.y) * SLANT - 60.0 * time - 700.0;
  float light = 0.5 + 0.34 * cos(across / 92.0) + 0.16 * cos(across / 41.0 + 0.6);
  return mix(0.42, 1.3, smoothstep(0.2, 0.78, light));
}

/** A band of light that runs over the finished sign once. */
float passing(vec2 place) {
  float band = (place.x + place.y - mix(300.0, 2300.0, (time - 1.35) / 1.9)) / 90.0;
  return exp(-band * band);
}

/**
 * How much of the light behind the wall's far edge lies over a place, and in the end over everything. "below" is the distance from
 * that horizon in pixels of the frame.
 */
float haze(float below) {
  float flood = smoothstep(4.0, ${WIPE.covers.toFixed(3)}, time);
  return exp(-abs(below) / mix(58.0, 230.0, flood * flood)) * smoothstep(3.45, 3.75, time);
}`;

/** For vertices: where the wall's horizon lies, and how far below it a place is seen. */
export const HORIZON = `
varying float vBelow;
void seenBelowHorizon() {
  float horizon = projectionMatrix[1].y / min(projectionMatrix[1].w, -1e-6);
  vBelow = (horizon - gl_Position.y / gl_Position.w) * ${(HEIGHT / 2).toFixed(1)};
}`;

/** Dark gradients would fall into bands without a little noise, even more after a stream's compression. */
export const WRITE = `
#include <colorspace_fragment>
gl_FragColor.rgb += (random(gl_FragCoord.xy) - 0.5) / 170.0;`;
