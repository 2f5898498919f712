// Dresses the three for the film: sculpted suits with patches, caps in the colours of their places, faces for close-ups.

import {
  type BufferGeometry,
  Euler,
  type Group,
  LatheGeometry,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Quaternion,
  Raycaster,
  type Texture,
  Vector2,
  Vector3,
} from "three";
import { contrastRatio, firstNameOf, relativeLuminance, surnameOf } from "../../js/driver-format-core";
import { createCanvas, type Pen, textureOf } from "../../js/scene/paint";
import { seeSky } from "../podium-3d/evening";
import { flagMap, type Point } from "../podium-3d/materials";
import { BACK_NAME, FITTED_CAP, FITTED_HAIR, FRONT_NAME, SKIN } from "../podium-3d/part-names";
import type { NameMark, PersonFigure } from "../podium-3d/people";
import { project } from "../podium-3d/projection";
import { dyed } from "../podium-3d/racing-suit";
import type { SeatedFigure } from "../podium-3d/seated-driver";
import type { Logo } from "../podium-3d/stage-pictures";
import type { Joint } from "../podium-sequence/assets";
import type { PodiumDriver } from "../podium-sequence/ceremony";
import type { CapAssets } from "./cap";
import { restyleFace } from "./face";
import { buildHair, hairStrands } from "./hair-shell";
import { buildCap } from "./kit-cap";
import { sculptOverall } from "./sculpt";

export interface RestyleSources {
  brandLogo: Logo;
  seriesLogo: Logo;
  capAssets: CapAssets;
  /** By country code. */
  flagMaps?: Readonly<Record<string, Texture>>;
}

/** Of caps and the lettering on belts, by place. */
const KITS = {
  1: { crown: "#a8130f", underside: "#14161b", belt: "#f2f3f4" },
  2: { crown: "#15191c", underside: "#2b3036", belt: "#c9ccd0" },
  3: { crown: "#5b636c", underside: "#2b3036", belt: "#c9ccd0" },
} as const;

export function restyleDrivers(
  podium: { people: readonly PersonFigure[]; drivers: readonly PodiumDriver[] },
  sources: RestyleSources,
): void {
  const drivers = podium.people.filter(({ official }) => !official);
  for (const [i, figure] of drivers.entries()) {
    for (const { mesh } of figure.nameMarks) if (mesh.name === FRONT_NAME) mesh.visible = false;
    restyle(figure, podium.drivers[i]!, sources, { isSeated: false });
    figure.root.traverse((part) => {
      const { material } = part as Partial<Mesh>;
      if (material instanceof MeshStandardMaterial) seeSky(material);
    });
  }
}

/** They sit by place. */
export function restyleRoomDrivers(
  room: { people: readonly SeatedFigure[] },
  drivers: readonly PodiumDriver[],
  sources: RestyleSources,
): void {
  const byPlace = [...drivers].sort((one, other) => one.rank - other.rank);
  for (const [i, figure] of room.people.entries()) restyle(figure, byPlace[i]!, sources, { isSeated: true });
}

function restyle(
  figure: PersonFigure | SeatedFigure,
  driver: PodiumDriver,
  sources: RestyleSources,
  { isSeated }: { isSeated: boolean },
): void {
  const { root, suit, head } = figure;
  const kit = KITS[driver.rank as keyof typeof KITS] ?? KITS[2];
  atOrigin(root, () => {
    sculptOverall(suit.geometry);
    for (const part of suit.parent!.children) {
      if (part instanceof Mesh && part.geometry.type === "CylinderGeometry") snugCollar(part, driver.accent);
    }
    solidHair(head);
    restyleCap(head, kit, sources);
    restyleFace(head);
    sewPatches(figure, driver, kit.belt, sources, isSeated);
  });
}

/** Rays and prints need the figure where it was made. */
function atOrigin(root: Group, work: () => void): void {
  const { parent } = root;
  const [position, quaternion, scale] = [root.position.clone(), root.quaternion.clone(), root.scale.clone()];
  root.removeFromParent();
  root.position.set(0, 0, 0);
  root.quaternion.identity();
  root.scale.setScalar(1);
  root.updateMatrixWorld(true);
  work();
  root.position.copy(position);
  root.quaternion.copy(quaternion);
  root.scale.copy(scale);
  parent?.add(root);
  root.updateWorldMatrix(true, true);
}

/** Stands close to the neck, with a rolled edge. */
function snugCollar(collar: Mesh, color = "#e2762b"): void {
  const outline = COLLAR.map(([radius, height]) => new Vector2(radius, height));
  collar.geometry = new LatheGeometry(outline, 48);
  const cloth = (collar.material as MeshStandardMaterial).clone();
  cloth.color.copy(dyed(color));
  cloth.map = collarSeams();
  collar.material = cloth;
}

