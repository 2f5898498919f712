// The whole picture behind boards and lettering: one ray for each pixel meets the globe, else the hall's floor, else its wall. They
// share one eye, so shadows and reflections lie where they must. Lengths are in globe radii.

import { WALL_PICTURE } from "./environment";
import { HEIGHT, WIDTH } from "./timeline";

/** Lays pixels of the film's frame onto the drawing surface. */
export const frameVertex = `
vec4 onScreen(vec2 pixel) {
  return vec4(pixel.x * ${(2 / WIDTH).toFixed(8)} - 1.0, 1.0 - pixel.y * ${(2 / HEIGHT).toFixed(8)}, 0.0, 1.0);
}`;

/** Where a place on the globe is in the frame; the third number is how near to the viewer. */
export const globeProjection = `
uniform vec2 center, radius;
uniform mat3 orientation;
uniform float perspective, time;
${frameVertex}
vec3 inFrame(vec3 place) {
  vec3 turned = orientation * place;
  float scale = sqrt(1.0 - perspective * perspective) / (1.0 - perspective * turned.z);
  return vec3(center + vec2(turned.x, -turned.y) * radius * scale, turned.z);
}`;

export const fullFrameVertex = `
varying vec2 vPixel;
void main() {
  vPixel = vec2(uv.x * ${WIDTH.toFixed(1)}, (1.0 - uv.y) * ${HEIGHT.toFixed(1)});
  gl_Position = vec4(position.xy, 0.0, 1.0);
}`;

/** The wall's distance from the globe's middle. */
const WALL = 8;
/** Radians by which the eye looks down into the hall, or the floor would be a line. */
const TILT = 0.115;

