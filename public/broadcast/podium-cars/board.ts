// The board before a parked car, which says where it has finished.

import {
  Group,
  type Material,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  type Texture,
} from "three";
import { drawWithin } from "../podium-3d/logos";
import { box, canvasMap, mesh } from "../podium-3d/materials";
import type { Logo } from "../podium-3d/stage-pictures";
import type { Station } from "./timeline";

const SIZE = { width: 1.02, height: 1.65 };
/** Over all cars, which are drawn over the whole set. */
const DRAWN = { backing: 20, face: 21 };

/** `away` is how far before the car's middle it stands. It leans about its foot. */
export function buildBoard(
  scene: Object3D,
  { position, x, z }: Station,
  away: number,
  dark: Material,
  logo: Logo,
): Group {
  const board = new Group();
  board.position.set(x + away, 0.018, z);
  scene.add(board);
  box(scene, 0.4, 0.05, 0.93, dark, x + away, 0.025, z);
  const { width, height } = SIZE;
  const onTop = { transparent: true, depthTest: false, depthWrite: false };
  const backing = box(board, 0.045, height, width, Object.assign(dark.clone(), onTop), 0, height / 2);
  backing.renderOrder = DRAWN.backing;
  const print = new MeshStandardMaterial({ ...onTop, map: boardMap(position, logo), roughness: 0.75 });
  const face = mesh(board, new PlaneGeometry(width, height), print, 0.026, height / 2);
  face.rotation.y = Math.PI / 2;
  face.renderOrder = DRAWN.face;
  return board;
}

function boardMap(position: number, logo: Logo): Texture {
  return canvasMap(512, 1024, (pen, width, height) => {
    const fill = (color: string, ...place: [number, number, number, number]) => {
      pen.fillStyle = color;
      pen.fillRect(...place);
    };
    const isWinner = position === 1;
    const ground = isWinner ? "#dc1c08" : "#15141b";
    fill(ground, 0, 0, width, height);
    fill(isWinner ? "#d4d3d8" : "#f01206", 6, 6, 500, 4);
    drawWithin(pen, logo, { width: 410, height: 280, x: width / 2, y: 232 }, ground);
    fill(isWinner ? "#d4d3d8" : "#55545f", 45, 404, 422, 2);
    pen.fillStyle = "#d4d3d8";
    pen.textAlign = "center";
    pen.textBaseline = "middle";
    pen.font = "480px PodiumNumbers";
    pen.fillText(String(position), width / 2, 705);
  });
}
