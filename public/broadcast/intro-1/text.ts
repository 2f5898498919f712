// The title's letters as solid bodies: one mesh for all of them, and one for their shadows. Each comes down onto the wall behind
// a slanted edge of light, and its shadow closes in beneath it.

import {
  BufferAttribute,
  type BufferGeometry,
  CanvasTexture,
  Color,
  DoubleSide,
  ExtrudeGeometry,
  Group,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
  type Shape,
  type Texture,
} from "three";
import { SVGLoader } from "three/addons/loaders/SVGLoader.js";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";
import type { Steps } from "../../js/scene/slices";
import { NOISE } from "../intro/noise";
import { PALETTE } from "../intro/palette";
import { canvas } from "../intro/typography";
import { HORIZON, LIGHT, WRITE } from "./light";
import { HEIGHT, WIDTH } from "./timeline";
import { type OpeningDefinition, SIGN_TOP } from "./title";

interface TextBatch {
  group: Group;
  /** The soft outlines of all letters. */
  shadowMap: Texture;
  update(t: number): void;
}

interface ShadowSprite {
  outline: Path2D;
  width: number;
  height: number;
  start: number;
  x: number;
  y: number;
  z: number;
}

const SHADOW_MARGIN = 15;
/** Pixels of the plane. The year stands over red light, which pushes its shadow up. */
const SHADOW_FALLS = { right: 5, down: 3, downAtYear: -6 };
const YEAR_BELOW = 600;
const SHADOW_DELAY = 0.04;
const ATLAS_WIDTH = 1024;
const CURVE_SEGMENTS = 16;

export function* createTextBatch(definitions: readonly OpeningDefinition[]): Steps<TextBatch> {
  const solids: BufferGeometry[] = [];
  const sprites: ShadowSprite[] = [];
  const loader = new SVGLoader();
  for (const [layout, [x, y, width, height], reveals, depth] of definitions) {
    const [left, bottom, right, top] = layout.bounds;
    const [scaleX, scaleY] = [width / (right - left), height / (top - bottom)];
    for (const [i, glyph] of layout.glyphs.entries()) {
      yield;
      const start = reveals[Math.min(i, reveals.length - 1)]!;
      const x0 = x + (glyph.bounds[0] - left) * scaleX;
      const x1 = x + (glyph.bounds[2] - left) * scaleX;

      const onPlane = `translate(${x - left * scaleX} ${y + top * scaleY}) scale(${scaleX} ${-scaleY})`;
      const drawing = `<svg><path transform="${onPlane} translate(${glyph.x} 0)" d="${glyph.path}"/></svg>`;
      for (const shape of loader.parse(drawing).paths.flatMap((path) => path.toShapes())) {
        solids.push(solidOf(shape, depth, [start, x0, x1]));
      }

      const toMargin = SHADOW_MARGIN - (glyph.bounds[0] - glyph.x) * scaleX;
      const outline = new Path2D();
      outline.addPath(
        new Path2D(glyph.path),
        new DOMMatrix([scaleX, 0, 0, -scaleY, toMargin, SHADOW_MARGIN + top * scaleY]),
      );
      const spriteWidth = Math.round(x1 - x0 + 2 * SHADOW_MARGIN);
      const spriteHeight = Math.round(height + 2 * SHADOW_MARGIN);
      sprites.push({
        outline,
        width: spriteWidth,
        height: spriteHeight,
        start,
        z: depth + 3,
        x: x0 - SHADOW_MARGIN + spriteWidth / 2 + SHADOW_FALLS.right,
        y:
          y -
          SHADOW_MARGIN +
          spriteHeight / 2 +
          (y > YEAR_BELOW ? SHADOW_FALLS.downAtYear : SHADOW_FALLS.down),
      });
    }
  }

  const time = { value: 0 };
  yield;
  const letters = new Mesh(merged(solids), letterMaterial(time));
  yield;
  const { shadowMap, geometry } = packShadows(sprites);
  const shadows = new Mesh(geometry, shadowMaterial(time, shadowMap));
  const group = new Group().add(letters, shadows);
  for (const mesh of [letters, shadows]) mesh.frustumCulled = false;
  const first = Math.min(...sprites.map(({ start }) => start));

  return {
    group,
    shadowMap,
    update(t) {
      time.value = t;
      letters.visible = t >= first;
      shadows.visible = t > first + SHADOW_DELAY;
    },
  };
}

