// The ground as the camera sees it: the painted venue, the country that goes on beyond the picture's edge, and the sky.

import type { Mesh, PlaneGeometry, ShaderMaterial, WebGLRenderer } from "three";
import { inSlices } from "../../js/scene/slices";
import { type GroundPicture, groundColour, groundPicture } from "../intro/ground-picture";
import { MAP_BOUNDS } from "../intro/track-layout";
import { canvas, loadImage } from "../intro/typography";
import { planeLight } from "./daylight";
import { screenMesh } from "./geometry";
import type { SceneUniforms } from "./scene-uniforms";
import { HEIGHT, WIDTH } from "./timeline";

const [LEFT, TOP, RIGHT, BOTTOM] = MAP_BOUNDS.map((edge) => edge.toFixed(1));

export function createGround(
  uniforms: SceneUniforms,
  { texture, colours }: GroundPicture,
): Mesh<PlaneGeometry, ShaderMaterial> {
  return screenMesh(GROUND, { ...uniforms, map: { value: texture }, colours: { value: colours } });
}

/** Of the venue that was made by hand. workshop/intro/prepared-venue.ts draws it. */
export async function preparedGround({ capabilities }: WebGLRenderer): Promise<GroundPicture> {
  const ground = await loadImage("/broadcast/intro-3/assets/monza-ground.webp");
  const surface = canvas(ground.naturalWidth, ground.naturalHeight);
  surface.drawImage(ground, 0, 0);
  return inSlices(groundPicture(surface, Math.min(8, capabilities.getMaxAnisotropy())));
}

const GROUND = `
${planeLight}
${groundColour}
uniform mat3 screenToWorld;
const float STRIP = 440.0;

/** Back and forth between the two edges. */
float folded(float at, float from, float to) {
  float size = to - from;
  return from + size - abs(mod(at - from, 2.0 * size) - size);
}

/** Beyond the picture the country at its edge goes on. It is sheared, or it would be seen to be mirrored. */
vec2 onPicture(vec2 place) {
  float west = ${LEFT} - place.x;
  float east = place.x - ${RIGHT};
  float north = ${TOP} - place.y;
  float south = place.y - ${BOTTOM};
  vec2 at = place + vec2(0.8 * max(0.0, max(north, south)), -0.6 * max(0.0, max(west, east)));
  if (west > 0.0) at.x = folded(place.x, ${LEFT}, ${LEFT} + STRIP);
  else if (east > 0.0) at.x = folded(place.x, ${RIGHT} - STRIP, ${RIGHT});
  else at.x = folded(at.x, ${LEFT}, ${RIGHT});
  if (north > 0.0) at.y = folded(place.y, ${TOP}, ${TOP} + STRIP);
  else if (south > 0.0) at.y = folded(place.y, ${BOTTOM} - STRIP, ${BOTTOM});
  else at.y = folded(at.y, ${TOP}, ${BOTTOM});
  return at;
}

void main() {
  vec2 pixel = vec2(vUv.x * ${WIDTH.toFixed(1)}, (1.0 - vUv.y) * ${HEIGHT.toFixed(1)});
  vec3 seen = screenToWorld * vec3(pixel, 1.0);
  vec2 place = seen.xy / max(seen.z, 0.0001);
  vec2 size = vec2(${RIGHT} - ${LEFT}, ${BOTTOM} - ${TOP});
  vec2 at = (onPicture(place) - vec2(${LEFT}, ${TOP})) / size;
  vec3 colour = groundColour(at, dFdx(place) / size, dFdy(place) / size);
  colour = inHaze(colour, place);
  // Above the horizon nothing answers.
  colour = mix(HAZE, colour, smoothstep(0.0, 0.04, seen.z));
  gl_FragColor = vec4(colour, 1.0);
}`;
