// The champagne on its side, with foil and labels. Its axis runs along x, from the mouth to the base.

import {
  CylinderGeometry,
  Group,
  LatheGeometry,
  type Material,
  type Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  type Texture,
  TorusGeometry,
  Vector2,
  Vector3,
} from "three";
import { mix, smoothstep } from "../../js/scene/numbers";
import { box, canvasMap, crossHatch, matte, mesh, type Point } from "../podium-3d/materials";
import { foilRelief } from "./surface-detail";

const SHOULDER = 40;
/**
 * Runs from the lip over neck, shoulder and barrel, around the edge of the base and back in to
 * 0.85 on the axis, which leaves the base hollow. The lathe joins each point to the next, so their
 * order matters.
 */
const PROFILE: readonly (readonly [x: number, radius: number])[] = [
  [-1.46, 0.082],
  [-1.4, 0.095],
  [-0.9, 0.105],
  ...Array.from({ length: SHOULDER }, (_, i) => {
    const share = (i + 1) / SHOULDER;
    return [-0.9 + 0.5 * share, 0.105 + 0.14 * smoothstep(0, 1, share)] as const;
  }),
  [0.84, 0.245],
  [0.875, 0.244],
  [0.91, 0.238],
  [0.933, 0.216],
  [0.934, 0.193],
  [0.915, 0.174],
  [0.88, 0.135],
  [0.854, 0.07],
  [0.85, 0],
];

/** `noise` is the grain of the label's paper. */
export function createBottle(noise: Texture): {
  bottle: Group;
  label: Mesh;
  reflectiveMaterials: MeshStandardMaterial[];
} {
  const bottle = new Group();
  bottle.position.set(0, 0.274, 0.06);
  bottle.rotation.y = -1.35;
  const glass = new MeshPhysicalMaterial({
    color: "#0e2f19",
    roughness: 0.095,
    ior: 1.52,
    clearcoat: 0.8,
    clearcoatRoughness: 0.07,
    envMapIntensity: 1.2,
  });
  const outline = new LatheGeometry(
    PROFILE.map(([x, radius]) => new Vector2(radius, x)),
    112,
  );
  // A lathe turns its outline about y. This quarter turn sends +y to +x, which keeps the mouth at
  // negative x, where the foil is put.
  const body = mesh(bottle, outline.rotateZ(-Math.PI / 2), glass);
  body.name = "green-glass-bottle";
  body.castShadow = true;
  ring(bottle, glass, 0.229, 0.0035, 96, 0.916);

  const foil = new MeshPhysicalMaterial({
    map: foilMap(),
    metalness: 0.88,
    roughness: 0.36,
    bumpMap: foilRelief(),
    bumpScale: 0.0022,
  });
  // Where the sleeve ends, its 0.108 is barely wider than the glass, about 0.1075 there. The
  // shoulder soon grows past that, so a longer sleeve with the same radius would let the glass
  // through.
  limb(bottle, [-1.46, 0, 0], [-0.86, 0, 0], 0.1, 0.108, foil);
  mesh(bottle, new CylinderGeometry(0.101, 0.1, 0.075, 64).rotateZ(Math.PI / 2), foil, -1.47);
  ring(bottle, foil, 0.101, 0.0022, 64, -1.43);
  ring(bottle, foil, 0.108, 0.0022, 64, -0.871);

  const grain = noise.clone();
  grain.repeat.set(8, 3);
  grain.needsUpdate = true;
  const paper = new MeshStandardMaterial({
    map: labelMap(),
    roughness: 0.86,
    bumpMap: grain,
    bumpScale: 0.00016,
  });
  // The radius is 0.0002 more than the barrel's 0.245, enough to keep the paper outside the glass.
  const label = mesh(bottle, wrapGeometry(0.37, 0.79, 1.915, -0.885, 0.2452), paper);
  const seal = new MeshStandardMaterial({ map: medallionMap(), metalness: 0.25, roughness: 0.43 });
  const medallion = mesh(bottle, new CylinderGeometry(0.052, 0.054, 0.008, 48), seal, -0.84, 0.108, 0.07);
  // Half a turn, so that its letters stand up for whoever reads the label.
  medallion.rotation.set(0.54, Math.PI, 0);
  // The blocks reach from -0.2745, level with the ground under a bottle raised by 0.274, up to
  // -0.2375. The glass, lowest at -0.245, therefore sinks a little into them.
  for (const x of [-0.35, 0.53]) box(bottle, 0.1, 0.037, 0.24, matte("#22242b"), x, -0.256, 0);
  return { bottle, label, reflectiveMaterials: [glass, foil] };
}

