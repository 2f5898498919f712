// Dust in the evening sun: two thin sheets behind the drivers, lit where the sun really gets in under the roof and between the pillars.
// They lift the drivers off the dark screen.

import { AdditiveBlending, Color, Group, type IUniform, Mesh, PlaneGeometry, ShaderMaterial } from "three";
import { PILLARS, ROOF_FRONT, TO_SUN } from "./evening";

export function createSunbeams(time: IUniform<number>): Group {
  const air = new ShaderMaterial({
    transparent: true,
    depthWrite: false,
    blending: AdditiveBlending,
    uniforms: {
      time,
      toSun: { value: TO_SUN },
      light: { value: new Color("#ffd6ae").multiplyScalar(0.028) },
    },
    vertexShader: `
varying vec3 place;
void main() {
  place = (modelMatrix * vec4(position, 1.0)).xyz;
  gl_Position = projectionMatrix * viewMatrix * vec4(place, 1.0);
}`,
    fragmentShader: DUST,
  });
  const beams = new Group();
  for (const z of [-2.2, -0.9]) {
    const sheet = new Mesh(new PlaneGeometry(19, 6.8), air);
    sheet.position.set(0, 5.9, z);
    beams.add(sheet);
  }
  return beams;
}

const DUST = `
uniform float time;
uniform vec3 toSun, light;
varying vec3 place;
void main() {
  // On its way to the sun, light leaves the stage beside the pillars on the left, or before the roof's edge.
  float side = (place.x + ${PILLARS.x.toFixed(2)}) / -toSun.x, leaves = min(side, (${ROOF_FRONT.toFixed(2)} - place.z) / toSun.z);
  float lit = 1.0 - smoothstep(8.2, 9.5, place.y + toSun.y * leaves);
  float passes = place.z + toSun.z * side;
  for (int i = 0; i < 2; i++) lit *= 1.0 - 0.75 * exp(-pow((passes - (i == 0 ? ${PILLARS.z[0].toFixed(2)} : ${PILLARS.z[1].toFixed(2)})) / 0.3, 2.0));
  vec2 drift = place.xy * vec2(0.5, 0.8) + vec2(-0.12, 0.05) * time;
  float dust = 0.75 + 0.25 * sin(drift.x + 1.7 * sin(drift.y)) * sin(1.9 * drift.y + sin(1.3 * drift.x));
  float ends = (1.0 - smoothstep(7.0, 9.5, abs(place.x))) * smoothstep(2.5, 4.2, place.y) * (1.0 - smoothstep(7.5, 9.3, place.y));
  gl_FragColor = vec4(light * lit * dust * ends * mix(1.35, 0.5, smoothstep(-9.0, 9.0, place.x)), 1.0);
}`;
