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
/** Metres. Far cars are drawn larger, and their trails longer. */
export const TRAIL_LEN = 68;
const TRAIL_KEEP = TRAIL_LEN * 6;
/** Metres between two pictures. Nobody drove that, and so the trail begins anew. */
const JUMP = 40;
/** Metres above the road. */
const HEIGHT = 0.07;

interface TrailPoint extends GroundPoint {
  /** Metres that the car had travelled there. */
  travelled: number;
  /** One metre to the side. */
  asideX: number;
  asideZ: number;
}

export class Trail {
  readonly mesh: Mesh<BufferGeometry, ShaderMaterial>;
  /** Oldest first. */
  points: TrailPoint[] = [];
  /** Where the trail begins, behind the car. */
  private readonly tip: TrailPoint = { x: 0, z: 0, travelled: 0, asideX: 0, asideZ: 0 };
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
    const point = { x, z, travelled, asideX: 0, asideZ: 0 };
    if (last) turnAside(last, points.at(-2) ?? last, point);
    points.push(point);
    let tooOld = Math.max(0, points.length - (TRAIL_MAX - 2));
    while (tooOld < points.length - 1 && travelled - points[tooOld + 1]!.travelled > TRAIL_KEEP) tooOld++;
    if (tooOld > 0) points.splice(0, tooOld);
  }

  rebuild(head: GroundPoint, halfWidth: number, drawnLength = TRAIL_LEN): void {
    const { points, tip, position, age, mesh } = this;
    const count = points.length;
    const last = points[count - 1] ?? tip;
    const before = points[count - 2] ?? last;
    const apart = count > 0 ? distance(head.x, head.z, last) : 0;
    tip.x = head.x;
    tip.z = head.z;
    tip.travelled = last.travelled + apart;
    turnAside(tip, apart < 0.05 ? before : last, tip);
    if (count > 0) turnAside(last, before, tip);
    // Written into the lists themselves, since this runs thousands of times for a picture.
    const corners = position.array;
    const ages = age.array;
    let length = 0;
    let i = 0;
    // The tip comes first, and then the points from the newest to the oldest.
    for (; i <= count && length <= drawnLength; i++) {
      const { x, z, travelled, asideX, asideZ } = i === 0 ? tip : points[count - i]!;
      length = tip.travelled - travelled;
      const share = Math.min(1, length / drawnLength);
      const half = halfWidth * (1 - 0.6 * share);
      corners[6 * i] = x + asideX * half;
      corners[6 * i + 1] = corners[6 * i + 4] = HEIGHT;
      corners[6 * i + 2] = z + asideZ * half;
      corners[6 * i + 3] = x - asideX * half;
      corners[6 * i + 5] = z - asideZ * half;
      ages[2 * i] = ages[2 * i + 1] = share;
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

/** Across the way from the one neighbour to the other. */
function turnAside(point: TrailPoint, older: GroundPoint, newer: GroundPoint): void {
  const apart = distance(newer.x, newer.z, older) || 1;
  point.asideX = (newer.z - older.z) / apart;
  point.asideZ = (older.x - newer.x) / apart;
}

/** `Math.hypot` takes several times as long. */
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