/** `edge` is 1 on its sides. The front lies in the plane. */
function solidOf(shape: Shape, depth: number, record: readonly number[]): BufferGeometry {
  const geometry = new ExtrudeGeometry(shape, {
    depth,
    bevelEnabled: false,
    curveSegments: CURVE_SEGMENTS,
    steps: 1,
  });
  const { position } = geometry.attributes as { position: BufferAttribute };
  const edge = new Float32Array(position.count);
  for (const { start, count, materialIndex } of geometry.groups) {
    edge.fill(materialIndex ?? 0, start, start + count);
  }
  const records = new Float32Array(position.count * 3);
  for (let vertex = 0; vertex < position.count; vertex++) {
    position.setZ(vertex, depth - position.getZ(vertex));
    records.set(record, vertex * 3);
  }
  geometry.deleteAttribute("normal");
  geometry.deleteAttribute("uv");
  geometry.clearGroups();
  geometry.setAttribute("glyph", new BufferAttribute(records, 3));
  geometry.setAttribute("edge", new BufferAttribute(edge, 1));
  return geometry;
}

function merged(pieces: BufferGeometry[]): BufferGeometry {
  const geometry = mergeGeometries(pieces);
  for (const piece of pieces) piece.dispose();
  return geometry;
}

// ---- The letters

/** For letters and shadows, so that both are at the same place at every moment. */
const ARRIVAL = `
/** From so far before the wall, in so many seconds. */
const float FALL = 330.0, FALLS_IN = 0.56;
/** What is left of a letter's way: quick at first, then a soft landing. */
float missing(float start) {
  return pow(1.0 - clamp((time - start) / FALLS_IN, 0.0, 1.0), 2.6);
}
/**
 * Letters straight ahead show their thickness as well, since they lean down and to the right. They stand upright again before the
 * dive, which shows more than enough of it.
 */
vec2 lean() {
  return vec2(0.38, 0.5) * (1.0 - smoothstep(3.2, 3.75, time));
}`;

function letterMaterial(time: { value: number }): ShaderMaterial {
  return new ShaderMaterial({
    side: DoubleSide,
    uniforms: {
      time,
      frontColor: { value: new Color(PALETTE.letter.front) },
      sideColor: { value: new Color(PALETTE.letter.side) },
    },
    vertexShader: `
${LIGHT}
${ARRIVAL}
${HORIZON}
attribute vec3 glyph;
attribute float edge;
varying vec3 vPlace;
varying vec3 vTurned;
varying vec3 vFacing;
varying float vStart;
varying float vSide;
varying vec4 vSeen;
varying vec4 vCorner;
void main() {
  vPlace = position;
  vStart = glyph.x;
  vSide = edge;
  // Each letter turns in like a heavy door, about its own middle.
  float angle = 1.4 * missing(glyph.x);
  vec2 hinge = vec2((glyph.y + glyph.z) * 0.5, 0.0);
  vec3 at = position;
  at.xz = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * (at.xz - hinge) + hinge;
  vTurned = at;
  vFacing = vec3(sin(angle), 0.0, -cos(angle));
  at.xy += lean() * at.z;
  at.z -= FALL * missing(glyph.x);
  gl_Position = projectionMatrix * vec4(at, 1.0);
  // Nobody sees a letter's back, but its rim would glint between the sides.
  if (edge < 0.5 && position.z > 0.5) gl_Position = vec4(0.0, 0.0, 2.0, 1.0);
  vSeen = gl_Position;
  vCorner = projectionMatrix * vec4(glyph.y, ${SIGN_TOP.toFixed(1)}, -FALL * missing(glyph.x), 1.0);
  seenBelowHorizon();
}`,
    fragmentShader: `
${LIGHT}
${NOISE}
uniform vec3 frontColor;
uniform vec3 sideColor;
varying vec3 vPlace;
varying vec3 vTurned;
varying vec3 vFacing;
varying float vStart;
varying float vSide;
varying vec4 vSeen;
varying vec4 vCorner;
varying float vBelow;

/** Pixels of the frame. */
const float UNCOVERED_A_SECOND = 2600.0;

void main() {
  // The edge of light is measured in the frame and not on the letter, so that it cuts front and sides along one clean line.
  vec2 off = (vSeen.xy / vSeen.w - vCorner.xy / vCorner.w) * vec2(${(WIDTH / 2).toFixed(1)}, ${(-HEIGHT / 2).toFixed(1)});
  float uncovered = (time - vStart) * UNCOVERED_A_SECOND - off.x - off.y;
  if (uncovered < 0.0) discard;
  float glow = exp(-uncovered / 12.0) + 0.25 * exp(-uncovered / 110.0);
  float dawn = smoothstep(3.4, 4.1, time);
  // They take only half of the shafts' contrast: they are there to be read.
  float lit = beam(vPlace.xy) * (0.5 + 0.5 * shafts(vPlace.xy));

  vec3 color;
  if (vSide < 0.5) {
    float stone = noise(vPlace.xy * 0.9) * 0.5 + noise(vPlace.xy * vec2(0.05, 0.4)) * 0.5;
    float sun = max(dot(vFacing, TO_SUN), 0.0);
    color = frontColor * (0.22 + sun * (0.42 + 1.3 * lit)) * (0.93 + 0.1 * stone);
    color += vec3(1.0, 0.985, 0.97) * pow(max(dot(vFacing, SHINE), 0.0), 40.0) * (0.06 + 0.2 * lit);
    color += frontColor * (dawn * 0.3 + passing(vPlace.xy) * 0.3);
  } else {
    vec3 normal = normalize(cross(dFdx(vTurned), dFdy(vTurned)));
    float sun = max(dot(normal, TO_SUN), 0.0);
    // Less light gets in towards the wall.
    float open = 1.0 - smoothstep(0.0, 19.0, vPlace.z) * 0.72;
    color = sideColor * open * (0.16 + 1.5 * sun + 0.1 * max(normal.y, 0.0)) * (1.0 - 0.3 * dawn);
  }
  color += vec3(1.0, 0.93, 0.88) * glow * 1.4;
  gl_FragColor = vec4(mix(color, HALL, haze(vBelow)), 1.0);
  ${WRITE}
}`,
  });
}

