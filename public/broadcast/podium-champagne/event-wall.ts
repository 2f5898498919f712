// The printed wall behind the table, which tells where and when the race was.

import {
  type CanvasTexture,
  type Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  PlaneGeometry,
  type Scene,
  type Texture,
} from "three";
import { signatureDate } from "../../podium/presentation";
import { box, canvasMap, matte, mesh, seeded } from "../podium-3d/materials";
import type { CeremonySignature } from "../podium-sequence/ceremony";

const WALL = { width: 12, height: 5, left: -6, top: 3.65, middle: 1.15 };
const PRINT = { width: 4096, height: 1708 };
const COLOURS = { ground: [46, 51, 70], text: "#a3a9bd", track: "#d4d3d8" } as const;

/** Metres in the scene. */
interface PrintBox {
  left: number;
  width: number;
  top: number;
  bottom: number;
}
const ROUND: PrintBox = { left: -1.5, width: 0.815, top: 1.14, bottom: 1.017 };
const TRACK: PrintBox = { left: -2.05, width: 1.5, top: 0.83, bottom: 0.33 };
const DATE: PrintBox = { left: -1.94, width: 1.25, top: 0.2, bottom: 0.07 };
const LAYOUT = Object.freeze({
  roundLeft: ROUND.left,
  roundWidth: ROUND.width,
  roundTop: ROUND.top,
  roundBottom: ROUND.bottom,
  trackTop: TRACK.top,
  trackBottom: TRACK.bottom,
  dateTop: DATE.top,
  dateBottom: DATE.bottom,
});

export type PrintedPanel = Mesh<PlaneGeometry, MeshPhysicalMaterial>;

export function createEventWall(scene: Scene, noise: Texture): { wall: Mesh; panel: PrintedPanel } {
  const { width, height, middle } = WALL;
  const wall = box(scene, width, height, 0.2, matte("#42474d", 0.91), 0, middle, -1.65);

  const map = canvasMap(PRINT.width, PRINT.height, () => {});
  map.anisotropy = 8;
  const bumpMap = noise.clone();
  bumpMap.repeat.set(42, 18);
  bumpMap.needsUpdate = true;
  const print = new MeshPhysicalMaterial({
    map,
    bumpMap,
    bumpScale: 0.0006,
    roughness: 0.73,
    clearcoat: 0.1,
    clearcoatRoughness: 0.62,
  });
  const panel = mesh(scene, unevenSheet(width, height), print, 0, middle, -1.545);
  panel.name = "printed-event-wall";

  const seam = matte("#17161f", 0.9);
  for (const x of [-2.7, 0.9]) box(scene, 0.008, height, 0.014, seam, x, middle, -1.535).castShadow = true;
  const rail = new MeshStandardMaterial({ color: "#989ba5", roughness: 0.42, metalness: 0.72 });
  box(scene, width, 0.072, 0.037, rail, 0, -1.31, -1.531);
  for (const y of [-1.27, -1.235, -1.2]) box(scene, width, 0.004, 0.008, rail, 0, y, -1.535);
  return { wall, panel };
}

export function paintEventWall(panel: PrintedPanel, { round, track, date }: CeremonySignature): void {
  const texture = panel.material.map as CanvasTexture<HTMLCanvasElement>;
  const pen = texture.image.getContext("2d")!;
  const printDate = signatureDate(date);
  Object.assign(panel.userData, { printDate, printLayout: LAYOUT });
  paintGround(pen);
  print(pen, `ROUND ${round}`, "700 100px PodiumSemi", COLOURS.text, ROUND);
  print(pen, track, "200px PodiumEvent", COLOURS.track, TRACK, 3);
  print(pen, printDate, "700 100px PodiumSemi", COLOURS.text, DATE);
  texture.needsUpdate = true;
}

/** Without its grain, so dark a wall would show steps in its shading. */
function paintGround(pen: CanvasRenderingContext2D): void {
  const pixels = pen.createImageData(PRINT.width, PRINT.height);
  const draw = seeded(717);
  for (let at = 0; at < pixels.data.length; at += 4) {
    const step = 2 * (draw() - 0.5);
    for (let i = 0; i < 3; i++) pixels.data[at + i] = COLOURS.ground[i]! + step;
    pixels.data[at + 3] = 255;
  }
  pen.putImageData(pixels, 0, 0);
}

/** Fills the box from edge to edge, however long the text is. */
function print(
  pen: CanvasRenderingContext2D,
  text: string,
  font: string,
  colour: string,
  place: PrintBox,
  outline = 0,
): void {
  if (text.trim() === "") return;
  const perMetre = PRINT.width / WALL.width;
  pen.save();
  pen.font = font;
  const ink = pen.measureText(text);
  const width = ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight;
  const height = ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent;
  pen.translate((place.left - WALL.left) * perMetre, ((WALL.top - place.top) * PRINT.height) / WALL.height);
  pen.scale(
    (place.width * perMetre) / width,
    ((place.top - place.bottom) * PRINT.height) / WALL.height / height,
  );
  pen.fillStyle = pen.strokeStyle = colour;
  pen.lineJoin = "round";
  pen.lineWidth = outline;
  const [x, y] = [ink.actualBoundingBoxLeft, ink.actualBoundingBoxAscent];
  if (outline > 0) pen.strokeText(text, x, y);
  pen.fillText(text, x, y);
  pen.restore();
}

function unevenSheet(width: number, height: number): PlaneGeometry {
  const sheet = new PlaneGeometry(width, height, 96, 40);
  const { position } = sheet.attributes;
  for (let i = 0; i < position!.count; i++) {
    const [x, y] = [position!.getX(i), position!.getY(i)];
    const wave = 0.0018 * Math.sin(3.2 * x) * Math.sin(2.1 * y) + 0.0008 * Math.sin(9 * x + 4 * y);
    position!.setZ(i, wave);
  }
  sheet.computeVertexNormals();
  return sheet;
}
