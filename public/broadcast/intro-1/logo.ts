// The series' logo on the wall, as it is.

import {
  CanvasTexture,
  DoubleSide,
  type IUniform,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
  SRGBColorSpace,
} from "three";
import { isLostOnDark, lightEdge } from "../../js/common/logo-on-dark";
import { canvas } from "../intro/typography";
import { HORIZON, LIGHT } from "./light";
import { openingLogoPlacement } from "./timeline";

/** Of the longer side: the camera begins close to it. */
const TEXELS = 1024;
/** Of light, around a logo that would be lost on the dark stone, in pixels of the plane, and the room for it. */
const EDGE = 2.4;
const MARGIN = 8;

export function createLogo(image: HTMLImageElement, time: IUniform<number>): Mesh {
  const { center, size } = openingLogoPlacement(image.naturalWidth, image.naturalHeight);
  const [width, height] = size.map((side) => side + 2 * MARGIN) as [number, number];
  const texels = TEXELS / Math.max(width, height);
  const surface = canvas(Math.ceil(width * texels), Math.ceil(height * texels));
  surface.scale(texels, texels);
  if (isLostOnDark(image)) surface.filter = lightEdge(`${EDGE * texels}px`);
  surface.drawImage(image, MARGIN, MARGIN, ...size);
  const map = Object.assign(new CanvasTexture(surface.canvas), { colorSpace: SRGBColorSpace, anisotropy: 8 });
  const logo = new Mesh(
    new PlaneGeometry(width, height),
    new ShaderMaterial({
      transparent: true,
      depthWrite: false,
      side: DoubleSide,
      forceSinglePass: true,
      uniforms: { time, map: { value: map } },
      vertexShader: `
${HORIZON}
varying vec2 vSpot;
void main() {
  vSpot = uv;
  gl_Position = projectionMatrix * modelMatrix * vec4(position, 1.0);
  seenBelowHorizon();
}`,
      // In the end it goes under in the same light as everything else.
      fragmentShader: `
${LIGHT}
uniform sampler2D map;
varying vec2 vSpot;
varying float vBelow;
void main() {
  vec4 logo = texture(map, vSpot);
  gl_FragColor = vec4(mix(logo.rgb, HALL, haze(vBelow)), logo.a);
  #include <colorspace_fragment>
}`,
    }),
  );
  logo.position.set(...center, 0);
  // The plane's y leads down.
  logo.rotation.x = Math.PI;
  logo.frustumCulled = false;
  return logo;
}
