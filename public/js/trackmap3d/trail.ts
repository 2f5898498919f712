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
  /** Oldest first. */
  points: GroundPoint[] = [];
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
    if (last) {
      const step = Math.hypot(x - last.x, z - last.z);
      if (step < minimumStep) return;
      if (step > JUMP) this.reset();
    }
    points.push({ x, z });
    let length = 0;
    let oldest = points.length - 1;
    while (oldest > 0 && length <= TRAIL_KEEP) {
      length += distance(points[oldest]!, points[oldest - 1]!);
      oldest--;
    }
    points.splice(0, Math.max(oldest, points.length - (TRAIL_MAX - 2)));
  }

  rebuild(head: GroundPoint, halfWidth: number, drawnLength = TRAIL_LEN): void {
    const { points, position, age, mesh } = this;
    const at = (i: number) => (i <= 0 ? head : (points[points.length - i] ?? points[0] ?? head));
    let length = 0;
    let i = 0;
    for (; i <= points.length; i++) {
      const { x, z } = at(i);
      if (i > 0) length += distance(at(i - 1), at(i));
      const share = length / drawnLength;
      const newer = at(i - 1);
      let older = at(i + 1);
      if (distance(newer, older) < 0.05) older = at(i + 2);
      const size = distance(newer, older) || 1;
      const half = (halfWidth * (1 - 0.6 * Math.min(1, share))) / size;
      const [asideX, asideZ] = [(newer.z - older.z) * half, (older.x - newer.x) * half];
      position.setXYZ(2 * i, x + asideX, HEIGHT, z + asideZ);
      position.setXYZ(2 * i + 1, x - asideX, HEIGHT, z - asideZ);
      age.setX(2 * i, Math.min(1, share));
      age.setX(2 * i + 1, Math.min(1, share));
      if (length > drawnLength) break;
    }
    const drawn = Math.min(i, points.length);
    position.needsUpdate = age.needsUpdate = true;
    mesh.geometry.setDrawRange(0, drawn * 6);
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

function distance(one: GroundPoint, other: GroundPoint): number {
  return Math.hypot(one.x - other.x, one.z - other.z);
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
  gl_FragColor = vec4(light * strength * uIntensity, strength * uSolid);
}`;