/** Wall and floor for any ray. The boards use it too: dark glass is only glass when it shows the hall. */
export const hall = `
uniform float time, roomYaw, roomSpeed;
uniform sampler2D wallMap, floorMap;

const float PI = 3.14159265, TAU = 6.2831853;
const float FLOOR = -1.32, WALL = ${WALL.toFixed(1)};
// Lettering runs around the floor, and ends with a joint.
const float LETTERED = 3.68;
const vec3 HAZE = vec3(0.871);
const vec3 SUN = vec3(-0.655, 0.500, 0.566);

vec3 intoRoom(vec3 v) {
  float c = ${Math.cos(TILT).toFixed(6)}, s = ${Math.sin(TILT).toFixed(6)};
  return vec3(v.x, c * v.y + s * v.z, c * v.z - s * v.y);
}

// Each reading takes in what passes while the shutter is open, which the graphics card does as for a slanted surface.
float wallInk(vec2 uv, float soft) {
  float size = exp2(soft);
  vec2 passing = vec2(max(size / ${WALL_PICTURE.width.toFixed(1)}, abs(roomSpeed) * 0.010), 0.0);
  return 1.0 - smoothstep(0.04, 0.66, textureGrad(wallMap, uv, passing, vec2(0.0, size / ${WALL_PICTURE.height.toFixed(1)})).r);
}

// Soft picks a coarser copy of the lettering: the lens holds the globe, not the wall.
vec3 wallColour(vec3 at, float soft) {
  float height = at.y - FLOOR;
  // The lower of the two bands of lettering stands just above the floor.
  float around = atan(at.x, -at.z) / TAU - roomYaw + 0.155;
  float row = 720.0 - (height - 0.34) * ${(WALL_PICTURE.width / (2 * Math.PI * WALL)).toFixed(4)};
  vec2 uv = vec2(around, 1.0 - row / ${WALL_PICTURE.height.toFixed(1)});
  float ink = wallInk(uv, soft);
  // The letters stand off the wall, and their shadow falls to the lower right.
  float shadow = wallInk(uv + vec2(-0.0012, 0.0045), soft + 2.0);

  vec3 plaster = mix(vec3(0.36, 0.385, 0.455), vec3(0.66, 0.685, 0.735), exp(-height * 0.30));
  // Daylight falls in through slits in the roof, at the slant of the whole family.
  float along = around * TAU * WALL + height;
  float beat = abs(fract(along / TAU) - 0.5) * TAU;
  float beam = smoothstep(1.25, 0.85, beat) + 0.8 * smoothstep(0.12, 0.0, abs(beat - 1.75) - 0.16);
  plaster += vec3(0.40, 0.355, 0.285) * beam * smoothstep(0.0, 1.4, height);
  float panel = abs(fract(around * 32.0) - 0.5);
  plaster *= 1.0 - 0.20 * smoothstep(0.488, 0.5, panel);
  plaster *= 1.0 - 0.30 * shadow * (1.0 - ink);

  vec3 letters = vec3(0.024, 0.027, 0.050) + vec3(0.05, 0.05, 0.055) * (beam + exp(-height * 0.8));
  vec3 colour = mix(plaster, letters, ink) + 0.08 * max(ink - shadow, 0.0);
  colour = mix(colour, HAZE, 0.10);
  // A line of light along the foot of the wall, and the dark joint beneath it.
  float line = (height - 0.13) / 0.035;
  colour += 0.9 * exp(-line * line) + 0.22 * exp(-height * 3.2);
  return colour * mix(0.35, 1.0, smoothstep(0.02, 0.07, height));
}

float alongToWall(vec3 from, vec3 ray) {
  float a = dot(ray.xz, ray.xz), b = dot(from.xz, ray.xz), c = dot(from.xz, from.xz) - WALL * WALL;
  return (-b + sqrt(max(b * b - a * c, 0.0))) / a;
}

vec3 hallColour(vec3 from, vec3 ray, float soft) {
  vec3 wall = from + ray * alongToWall(from, ray);
  if (wall.y > FLOOR) return wallColour(wall, soft);

  vec3 at = from + ray * ((FLOOR - from.y) / ray.y);
  float away = length(at.xz);
  float turn = roomYaw * TAU;
  vec2 disc = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * vec2(at.x, -at.z) / 7.4 + 0.5;
  vec3 stone = vec3(0.27, 0.28, 0.315);
  if (away < LETTERED) stone *= mix(vec3(0.25), vec3(1.0), textureLod(floorMap, disc, away * 0.25).r);
  stone *= 1.0 - 0.5 * smoothstep(0.03, 0.0, abs(away - LETTERED));
  stone += 0.10 * exp(-away * away * 0.035);

  // The sun throws the globe's shadow behind it, to the right; the hall's own light one beneath it.
  vec3 sun = intoRoom(SUN);
  float shade = smoothstep(1.18, 0.80, length(at - sun * dot(at, sun)));
  stone *= (1.0 - 0.62 * shade) * (1.0 - 0.75 * exp(-away * away * 0.9));

  // The globe of lines is light, and it comes out of the floor.
  float earthShare = smoothstep(1.3, 2.1, time);
  float inner = (away - 0.62) / 0.035, outer = (away - 0.74) / 0.015;
  float source = exp(-inner * inner) + 0.5 * exp(-outer * outer) + 0.30 * exp(-away * away * 1.1);
  stone += (1.0 - earthShare) * source * vec3(0.16, 0.55, 1.0);

  // Polished: the wall stands in it upside down, softer with distance from its foot.
  vec3 mirrored = vec3(wall.x, 2.0 * FLOOR - wall.y, wall.z);
  float gloss = 0.16 + 0.70 * pow(1.0 - abs(ray.y), 6.0);
  vec3 reflection = wallColour(mirrored, soft + 2.0 + 1.0 * (mirrored.y - FLOOR));

  // The globe's own reflection: the ray goes on upwards and may meet it.
  vec3 up = vec3(ray.x, -ray.y, ray.z);
  float near = -dot(at, up);
  vec3 touch = at + up * near;
  float ball = smoothstep(1.08, 0.90, length(touch)) * step(0.0, near);
  vec3 ballColour = mix(vec3(0.05, 0.14, 0.34), vec3(0.03, 0.09, 0.24), earthShare) * (1.0 + 0.8 * touch.y);
  reflection = mix(reflection, ballColour, ball);
  return mix(stone, reflection, gloss);
}`;

