// What the circuit does to the ground around it: the light that its colours throw on the grass, and the shadow of its glass. Without
// them it would lie on the venue like a sticker.

import { CanvasTexture, LinearFilter, type Mesh, Vector2, Vector4 } from "three";
import type { CircuitData } from "../intro/circuit-content";
import type { IntroTrack } from "../intro/model";
import type { PlaneBounds, PlanePoint } from "../intro/track-layout";
import { canvas, type Surface } from "../intro/typography";
import { planeProjection, WALL_HEIGHT } from "./geometry";
import { makeQuad, overlay } from "./plaques";
import { drawingLight, sectorColour } from "./ribbon";
import type { SceneUniforms } from "./scene-uniforms";

/** Around the circuit, in units of the plane. */
const MARGIN = 90;
const WIDTH = 1280;
/** How far a shadow falls for each unit of height: the venue's painted shadows do the same. */
const SUN = [0.76, 0.65] as const;
const GLOW_REACH = 30;

export function createGlow(
  { points, arc }: CircuitData,
  uniforms: SceneUniforms,
  { sectors }: Pick<IntroTrack, "sectors">,
): Mesh {
  const [left, top, right, bottom] = boundsOf(points);
  const bounds = new Vector4(left, top, right - left, bottom - top);
  const map = new CanvasTexture(paintGround(points, arc, [left, top, right, bottom]));
  Object.assign(map, { minFilter: LinearFilter, generateMipmaps: false });
  const own = {
    map: { value: map },
    bounds: { value: bounds },
    sectorEnds: { value: new Vector2(sectors[1], sectors[2]) },
  };
  return overlay(makeQuad(), { ...uniforms, ...own }, VERTEX, FRAGMENT, 4);
}

function boundsOf(points: readonly PlanePoint[]): PlaneBounds {
  const [across, down] = [0, 1].map((axis) => points.map((point) => point[axis]!)) as [number[], number[]];
  const fall = WALL_HEIGHT * SUN[0];
  return [
    Math.min(...across) - MARGIN,
    Math.min(...down) - MARGIN,
    Math.max(...across) + MARGIN + fall,
    Math.max(...down) + MARGIN + fall,
  ];
}

/** Red: the wall's shadow. Green: how near the road is. Blue: which part of the lap this place belongs to. */
function paintGround(
  points: readonly PlanePoint[],
  arc: readonly number[],
  [left, top, right, bottom]: PlaneBounds,
): HTMLCanvasElement {
  const scale = WIDTH / (right - left);
  const height = Math.round((bottom - top) * scale);
  const layer = () => {
    const surface = canvas(WIDTH, height);
    Object.assign(surface, { lineJoin: "round", lineCap: "round" });
    surface.setTransform(scale, 0, 0, scale, -left * scale, -top * scale);
    return surface;
  };
  const next = (i: number) => points[(i + 1) % points.length]!;

  const shadow = layer();
  shadow.fillStyle = "#f00";
  const [fallX, fallY] = SUN.map((each) => each * WALL_HEIGHT) as [number, number];
  for (const [i, [x, y]] of points.entries()) {
    const [nextX, nextY] = next(i);
    shadow.beginPath();
    shadow.moveTo(x, y);
    shadow.lineTo(nextX, nextY);
    shadow.lineTo(nextX + fallX, nextY + fallY);
    shadow.lineTo(x + fallX, y + fallY);
    shadow.closePath();
    shadow.fill();
    // Along the sun's own direction a piece has no area.
    line(shadow, [x, y], [x + fallX, y + fallY], 3, "#f00");
  }

  const near = layer();
  const lap = layer();
  for (const [i, point] of points.entries()) {
    line(near, point, next(i), GLOW_REACH, "#0f0");
    line(lap, point, next(i), 4 * GLOW_REACH, `rgb(0, 0, ${Math.round(arc[i]! * 255)})`);
  }
  // Once more, since round ends reach back over the piece before, and where roads lie side by side each keeps the ground beside it.
  lap.lineCap = "butt";
  for (const reach of [4, 1.4]) {
    for (const [i, point] of points.entries()) {
      line(lap, point, next(i), reach * GLOW_REACH, `rgb(0, 0, ${Math.round(arc[i]! * 255)})`);
    }
  }

  const ground = canvas(WIDTH, height);
  ground.fillStyle = "#000";
  ground.fillRect(0, 0, WIDTH, height);
  ground.globalCompositeOperation = "lighter";
  ground.drawImage(lap.canvas, 0, 0);
  ground.filter = `blur(${(2.5 * scale).toFixed(1)}px)`;
  ground.drawImage(shadow.canvas, 0, 0);
  ground.filter = `blur(${(9 * scale).toFixed(1)}px)`;
  ground.drawImage(near.canvas, 0, 0);
  return ground.canvas;
}

function line(surface: Surface, from: PlanePoint, to: PlanePoint, width: number, colour: string): void {
  surface.beginPath();
  surface.moveTo(...from);
  surface.lineTo(...to);
  surface.lineWidth = width;
  surface.strokeStyle = colour;
  surface.stroke();
}

const VERTEX = `
${planeProjection}
uniform vec4 bounds;
varying vec2 vUv;
void main() {
  vUv = uv;
  gl_Position = placeOnPlane(bounds.xy + uv * bounds.zw, 0.0);
}`;
const FRAGMENT = `
uniform sampler2D map;
uniform vec2 sectorEnds;
uniform float time;
uniform float draw;
uniform float sectors;
uniform float lift;
varying vec2 vUv;
${sectorColour}
${drawingLight}
void main() {
  vec3 ground = texture2D(map, vec2(vUv.x, 1.0 - vUv.y)).rgb;
  float drawn = 1.0 - smoothstep(draw - 0.01, draw + 0.01, ground.b);
  vec4 sector = sectorHere(ground.b);
  float near = ground.g * drawn;
  float lit = litRoad(min(ground.b, draw));
  vec3 colour = mix(vec3(1.0), sector.rgb, sector.a);
  float light = max(0.5 * near * sector.a, 0.7 * lit * smoothstep(0.0, 0.75, near));
  // Glass also passes the sun on, most of it along its foot.
  light = max(light, 0.3 * lift * ground.g);
  float dark = mix(0.4 * near * (1.0 - sector.a) * (1.0 - lit), 0.36 * ground.r * (1.0 - 0.6 * ground.g), lift);
  float cover = light + dark;
  gl_FragColor = vec4(mix(vec3(0.05, 0.07, 0.1), colour, light / max(0.001, cover)), cover);
}`;
