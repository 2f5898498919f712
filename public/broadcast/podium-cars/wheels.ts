// A car that rolls must not slide over the ground: the rims in its flat picture turn with the way that it has gone.

import type { SpriteMaterial } from "three";
import { changeShader } from "../../js/scene/shaders";
import type { CarGround, CarPlacement, Sight } from "./grounding";

/** Metres. Cars of every kind come close to these. */
const TYRE = 0.353;
const RIM = 0.232;

export interface Wheels {
  /** Radians that they have still to turn, and that they turn while the camera's shutter is open. */
  turn: { value: number };
  blur: { value: number };
}

/** `ahead` is how far the car has still to go, in metres. */
export function turnWheels({ turn, blur }: Wheels, ahead: number, whileOpen: number): void {
  turn.value = ahead / TYRE;
  blur.value = whileOpen / TYRE;
}

export function rollingWheels(
  material: SpriteMaterial,
  { rear, front, width, height }: CarGround,
  { scale }: CarPlacement,
  { bearing, elevation }: Sight,
): Wheels {
  const wheels: Wheels = { turn: { value: 0 }, blur: { value: 0 } };
  const onPicture = ([column, row]: CarGround["rear"]) => [column / width, 1 - row / height];
  const uniforms = {
    ...wheels,
    contacts: { value: [...onPicture(rear), ...onPicture(front)] },
    metres: { value: [width / scale, height / scale] },
    // Forward and upward in the wheel's own plane, as the picture shows them.
    forward: { value: [Math.cos(bearing), -Math.sin(bearing) * Math.sin(elevation)] },
    upward: { value: Math.cos(elevation) },
  };
  changeShader(material, "rolls", {
    uniforms,
    fragment: {
      map_pars_fragment: `#include <map_pars_fragment>\n${ROLLING}`,
      map_fragment: "diffuseColor *= rolling(vMapUv);",
    },
  });
  return wheels;
}

const ROLLING = `
uniform vec4 contacts; uniform vec2 metres, forward; uniform float turn, blur, upward;
vec4 rolling(vec2 at) {
  vec4 still = texture2D(map, at);
  if (turn == 0.0) return still;
  // At a rim's edge neighbours go different ways, from which the card would work out a wrong size of the picture.
  vec2 right = dFdx(at), down = dFdy(at);
  for (int i = 0; i < 2; i++) {
    vec2 contact = i == 0 ? contacts.xy : contacts.zw;
    vec2 seen = (at - contact) * metres;
    float x = seen.x / forward.x;
    vec2 place = vec2(x, (seen.y - x * forward.y) / upward - ${TYRE});
    if (length(place) > ${RIM}) continue;
    vec4 sum = vec4(0.0);
    for (int tap = 0; tap < 8; tap++) {
      float angle = turn + blur * (float(tap) - 3.5) / 8.0;
      vec2 turned = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * place + vec2(0.0, ${TYRE});
      vec2 source = contact + (turned.x * forward + vec2(0.0, turned.y * upward)) / metres;
      sum += textureGrad(map, source, right, down);
    }
    return sum / 8.0;
  }
  return still;
}`;
