// What spectators look like and how they move. One body serves for all of them, so each makes his own of it.

import {
  type BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type IUniform,
  MeshStandardMaterial,
  Vector3,
} from "three";
import { smoothstep } from "../../js/scene/numbers";
import { changeShader } from "../../js/scene/shaders";
import { daylight } from "./evening";

const SHIRT = 0;
const SKIN = 3;
const SHOULDERS = 1.555;

/**
 * They make their own light, cheaper than the library's and truer for a crowd: neighbours take the sun from everything below the
 * shoulders, and the sky from everything below the belt.
 */
export function crowdMaterial(
  isHead: boolean,
  headHeight: number,
  time: IUniform<number> = { value: 0 },
): MeshStandardMaterial {
  const material = new MeshStandardMaterial({
    name: isHead ? "audience-heads" : "audience-clothes",
    side: DoubleSide,
    color: "#ffffff",
    roughness: isHead ? 0.84 : 0.94,
  });
  if (isHead) material.defines = { ...material.defines, IS_HEAD: "" };
  const { sun, sunLight, above, below } = daylight();
  return changeShader(material, isHead ? "audience-anatomical-hair-v1" : "audience-separate-clothes-v1", {
    uniforms: {
      toSun: sun,
      sunLight,
      above,
      below,
      time,
      // In a head's own coordinates they lie below it.
      shoulders: { value: isHead ? SHOULDERS - headHeight : SHOULDERS },
    },
    vertex: {
      common: `#include <common>\n${PERSON}`,
      color_vertex: "#include <color_vertex>\nvColor.rgb = worn(vColor.rgb);",
      beginnormal_vertex:
        "#include <beginnormal_vertex>\nvec3 moved = position;\ncheer(moved, objectNormal);",
      begin_vertex: "vec3 transformed = moved;",
      project_vertex: `#include <project_vertex>
placeInCrowd = (modelMatrix * instanceMatrix * vec4(transformed, 1.0)).xyz;
ownShade = mix(0.95, 1.42, ownNumber(4.0));`,
    },
    fragment: {
      common: `#include <common>\n${EVENING}`,
      lights_fragment_begin: "reflectedLight.directDiffuse = diffuseColor.rgb * lightInCrowd(normal);",
      lights_fragment_maps: "",
      lights_fragment_end: "",
      aomap_fragment: "",
    },
  });
}

/** For each vertex whether it belongs to an arm: 1 to the left one, -1 to the right one, 0 to neither. Sleeves lie in between. */
export function findArms({ attributes, index }: BufferGeometry): Float32BufferAttribute {
  const { position, part } = attributes;
  const arms = new Float32Array(position!.count);
  const isBare = (i: number) => part!.getX(i) === SKIN && position!.getY(i) < 1.45;
  for (let i = 0; i < arms.length; i++) {
    const [x, y] = [position!.getX(i), position!.getY(i)];
    // Hands that clap reach beyond the middle; they follow from their elbows.
    if (isBare(i)) arms[i] = Math.abs(x) > 0.1 ? Math.sign(x) : 0;
    else if (part!.getX(i) === SHIRT) {
      arms[i] = Math.sign(x) * smoothstep(0.15, 0.2, Math.abs(x)) * smoothstep(1.2, 1.27, y);
    }
  }
  const corners = index!.array;
  for (let found = true; found; ) {
    found = false;
    for (let i = 0; i < corners.length; i += 3) {
      const triangle = [corners[i]!, corners[i + 1]!, corners[i + 2]!];
      const side = triangle.map((corner) => (isBare(corner) ? arms[corner]! : 0)).find(Boolean);
      for (const corner of triangle) {
        if (!side || !isBare(corner) || arms[corner]) continue;
        arms[corner] = side;
        found = true;
      }
    }
  }
  return new Float32BufferAttribute(arms, 1);
}

// His left arm as it claps, and held up.
const SHOULDER = new Vector3(0.18, 1.44, 0.01);
const ELBOW = new Vector3(0.27, 1.21, 0.09);
const HAND = new Vector3(0.01, 1.34, 0.41);
const UPPER_ARM = turnBetween(ELBOW.clone().sub(SHOULDER), new Vector3(0.55, 0.52, 0.4));
const FOREARM = turnBetween(HAND.clone().sub(ELBOW), new Vector3(-0.12, 0.98, 0.12));

/** Which way the forearm lies, seen from the upper arm. */
const BEYOND_ELBOW = HAND.clone()
  .sub(ELBOW)
  .normalize()
  .add(ELBOW.clone().sub(SHOULDER).normalize())
  .normalize();

function turnBetween(from: Vector3, to: Vector3): { axis: Vector3; angle: number } {
  return { axis: from.clone().cross(to).normalize(), angle: from.angleTo(to) };
}

const number = (value: number) => value.toFixed(4);
const vector = ({ x, y, z }: Vector3) => `vec3(${[x, y, z].map(number).join()})`;

