// What the pen leaves on the bottle: painted flat, and laid around the glass.

import {
  type CanvasTexture,
  type Group,
  type Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
  Vector3,
} from "three";
import { changeShader } from "../../js/scene/shaders";
import { canvasMap, mesh } from "../podium-3d/materials";
import { INK, type Writing } from "./handwriting";

/** Just above the glass. */
const RADIUS = 0.249;
const LINE = { colour: "#f0cf88", width: 8 };
/** How thick it lies on the glass, in metres. */
const BEAD = 0.003;
/** Rows of the picture for each pixel of the ink: along the bottle they lie far apart. */
const FINE = 2;

export class Ink {
  readonly texture: CanvasTexture<HTMLCanvasElement> = canvasMap(INK.width, INK.height * FINE, (pen) =>
    pen.scale(1, FINE),
  );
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
    raise(this.material);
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
    // The point is round on the glass, so it isn't on this canvas.
    const flat = Math.sqrt(INK.stretch);
    pen.save();
    pen.scale(flat, 1 / flat);
    pen.stroke();
    pen.restore();
    this.texture.needsUpdate = true;
  }
}

/** The line is a bead of metal, and no flat print. */
function raise(ink: MeshStandardMaterial): void {
  changeShader(ink, "raised ink", {
    fragment: {
      normal_fragment_maps: `
vec2 right = dFdx(vMapUv), down = dFdy(vMapUv);
float here = textureLod(map, vMapUv, 1.5).a;
vec2 slope = ${BEAD} * vec2(textureLod(map, vMapUv + right, 1.5).a - here, textureLod(map, vMapUv + down, 1.5).a - here);
vec3 acrossGlass = dFdx(-vViewPosition), downGlass = dFdy(-vViewPosition);
vec3 one = cross(downGlass, normal), other = cross(normal, acrossGlass);
float area = dot(acrossGlass, one);
normal = normalize(abs(area) * normal - sign(area) * (slope.x * one + slope.y * other));`,
    },
  });
}

/** In the bottle's own coordinates. */
export function pointOnBottle(px: number, py: number): Vector3 {
  const angle = 0.45 + 1.4 * (0.5 - px / INK.width);
  return new Vector3(-0.43 + (0.91 * py) / INK.height, RADIUS * Math.cos(angle), RADIUS * Math.sin(angle));
}
