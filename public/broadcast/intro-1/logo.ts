// The series' logo as a part of the wall: worn by its grain and lit by its light, with a body and a shadow.

import {
  CanvasTexture,
  DoubleSide,
  type IUniform,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
  SRGBColorSpace,
  Vector2,
} from "three";
import { isLostOnDark, lightEdge } from "../../js/common/logo-on-dark";
import { cutToInk } from "../intro/logo-picture";
import { NOISE } from "../intro/noise";
import { canvas } from "../intro/typography";
import { HORIZON, LIGHT, WRITE } from "./light";
import { openingLogoPlacement } from "./timeline";

// In pixels of the plane.

/** Room for the shadow. */
const MARGIN = 44;
/** Of light, around a logo that would be lost on the dark stone. */
const EDGE = 2.4;

export function createLogo(image: HTMLImageElement, time: IUniform<number>): Mesh {
  const ink = cutToInk(image);
  const { center, size } = openingLogoPlacement(ink.canvas.width, ink.canvas.height);
  const texels = ink.canvas.width / size[0];
  const margin = Math.ceil(MARGIN * texels);
  const surface = canvas(ink.canvas.width + 2 * margin, ink.canvas.height + 2 * margin);
  if (isLostOnDark(ink.canvas)) surface.filter = lightEdge(`${EDGE * texels}px`);
  surface.drawImage(ink.canvas, margin, margin);
  const extent = new Vector2(surface.canvas.width, surface.canvas.height).divideScalar(texels);
  const map = new CanvasTexture(surface.canvas);
  Object.assign(map, { colorSpace: SRGBColorSpace, anisotropy: 8 });
  const logo = new Mesh(
    new PlaneGeometry(extent.x, extent.y),
    new ShaderMaterial({
      transparent: true,
      depthWrite: false,
      side: DoubleSide,
      forceSinglePass: true,
      uniforms: { time, map: { value: map }, size: { value: extent } },
      vertexShader: VERTICES,
      fragmentShader: FACE,
    }),
  );
  logo.position.set(...center, 0);
  // The plane's y leads down.
  logo.rotation.x = Math.PI;
  logo.frustumCulled = false;
  return logo;
}

const VERTICES = `
${HORIZON}
varying vec2 vSpot;
varying vec2 vPlace;
void main() {
  vSpot = uv;
  vec4 at = modelMatrix * vec4(position, 1.0);
  vPlace = at.xy;
  gl_Position = projectionMatrix * at;
  seenBelowHorizon();
}`;

const FACE = `
${LIGHT}
${NOISE}
uniform sampler2D map;
uniform vec2 size;
varying vec2 vSpot;
varying vec2 vPlace;
varying float vBelow;

/** Where its back is seen: down to the right as with the letters, and in the dive towards the viewer. */
const vec2 BACK = vec2(3.6, 4.6);
const vec2 BACK_IN_DIVE = vec2(0.0, 15.0);
/** The picture is drawn so often between front and back. */
const int LAYERS = 8;
/** The shadow is a row of pictures, each further off, softer and fainter than the one before. */
const int SHADOWS = 7;
const vec2 SHADOW_STEP = vec2(4.0, 4.4);
const float SHADOW_STRENGTH = 0.85;
/** How wide the front's edge is that bends away, and how far it does. */
const float BEVEL = 0.7;
const float BEND = 1.6;
/** How bright the front is in the shade, and what the sun and its beam add. */
const float IN_SHADE = 0.26;
const float IN_SUN = 0.28;
const float IN_BEAM = 1.25;
const vec3 SIDE_COLOUR = vec3(0.13, 0.122, 0.16);
/** Light runs over the logo at the beginning: from where to where along the slant, how wide, and for how many seconds. */
const vec2 GLINT_WAY = vec2(560.0, 1500.0);
const float GLINT_WIDTH = 60.0;
const float GLINT_S = 0.8;

float inkAt(vec2 spot) {
  return texture(map, spot, 0.6).a;
}

void main() {
  // The picture's rows run up, the wall's run down.
  vec2 unit = vec2(1.0, -1.0) / size;
  vec2 depth = mix(BACK, BACK_IN_DIVE, smoothstep(3.3, 4.0, time));
  vec4 logo = texture(map, vSpot, -0.5);
  float body = 0.0;
  float deep = 0.0;
  for (int layer = LAYERS; layer >= 1; layer--) {
    float way = float(layer) / float(LAYERS);
    float here = texture(map, vSpot - depth * way * unit).a;
    body = max(body, here);
    deep = mix(deep, way, here);
  }
  float shadow = 0.0;
  float shake = random(gl_FragCoord.xy);
  for (int i = 0; i < SHADOWS; i++) {
    float far = float(i) + shake;
    vec2 from = vSpot - (depth + SHADOW_STEP * far) * unit;
    shadow = max(shadow, texture(map, from, 2.0 + 0.4 * far).a * (1.0 - far / float(SHADOWS + 1)));
  }

  // Its front bends away at the edges, like those of the letters.
  vec2 right = vec2(BEVEL, 0.0) * unit;
  vec2 down = vec2(0.0, BEVEL) * unit;
  vec2 slope = vec2(inkAt(vSpot + right) - inkAt(vSpot - right), inkAt(vSpot + down) - inkAt(vSpot - down));
  vec3 normal = normalize(vec3(-slope * BEND, -1.0));
  float sun = max(dot(normal, TO_SUN), 0.0);
  float lit = beam(vPlace) * (0.5 + 0.5 * shafts(vPlace));
  vec3 front = logo.rgb * (IN_SHADE + sun * (IN_SUN + IN_BEAM * lit));
  // The stone's grain.
  front *= 0.92 + 0.12 * noise(vPlace * 1.7);
  front += pow(max(dot(normal, SHINE), 0.0), 40.0) * (0.08 + 0.25 * lit);
  float band = (vPlace.x + vPlace.y - mix(GLINT_WAY.x, GLINT_WAY.y, time / GLINT_S)) / GLINT_WIDTH;
  front *= 1.0 + 0.45 * exp(-band * band);
  vec3 side = SIDE_COLOUR * (1.0 - 0.8 * deep) * (0.25 + 0.6 * lit);
  vec3 color = mix(mix(side, front, logo.a), HALL, haze(vBelow));

  float solid = max(logo.a, body);
  float all = solid + (1.0 - solid) * shadow * SHADOW_STRENGTH;
  gl_FragColor = vec4(color * solid / max(all, 1e-4), all);
  ${WRITE}
}`;
