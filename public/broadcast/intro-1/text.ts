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
  RedFormat,
  ShaderMaterial,
  type Shape,
  type Texture,
  Vector4,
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
  relief: Relief;
  update(t: number): void;
}

/** The whole sign as a picture, in which letters are white. Where the grey changes, their fronts bend away. */
export interface Relief {
  map: Texture;
  /** The part of the plane that it covers: left, top, width and height. */
  area: Vector4;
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

/** `lamps` shine on the letters that stand near them. */
export function* createTextBatch(
  definitions: readonly OpeningDefinition[],
  lamps: Vector4,
): Steps<TextBatch> {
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
  const relief = yield* paintRelief(definitions);
  yield;
  const letters = new Mesh(merged(solids), letterMaterial(time, lamps, relief));
  yield;
  const { shadowMap, geometry } = packShadows(sprites);
  const shadows = new Mesh(geometry, shadowMaterial(time, shadowMap));
  const group = new Group().add(letters, shadows);
  for (const mesh of [letters, shadows]) mesh.frustumCulled = false;
  const first = Math.min(...sprites.map(({ start }) => start));

  return {
    group,
    shadowMap,
    relief,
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

// ---- The letters' fronts

/** Its coarser copies, which are the sign's shadow on the wall, need room. */
const RELIEF_MARGIN = 32;
const RELIEF_SCALE = 2;
const BLUR_REACH = 8;
const MOST_TEXELS = 2048;

function* paintRelief(definitions: readonly OpeningDefinition[]): Steps<Relief> {
  const edges = definitions.map(([, [x, y, width, height]]) => [x, y, x + width, y + height] as const);
  const left = Math.min(...edges.map((edge) => edge[0])) - RELIEF_MARGIN;
  const top = Math.min(...edges.map((edge) => edge[1])) - RELIEF_MARGIN;
  const width = Math.max(...edges.map((edge) => edge[2])) + RELIEF_MARGIN - left;
  const height = Math.max(...edges.map((edge) => edge[3])) + RELIEF_MARGIN - top;
  const scale = Math.min(RELIEF_SCALE, MOST_TEXELS / width);
  const surface = canvas(Math.ceil(width * scale), Math.ceil(height * scale));
  surface.fillRect(0, 0, surface.canvas.width, surface.canvas.height);
  for (const [layout, [x, y, lineWidth, lineHeight]] of definitions) {
    yield;
    const [lineLeft, lineBottom, lineRight, lineTop] = layout.bounds;
    const scaleX = (lineWidth / (lineRight - lineLeft)) * scale;
    const scaleY = (lineHeight / (lineTop - lineBottom)) * scale;
    const line = new Path2D();
    for (const glyph of layout.glyphs) {
      const penX = (x - left) * scale + (glyph.x - lineLeft) * scaleX;
      const penY = (y - top) * scale + lineTop * scaleY;
      line.addPath(new Path2D(glyph.path), new DOMMatrix([scaleX, 0, 0, -scaleY, penX, penY]));
    }
    // Thin letters have no room for a wide edge, nor for a steep one.
    const strength = Math.min(1, 0.25 + lineHeight / 90);
    surface.fillStyle = `rgb(255 255 255 / ${strength})`;
    surface.filter = `blur(${(scale * lineHeight) / 62}px)`;
    // A blur takes as long as what it may reach is large. So all letters go at once, and no farther than their line.
    surface.save();
    surface.beginPath();
    surface.rect(0, (y - top - BLUR_REACH) * scale, width * scale, (lineHeight + 2 * BLUR_REACH) * scale);
    surface.clip();
    surface.fill(line);
    surface.restore();
  }
  const map = new CanvasTexture(surface.canvas);
  Object.assign(map, { format: RedFormat, flipY: false });
  return { map, area: new Vector4(left, top, surface.canvas.width / scale, surface.canvas.height / scale) };
}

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

function letterMaterial(time: { value: number }, lamps: Vector4, { map, area }: Relief): ShaderMaterial {
  return new ShaderMaterial({
    side: DoubleSide,
    uniforms: {
      time,
      lamps: { value: lamps },
      frontColor: { value: new Color(PALETTE.letter.front) },
      sideColor: { value: new Color(PALETTE.letter.side) },
      reliefMap: { value: map },
      reliefArea: { value: area },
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
uniform sampler2D reliefMap;
uniform vec4 reliefArea;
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

float reliefAt(vec2 place) {
  return texture(reliefMap, (place - reliefArea.xy) / reliefArea.zw).r;
}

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
    vec2 slope = vec2(
      reliefAt(vPlace.xy + vec2(0.5, 0.0)) - reliefAt(vPlace.xy - vec2(0.5, 0.0)),
      reliefAt(vPlace.xy + vec2(0.0, 0.5)) - reliefAt(vPlace.xy - vec2(0.0, 0.5))
    );
    float stone = noise(vPlace.xy * 0.9) * 0.5 + noise(vPlace.xy * vec2(0.05, 0.4)) * 0.5;
    vec3 normal = normalize(vFacing - vec3(slope * 3.2, 0.0));
    float sun = max(dot(normal, TO_SUN), 0.0);
    color = frontColor * (0.22 + sun * (0.42 + 1.3 * lit)) * (0.93 + 0.1 * stone);
    color += vec3(1.0, 0.985, 0.97) * pow(max(dot(normal, SHINE), 0.0), 40.0) * (0.06 + 0.2 * lit);
    color += frontColor * (dawn * 0.3 + passing(vPlace.xy) * 0.3);
  } else {
    vec3 normal = normalize(cross(dFdx(vTurned), dFdy(vTurned)));
    float sun = max(dot(normal, TO_SUN), 0.0);
    // Less light gets in towards the wall.
    float open = 1.0 - smoothstep(0.0, 19.0, vPlace.z) * 0.72;
    color = sideColor * open * (0.16 + 1.5 * sun + 0.1 * max(normal.y, 0.0)) * (1.0 - 0.3 * dawn);
    color += redLight(vPlace, normal) * open;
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
