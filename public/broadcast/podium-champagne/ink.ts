// What the pen leaves on the bottle: painted flat, and laid around the glass.

import {
  type CanvasTexture,
  type Group,
  type Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
  Vector3,
} from "three";
import { canvasMap, mesh } from "../podium-3d/materials";
import { INK, type Writing } from "./handwriting";

/** Just above the glass. */
const RADIUS = 0.249;
const LINE = { colour: "#f0cf88", width: 6.5 };

export class Ink {
  readonly texture: CanvasTexture<HTMLCanvasElement> = canvasMap(INK.width, INK.height, () => {});
  readonly material = new MeshStandardMaterial({
    map: this.texture,
    transparent: true,
    depthWrite: false,
    metalness: 0.6,
    roughness: 0.32,
  });
  readonly surface: Mesh;
  #drawn = -1;

  constructor(bottle: Group) {
    const sheet = new PlaneGeometry(1, 1, 100, 36);
    const { position, uv } = sheet.attributes;
    for (let i = 0; i < position!.count; i++) {
      const { x, y, z } = pointOnBottle(INK.width * uv!.getX(i), INK.height * (1 - uv!.getY(i)));
      position!.setXYZ(i, x, y, z);
    }
    sheet.computeVertexNormals();
    this.surface = mesh(bottle, sheet, this.material);
    this.surface.renderOrder = 2;
  }

  /** Another name begins on clean glass. */
  clear(): void {
    this.#drawn = -1;
  }

  draw({ total, segments }: Writing, progress: number): void {
    if (progress === this.#drawn) return;
    this.#drawn = progress;
    // A canvas that was only cleared reaches the graphics card as it was before, when the film goes back to its clean glass.
    this.material.opacity = progress > 0 ? 1 : 0;
    const pen = this.texture.image.getContext("2d")!;
    const way = progress * total;
    pen.clearRect(0, 0, INK.width, INK.height);
    pen.beginPath();
    for (const { a, b, start, end, penDown } of segments) {
      if (start >= way) break;
      if (!penDown) continue;
      const share = Math.min(1, (way - start) / (end - start));
      pen.moveTo(a.x, a.y);
      pen.lineTo(a.x + (b.x - a.x) * share, a.y + (b.y - a.y) * share);
    }
    pen.strokeStyle = LINE.colour;
    pen.lineCap = pen.lineJoin = "round";
    pen.lineWidth = LINE.width;
    pen.stroke();
    this.texture.needsUpdate = true;
  }
}

/** In the bottle's own coordinates. */
export function pointOnBottle(px: number, py: number): Vector3 {
  const angle = 0.45 + 1.4 * (0.5 - px / INK.width);
  return new Vector3(-0.43 + (0.91 * py) / INK.height, RADIUS * Math.cos(angle), RADIUS * Math.sin(angle));
}