const PERSON = `
attribute float part; // 0 shirt, 1 trousers, 2 shoes, 3 skin, 4 hair
attribute float arm;
attribute vec3 secondaryColor, skinColor;
uniform float time, shoulders;
varying float up, ownShade;
varying vec3 placeInCrowd;
// One of his own for each seed, the same for his body and his head.
float ownNumber(float seed) {
  return fract(sin(dot(instanceMatrix[3].xz, vec2(12.9898, 78.233)) + seed * 7.31) * 43758.5453);
}
float alongForearm(vec3 place) {
  return dot(place - ${vector(ELBOW)}, ${vector(HAND.clone().sub(ELBOW).normalize())});
}
vec3 worn(vec3 first) {
  #ifdef IS_HEAD
    return part < 3.5 ? first : secondaryColor;
  #else
    if (part > 0.5 && part < 1.5) return secondaryColor;
    if (part > 1.5 && part < 2.5) return vec3(0.03);
    bool hasLongSleeves = ownNumber(7.0) < 0.45;
    vec3 mirrored = vec3(position.x * sign(arm), position.yz);
    if (part > 2.5 && !(hasLongSleeves && arm != 0.0 && alongForearm(mirrored) < 0.24)) return skinColor;
    // No two shirts of a team are equally new or equally washed.
    vec3 washed = mix(first, vec3(dot(first, vec3(0.3, 0.6, 0.1))), 0.3 * ownNumber(2.0));
    return washed * (0.5 + 0.45 * ownNumber(3.0));
  #endif
}
vec3 turned(vec3 way, vec3 axis, float angle) {
  return way * cos(angle) + cross(axis, way) * sin(angle) + axis * dot(axis, way) * (1.0 - cos(angle));
}
void moveArm(inout vec3 place, inout vec3 facing) {
  float side = sign(arm), mood = ownNumber(5.0), phase = 40.0 * ownNumber(0.0);
  // Most clap; some hold up both arms, and as many only one.
  float raised = mood > 0.9 || (mood > 0.78 && side > 0.0) || (mood > 0.7 && mood < 0.78 && side < 0.0) ? 1.0 : 0.0;
  raised *= 0.82 + 0.18 * ownNumber(6.0) + 0.07 * sin(time * 3.1 + phase);
  vec3 from = vec3(place.x * side, place.yz), normal = vec3(facing.x * side, facing.yz);
  float upper = ${number(UPPER_ARM.angle)} * raised;
  vec3 shoulder = ${vector(SHOULDER)}, elbow = ${vector(ELBOW)}, axis = ${vector(UPPER_ARM.axis)};
  vec3 to = shoulder + turned(from - shoulder, axis, upper * abs(arm)), toNormal = turned(normal, axis, upper * abs(arm));
  float fore = part > 2.5 ? smoothstep(-0.03, 0.05, dot(from - elbow, ${vector(BEYOND_ELBOW)})) : 0.0;
  if (fore > 0.0) {
    vec3 bent = ${vector(FOREARM.axis)};
    float lift = ${number(FOREARM.angle)} * raised, clap = raised > 0.0 ? 0.0 : 0.32 * abs(sin(time * (5.5 + 2.0 * mood) + phase));
    vec3 hand = turned(turned(from - elbow, vec3(0.0, 1.0, 0.0), clap), bent, lift);
    to = mix(to, shoulder + turned(elbow - shoulder, axis, upper) + hand, fore);
    toNormal = mix(toNormal, turned(normal, bent, lift), fore);
  }
  place = vec3(to.x * side, to.yz);
  facing = vec3(toNormal.x * side, toNormal.yz);
}
void cheer(inout vec3 place, inout vec3 facing) {
  #ifndef IS_HEAD
    if (arm != 0.0) moveArm(place, facing);
  #endif
  up = place.y - shoulders + ${number(SHOULDERS)};
  // Nobody stands like wax.
  float own = ownNumber(0.0), phase = 40.0 * own;
  place.x += 0.018 * up * sin(time * (0.7 + 0.6 * own) + phase);
  place.y += 0.008 * smoothstep(0.8, 1.2, up) * sin(time * 2.1 + phase);
}`;

const EVENING = `
uniform vec3 toSun, sunLight, above, below;
varying float up, ownShade;
varying vec3 placeInCrowd;
vec3 lightInCrowd(vec3 normal) {
  vec3 facing = inverseTransformDirection(normal, viewMatrix);
  // A wood stands to the left. Its long shadow already lies over the rear of the ground, and the sun that is left leads the eye to
  // the stage.
  float across = dot(placeInCrowd.xz, vec2(0.5, 0.866)), along = dot(placeInCrowd.xz, vec2(0.866, -0.5));
  float edge = 21.0 + 2.2 * sin(along * 0.31) + 1.3 * sin(along * 0.83 + 1.0);
  float sunny = 1.0 - 0.9 * smoothstep(edge - 1.6, edge + 1.6, across);
  sunny *= smoothstep(ownShade - 0.1, ownShade + 0.12, up);
  vec3 sun = sunLight * sunny * max(0.0, dot(facing, toSun) * 0.88 + 0.12);
  float open = mix(0.08, 1.0, smoothstep(0.5, 1.62, up));
  vec3 sky = mix(0.3 * below, 0.7 * above, facing.y * 0.5 + 0.5) * open;
  float rim = pow(1.0 - max(dot(normal, normalize(vViewPosition)), 0.0), 3.0);
  return sun + sky + rim * (0.12 * above * open + 0.12 * sunLight * sunny);
}`;
