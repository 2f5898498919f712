// Paper in the drivers' colours, shot up from both ends of the podium once the cup is over the winner's head.

import { BufferGeometry, Color, DoubleSide, Float32BufferAttribute, Mesh, ShaderMaterial } from "three";
import { relativeLuminance } from "../../js/driver-format-core";
import type { PodiumDriver } from "../podium-sequence/ceremony";
import { DECK, daylight } from "./evening";
import { seeded } from "./materials";

/**
 * Each piece is a quad with four points of its own, so 2080 points are moved in one draw call.
 */
const PIECES = 520;
const GOLD = ["#e9b949", "#f3e3b5"];
/** Darker ones would be flies. */
const DARKEST = 0.06;
/**
 * In order around the quad, which the triangles 0, 1, 2 and 0, 2, 3 rely on.
 */
const CORNERS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

/** Its uniform `since` is the time since the shot, in seconds. */
export function createConfetti(drivers: readonly PodiumDriver[]): Mesh<BufferGeometry, ShaderMaterial> {
  // A driver may lack a colour or an accent, and the luminance below needs a real one.
  const worn = drivers.flatMap(({ color, accent }) => [color, accent]).filter((color) => color !== undefined);
  // Gold skips the test for darkness, so the list is never empty when a piece picks from it.
  const colours = [...GOLD, ...worn.filter((color) => relativeLuminance(color) > DARKEST)];
  // A fixed seed throws the same confetti each time. Every piece takes six draws, so one more or
  // less changes all that follow.
  const draw = seeded(41);
  const [places, speeds, turns, tints, triangles]: number[][] = [[], [], [], [], []];
  for (let i = 0; i < PIECES; i++) {
    const side = i % 2 ? 1 : -1;
    // Sideways towards the middle at 0.5 to 10, upwards at 4 to 9.4. The shader's drag lets a
    // piece fly at most 1 / 1.6 = 0.625 times its speed, so the fastest rises less than 5.9.
    const speed = [-side * (0.5 + 9.5 * draw()), 4 + 5.4 * draw(), 2.2 * (draw() - 0.6)];
    // A starting angle, and a rate of turning that also sets how fast the piece sinks.
    const turn = [6.3 * draw(), 4 + 7 * draw()];
    const tint = new Color(colours[Math.floor(colours.length * draw())]).toArray();
    for (const corner of CORNERS) {
      // Not a place: x and y are the corner, z is the side, which the shader turns into 5.3 or
      // -5.3 along the podium.
      places!.push(...corner, side);
      speeds!.push(...speed);
      turns!.push(...turn);
      tints!.push(...tint);
    }
    triangles!.push(...[0, 1, 2, 0, 2, 3].map((corner) => 4 * i + corner));
  }
  const paper = new BufferGeometry().setIndex(triangles!);
  paper.setAttribute("position", new Float32BufferAttribute(places!, 3));
  paper.setAttribute("speed", new Float32BufferAttribute(speeds!, 3));
  paper.setAttribute("turn", new Float32BufferAttribute(turns!, 2));
  paper.setAttribute("color", new Float32BufferAttribute(tints!, 3));
  const made = new Mesh(
    paper,
    new ShaderMaterial({
      vertexColors: true,
      side: DoubleSide,
      uniforms: { ...daylight(), since: { value: 0 } },
      vertexShader: FLUTTER,
      fragmentShader: PAPER,
    }),
  );
  made.name = "confetti";
  // The library would judge by the stored corners, which stay near the origin, and drop paper that
  // the shader has moved elsewhere.
  made.frustumCulled = false;
  // At `since` 0 all the pieces sit in two clumps, so whoever fires the shot also has to show the
  // mesh.
  made.visible = false;
  return made;
}

// The air stops it within a second. From then on it sinks, sways and turns.
const FLUTTER = `
attribute vec3 speed;
attribute vec2 turn;
uniform float since;
varying vec3 colour;
varying float shine;
void main() {
  float flown = (1.0 - exp(-1.6 * since)) / 1.6;
  vec3 middle = vec3(5.3 * position.z, ${DECK.toFixed(2)}, 2.4) + speed * flown;
  float sinking = max(0.0, since - 0.5);
  middle.y -= (0.35 + 0.045 * turn.y) * sinking;
  middle.xz += 0.16 * vec2(sin(turn.x + 2.3 * since), cos(1.7 * turn.x + 1.9 * since)) * min(1.0, since);
  float roll = turn.x + turn.y * since, yaw = 3.0 * turn.x + 0.4 * turn.y * since;
  vec3 along = vec3(cos(yaw), 0.0, sin(yaw));
  vec3 across = vec3(-sin(yaw) * cos(roll), sin(roll), cos(yaw) * cos(roll));
  vec3 place = middle + 0.036 * position.x * along + 0.024 * position.y * across;
  shine = abs(dot(cross(along, across), normalize(vec3(-0.5, 0.5, 0.7))));
  colour = color;
  gl_Position = projectionMatrix * viewMatrix * vec4(place, 1.0);
}`;

/**
 * `shine` is 1 for paper that squarely faces the shader's fixed light direction and 0 edge-on,
 * where only the light from above is left.
 */
const PAPER = `
uniform vec3 sunLight, above;
varying vec3 colour;
varying float shine;
void main() {
  gl_FragColor = vec4(colour * (0.6 * above + 0.9 * sunLight * shine), 1.0);
}`;