/** From the suit up, over the edge and a little way down inside. */
const COLLAR = [
  [0.0755, -0.031],
  [0.0725, -0.014],
  [0.0672, 0.006],
  [0.0628, 0.021],
  [0.0612, 0.0262],
  [0.0592, 0.0277],
  [0.0573, 0.0262],
  [0.0572, 0.012],
];

/** Stitches below the edge, and the zip, where the cloth's two ends meet in front. */
function collarSeams(): Texture {
  return painted(512, 64, (pen) => {
    pen.fillStyle = "#ffffff";
    pen.fillRect(0, 0, 512, 64);
    pen.fillStyle = "rgba(0, 0, 0, 0.4)";
    for (const y of [24, 50]) for (let x = 0; x < 512; x += 4) pen.fillRect(x, y, 2.5, 1.5);
    pen.fillStyle = "rgba(0, 0, 0, 0.7)";
    for (const x of [0, 509]) pen.fillRect(x, 0, 3, 64);
  });
}

let strands: Texture | undefined;

function solidHair(head: Group): void {
  const skull = meshesOf(head).find(({ material }) => (material as Material).name === SKIN);
  hide(head, FITTED_HAIR);
  strands ??= hairStrands();
  if (skull) head.add(buildHair(skull.geometry, strands));
}

function restyleCap(
  head: Group,
  kit: { crown: string; underside: string },
  { capAssets, brandLogo }: RestyleSources,
): void {
  hide(head, FITTED_CAP);
  head.add(buildCap(capAssets, kit, brandLogo));
}

function hide(root: Object3D, name: string): void {
  const part = root.getObjectByName(name);
  if (part) part.visible = false;
}

function meshesOf(root: Object3D): Mesh[] {
  const found: Mesh[] = [];
  root.traverse((part) => {
    if (part instanceof Mesh) found.push(part);
  });
  return found;
}

interface Patch {
  map: Texture;
  /** Inside the body. It is sewn on where the ray leaves it. */
  origin: Vector3;
  direction: Vector3;
  width: number;
  height: number;
}

const [FRONT, BACK] = [new Vector3(0, 0, 1), new Vector3(0, 0, -1)];
/** Outwards and a little forward, where a camera before him sees what is on his arms. */
const [LEFT, RIGHT] = [new Vector3(0.84, 0, 0.54), new Vector3(-0.84, 0, 0.54)];

function sewPatches(
  figure: PersonFigure | SeatedFigure,
  driver: PodiumDriver,
  lettering: string,
  { brandLogo, seriesLogo, flagMaps }: RestyleSources,
  isSeated: boolean,
): void {
  const { suit, joints } = figure;
  const trunk = jointNamed(joints, "torso");
  const cloth = driver.color ?? "#1c2733";
  const logo = (image: Logo, width: number, height: number) => ({
    ...{ map: logoPatch(image, width / height, cloth), width, height },
  });
  const aside = (point: Vector3, x: number) => point.setX(point.x + x);
  const flag = { map: flagPatch(driver.country, flagMaps), width: 0.065, height: 0.043 };
  const patches: Patch[] = [
    { ...flag, origin: along(jointNamed(joints, "l-upper-arm"), 0.38), direction: LEFT },
    {
      ...logo(seriesLogo, 0.07, 0.035),
      ...{ origin: along(jointNamed(joints, "r-upper-arm"), 0.38), direction: RIGHT },
    },
  ];
  if (isSeated) {
    patches.push({ ...logo(brandLogo, 0.13, 0.05), origin: along(trunk, 0.5), direction: BACK });
  } else {
    const belt = { map: beltName(driver, lettering, flagMaps), width: 0.23, height: 0.036 };
    patches.push(
      { ...logo(brandLogo, 0.105, 0.042), origin: aside(along(trunk, 0.71), 0.088), direction: FRONT },
      { ...logo(seriesLogo, 0.1, 0.05), origin: aside(along(trunk, 0.71), -0.088), direction: FRONT },
      { ...belt, origin: along(trunk, 0.124), direction: FRONT },
    );
  }
  for (const patch of patches) sew(suit, patch);

  const mark = backNameOf(figure);
  if (!mark) return;
  const name = sew(suit, {
    ...{ map: mark.map, origin: along(trunk, 0.86), direction: BACK, width: 0.3, height: 0.047 },
  });
  if (!name) return;
  mark.mesh.visible = false;
  name.name = "v2-back-name";
  // The lettering is nearly white.
  if (relativeLuminance(cloth) > 0.3) name.material.color.set("#15171c");
}

function backNameOf(figure: PersonFigure | SeatedFigure): NameMark | undefined {
  if ("nameMark" in figure) return figure.nameMark;
  return figure.nameMarks.find(({ mesh }) => mesh.name === BACK_NAME);
}

function jointNamed(joints: readonly Joint[], name: string): Joint {
  const joint = joints.find((each) => each.name === name);
  if (!joint) throw new Error(`The people have no joint named ${name}.`);
  return joint;
}

