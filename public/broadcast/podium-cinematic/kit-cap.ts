// The cap that a driver is given on the podium, in the colours of his place.

import { DoubleSide, Mesh, MeshStandardMaterial, type Texture } from "three";
import { createCanvas, textureOf } from "../../js/scene/paint";
import type { Logo } from "../podium-3d/stage-pictures";
import type { CapAssets } from "./cap";

const SIZE = 1024;
/** Shares of the picture, from its upper left corner. */
const VISOR_UNDERSIDE = [0.11, 0.19, 0.46, 0.5] as const;
const CAP_LOGO = { u: 0.499, v: 0.918, width: 0.19 };

/** By its colours: a driver wears the same cap on the sofa and on the podium. */
const painted = new Map<string, Texture>();

interface CapColors {
  crown: string;
  underside: string;
}

export function buildCap({ geometry, detail }: CapAssets, colors: CapColors, logo?: Logo): Mesh {
  const key = `${colors.crown} ${colors.underside}`;
  const map = painted.get(key) ?? capTexture(colors, detail, logo);
  painted.set(key, map);
  const cap = new Mesh(geometry, new MeshStandardMaterial({ map, roughness: 0.9, side: DoubleSide }));
  cap.name = "podium-cap";
  cap.position.y = 0.009;
  cap.castShadow = cap.receiveShadow = true;
  return cap;
}

function capTexture({ crown, underside }: CapColors, detail: ImageBitmap, logo?: Logo): Texture {
  const canvas = createCanvas(SIZE, SIZE);
  const pen = canvas.getContext("2d")!;
  pen.fillStyle = crown;
  pen.fillRect(0, 0, SIZE, SIZE);
  const [left, top, right, bottom] = VISOR_UNDERSIDE.map((share) => share * SIZE) as [
    number,
    number,
    number,
    number,
  ];
  pen.fillStyle = underside;
  pen.fillRect(left, top, right - left, bottom - top);
  // Mid-grey where cloth is even, so that only weave and stitches show.
  pen.globalCompositeOperation = "overlay";
  pen.drawImage(detail, 0, 0, SIZE, SIZE);
  pen.globalCompositeOperation = "source-over";
  if (logo) {
    const width = CAP_LOGO.width * SIZE;
    const height = (width * logo.height) / logo.width;
    pen.drawImage(logo, CAP_LOGO.u * SIZE - width / 2, CAP_LOGO.v * SIZE - height / 2, width, height);
  }
  const texture = textureOf(canvas);
  texture.flipY = false;
  return texture;
}
