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
import { canvas } from "../intro/typography";
import { HORIZON, LIGHT, NOISE, WRITE } from "./light";
import { openingLogoPlacement } from "./timeline";

/** Room for the shadow, in pixels of the plane. */
const MARGIN = 44;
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

void main() {
  // The picture's rows run up, the wall's run down.
  vec2 unit = vec2(1.0, -1.0) / size;
  // The body leads down to the right as with the letters, and in the dive towards the viewer.
  vec2 depth = mix(vec2(3.6, 4.6), vec2(0.0, 15.0), smoothstep(3.3, 4.0, time));
  vec4 logo = texture(map, vSpot, -0.5);
  float body = 0.0;
  float deep = 0.0;
  for (int layer = 8; layer >= 1; layer--) {
    float way = float(layer) / 8.0;
    float here = texture(map, vSpot - depth * way * unit).a;
    body = max(body, here);
    deep = mix(deep, way, here);
  }
  float shadow = 0.0;
  float shake = random(gl_FragCoord.xy);
  for (int layer = 0; layer < 7; layer++) {
    float far = float(layer) + shake;
    vec2 from = vSpot - (depth + vec2(4.0, 4.4) * far) * unit;
    shadow = max(shadow, texture(map, from, 2.0 + 0.4 * far).a * (1.0 - far / 8.0));
  }

  // Its front bends away at the edges, like those of the letters.
  vec2 slope = vec2(
    texture(map, vSpot + vec2(0.7, 0.0) * unit, 0.6).a - texture(map, vSpot - vec2(0.7, 0.0) * unit, 0.6).a,
    texture(map, vSpot + vec2(0.0, 0.7) * unit, 0.6).a - texture(map, vSpot - vec2(0.0, 0.7) * unit, 0.6).a
  );
  vec3 normal = normalize(vec3(-slope * 1.6, -1.0));
  float sun = max(dot(normal, TO_SUN), 0.0);
  float lit = beam(vPlace) * (0.5 + 0.5 * shafts(vPlace));
  vec3 front = logo.rgb * (0.26 + sun * (0.28 + 1.25 * lit)) * (0.92 + 0.12 * noise(vPlace * 1.7));
  front += pow(max(dot(normal, SHINE), 0.0), 40.0) * (0.08 + 0.25 * lit);
  // The film begins with a light that runs over it.
  float band = (vPlace.x + vPlace.y - mix(560.0, 1500.0, time / 0.8)) / 60.0;
  front *= 1.0 + 0.45 * exp(-band * band);
  vec3 side = vec3(0.13, 0.122, 0.16) * (1.0 - 0.8 * deep) * (0.25 + 0.6 * lit);
  vec3 color = mix(mix(side, front, logo.a), HALL, haze(vBelow));

  float solid = max(logo.a, body);
  float all = solid + (1.0 - solid) * shadow * 0.85;
  gl_FragColor = vec4(color * solid / max(all, 1e-4), all);
  ${WRITE}
}`;
