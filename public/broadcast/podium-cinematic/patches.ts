// What is sewn onto a race suit: logos, flags, the name on the belt and the one on the back.

import {
  type BufferGeometry,
  Euler,
  Mesh,
  MeshStandardMaterial,
  Quaternion,
  Raycaster,
  type Texture,
  Vector3,
} from "three";
import { firstNameOf, isWholeName, relativeLuminance, surnameOf } from "../../js/driver-format-core";
import type { Pen } from "../../js/scene/paint";
import { drawWithin } from "../podium-3d/logos";
import { canvasMap, type Point } from "../podium-3d/materials";
import { BACK_NAME } from "../podium-3d/part-names";
import type { NameMark, PersonFigure } from "../podium-3d/people";
import { project } from "../podium-3d/projection";
import { PLAIN } from "../podium-3d/racing-suit";
import type { SeatedFigure } from "../podium-3d/seated-driver";
import type { Logo } from "../podium-3d/stage-pictures";
import type { Joint } from "../podium-sequence/assets";
import type { PodiumDriver } from "../podium-sequence/ceremony";

export interface Badges {
  brandLogo: Logo;
  seriesLogo: Logo;
  /** By country code. */
  flagMaps?: Readonly<Record<string, Texture>>;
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
const [LEFT, RIGHT] = [new Vector3(1, 0, 0), new Vector3(-1, 0, 0)];

/** Takes the place of the name on his back, too. */
export function sewPatches(
  figure: PersonFigure | SeatedFigure,
  driver: PodiumDriver,
  lettering: string,
  { brandLogo, seriesLogo, flagMaps }: Badges,
  isSeated: boolean,
): void {
  const { suit, joints } = figure;
  const trunk = jointNamed(joints, "torso");
  const cloth = driver.color ?? PLAIN.color;
  const logo = (image: Logo, width: number, height: number) => ({
    map: logoPatch(image, width / height, cloth),
    width,
    height,
  });
  const aside = (point: Vector3, x: number) => point.setX(point.x + x);
  const flag = { map: flagPatch(driver.country, flagMaps), width: 0.065, height: 0.043 };
  const patches: Patch[] = [
    { ...flag, origin: along(jointNamed(joints, "l-upper-arm"), 0.38), direction: LEFT },
    {
      ...logo(seriesLogo, 0.07, 0.035),
      origin: along(jointNamed(joints, "r-upper-arm"), 0.38),
      direction: RIGHT,
    },
  ];
  if (isSeated) {
    patches.push({ ...logo(brandLogo, 0.13, 0.05), origin: along(trunk, 0.5), direction: BACK });
  } else {
    const belt = { map: beltName(driver, lettering, flagMaps), width: 0.23, height: 0.036 };
    patches.push(
      { ...logo(brandLogo, 0.105, 0.042), origin: aside(along(trunk, 0.71), 0.088), direction: FRONT },
      { ...logo(seriesLogo, 0.1, 0.05), origin: aside(along(trunk, 0.71), -0.088), direction: FRONT },
      { ...belt, origin: along(trunk, 0.136), direction: FRONT },
    );
  }
  for (const patch of patches) sew(suit, patch);

  const mark = backNameOf(figure);
  if (!mark) return;
  const name = sew(suit, {
    map: mark.map,
    origin: along(trunk, 0.86),
    direction: BACK,
    width: 0.3,
    height: 0.047,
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
  const size = new Vector3(width, height, 0.045);
  const geometry = project(suit, hit.point, new Euler().setFromQuaternion(facing), size);
  const patch = new Mesh(
    geometry.applyMatrix4(suit.parent!.matrixWorld.clone().invert()),
    new MeshStandardMaterial({
      map,
      roughness: 0.74,
      transparent: true,
      depthWrite: false,
      polygonOffset: true,
      polygonOffsetFactor: -4,
      polygonOffsetUnits: -4,
    }),
  );
  patch.name = "v2-suit-patch";
  patch.renderOrder = 1;
  patch.receiveShadow = true;
  suit.parent!.add(patch);
  return patch;
}

/** As wide for its height as the patch, or the logo would be stretched. */
function logoPatch(logo: Logo, aspect: number, cloth: string): Texture {
  const [width, height] = [512, Math.round(512 / aspect)];
  return canvasMap(width, height, (pen) =>
    drawWithin(pen, logo, { width: 0.84 * width, height: 0.84 * height, x: width / 2, y: height / 2 }, cloth),
  );
}

function paintFlag(
  pen: Pen,
  country: string,
  [x, y, width, height]: readonly [number, number, number, number],
  flagMaps: Badges["flagMaps"],
): void {
  const drawing = flagMaps && Object.hasOwn(flagMaps, country) ? flagMaps[country]!.image : undefined;
  if ((drawing as Partial<Logo> | undefined)?.width) pen.drawImage(drawing as Logo, x, y, width, height);
  else drawFlag(pen, country, [x, y, width, height]);
}

/** Without the flags of an event, such as in the ceremony that stands in for one. */
function drawFlag(
  pen: Pen,
  country: string,
  [x, y, width, height]: readonly [number, number, number, number],
): void {
  const fill = (color: string, left: number, top: number, wide: number, high: number) => {
    pen.fillStyle = color;
    pen.fillRect(left, top, wide, high);
  };
  pen.save();
  pen.beginPath();
  pen.rect(x, y, width, height);
  pen.clip();
  pen.translate(x, y);
  if (country === "IT") {
    for (const [i, color] of ["#008c45", "#f1f2f1", "#cd212a"].entries())
      fill(color, (i * width) / 3, 0, width / 3 + 1, height);
  } else if (country === "NL") {
    for (const [i, color] of ["#ae1c28", "#ffffff", "#21468b"].entries())
      fill(color, 0, (i * height) / 3, width, height / 3 + 1);
  } else {
    fill("#012169", 0, 0, width, height);
    pen.beginPath();
    pen.moveTo(0, 0);
    pen.lineTo(width, height);
    pen.moveTo(width, 0);
    pen.lineTo(0, height);
    const colors = ["#ffffff", "#c8102e"] as const;
    for (const [i, color] of colors.entries()) {
      pen.strokeStyle = color;
      pen.lineWidth = [0.2, 0.07][i]! * height;
      pen.stroke();
    }
    for (const [i, color] of colors.entries()) {
      const bar = [0.34, 0.2][i]! * height;
      fill(color, (width - bar) / 2, 0, bar, height);
      fill(color, 0, (height - bar) / 2, width, bar);
    }
  }
  pen.restore();
}

function flagPatch(country = "", flagMaps: Badges["flagMaps"]): Texture {
  return canvasMap(240, 160, (pen) => {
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
  flagMaps: Badges["flagMaps"],
): Texture {
  const [first, surname] = [firstNameOf(name), surnameOf(name)];
  const label = (first && !isWholeName(surname, first) ? `${first[0]}. ${surname}` : surname).toUpperCase();
  return canvasMap(1024, 160, (pen) => {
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
