// A wood behind the grandstand. Each crown is one card that faces the camera and is lit like a ball: bright towards the sun, blue and
// dark below.

import {
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  NoColorSpace,
  PlaneGeometry,
  ShaderMaterial,
  type Texture,
} from "three";
import { clamp } from "../../js/scene/numbers";
import { daylight } from "./evening";
import { canvasMap, seeded } from "./materials";

interface Crown {
  x: number;
  y: number;
  z: number;
  size: number;
  /** 0 to 1, for whatever differs between trees. */
  own: number;
  /** How high it stands in the wood, 0 to 1: little light gets to the ground. */
  up: number;
}

export function createWoods(): Mesh<InstancedBufferGeometry, ShaderMaterial> {
  const crowns = placeCrowns();
  const cards = new InstancedBufferGeometry();
  const { index, attributes } = new PlaneGeometry(2, 2);
  cards.index = index;
  cards.setAttribute("position", attributes.position!);
  cards.setAttribute("uv", attributes.uv!);
  cards.instanceCount = crowns.length;
  const places = crowns.flatMap(({ x, y, z, size }) => [x, y, z, size]);
  cards.setAttribute("crown", new InstancedBufferAttribute(new Float32Array(places), 4));
  const selves = crowns.flatMap(({ own, up }) => [own, up]);
  cards.setAttribute("self", new InstancedBufferAttribute(new Float32Array(selves), 2));
  const leaves = new ShaderMaterial({
    alphaToCoverage: true,
    uniforms: { ...daylight(), map: { value: foliage() } },
    vertexShader: CARD,
    fragmentShader: LEAVES,
  });
  const woods = new Mesh(cards, leaves);
  woods.userData = { keepSeparate: true };
  woods.frustumCulled = false;
  return woods;
}

/** Not a row of trees: crowns fill the wood up to a treeline that rises and falls. */
function placeCrowns(): Crown[] {
  const draw = seeded(583);
  const crowns: Crown[] = [];
  for (let row = 0; row < 6; row++) {
    const isFar = row > 3;
    for (let i = 0; i < 420; i++) {
      const x = (draw() - 0.5) * (isFar ? 420 : 250);
      const line =
        Math.sin(0.07 * x + 2 * row) + 0.6 * Math.sin(0.19 * x + 5 * row) + 0.5 * Math.sin(0.43 * x + row);
      const top = isFar ? 16 + 5 * (row - 4) + 1.6 * line : 9.4 + 0.9 * row + 1.3 * line;
      const up = Math.sqrt(draw());
      const size = (isFar ? 4.2 : 2.4) * (0.75 + 0.6 * draw()) * (1.15 - 0.4 * up);
      const z = (isFar ? -100 - 25 * (row - 4) : -36 - 9 * row) + 4 * (draw() - 0.5);
      crowns.push({ x, y: 1 + (top - 1 - size * 0.6) * up, z, size, own: draw(), up });
    }
  }
  // Near ones first: what they hide is never drawn.
  return crowns.sort((a, b) => b.z - a.z);
}

/** Clumps of leaves, one before the other. Red and green lean their light to the side and up, blue is how deep a leaf lies. */
function foliage(): Texture {
  const map = canvasMap(512, 512, (pen) => {
    const draw = seeded(583);
    for (let clump = 0; clump < 64; clump++) {
      const [angle, away] = [2 * Math.PI * draw(), Math.sqrt(draw())];
      const [left, top] = [256 + 185 * away * Math.cos(angle), 262 + 190 * away * Math.sin(angle)];
      const reach = 26 + 30 * draw();
      for (let leaf = 0; leaf < 130; leaf++) {
        const [around, out] = [2 * Math.PI * draw(), Math.sqrt(leaf < 60 ? 0.4 + 0.6 * draw() : draw())];
        const [x, y] = [Math.cos(around) * out, Math.sin(around) * out];
        // Those in the clump's shade first, those in the light on top of them.
        const light = leaf / 130 - 0.45 * y;
        const tone = (value: number) => Math.round(255 * clamp(value + 0.3 * (draw() - 0.5)));
        pen.fillStyle = `rgb(${tone(0.5 + 0.4 * x)}, ${tone(0.5 - 0.4 * y)}, ${tone(0.1 + 0.8 * light)})`;
        pen.beginPath();
        pen.ellipse(
          left + x * reach,
          top + y * reach,
          2 + 4 * draw(),
          1.5 + 2.5 * draw(),
          Math.PI * draw(),
          0,
          2 * Math.PI,
        );
        pen.fill();
      }
    }
  });
  map.colorSpace = NoColorSpace;
  return map;
}

const CARD = `
attribute vec4 crown;
attribute vec2 self;
varying vec2 at, tree;
varying vec3 across, towards;
varying float away;
void main() {
  vec3 look = cameraPosition - crown.xyz;
  towards = normalize(vec3(look.x, 0.0, look.z));
  across = vec3(towards.z, 0.0, -towards.x);
  vec4 seen = viewMatrix * vec4(crown.xyz + (across * position.x + vec3(0.0, position.y, 0.0)) * crown.w, 1.0);
  at = self.x < 0.5 ? uv : vec2(1.0 - uv.x, uv.y);
  tree = self;
  away = -seen.z;
  gl_Position = projectionMatrix * seen;
}`;

const LEAVES = `
uniform sampler2D map;
uniform vec3 sun, sunLight, above, haze;
uniform float hazeDensity;
varying vec2 at, tree;
varying vec3 across, towards;
varying float away;
void main() {
  vec4 leaf = texture2D(map, at);
  float cover = clamp((leaf.a - 0.5) / max(fwidth(leaf.a), 0.001) + 0.5, 0.0, 1.0);
  if (cover < 0.02) discard;
  vec2 ball = (tree.x < 0.5 ? at : vec2(1.0 - at.x, at.y)) * 2.0 - 1.0;
  vec3 facing = normalize(across * ball.x + vec3(0.0, ball.y, 0.0) + towards * sqrt(max(0.05, 1.0 - dot(ball, ball))));
  facing = normalize(facing + (leaf.rgb - 0.5) * 1.1); // single branches stand out
  vec3 green = mix(vec3(0.062, 0.122, 0.032), vec3(0.145, 0.14, 0.035), pow(tree.x, 4.0)) * (0.12 + 1.6 * leaf.b);
  float lit = max(0.0, dot(facing, sun) * 0.8 + 0.2) * smoothstep(-0.15, 0.6, tree.y + 0.3 * ball.y);
  vec3 light = sunLight * lit * 1.35 + above * (0.3 + 0.3 * facing.y) * mix(0.25, 1.0, tree.y);
  float clear = exp(-hazeDensity * hazeDensity * away * away);
  gl_FragColor = vec4(mix(haze, green * light, clear), cover);
}`;