/** A round body between two points, whose ends may differ in radius. */
export function limb(
  parent: Object3D,
  from: Point,
  to: Point,
  radiusFrom: number,
  radiusTo: number,
  material: Material,
): Mesh {
  const [a, b] = [new Vector3(...from), new Vector3(...to)];
  const along = b.clone().sub(a);
  // The cylinder's upper end becomes the `to` end, because the rotation below turns +y onto the
  // line between the points. The length has to be read here, before normalize() changes that
  // vector in place.
  const made = mesh(parent, new CylinderGeometry(radiusTo, radiusFrom, along.length(), 24, 4), material);
  made.position.copy(a).add(b).multiplyScalar(0.5);
  made.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), along.normalize());
  made.castShadow = true;
  return made;
}

/** Paper around the bottle: its top edge lies at `x0`, its left edge at `angle0`, counted from the top towards the viewer. */
function wrapGeometry(x0: number, x1: number, angle0: number, angle1: number, radius: number): PlaneGeometry {
  const sheet = new PlaneGeometry(1, 1, 96, 24);
  const { position, uv } = sheet.attributes;
  for (let i = 0; i < position!.count; i++) {
    // The sheet's middle, for the label, comes to angle 0.515 and x 0.58, so y is about 0.213 and
    // z about 0.121. With x0 below x1, angle0 must be the larger angle; otherwise the sheet faces
    // inwards and its picture is mirrored.
    const angle = mix(angle0, angle1, uv!.getX(i));
    const x = mix(x0, x1, 1 - uv!.getY(i));
    position!.setXYZ(i, x, radius * Math.cos(angle), radius * Math.sin(angle));
  }
  // The flat sheet's normals all point the same way, and would light the bent paper as if it were
  // still flat.
  sheet.computeVertexNormals();
  return sheet;
}

function ring(
  parent: Group,
  material: Material,
  radius: number,
  tube: number,
  segments: number,
  x: number,
): void {
  // A torus lies around z, so a quarter turn about y puts it around the bottle's axis.
  mesh(parent, new TorusGeometry(radius, tube, 8, segments), material, x).rotation.y = Math.PI / 2;
}

function foilMap(): Texture {
  return canvasMap(256, 256, (pen, width, height) => {
    pen.fillStyle = "#c9a24a";
    pen.fillRect(0, 0, width, height);
    pen.strokeStyle = "#94762f";
    pen.lineWidth = 0.6;
    crossHatch(pen, width, 8);
  });
}

function labelMap(): Texture {
  return canvasMap(1536, 768, (pen, width, height) => {
    pen.fillStyle = "#15141b";
    pen.fillRect(0, 0, width, height);
    pen.strokeStyle = "#7a602f";
    pen.lineWidth = 4;
    for (const edge of [18, 28]) pen.strokeRect(edge, edge, width - 2 * edge, height - 2 * edge);
    pen.fillStyle = "#5f4e2c";
    pen.textAlign = "center";
    // Each y is a baseline in pixels of this canvas. The text is painted once, so a font has to be
    // loaded by then; one that arrives later does not change the picture.
    for (const [text, y, font] of [
      ["CHAMPAGNE", 140, "64px PodiumRegular"],
      ["TARVEL", 295, "112px PodiumEvent"],
      ["Cuvée du vainqueur", 405, "84px PodiumScript"],
      ["BRUT", 555, "72px PodiumSemi"],
      ["750 ml · 12 % vol", 632, "40px PodiumRegular"],
    ] as const) {
      pen.font = font;
      pen.fillText(text, width / 2, y);
    }
  });
}

function medallionMap(): Texture {
  return canvasMap(256, 256, (pen, width, height) => {
    pen.fillStyle = "#8c1620";
    pen.fillRect(0, 0, width, height);
    pen.strokeStyle = pen.fillStyle = "#d7b04e";
    pen.lineWidth = 5;
    pen.beginPath();
    // The disc's faces show only the circle that fits into the square canvas, with radius 128.
    // This ring reaches 110.5 with its line's width, which leaves a red rim outside it.
    pen.arc(128, 128, 108, 0, 2 * Math.PI);
    pen.stroke();
    pen.font = "bold 68px Georgia";
    pen.textAlign = "center";
    pen.fillText("TV", 128, 152);
  });
}
