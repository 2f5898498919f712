// Flares among the crowd: soft puffs that rise, lean with the wind and thin out, each at a moment of its own.

import { BufferGeometry, Color, Float32BufferAttribute, Points, ShaderMaterial } from "three";
import { daylight } from "./evening";
import { seeded, smokeMap } from "./materials";

const PUFFS = 96;
const FLARES = [
  [-21, 9, "#d74e62"],
  [-16, 15, "#f0d4d2"],
  [-11, 21, "#c4324a"],
  [11, 20, "#d98a72"],
  [16, 13, "#eadfd6"],
  [22, 8, "#c7344b"],
] as const;

/** Its uniform `scale` is the height of the picture in pixels. */
export function createSmoke(): Points<BufferGeometry, ShaderMaterial> {
  const draw = seeded(8);
  const [places, lives, colours]: number[][] = [[], [], []];
  for (let i = 0; i < PUFFS; i++) {
    const [x, z, colour] = FLARES[i % FLARES.length]!;
    places!.push(x + 1.1 * (draw() - 0.5), 1.7, z + 1.2 * (draw() - 0.5));
    lives!.push(14 * draw(), 3.2 + 2.6 * draw());
    colours!.push(...new Color(colour).toArray());
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new Float32BufferAttribute(places!, 3));
  geometry.setAttribute("life", new Float32BufferAttribute(lives!, 2));
  geometry.setAttribute("color", new Float32BufferAttribute(colours!, 3));
  const puffs = new Points(
    geometry,
    new ShaderMaterial({
      transparent: true,
      depthWrite: false,
      vertexColors: true,
      uniforms: { ...daylight(), time: { value: 0 }, map: { value: smokeMap() }, scale: { value: 600 } },
      vertexShader: RISING,
      fragmentShader: PUFF,
    }),
  );
  puffs.frustumCulled = false;
  puffs.renderOrder = 2;
  return puffs;
}

const RISING = `
attribute vec2 life;
uniform float time, scale;
varying vec3 colour;
varying float thick, turn;
void main() {
  float age = fract((time + life.x) / 14.0);
  vec3 drift = vec3(
    age * (3.0 + life.y) + 0.6 * sin(age * 9.0 + life.x), life.y * 1.6 * pow(age, 0.7), sin(life.x * 3.0) * age * 1.6);
  vec4 seen = modelViewMatrix * vec4(position + drift, 1.0);
  gl_Position = projectionMatrix * seen;
  gl_PointSize = min(0.4 * scale, scale * projectionMatrix[1][1] * (0.6 + 4.4 * sqrt(age)) / -seen.z / 2.0);
  thick = 0.34 * smoothstep(0.0, 0.06, age) * pow(1.0 - age, 1.6);
  colour = color;
  turn = life.x;
}`;

const PUFF = `
uniform sampler2D map;
uniform vec3 sunLight, above;
varying vec3 colour;
varying float thick, turn;
void main() {
  vec2 off = gl_PointCoord * 2.0 - 1.0;
  vec2 turned = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * off;
  float cover = texture2D(map, turned * 0.5 + 0.5).a * (1.0 - smoothstep(0.5, 1.0, length(off)));
  float lit = clamp(0.55 - 0.5 * off.x - 0.35 * off.y, 0.0, 1.0);
  gl_FragColor = vec4(colour * (0.45 * above + sunLight * lit), thick * cover);
}`;
