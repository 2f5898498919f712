// The glowing ribbon behind a car. Its buffers are made once and filled anew for every picture.

import {
  BufferAttribute,
  BufferGeometry,
  Color,
  CustomBlending,
  DynamicDrawUsage,
  Mesh,
  OneFactor,
  OneMinusSrcAlphaFactor,
  ShaderMaterial,
  Sphere,
} from "three";
import type { GroundPoint } from "./track";

/** Pairs of vertices. */
const TRAIL_MAX = 240;
/** Metres. */
export const TRAIL_LEN = 68;
/** Far cars are drawn larger, and their trails longer. */
const TRAIL_KEEP = TRAIL_LEN * 6;
const JUMP = 40;
const HEIGHT = 0.07;

export class Trail {
  readonly mesh: Mesh<BufferGeometry, ShaderMaterial>;
  /** Oldest first, with the metres that the car had travelled there. */
  points: (GroundPoint & { travelled: number })[] = [];
  private readonly position = dynamic(3);
  private readonly age = dynamic(1);

  constructor(colour: string, solid: number) {
    const geometry = new BufferGeometry();
    geometry.setAttribute("position", this.position);
    geometry.setAttribute("aT", this.age);
    const sides = Float32Array.from({ length: TRAIL_MAX * 2 }, (_, vertex) => vertex % 2);
    geometry.setAttribute("aSide", new BufferAttribute(sides, 1));
    const quads = Array.from({ length: TRAIL_MAX - 1 }, (_, i) => 2 * i);
    geometry.setIndex(quads.flatMap((i) => [i, i + 1, i + 2, i + 1, i + 3, i + 2]));
    geometry.boundingSphere = new Sphere();
    const material = new ShaderMaterial({
      uniforms: {
        uColor: { value: new Color(colour) },
        uIntensity: { value: 0.95 },
        uSolid: { value: solid },
      },
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      transparent: true,
      depthWrite: false,
      side: 2,
      blending: CustomBlending,
      blendSrc: OneFactor,
      // Light at night, paint by day.
      blendDst: OneMinusSrcAlphaFactor,
    });
    this.mesh = new Mesh(geometry, material);
    this.mesh.renderOrder = 5;
  }

  reset(): void {
    this.points.length = 0;
  }

  push(x: number, z: number, minimumStep = 0.6): void {
    const { points } = this;
    const last = points.at(-1);
    const step = last ? distance(x, z, last) : 0;
    if (last && step < minimumStep) return;
    if (step > JUMP) this.reset();
    const travelled = (last?.travelled ?? 0) + step;
    points.push({ x, z, travelled });
    let tooOld = Math.max(0, points.length - (TRAIL_MAX - 2));
    while (tooOld < points.length - 1 && travelled - points[tooOld + 1]!.travelled > TRAIL_KEEP) tooOld++;
    if (tooOld > 0) points.splice(0, tooOld);
  }

  rebuild(head: GroundPoint, halfWidth: number, drawnLength = TRAIL_LEN): void {
    const { points, position, age, mesh } = this;
    const count = points.length;
    const last = points[count - 1];
    const travelled = last ? last.travelled + distance(head.x, head.z, last) : 0;
    let length = 0;
    let i = 0;
    // The head comes first, and then the points from the newest to the oldest.
    for (; i <= count && length <= drawnLength; i++) {
      const here = i === 0 ? head : points[count - i]!;
      const newer = i <= 1 ? head : points[count - i + 1]!;
      let older = points[count - i - 1] ?? here;
      let apart = distance(newer.x, newer.z, older);
      if (apart < 0.05) {
        older = points[count - i - 2] ?? older;
        apart = distance(newer.x, newer.z, older);
      }
      length = i === 0 ? 0 : travelled - points[count - i]!.travelled;
      const share = Math.min(1, length / drawnLength);
      const half = (halfWidth * (1 - 0.6 * share)) / (apart || 1);
      const asideX = (newer.z - older.z) * half;
      const asideZ = (older.x - newer.x) * half;
      position.setXYZ(2 * i, here.x + asideX, HEIGHT, here.z + asideZ);
      position.setXYZ(2 * i + 1, here.x - asideX, HEIGHT, here.z - asideZ);
      age.setX(2 * i, share);
      age.setX(2 * i + 1, share);
    }
    position.needsUpdate = age.needsUpdate = true;
    mesh.geometry.setDrawRange(0, (i - 1) * 6);
    mesh.geometry.boundingSphere!.center.set(head.x, 0, head.z);
    mesh.geometry.boundingSphere!.radius = Math.min(length, drawnLength) + JUMP;
  }

  dispose(): void {
    this.mesh.geometry.dispose();
    this.mesh.material.dispose();
  }
}

function dynamic(itemSize: number): BufferAttribute {
  const attribute = new BufferAttribute(new Float32Array(TRAIL_MAX * 2 * itemSize), itemSize);
  return attribute.setUsage(DynamicDrawUsage);
}

/** `Math.hypot` takes several times as long, and this runs thousands of times for a picture. */
function distance(x: number, z: number, to: GroundPoint): number {
  return Math.sqrt((x - to.x) ** 2 + (z - to.z) ** 2);
}

const VERTEX = `
attribute float aT;
attribute float aSide;
varying float vT;
varying float vSide;
void main() {
  vT = aT;
  vSide = aSide;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`;

const FRAGMENT = `
uniform vec3 uColor;
uniform float uIntensity;
uniform float uSolid;
varying float vT;
varying float vSide;
void main() {
  float middle = smoothstep(0.0, 0.6, 1.0 - abs(vSide * 2.0 - 1.0));
  float strength = pow(1.0 - vT, 1.4) * middle;
  float heat = (1.0 - uSolid) * (1.0 - vT) * middle;
  vec3 light = mix(uColor, vec3(1.0), 0.06 * heat) * (1.0 + 0.9 * heat);
  // The trails of a whole field would add up to a glare that hides it.
  gl_FragColor = vec4(light * strength * uIntensity, strength * max(uSolid, 0.5));
}`;
