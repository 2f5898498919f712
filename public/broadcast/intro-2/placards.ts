// Slabs of dark glass with the season's venues. They stand out from the globe like doors, and are carried around with it.

import {
  BoxGeometry,
  type BufferGeometry,
  CanvasTexture,
  Matrix4,
  Mesh,
  PlaneGeometry,
  RedFormat,
  ShaderMaterial,
  type Texture,
  Vector2,
  Vector3,
} from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";
import { type Homography, sampleCamera } from "../intro/plane";
import { canvas } from "../intro/typography";
import { type GlobeInputs, ORDER } from "./globe-inputs";
import { frameVertex, hall } from "./globe-shader";
import {
  clamp,
  type PlacardAnimation,
  type PlacardRecord,
  placardAnimation,
  REGIONS,
  smooth,
} from "./timeline";

export interface Placard {
  mesh: Mesh<BufferGeometry, ShaderMaterial>;
  map: Texture;
  /** From pixels of its face to the film's frame, now. */
  h: Homography;
  opacity: { value: number };
  /** How strong the line to it is, from 0 to 1. */
  line: { value: number };
  update(t: number): void;
}

/** In pixels of the face. */
const THICKNESS = 18;
const SHADOW = { margin: 70, right: 18, down: 26, behind: 110 };

/** A longer list wants a taller board. */
export function resizePlacard(record: PlacardRecord, height: number): PlacardRecord {
  return { ...record, size: [record.size[0], height] };
}

export function createPlacard(
  { size: [width, height], keys }: PlacardRecord,
  image: HTMLCanvasElement,
  region: number,
  inputs: GlobeInputs,
): Placard {
  const map = new CanvasTexture(letteringOf(image));
  Object.assign(map, { format: RedFormat, anisotropy: 8 });
  const opacity = { value: 0 };
  const line = { value: 1 };
  const pose = new Matrix4();
  const facing = new Vector3();
  const uniforms = {
    ...inputs,
    map: { value: map },
    size: { value: new Vector2(width, height) },
    opacity,
    pose: { value: pose },
    facing: { value: facing },
    focus: { value: 1 },
    drawn: { value: 1 },
    behind: { value: 0 },
  };
  const material = new ShaderMaterial({
    uniforms,
    vertexShader,
    fragmentShader,
    transparent: true,
    depthTest: false,
    depthWrite: false,
  });
  const mesh = new Mesh(slab(width, height), material);
  mesh.frustumCulled = false;
  mesh.renderOrder = ORDER.boards;

  const h: number[] = new Array(9).fill(0);
  const animation = {} as PlacardAnimation;
  const leaves = keys.at(-1)!.t;
  // Carried on around the globe, it is behind it once its hinge has been farthest out.
  const turnsBehind = keys.reduce((farthest, key) => (key.h[2]! > farthest.h[2]! ? key : farthest)).t;
  const goesBehind = region < REGIONS.length - 1;

  function update(t: number): void {
    const { visible, slide, fade, line: lineFade, reveal } = placardAnimation(region, t, animation);
    sampleCamera(keys, t, h);
    setPose();
    const isBehind = goesBehind && t > turnsBehind;
    // Edge-on it would be a post before the globe, so a board comes out of its upper edge as it opens.
    const opened = isBehind ? 1 : Math.abs(facing.dot(corner.normalize()));
    opacity.value = reveal * fade;
    uniforms.drawn.value = clamp(1 - slide) * smooth(0.16, 0.65, opened);
    mesh.visible = visible && uniforms.drawn.value > 0.01;
    // A line that followed its board behind the globe would cross the picture.
    line.value = lineFade * smooth(0.2, 0.7, opened) * (1 - smooth(leaves - 0.75, leaves - 0.55, t));
    uniforms.behind.value = Number(isBehind);
  }

  /** The face's way is flat: a picture in the frame. The globe's own lens tells which way leads into the depth there. */
  function setPose(): void {
    const p = inputs.perspective.value;
    const focus = (inputs.radius.value.x * Math.sqrt(1 - p * p)) / p;
    const { x, y } = inputs.center.value;
    for (const [i, side] of [right, down, corner].entries()) {
      const depth = h[i + 6]!;
      side.set((h[i]! - x * depth) / focus, (h[i + 3]! - y * depth) / focus, depth);
    }
    deep.crossVectors(right, down).setLength(right.length());
    facing.copy(deep).normalize();
    uniforms.focus.value = focus;
    const column = (side: Vector3) => [focus * side.x + x * side.z, focus * side.y + y * side.z, 0, side.z];
    pose.fromArray([...column(right), ...column(down), ...column(deep), ...column(corner)]);
  }

  return { mesh, map, h, opacity, line, update };
}

/** All of it is white, so only its shape counts: four channels would take four times as much of the graphics card. */
function letteringOf(image: HTMLCanvasElement): HTMLCanvasElement {
  const { width, height } = image;
  const surface = canvas(width, height);
  surface.fillRect(0, 0, width, height);
  surface.drawImage(image, 0, 0);
  return surface.canvas;
}

