// Tonight's circuit as a line of light in the dark of the card, above the wheels and behind the texts. It draws itself, and then light
// runs its laps.

import {
  BufferGeometry,
  CustomBlending,
  DoubleSide,
  Float32BufferAttribute,
  type IUniform,
  MaxEquation,
  Mesh,
  OneFactor,
  ShaderMaterial,
} from "three";
import { CARD_DISTANCE, FIELD_OF_VIEW } from "./tyre-camera";

export interface LapOfLight {
  readonly mesh: Mesh;
  /** How much of the lap is drawn, and how many laps the light has run since. */
  readonly drawn: IUniform<number>;
  readonly runs: IUniform<number>;
}

const DEPTH = 5;
/** In halves of the picture's height. */
const ROOM = { width: 2.7, height: 1.06, middle: 0.42 };

type Outline = readonly (readonly number[])[];

/** Around the place, where nobody knows the circuit. */
export const RING: Outline = Array.from({ length: 120 }, (_, i) => {
  const angle = (i / 60) * Math.PI;
  return [Math.sin(angle), -Math.cos(angle)];
});

/** `distance` is that of the camera from the row, `outline` one lap in any unit, with north above. */
export function buildLap(outline: Outline, distance: number, brightness: IUniform<number>): LapOfLight {
  const [drawn, runs] = [{ value: 0 }, { value: 0 }];
  const material = new ShaderMaterial({
    // The brighter one counts, or the line would sparkle where it lies over itself in hairpins.
    blending: CustomBlending,
    blendEquation: MaxEquation,
    blendSrc: OneFactor,
    blendDst: OneFactor,
    depthWrite: false,
    transparent: true,
    side: DoubleSide,
    uniforms: { drawn, runs, brightness },
    vertexShader: `
attribute vec3 along;
attribute float lap;
attribute float side;
varying float vLap;
varying float vSide;
void main() {
  vLap = lap;
  vSide = side;
  vec3 place = (modelViewMatrix * vec4(position, 1.0)).xyz;
  vec3 way = mat3(modelViewMatrix) * along;
  // Where it leads in the picture. There the line is as thick far away as close by.
  vec2 seen = normalize(place.xy * way.z - way.xy * place.z + 1e-6);
  place.xy += vec2(-seen.y, seen.x) * side * 0.0084 * -place.z;
  gl_Position = projectionMatrix * vec4(place, 1.0);
}`,
    fragmentShader: `
varying float vLap;
varying float vSide;
uniform float drawn;
uniform float runs;
uniform float brightness;
void main() {
  if (drawn <= 0.0 || vLap > drawn) discard;
  float away = abs(vSide);
  float tube = smoothstep(0.3, 0.16, away);
  float halo = 0.3 * pow(1.0 - away, 2.0);
  float behind = fract(runs - vLap);
  float light = runs > 0.0 ? exp(-behind * 14.0) * step(vLap, runs) : 0.0;
  // Its own end is the brightest while it grows.
  light = max(light, drawn < 1.0 ? exp((vLap - drawn) * 60.0) : 0.0);
  vec3 colour = vec3(1.0, 0.07, 0.035) * (tube * 0.8 + halo) + vec3(1.0, 0.72, 0.62) * (tube + halo) * light * 1.6;
  gl_FragColor = vec4(colour * brightness, 1.0);
}`,
  });
  const mesh = new Mesh(standingBehind(outline, distance), material);
  mesh.frustumCulled = false;
  return { mesh, drawn, runs };
}

/** It stands upright, as large as the room above the wheels: lying behind them, they would hide most of it. */
function standingBehind(outline: Outline, distance: number): BufferGeometry {
  const [x, y] = [0, 1].map((axis) => spanOf(outline.map((point) => point[axis]!)));
  // From the camera of the card, which looks up a little.
  const away = distance * CARD_DISTANCE + DEPTH;
  const halfPicture = away * Math.tan((FIELD_OF_VIEW / 2) * (Math.PI / 180));
  const scale = Math.min((ROOM.width * halfPicture) / x!.size, (ROOM.height * halfPicture) / y!.size);
  const middle = 1.5 + away * 0.125 - (0.5 * away) / (distance * CARD_DISTANCE) + ROOM.middle * halfPicture;
  const points = outline.map((point): [number, number, number] => [
    (point[0]! - x!.from - x!.size / 2) * scale,
    middle - (point[1]! - y!.from - y!.size / 2) * scale,
    -DEPTH,
  ]);
  const count = points.length;
  const attributes = {
    position: [] as number[],
    along: [] as number[],
    lap: [] as number[],
    side: [] as number[],
  };
  const faces: number[] = [];
  for (let i = 0; i <= count; i++) {
    const [here, before, after] = [i, i - 1, i + 1].map((at) => points[(at + count) % count]!);
    const along = after!.map((value, axis) => value - before![axis]!);
    for (const side of [-1, 1]) {
      attributes.position.push(...here!);
      attributes.along.push(...along);
      attributes.lap.push(i / count);
      attributes.side.push(side);
    }
    if (i < count) faces.push(2 * i, 2 * i + 1, 2 * i + 2, 2 * i + 1, 2 * i + 3, 2 * i + 2);
  }
  const geometry = new BufferGeometry();
  const sizes = { position: 3, along: 3, lap: 1, side: 1 };
  for (const [name, size] of Object.entries(sizes)) {
    const values = attributes[name as keyof typeof attributes];
    geometry.setAttribute(name, new Float32BufferAttribute(values, size));
  }
  return geometry.setIndex(faces);
}

function spanOf(values: readonly number[]): { from: number; size: number } {
  const from = Math.min(...values);
  return { from, size: Math.max(...values) - from || 1 };
}
