// Marks a place whose circuit nobody has drawn: rings on the ground around it, and a beam of light that rises from it.

import { Group, Vector2 } from "three";
import { glslColour, PALETTE } from "../intro/palette";
import { PLANE_CENTER, SLANT } from "../intro/track-layout";
import { ORDER } from "./draw-order";
import { planeProjection } from "./geometry";
import { makeQuad, overlay } from "./plaques";
import type { SceneUniforms } from "./scene-uniforms";

/** In units of the plane. */
const REACH = 460;
const BEAM = { width: 90, height: 420 };

export function createBeacon(uniforms: SceneUniforms): Group {
  const place = { value: new Vector2(...PLANE_CENTER) };
  const rings = overlay(makeQuad(), { ...uniforms, place }, RINGS_VERTEX, RINGS, ORDER.beaconRings);
  const beam = overlay(makeQuad(), { ...uniforms, place }, BEAM_VERTEX, BEAM_LIGHT, ORDER.beaconBeam);
  return new Group().add(rings, beam);
}

const RINGS_VERTEX = `
${planeProjection}
uniform vec2 place;
varying vec2 vAway;
void main() {
  vAway = (uv - 0.5) * ${(2 * REACH).toFixed(1)};
  gl_Position = placeOnPlane(place + vAway * vec2(1.0, ${SLANT.squash.toFixed(3)}), 0.0);
}`;

/** They draw themselves as a lap does, and light runs outwards from the middle with every bar of the music. */
const RINGS = `
uniform float time;
varying vec2 vAway;
float line(float from, float half_) {
  float soft = fwidth(from) + 0.01;
  return smoothstep(half_ + soft, half_ - soft, abs(from));
}
void main() {
  float away = length(vAway);
  float turn = fract(atan(vAway.x, vAway.y) / 6.2832 + 1.0);
  float shown = 0.0;
  for (int i = 1; i <= 4; i++) {
    float drawn = smoothstep(1.7 + 0.25 * float(i), 2.9 + 0.25 * float(i), time);
    float here = line(away - 100.0 * float(i), i == 4 ? 4.2 : 1.8) * step(turn, drawn);
    shown = max(shown, here * (i == 4 ? 1.0 : 0.85));
  }
  float whole = smoothstep(2.6, 3.4, time);
  float tick = line((fract(turn * 72.0 + 0.5) - 0.5) * away * 0.0873, 1.4);
  shown = max(shown, tick * step(388.0, away) * step(away, 400.0) * whole * 0.8);
  float cross_ = max(line(vAway.x, 1.0), line(vAway.y, 1.0)) * step(46.0, away) * step(away, 400.0);
  shown = max(shown, cross_ * 0.7 * whole);
  float wave = fract((time - 2.0) / 1.9);
  float light = exp(-abs(away - 420.0 * wave) / 16.0) * (1.0 - wave) * step(2.0, time);
  float sweep = fract(turn - time * 0.09);
  float beam = pow(1.0 - sweep, 9.0) * step(away, 400.0) * whole * 0.26;
  float dot_ = smoothstep(15.0, 13.0, away);
  vec3 colour = mix(vec3(1.0), ${glslColour(PALETTE.accent)}, clamp(max(light, dot_ * step(away, 9.5)), 0.0, 1.0));
  float seen = clamp(max(max(shown, light * 0.9), max(beam, dot_)), 0.0, 1.0);
  // Within the rings the land is a little darker, or light lines would be lost on light fields.
  float shade = 0.34 * whole * smoothstep(408.0, 400.0, away);
  float all = seen + shade * (1.0 - seen);
  gl_FragColor = vec4(colour * seen / max(all, 0.001), all * smoothstep(440.0, 408.0, away) * smoothstep(1.6, 2.0, time));
}`;

const BEAM_VERTEX = `
${planeProjection}
uniform vec2 place;
uniform float lift;
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = placeOnPlane(place + vec2((uv.x - 0.5) * ${BEAM.width.toFixed(1)}, 0.0), uv.y * lift * ${BEAM.height.toFixed(1)});
}`;
const BEAM_LIGHT = `
uniform float lift;
varying vec2 vUv;
void main() {
  float aside = abs(vUv.x - 0.5) * 2.0;
  float core = smoothstep(0.13, 0.07, aside);
  float halo = 0.5 * exp(-aside * 5.0) * smoothstep(1.0, 0.7, aside);
  vec3 colour = mix(${glslColour(PALETTE.accent)}, vec3(1.0, 0.86, 0.82), core);
  gl_FragColor = vec4(colour, max(core, halo) * pow(1.0 - vUv.y, 0.7) * smoothstep(0.0, 0.1, lift));
}`;