// ---- Their shadows

function packShadows(sprites: readonly ShadowSprite[]): { shadowMap: Texture; geometry: BufferGeometry } {
  let [penX, penY, shelf] = [2, 2, 0];
  const places = sprites.map(({ width, height }) => {
    if (penX + width + 2 > ATLAS_WIDTH) [penX, penY, shelf] = [2, penY + shelf + 4, 0];
    const place = { ax: penX, ay: penY };
    penX += width + 4;
    shelf = Math.max(shelf, height);
    return place;
  });
  const atlas = canvas(ATLAS_WIDTH, 2 ** Math.ceil(Math.log2(penY + shelf + 2)));
  const outlines = new Path2D();
  const quads = sprites.map(({ outline, width, height, start, x, y, z }, i) => {
    const { ax, ay } = places[i]!;
    outlines.addPath(outline, new DOMMatrix([1, 0, 0, 1, ax, ay]));
    const quad = new PlaneGeometry(width, height).translate(x, y, z);
    const { uv } = quad.attributes as { uv: BufferAttribute };
    for (let corner = 0; corner < uv.count; corner++) {
      uv.setXY(
        corner,
        (ax + uv.getX(corner) * width) / ATLAS_WIDTH,
        (ay + uv.getY(corner) * height) / atlas.canvas.height,
      );
    }
    quad.deleteAttribute("normal");
    quad.setAttribute("start", new BufferAttribute(new Float32Array(uv.count).fill(start), 1));
    return quad;
  });
  atlas.filter = "blur(4px)";
  atlas.fill(outlines);
  const shadowMap = new CanvasTexture(atlas.canvas);
  shadowMap.flipY = false;
  return { shadowMap, geometry: merged(quads) };
}

function shadowMaterial(time: { value: number }, shadowMap: Texture): ShaderMaterial {
  return new ShaderMaterial({
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
    uniforms: { time, shadowMap: { value: shadowMap } },
    vertexShader: `
${LIGHT}
${ARRIVAL}
${HORIZON}
attribute float start;
varying vec2 vUv;
varying float vHeight;
void main() {
  vUv = uv;
  vHeight = FALL * missing(start);
  vec3 at = position;
  // The higher a letter, the farther off its shadow.
  at.xy += lean() * at.z + vec2(0.2, 0.24) * vHeight;
  gl_Position = projectionMatrix * vec4(at, 1.0);
  seenBelowHorizon();
}`,
    fragmentShader: `
${LIGHT}
uniform sampler2D shadowMap;
varying vec2 vUv;
varying float vHeight;
varying float vBelow;
void main() {
  // The coarser copies of the picture are a blur that costs nothing.
  float shadow = texture(shadowMap, vUv, min(vHeight / 40.0, 3.0)).a;
  gl_FragColor = vec4(0.006, 0.005, 0.012, shadow * 0.92 * exp(-vHeight / 70.0) * (1.0 - haze(vBelow)));
}`,
  });
}
