// A woman's hair worn open below her cap: locks that fall from its rim, behind the ears and down to the collar.

import { type BufferGeometry, Color, DoubleSide, Mesh, MeshPhysicalMaterial } from "three";
import { clamp, mix, smoothstep } from "../../js/scene/numbers";
import { changeShader } from "../../js/scene/shaders";
import { hairSheet, STRAND_NOISE } from "../podium-3d/strands";

/** Metres, measured on the head. */
interface Cut {
  /** Height of the tips: beside the neck and behind it. */
  ends: readonly [beside: number, behind: number];
  /** From ear to ear. */
  locks: number;
  /** How far they stand out from each other. */
  depth: number;
  /** How far the hair stands off the head. */
  volume: number;
  /** Radians by which locks swing to and fro on their way down. */
  wave?: number;
  isBraided?: boolean;
}

const CUTS = {
  long: { ends: [-0.014, -0.034], locks: 9, depth: 0.0045, volume: 0.007, wave: 0.018 },
  wavy: { ends: [-0.014, -0.03], locks: 9, depth: 0.006, volume: 0.011, wave: 0.06 },
  bob: { ends: [0.012, 0.03], locks: 11, depth: 0.003, volume: 0.009, wave: 0.012 },
  braids: { ends: [-0.014, -0.034], locks: 21, depth: 0.0055, volume: 0.005, isBraided: true },
} satisfies Record<string, Cut>;
export type CutName = keyof typeof CUTS;

/** The axis of the head and of the cap. */
const AXIS_Z = 0.045;
/** Under the cap's rim. */
const ROOTS = 0.165;
const RIM = 0.158;
const COLUMNS = 150;
const ROWS = 18;

const shapes = new Map<CutName, BufferGeometry>();

export function longHair(cut: CutName, color: string): Mesh {
  const shape = shapes.get(cut) ?? shapeOf(CUTS[cut]);
  shapes.set(cut, shape);
  const hair = new Mesh(shape, strandMaterial(color, CUTS[cut]));
  hair.name = "long-hair";
  hair.castShadow = hair.receiveShadow = true;
  return hair;
}

function shapeOf(cut: Cut): BufferGeometry {
  return hairSheet(COLUMNS, ROWS, (column) => {
    const across = (2 * column) / COLUMNS - 1;
    return (row) => {
      const down = row / ROWS;
      return { place: placeOf(cut, across, down), uv: [across, down] };
    };
  });
}

/** `across` from one ear (-1) over the nape to the other, `down` from the roots to the tips. */
function placeOf(cut: Cut, across: number, down: number): [number, number, number] {
  const { ends, locks, depth, volume, wave = 0 } = cut;
  // No two locks are of one width or one length.
  const lock = (locks / 2) * (across + 0.05 * Math.sin(7 * across + 1) + 0.03 * Math.sin(17 * across));
  const ridge = Math.sqrt(Math.abs(Math.cos(Math.PI * lock)));
  const uneven = 0.005 * Math.sin(5.3 * Math.floor(lock + 0.5) + 2);
  const tip = mix(ends[1], ends[0], across ** 2) + 0.007 * (1 - ridge) + uneven;
  const y = mix(ROOTS, tip, down);
  const loose = smoothstep(RIM - 0.01, 0.06, y);
  // From the temple over the ear, down behind it, and beside the neck to the front again.
  const reach = 1.38 + 0.82 * smoothstep(0.113, 0.129, y) + 0.34 * smoothstep(0.075, 0.035, y);
  const around = across * reach + wave * loose * Math.sin(55 * y + 2.5 * Math.floor(lock + 0.5));

  const [side, back] = [Math.sin(around), Math.max(0, Math.cos(around))];
  const inCap = 1 / Math.hypot(side / 0.075, Math.cos(around) / 0.0905);
  const hanging = mix(0.079, 0.0955, back) - 0.012 * smoothstep(0.09, tip, y) + volume;
  // The head is wider at the temples than above the ears.
  const temple = 0.03 * Math.max(0, -Math.cos(around)) ** 2 * smoothstep(RIM + 0.004, 0.146, y);
  const outside =
    mix(inCap, hanging, smoothstep(RIM + 0.002, 0.115, y)) + temple - depth * loose * (1 - ridge);
  const skin = mix(0.058, 0.07, smoothstep(0.04, 0.1, y));
  const radius = mix(skin, outside, Math.sqrt(clamp((1 - Math.abs(across)) / 0.16)));
  return [radius * side, y, AXIS_Z - radius * Math.cos(around)];
}

function strandMaterial(color: string, { locks, isBraided }: Cut): MeshPhysicalMaterial {
  const hair = new MeshPhysicalMaterial({
    color: new Color(color).multiplyScalar(1.6),
    side: DoubleSide,
    roughness: 0.5,
    // Black hair that mirrors the sky is grey.
    specularIntensity: 0.4,
    specularColor: new Color("#ffdcc0"),
  });
  return changeShader(hair, isBraided ? "braids" : "open hair", {
    uniforms: { lockCount: { value: locks } },
    vertex: {
      common: "#include <common>\nvarying vec2 strand;",
      begin_vertex: "#include <begin_vertex>\nstrand = uv;",
    },
    fragment: {
      common: `#include <common>
varying vec2 strand;
uniform float lockCount;${STRAND_NOISE}
float strandAt() {
  ${
    isBraided
      ? `float turn = strand.x * lockCount * 0.5;
  return abs(fract(strand.y * 22.0 + abs(fract(turn + 0.5) - 0.5) * 1.6) - 0.5) * 2.0;`
      : `return 0.55 * strandNoise(strand * vec2(60.0, 2.0)) + 0.45 * strandNoise(strand * vec2(230.0, 4.0));`
  }
}`,
      color_fragment: `#include <color_fragment>
float strandTone = strandAt();
diffuseColor.rgb *= (0.62 + 0.7 * strandTone) * (gl_FrontFacing ? 1.0 : 0.3);`,
      // Light breaks on every strand: one smooth gleam is a helmet's.
      normal_fragment_maps: `#include <normal_fragment_maps>
vec3 acrossStrands = normalize(cross(normal, (viewMatrix * vec4(0.0, 1.0, 0.0, 0.0)).xyz));
normal = normalize(normal + acrossStrands * (strandTone - 0.5) * 0.55);`,
    },
  });
}