export const globeFragment = `
${hall}
varying vec2 vPixel;
uniform float perspective;
uniform vec2 center, radius;
uniform mat3 orientation;
uniform sampler2D earthMap, landMask, cloudMap, oceanLight, hologramMap, gridMap, outlineMap;

vec2 mapPlace(vec3 g) {
  return vec2(atan(g.x, g.z) / TAU + 0.5, asin(clamp(g.y, -1.0, 1.0)) / PI + 0.5);
}

vec3 earthColour(vec3 n, vec3 g, vec3 toEye, vec2 uv, vec2 dx, vec2 dy) {
  vec3 ground = textureGrad(earthMap, uv, dx, dy).rgb;
  float water = smoothstep(0.25, 0.75, textureGrad(landMask, uv, dx, dy).r);
  vec3 east = orientation * normalize(vec3(g.z, 0.0, -g.x));
  vec3 north = cross(n, east);

  float day = smoothstep(-0.10, 1.0, dot(n, SUN));
  vec3 land = mix(vec3(dot(ground, vec3(0.3, 0.6, 0.1))), ground, 0.92) * 0.98;
  vec3 sea = mix(vec3(0.004, 0.020, 0.050), ground * vec3(0.5, 1.05, 1.15), 0.42);
  vec3 colour = mix(land, sea, water) * (0.12 * vec3(0.75, 0.9, 1.25) + 2.45 * day * vec3(1.0, 0.965, 0.90));

  // Sun on the sea: no lamp but a wide warm sheen, drawn out and broken by wind on the water.
  vec3 halfway = normalize(SUN + toEye);
  float wind = 2.0 * textureGrad(oceanLight, uv, dx, dy).r - 1.0;
  float mirror = max(dot(n, normalize(halfway + 0.04 * wind * east)), 0.0);
  vec3 sheen = 0.07 * pow(mirror, 9.0) * vec3(0.35, 0.65, 1.0) + 0.13 * pow(mirror, 38.0) * vec3(0.9, 0.95, 1.0);
  sheen += (0.30 * pow(mirror, 150.0) + 0.35 * pow(mirror, 600.0)) * vec3(1.0, 0.90, 0.74);
  colour += water * sheen * (1.0 + 0.6 * wind);

  // Clouds lie above the ground: they shade it a little further from the sun.
  vec2 towardsSun = vec2(dot(SUN, east) / max(0.2, cos((uv.y - 0.5) * PI)), 2.0 * dot(SUN, north)) * 0.0016;
  vec2 sky = uv - vec2(time * 0.0005, 0.0);
  float shade = textureGrad(cloudMap, sky + towardsSun, dx, dy).r;
  float cloud = textureGrad(cloudMap, sky, dx, dy).r;
  colour *= 1.0 - 0.55 * shade * (1.0 - cloud);
  float lit = 0.12 + 0.78 * smoothstep(-0.15, 0.9, dot(n, SUN)) + 0.30 * clamp(cloud - shade, -0.25, 0.4);
  colour = mix(colour, vec3(0.97, 0.98, 1.0) * lit, cloud * 0.94);

  // Ice and cloud tops keep their drawing instead of running into plain white.
  colour = min(colour, 0.62 + 0.36 * tanh((colour - 0.62) / 0.36));

  // Air: blue towards the limb, bright where the sun stands.
  float rim = 1.0 - max(dot(n, toEye), 0.0);
  vec3 air = vec3(0.22, 0.47, 1.0) * (0.25 + 1.0 * smoothstep(-0.3, 0.8, dot(n, SUN)));
  return mix(colour, air, clamp(0.04 + 0.80 * pow(rim, 3.6), 0.0, 1.0));
}

// Land on the globe of lines is made of dots: so many around it, and from pole to pole.
const vec2 DOTS = vec2(480.0, 240.0);

vec3 linesColour(vec3 n, vec3 ray, vec2 uv, vec2 dx, vec2 dy, vec2 backUv, vec3 behind) {
  float land = 1.0 - smoothstep(0.25, 0.75, textureGrad(landMask, uv, dx, dy).r);
  float coast = textureGrad(hologramMap, uv, dx, dy).r;
  float grid = textureGrad(gridMap, uv, dx, dy).r;
  float farLand = 1.0 - textureLod(landMask, backUv, 0.0).r;
  float farCoast = textureLod(hologramMap, backUv, 0.7).r;
  float rim = 1.0 - max(-dot(n, ray), 0.0);
  // Dark glass: only against a dark body do lines of light show in a light hall.
  vec3 colour = behind * mix(vec3(0.050, 0.085, 0.165), vec3(0.010, 0.022, 0.065), smoothstep(0.0, 0.75, rim));
  colour += vec3(0.002, 0.007, 0.026);
  colour += farCoast * vec3(0.02, 0.10, 0.22) + farLand * vec3(0.003, 0.016, 0.045);
  // Where dots would be finer than pixels they melt into their average, or they swim.
  float fine = DOTS.x * max(length(dx), length(dy) * 0.5);
  float dots = smoothstep(0.34, 0.16, length(fract(uv * DOTS) - 0.5));
  dots = mix(dots, 0.2, smoothstep(0.25, 0.6, fine));
  colour += land * (vec3(0.006, 0.032, 0.095) + dots * vec3(0.04, 0.22, 0.46));
  colour += smoothstep(0.05, 0.9, coast) * vec3(0.70, 1.0, 1.2) + (coast + 0.5 * grid) * vec3(0.06, 0.20, 0.32);
  // The hall stands in the ball, strongest along its limb.
  vec3 mirrored = hallColour(intoRoom(n), intoRoom(reflect(ray, n)), 2.5);
  return colour + mirrored * vec3(0.55, 0.75, 1.0) * (0.035 + 0.75 * pow(rim, 3.5));
}

// A band orbits the globe of lines, with the country in outlined letters; side picks its near or far half.
float ringLight(vec3 from, vec3 ray, float side) {
  const float R = 1.34, HIGH = 0.31;
  const mat3 LEAN = mat3(0.966, -0.247, -0.075, 0.259, 0.921, 0.291, 0.0, -0.300, 0.954);
  vec3 o = from * LEAN, d = ray * LEAN;
  float a = dot(d.xz, d.xz), b = dot(o.xz, d.xz), c = dot(o.xz, o.xz) - R * R;
  float root = b * b - a * c;
  vec3 at = o + d * ((-b + side * sqrt(max(root, 0.0))) / a);
  float height = at.y / HIGH + 0.5;
  float fine = fwidth(height);
  if (root < 0.0 || fine > 0.5) return 0.0;
  float inside = smoothstep(0.0, fine, height) * smoothstep(1.0, 1.0 - fine, height);
  float rails = smoothstep(0.02 + fine, 0.02, height) + smoothstep(0.98 - fine, 0.98, height);
  vec2 place = vec2((atan(at.x, at.z) / TAU - time * 0.04 + 0.16) * 2.0, 0.34 + 0.66 * height);
  float letters = textureLod(outlineMap, place, max(0.0, log2(fine * 170.0) - 0.6)).r;
  return inside * max(0.10 + letters, rails * 0.8);
}

void main() {
  vec2 plane = (vPixel - center) / radius * vec2(1.0, -1.0) / sqrt(1.0 - perspective * perspective);
  vec3 eye = vec3(0.0, 0.0, 1.0 / perspective);
  vec3 ray = normalize(vec3(plane, 0.0) - eye);
  float toMiddle = -dot(eye, ray);
  float miss2 = dot(eye, eye) - toMiddle * toMiddle;
  float chord = sqrt(max(1.0 - miss2, 0.0));

  float edge = fwidth(miss2) * 0.8;
  float inside = smoothstep(1.0 + edge * 0.2, 1.0 - edge, miss2);

  // Where the globe of lines ends and the Earth begins, from left to right.
  float sweep = mix(-1.02, 1.02, clamp((time - 1.1) / 1.35, 0.0, 1.0));

  // Behind the solid Earth nobody sees the hall: half of the picture costs nothing.
  vec3 colour = vec3(0.0);
  if (inside < 1.0 || sweep < 1.0) colour = hallColour(intoRoom(eye), intoRoom(ray), 1.0);

  float ringShare = 0.9 * smoothstep(0.0, 0.5, time) * (1.0 - smoothstep(1.1, 1.5, time));
  if (ringShare > 0.0) colour = mix(colour, vec3(0.05, 0.09, 0.20), ringLight(eye, ray, 1.0) * ringShare * 0.6);

  vec3 n = normalize(eye + ray * (toMiddle - chord));
  vec3 g = n * orientation;
  vec3 back = normalize(eye + ray * (toMiddle + chord)) * orientation;
  vec2 uv = mapPlace(g);
  // The map's ends meet at the back of the globe; without a second reading a seam shows there.
  vec2 other = vec2(fract(uv.x + 0.5) - 0.5, uv.y);
  vec2 dx = dFdx(uv), dy = dFdy(uv), dx2 = dFdx(other), dy2 = dFdy(other);
  if (abs(dx2.x) + abs(dy2.x) < abs(dx.x) + abs(dy.x)) { dx = dx2; dy = dy2; }

  // A bright meridian crosses the globe of lines and leaves the Earth behind it.
  float side = atan(n.x, n.z) / 1.75;
  float solid = sweep >= 1.0 ? 1.0 : sweep <= -1.0 ? 0.0 : smoothstep(0.004, -0.004, side - sweep);
  vec3 globe = vec3(0.0);
  if (sweep > -1.0 && sweep < 1.0) {
    globe = exp(-abs(side - sweep) * 46.0) * vec3(1.12, 1.38, 1.5);
    globe += exp(-max(sweep - side, 0.0) * 9.0) * solid * vec3(0.05, 0.17, 0.36);
  }
  if (inside > 0.0) {
    if (solid > 0.0) globe += solid * earthColour(n, g, -ray, uv, dx, dy);
    if (solid < 1.0) globe += (1.0 - solid) * linesColour(n, ray, uv, dx, dy, mapPlace(back), colour);
  }
  // A breath of air outside the limb.
  float halo = 0.22 + 0.35 * smoothstep(-0.6, 0.6, dot(normalize(vec3(plane, 0.0)), SUN));
  halo *= exp(-max(sqrt(miss2) - 1.0, 0.0) * 60.0);
  colour = mix(colour, vec3(0.42, 0.66, 1.0), halo * 0.75);
  colour = mix(colour, globe, inside);
  // White before the globe, dark before the wall, and gone with the lines.
  if (ringShare > 0.0) {
    vec3 letters = mix(vec3(0.015, 0.03, 0.09), vec3(0.85, 0.97, 1.05), inside);
    colour = mix(colour, letters, ringLight(eye, ray, -1.0) * ringShare);
  }

  // A lens takes light from the corners; noise keeps smooth walls free of bands in a stream.
  vec2 corner = vPixel / vec2(${WIDTH.toFixed(1)}, ${HEIGHT.toFixed(1)}) - 0.5;
  colour *= 1.0 - 0.34 * dot(corner, corner);
  float grain = fract(sin(dot(floor(vPixel), vec2(12.9898, 78.233))) * 43758.5453) - 0.5;
  colour *= 1.0 + grain * 0.012;
  // All of it comes out of the light that ends the title, the globe first.
  float veil = pow(max(0.0, 1.0 - time / mix(0.85, 0.55, inside)), 1.7);
  gl_FragColor = vec4(mix(colour, HAZE, veil), 1.0);
  #include <colorspace_fragment>
}`;
