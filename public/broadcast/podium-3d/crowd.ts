// Thousands of spectators in four batches: detailed ones near the stage, simple ones behind them.

import {
  type BufferGeometry,
  Color,
  InstancedBufferAttribute,
  InstancedMesh,
  type MeshStandardMaterial,
  Object3D,
} from "three";
import type { StandingAssets } from "../podium-sequence/assets";
import type { PodiumDriver } from "../podium-sequence/ceremony";
import { crowdLayout, crowdSupporterLayout, nearest, type SupporterLayout } from "./crowd-layout";
import { crowdMaterial } from "./crowd-material";
import { type Point, seeded } from "./materials";

export interface CrowdTier {
  bodies: InstancedMesh;
  heads: InstancedMesh;
  /** How many of its places are taken. */
  index: number;
}

export interface CrowdRecord {
  count: number;
  positions: Point[];
  nearCount: number;
  /** Near, far. */
  tiers: [CrowdTier, CrowdTier];
  /** Those of the near tier in plainer shapes, once a film needs them. */
  frontLod?: Pick<CrowdTier, "bodies" | "heads">;
  /** By position. Colours are six digits without "#". */
  clothes: { shirt: string; trousers: string; supporterRank: number; front: boolean }[];
  supporters: SupporterLayout["groups"];
}

/** So many of those nearest to the stage are detailed. */
const NEAR = 800;
// Ordinary clothes of an evening outdoors: much dark, much faded, few bright ones.
const SHIRTS = ["#b51422", "#d9d4ca", "#7d7a74", "#4b5a70", "#171b24", "#21384b", "#6f8577", "#e6e3dd"];
const TROUSERS = ["#11151b", "#26344d", "#4d473e", "#2c2f36", "#1a2434", "#5c5548"];
const SKINS = ["#c98f6c", "#ad7754", "#7b4d33", "#d6a585", "#593823"];
const HAIR = ["#1c1410", "#34271f", "#4a321f", "#6b5233", "#24180f"];

const figure = new Object3D();

export function createCrowd(
  parent: Object3D,
  count: number,
  assets: StandingAssets,
  drivers: readonly Pick<PodiumDriver, "rank" | "color">[] = [],
): CrowdRecord {
  const random = seeded(371);
  const positions = crowdLayout(count, random);
  const { ranks, front, groups } = crowdSupporterLayout(positions, drivers, seeded(984));
  const teams = new Map(drivers.map(({ rank, color }) => [rank, color]));
  const nearCount = Math.min(NEAR, count);
  const near = new Set(nearest([...positions.keys()], positions, 0).slice(0, nearCount));

  const [, headHeight] = assets.headPosition;
  const cloth = { body: crowdMaterial(false, headHeight), head: crowdMaterial(true, headHeight) };
  const tiers: CrowdRecord["tiers"] = [
    createTier(parent, nearCount, assets.crowdDetailed, assets.crowdDetailedHead, cloth),
    createTier(parent, count - nearCount, assets.crowdSimple, assets.crowdSimpleHead, cloth),
  ];
  const clothes = positions.map((position, i) => {
    const [x, , z] = position;
    const [height, width] = [0.82 + 0.19 * random(), 0.94 + 0.12 * random()];
    const yaw = Math.atan2(-x, 1.2 - z) + 0.8 * (random() - 0.5);
    const [shirt, trousers, skin, hair] = [SHIRTS, TROUSERS, SKINS, HAIR].map(
      (colors) => new Color(colors[Math.floor(random() * colors.length)]),
    ) as [Color, Color, Color, Color];
    const team = teams.get(ranks[i]!);
    if (team) shirt.set(team);

    figure.position.set(x, 0, z);
    figure.rotation.y = yaw;
    figure.scale.set(height * width, height, height);
    const tier = tiers[near.has(i) ? 0 : 1];
    const k = tier.index++;
    place(tier.bodies, k, [shirt, trousers, skin]);
    figure.position.y = headHeight * height;
    place(tier.heads, k, [skin, hair, skin]);
    return {
      shirt: shirt.getHexString(),
      trousers: trousers.getHexString(),
      supporterRank: ranks[i]!,
      front: front.has(i),
    };
  });
  return { count, positions, nearCount, tiers, clothes, supporters: groups };
}

type Cloth = Record<"body" | "head", MeshStandardMaterial>;

function createTier(
  parent: Object3D,
  count: number,
  body: BufferGeometry,
  head: BufferGeometry,
  cloth: Cloth,
): CrowdTier {
  const batch = (shape: BufferGeometry, material: MeshStandardMaterial, name: string) => {
    const own = shape.clone();
    for (const attribute of ["secondaryColor", "skinColor"]) {
      own.setAttribute(attribute, new InstancedBufferAttribute(new Float32Array(3 * count), 3));
    }
    const people = new InstancedMesh(own, material, count);
    people.name = name;
    // The library knows the bounds of one of them only.
    people.frustumCulled = false;
    parent.add(people);
    return people;
  };
  const bodies = batch(body, cloth.body, "audience-bodies");
  const heads = batch(head, cloth.head, "audience-anatomical-heads");
  return { bodies, heads, index: 0 };
}

/** Where `figure` is. */
function place(
  people: InstancedMesh,
  k: number,
  [first, second, skin]: readonly [Color, Color, Color],
): void {
  figure.updateMatrix();
  people.setMatrixAt(k, figure.matrix);
  people.setColorAt(k, first);
  const { secondaryColor, skinColor } = people.geometry.attributes;
  second.toArray(secondaryColor!.array, 3 * k);
  skin.toArray(skinColor!.array, 3 * k);
}
