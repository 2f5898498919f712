// The pen. Its point is the origin, and it stands upright.

import { ConeGeometry, Group, MeshPhysicalMaterial, MeshStandardMaterial, type Texture } from "three";
import { canvasMap, matte, mesh } from "../podium-3d/materials";
import { limb } from "./bottle";

export function createPen(): Group {
  const pen = new Group();
  const lacquer = new MeshPhysicalMaterial({ map: printMap(), roughness: 0.31, clearcoat: 0.5 });
  limb(pen, [0, 0.041, 0], [0, 0.5, 0], 0.028, 0.028, lacquer).rotateY(Math.PI);
  const metal = new MeshStandardMaterial({ color: "#a8813a", metalness: 0.65, roughness: 0.34 });
  limb(pen, [0, 0.01, 0], [0, 0.055, 0], 0.006, 0.019, metal);
  mesh(pen, new ConeGeometry(0.005, 0.02, 16), matte("#f0cf88"), 0, 0.01).rotation.x = Math.PI;
  return pen;
}

function printMap(): Texture {
  return canvasMap(512, 1024, (pen, width, height) => {
    pen.fillStyle = "#0d0f1a";
    pen.fillRect(0, 0, width, height);
    pen.translate(width / 2, height / 2);
    pen.rotate(-Math.PI / 2);
    pen.fillStyle = "#8f7a4c";
    pen.font = "72px PodiumEvent";
    pen.textAlign = "center";
    pen.textBaseline = "middle";
    pen.fillText("TARVEL", 0, 0);
  });
}