const right = new Vector3();
const down = new Vector3();
const deep = new Vector3();
const corner = new Vector3();

/** The slab, and behind it the shadow that parts it from the globe. */
function slab(width: number, height: number) {
  const { margin, right, down, behind } = SHADOW;
  const shadow = new PlaneGeometry(width + 2 * margin, height + 2 * margin).translate(right, -down, -behind);
  // Marks it for the shader: nothing else has a normal along every axis.
  shadow.getAttribute("normal").array.fill(2);
  const both = mergeGeometries([shadow, new BoxGeometry(width, height, THICKNESS)]);
  shadow.dispose();
  // Pixels of the face run down and away from the viewer, so two axes turn over and the winding stays.
  return both.applyMatrix4(
    new Matrix4().makeScale(1, -1, -1).setPosition(width / 2, height / 2, THICKNESS / 2),
  );
}

const vertexShader = `
uniform mat4 pose;
uniform vec2 size;
uniform float drawn;
varying vec3 vPlace, vSide;
varying vec3 vPixel;
${frameVertex}
void main() {
  vSide = normal;
  vPlace = position;
  // Drawn in from above, until all of it is out.
  vPlace.y = min(position.y, size.y * drawn + max(0.0, position.y - size.y));
  vec4 at = pose * vec4(vPlace, 1.0);
  vPixel = at.xyw;
  gl_Position = onScreen(at.xy / at.w) * at.w;
}`;

const fragmentShader = `
${hall}
uniform sampler2D map;
uniform vec2 size, center, radius;
uniform vec3 facing;
uniform float opacity, focus, perspective, drawn, behind;
varying vec3 vPlace, vSide;
varying vec3 vPixel;
void main() {
  vec2 pixel = vPixel.xy / vPixel.z;
  float seen = opacity * mix(1.0, smoothstep(1.0, 1.004, length((pixel - center) / radius)), behind);
  vec2 uv = vPlace.xy / size;
  vec2 extent = vec2(size.x, size.y * drawn);
  if (abs(vSide.x) > 0.1 && abs(vSide.y) > 0.1) {
    vec2 past = max(abs(vPlace.xy - extent * 0.5 - vec2(${SHADOW.right.toFixed(1)}, ${SHADOW.down.toFixed(1)})) - extent * 0.5 + 30.0, 0.0);
    gl_FragColor = vec4(0.0, 0.0, 0.0, 0.42 * seen * drawn * smoothstep(0.35, 0.95, abs(facing.z)) * pow(smoothstep(100.0, 0.0, length(past)), 1.5));
    return;
  }
  // The face's axes run down and into the depth, the hall's up and towards the eye.
  vec3 ray = normalize(vec3((pixel - center) / focus * vec2(1.0, -1.0), -1.0));
  vec3 front = vec3(-facing.x, facing.y, facing.z);
  vec3 eye = intoRoom(vec3(0.0, 0.0, 1.0 / perspective));
  vec3 colour;
  if (abs(vSide.z) < 0.5) {
    // The rim gathers the hall's light, most of it along the top.
    float depth = vPlace.z / ${THICKNESS.toFixed(1)};
    colour = mix(vec3(0.62, 0.72, 0.86), vec3(0.10, 0.13, 0.21), smoothstep(0.0, 0.55, depth));
    colour = (colour + 0.3 * smoothstep(0.9, 1.0, depth)) * (vSide.y < -0.5 ? 1.4 : 0.85);
  } else {
    vec3 bounced = hallColour(eye + intoRoom(ray) * 2.0, intoRoom(reflect(ray, front)), 2.0);
    float glancing = pow(1.0 - abs(dot(ray, front)), 4.0);
    colour = mix(vec3(0.0135, 0.0120, 0.0220), vec3(0.0060, 0.0050, 0.0120), uv.y);
    // The brightest lines of the hall would strike the names out.
    colour += pow(min(bounced, 0.85), vec3(5.0)) * (0.03 + 0.8 * glancing);
    // A lighter field above a slanted edge; it runs across the face while the board turns.
    float past = vPlace.x + vPlace.y - size.x * (0.92 - 0.9 * front.x);
    colour += 0.013 * smoothstep(2.0, -2.0, past) + 0.009 * smoothstep(2.0, -2.0, abs(past - 44.0) - 13.0);
    vec2 inset = min(vPlace.xy, extent - vPlace.xy);
    float bevel = smoothstep(2.4, 0.8, min(inset.x, inset.y));
    colour += bevel * mix(vec3(0.55, 0.60, 0.70), vec3(0.05, 0.055, 0.08), clamp(uv.y * 0.9 + uv.x * 0.5, 0.0, 1.0));
    float words = texture2D(map, vec2(uv.x, 1.0 - uv.y)).r;
    // From behind, nobody could read them.
    colour = mix(colour, vec3(1.0), words * step(dot(ray, front), 0.0));
  }
  gl_FragColor = vec4(colour, seen);
  #include <colorspace_fragment>
}`;