function along({ start, end }: { start: Point; end: Point }, share: number): Vector3 {
  return new Vector3(...start).lerp(new Vector3(...end), share);
}

/** Nothing where there is no cloth. */
function sew(
  suit: Mesh,
  { map, origin, direction, width, height }: Patch,
): Mesh<BufferGeometry, MeshStandardMaterial> | undefined {
  const hit = new Raycaster(origin, direction).intersectObject(suit, false)[0];
  if (!hit) return undefined;
  const facing = new Quaternion().setFromUnitVectors(FRONT, direction);
  const size = new Vector3(width, height, 0.07);
  const geometry = project(suit, hit.point, new Euler().setFromQuaternion(facing), size);
  const patch = new Mesh(
    geometry.applyMatrix4(suit.parent!.matrixWorld.clone().invert()),
    new MeshStandardMaterial({
      ...{ map, roughness: 0.74, transparent: true, depthWrite: false },
      ...{ polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -4 },
    }),
  );
  patch.name = "v2-suit-patch";
  patch.renderOrder = 1;
  patch.receiveShadow = true;
  suit.parent!.add(patch);
  return patch;
}

function painted(width: number, height: number, paint: (pen: Pen) => void): Texture {
  const canvas = createCanvas(width, height);
  paint(canvas.getContext("2d")!);
  return textureOf(canvas);
}

/** As wide for its height as the patch, or the logo would be stretched. */
function logoPatch(logo: Logo, aspect: number, cloth: string): Texture {
  const [width, height] = [512, Math.round(512 / aspect)];
  return painted(width, height, (pen) => {
    const scale = Math.min((0.84 * width) / logo.width, (0.84 * height) / logo.height);
    const [w, h] = [logo.width * scale, logo.height * scale];
    const [x, y] = [(width - w) / 2, (height - h) / 2];
    pen.drawImage(logo, x, y, w, h);
    const own = colorOf(logo);
    if (!own || contrastRatio(own, cloth) >= 2.2) return;
    // A white logo on a white suit gets a ground of its own, as such patches have.
    pen.globalCompositeOperation = "destination-over";
    pen.fillStyle = relativeLuminance(own) > 0.3 ? "#15171c" : "#eceae4";
    pen.beginPath();
    pen.roundRect(x - 18, y - 18, w + 36, h + 36, 14);
    pen.fill();
  });
}

/** The mean of what is painted, read from a small copy: the graphics card takes its time to hand out a large one. */
function colorOf(logo: Logo): string | undefined {
  const pen = createCanvas(64, 64).getContext("2d", { willReadFrequently: true })!;
  pen.drawImage(logo, 0, 0, 64, 64);
  const { data } = pen.getImageData(0, 0, 64, 64);
  const sum = [0, 0, 0];
  let painted = 0;
  for (let i = 0; i < data.length; i += 4) {
    painted += data[i + 3]!;
    for (let channel = 0; channel < 3; channel++) sum[channel]! += data[i + channel]! * data[i + 3]!;
  }
  if (painted === 0) return undefined;
  return `#${sum
    .map((value) =>
      Math.round(value / painted)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}

function paintFlag(
  pen: Pen,
  country: string,
  [x, y, width, height]: readonly [number, number, number, number],
  flagMaps: RestyleSources["flagMaps"],
): void {
  const drawing = flagMaps && Object.hasOwn(flagMaps, country) ? flagMaps[country]!.image : undefined;
  const isDrawn = (drawing as Partial<Logo> | undefined)?.width;
  pen.drawImage((isDrawn ? drawing : flagMap(country).image) as Logo, x, y, width, height);
}

function flagPatch(country = "", flagMaps: RestyleSources["flagMaps"]): Texture {
  return painted(240, 160, (pen) => {
    paintFlag(pen, country, [6, 6, 228, 148], flagMaps);
    pen.strokeStyle = "#d9d6ce";
    pen.lineWidth = 5;
    pen.strokeRect(5, 5, 230, 150);
  });
}

/** "T. VASQUIN", after his flag. */
function beltName(
  { name, country = "" }: PodiumDriver,
  color: string,
  flagMaps: RestyleSources["flagMaps"],
): Texture {
  const [first, surname] = [firstNameOf(name), surnameOf(name)];
  const label = (first && first !== surname ? `${first[0]}. ${surname}` : surname).toUpperCase();
  return painted(1024, 160, (pen) => {
    pen.font = "500 92px RacewearName, sans-serif";
    pen.textBaseline = "middle";
    const wide = pen.measureText(label).width;
    const squeeze = Math.min(1, (0.78 * 1024) / wide);
    const left = (1024 - (96 + 28 + wide * squeeze)) / 2;
    paintFlag(pen, country, [left, 48, 96, 64], flagMaps);
    pen.fillStyle = color;
    pen.translate(left + 124, 84);
    pen.scale(squeeze, 1);
    pen.fillText(label, 0, 0);
  });
}
