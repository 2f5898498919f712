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
  /** By position. Colours are six digits without "#". */
  clothes: { shirt: string; trousers: string; supporterRank: number; front: boolean }[];
  supporters: SupporterLayout["groups"];
}

type Supported = Pick<PodiumDriver, "rank" | "color">;

interface Spectator {
  position: Point;
  yaw: number;
  height: number;
  width: number;
  shirt: string;
  trousers: string;
  skin: string;
  hair: string;
}

/** So many of those nearest to the stage are detailed. */
const NEAR = 800;
/** What nobody sees of people who stand close together, in metres: near the lens less is hidden than far away. */
const HIDDEN_BELOW = { near: 0.8, far: 0.95 };
// Ordinary clothes of an evening outdoors: much dark, much faded, few bright ones.
const SHIRTS = ["#b51422", "#d9d4ca", "#7d7a74", "#4b5a70", "#171b24", "#21384b", "#6f8577", "#e6e3dd"];
const TROUSERS = ["#11151b", "#26344d", "#4d473e", "#2c2f36", "#1a2434", "#5c5548"];
const SKINS = ["#c98f6c", "#ad7754", "#7b4d33", "#d6a585", "#593823"];
const HAIR = ["#1c1410", "#34271f", "#4a321f", "#6b5233", "#24180f"];

export function createCrowd(
  parent: Object3D,
  count: number,
  assets: StandingAssets,
  drivers: readonly Supported[] = [],
): CrowdRecord {
  const random = seeded(371);
  const positions = crowdLayout(count, random);
  const { ranks, front, groups } = crowdSupporterLayout(positions, drivers, seeded(984));
  const teams = new Map(drivers.map(({ rank, color }) => [rank, color]));
  const nearCount = Math.min(NEAR, count);
  const near = new Set(nearest([...positions.keys()], positions, 0).slice(0, nearCount));

  const cloth = clothOf(assets);
  const tiers: CrowdRecord["tiers"] = [
    createTier(parent, nearCount, assets.crowdDetailed, assets.crowdDetailedHead, cloth, "near"),
    createTier(parent, count - nearCount, assets.crowdSimple, assets.crowdSimpleHead, cloth, "far"),
  ];
  const clothes = positions.map((position, i) => {
    const [x, , z] = position;
    const stature = statureOf(random);
    const yaw = Math.atan2(-x, 1.2 - z) + 0.8 * (random() - 0.5);
    const person = { position, yaw, ...stature, ...dress(random, teams.get(ranks[i]!)) };
    seat(tiers[near.has(i) ? 0 : 1], person, assets.headPosition[1]);
    const [shirt, trousers] = [person.shirt, person.trousers].map((color) => new Color(color).getHexString());
    return { shirt: shirt!, trousers: trousers!, supporterRank: ranks[i]!, front: front.has(i) };
  });
  return { count, positions, nearCount, tiers, clothes, supporters: groups };
}

/** As shares of a tall man. */
function statureOf(random: () => number): Pick<Spectator, "height" | "width"> {
  return { height: 0.82 + 0.19 * random(), width: 0.94 + 0.12 * random() };
}

function dress(random: () => number, team: string | undefined) {
  const pick = (colors: readonly string[]) => colors[Math.floor(random() * colors.length)]!;
  const shirt = pick(SHIRTS);
  const own = { trousers: pick(TROUSERS), skin: pick(SKINS), hair: pick(HAIR) };
  return { shirt: team ?? shirt, ...own };
}

type Cloth = Record<"body" | "head", MeshStandardMaterial>;

function clothOf({ headPosition }: StandingAssets): Cloth {
  const [, height] = headPosition;
  return { body: crowdMaterial(false, height), head: crowdMaterial(true, height) };
}

function createTier(
  parent: Object3D,
  count: number,
  body: BufferGeometry,
  head: BufferGeometry,
  cloth: Cloth,
  distance: keyof typeof HIDDEN_BELOW,
): CrowdTier {
  const batch = (shape: BufferGeometry, material: MeshStandardMaterial, name: string) => {
    const own = shape.clone();
    if (shape === body) own.setIndex(cornersAbove(HIDDEN_BELOW[distance], own));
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

function cornersAbove(lowest: number, { attributes, index }: BufferGeometry): number[] {
  const height = attributes["position"]!;
  const corners = index!.array;
  const kept: number[] = [];
  for (let i = 0; i < corners.length; i += 3) {
    const triangle = [corners[i]!, corners[i + 1]!, corners[i + 2]!];
    if (triangle.some((corner) => height.getY(corner) > lowest)) kept.push(...triangle);
  }
  return kept;
}

const figure = new Object3D();
const color = new Color();

function seat(tier: CrowdTier, person: Spectator, headHeight: number): void {
  const { position, yaw, height, width, shirt, trousers, skin, hair } = person;
  const i = tier.index++;
  figure.position.set(...position);
  figure.rotation.y = yaw;
  figure.scale.set(height * width, height, height);
  for (const [people, first, second] of [
    [tier.bodies, shirt, trousers],
    [tier.heads, skin, hair],
  ] as const) {
    figure.updateMatrix();
    people.setMatrixAt(i, figure.matrix);
    people.setColorAt(i, color.set(first));
    const { secondaryColor, skinColor } = people.geometry.attributes;
    color.set(second).toArray(secondaryColor!.array, 3 * i);
    color.set(skin).toArray(skinColor!.array, 3 * i);
    figure.position.y += headHeight * height;
  }
}
