// The circuit itself: a dark road with a bright rim, in its sectors' colours, and as a wall of frosted glass.

import { DoubleSide, type IUniform, Mesh, ShaderMaterial, Vector2 } from "three";
import type { CircuitData } from "../intro/circuit-content";
import type { IntroTrack } from "../intro/model";
import { glslColour, PALETTE } from "../intro/palette";
import { SHADOW } from "../intro/terrain-brushes";
import { ORDER } from "./draw-order";
import { frostedWall } from "./frosted-glass";
import { circuitGeometry, projectedVertex } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";

const MOST_ZONES = 8;

export function createRibbon(
  { points, arc }: CircuitData,
  uniforms: SceneUniforms,
  glass: Record<string, IUniform>,
  { sectors, zones }: Pick<IntroTrack, "sectors" | "zones">,
): Mesh {
  const slots = Array.from({ length: MOST_ZONES }, (_, i) => zones[i] ?? { start: 0, end: 0 });
  const material = new ShaderMaterial({
    uniforms: {
      ...uniforms,
      ...glass,
      sectorEnds: { value: new Vector2(sectors[1], sectors[2]) },
      zoneCount: { value: zones.length },
      zones: { value: slots.map(({ start, end }) => new Vector2(start, end)) },
    },
    vertexShader: projectedVertex,
    fragmentShader: RIBBON,
    side: DoubleSide,
    transparent: true,
  });
  const ribbon = new Mesh(circuitGeometry(points, arc), material);
  ribbon.frustumCulled = false;
  ribbon.renderOrder = ORDER.circuit;
  return ribbon;
}

const [FIRST, SECOND, THIRD] = PALETTE.sectors.map(glslColour);

/** Each sector fills from its beginning, and they all go out together. */
const sectorColour = `
vec4 sectorHere(float lap) {
  int sector = lap < sectorEnds.x ? 0 : lap < sectorEnds.y ? 1 : 2;
  float begin = sector == 0 ? 0.0 : sector == 1 ? sectorEnds.x : sectorEnds.y;
  float end = sector == 0 ? sectorEnds.x : sector == 1 ? sectorEnds.y : 1.0;
  float along = (lap - begin) / (end - begin);
  float filled = time < 5.0 ? smoothstep(along - 0.06, along, sectors * 1.06) * step(0.001, sectors) : sectors;
  return vec4(sector == 0 ? ${FIRST} : sector == 1 ? ${SECOND} : ${THIRD}, filled);
}`;

/**
 * The light that draws the lap runs ahead of it, and what it has drawn cools down behind it. When the glass is gone, its light stays,
 * and the circuit can be seen up to the horizon.
 */
const drawingLight = `
float litRoad(float lap) {
  float behind = max(0.0, draw - lap);
  float cooling = 1.0 - smoothstep(2.7, 3.25, time);
  float fresh = max(1.0 - smoothstep(0.0, 0.05, behind), 0.8 * exp(-behind * 9.0)) * cooling * step(lap, draw);
  // One fast lap, while the sectors are looked at.
  float since = (time - 4.0) / 3.5 - lap;
  float car = step(0.0, since) * exp(-since * 24.0) * (1.0 - smoothstep(7.4, 7.7, time));
  return max(max(fresh, car), 0.9 * smoothstep(20.1, 20.6, time));
}`;

const RIBBON = `
${frostedWall}
uniform float time;
uniform float draw;
uniform float sectors;
uniform float aero;
uniform float lift;
uniform vec2 sectorEnds;
uniform int zoneCount;
uniform vec2 zones[${MOST_ZONES}];
varying float vLap;
varying float vSide;
varying float vHeight;
varying vec2 vOutwards;
${sectorColour}
${drawingLight}

bool isInZone() {
  for (int i = 0; i < ${MOST_ZONES}; i++) {
    if (i >= zoneCount) return false;
    vec2 zone = zones[i];
    if (zone.x < zone.y ? vLap >= zone.x && vLap < zone.y : vLap >= zone.x || vLap < zone.y) return true;
  }
  return false;
}

vec3 road() {
  float side = abs(vSide);
  float soft = fwidth(vSide);
  vec3 asphalt = mix(vec3(0.14, 0.14, 0.17), vec3(0.08, 0.08, 0.105), smoothstep(0.0, 0.8, side));
  vec4 sector = sectorHere(vLap);
  vec3 colour = mix(asphalt, sector.rgb * mix(1.0, 0.82, side), sector.a);
  if (aero > 0.0 && isInZone()) colour = mix(colour, ${glslColour(PALETTE.zone)}, aero);
  float rim = smoothstep(0.66 - soft, 0.66 + soft, side);
  colour = mix(colour, vec3(0.95, 0.96, 0.97), rim);
  return mix(colour, vec3(1.0), litRoad(vLap));
}

vec3 glass() {
  float lit = dot(vOutwards, normalize(vec2(${-SHADOW.x}, ${-SHADOW.y})));
  // Clear at its foot, milky towards its edge, and always brighter than what is behind it.
  vec3 wall = 1.12 * throughGlass(vOutwards * vec2(16.0, 9.0)) + vec3(0.05, 0.07, 0.09);
  wall = mix(wall, vec3(0.78, 0.9, 1.0), 0.34 + 0.3 * vHeight * vHeight + 0.14 * lit);
  // Slanted light slides over it as the camera goes around.
  float slant = fract(vLap * 13.0 - 0.16 * vHeight - 0.09 * time);
  float sheen = smoothstep(0.0, 0.05, slant) - smoothstep(0.19, 0.24, slant);
  sheen += 0.6 * (smoothstep(0.27, 0.29, slant) - smoothstep(0.32, 0.34, slant));
  wall += 0.13 * sheen * (0.4 + 0.6 * vHeight);
  wall = mix(wall, vec3(1.0), 0.85 * smoothstep(0.94, 0.97, vHeight) + 0.35 * (1.0 - smoothstep(0.0, 0.05, vHeight)));
  // Its upper edge is cut: two bright lines with the glass between them.
  float edge = smoothstep(0.3, 0.75, abs(vSide));
  vec3 top = mix(vec3(0.86, 0.92, 0.95), vec3(1.0), edge);
  return mix(wall, top, step(0.999, vHeight));
}

void main() {
  if (vLap > draw) discard;
  gl_FragColor = vec4(mix(road(), glass(), smoothstep(0.0, 0.35, lift)), 1.0);
}`;
