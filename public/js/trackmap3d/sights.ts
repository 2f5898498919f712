// What is seen from all over a circuit: the big wheel of its fair, and the tower that race control or visitors look down from.

import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  type Shape,
  TorusGeometry,
} from "three";
import { mergeParts, type Part, paintVertices } from "../scene/merge";
import { type Plot, plotOf } from "./paddock";
import { headingOf, type Venue } from "./venue";

const STEEL = "#c9ccd2";
const CABINS = ["#a8322c", "#b9bcc0", "#2f5a94", "#c39a35"] as const;
const SPOKES = 16;
/** Metres between the wheel's two rims, and from the ground to the lower ones. */
const WHEEL = { thickness: 2.6, clearance: 3, cabin: 2 };

const GLASS = "#3d4a5c";
const FLOOR = "#d3d2cc";
/** Storeys and their height, and how far each is drawn in beside the one below. */
const TOWER = { storeys: 8, height: 5, drawnIn: 0.07, eaves: 1.6 };

export function buildSights(
  { scene, dayTint }: Venue,
  wheels: readonly Shape[],
  towers: readonly Shape[],
): void {
  const stand = (shapes: readonly Shape[], build: (plot: Plot) => Part<string>[]) =>
    shapes.flatMap((shape) => {
      const plot = plotOf(shape);
      if (!plot) return [];
      const { middle, along } = plot;
      const place = new Matrix4().makeRotationY(headingOf(along)).setPosition(middle.x, 0, middle.z);
      const parts = build(plot);
      for (const { geometry } of parts) geometry.applyMatrix4(place);
      return parts;
    });
  const parts = [...stand(wheels, wheelParts), ...stand(towers, towerParts)];
  if (parts.length === 0) return;
  const { geometry, tags } = mergeParts(parts);
  const paint = new MeshStandardMaterial({ vertexColors: true, color: "#858a96", roughness: 0.5 });
  const mesh = new Mesh(
    paintVertices(geometry, tags, (colour) => colour),
    dayTint(paint, 4.1, 3.9, 3.5),
  );
  mesh.castShadow = true;
  scene.add(mesh);
}

/** It stands along its plot, which is as long as the wheel is high. */
function wheelParts({ length }: Plot): Part<string>[] {
  const radius = length / 2;
  const hub = radius + WHEEL.clearance;
  const steel = (geometry: BufferGeometry): Part<string> => ({ tag: STEEL, geometry });
  const rims = [-1, 1].map((side) =>
    steel(
      new TorusGeometry(radius, 0.45, 4, 40)
        .rotateY(Math.PI / 2)
        .translate((side * WHEEL.thickness) / 2, hub, 0),
    ),
  );
  const spokes = Array.from({ length: SPOKES }, (_, i) => (i * 2 * Math.PI) / SPOKES).flatMap((angle, i) => [
    steel(
      new BoxGeometry(0.3, radius, 0.3)
        .translate(0, radius / 2, 0)
        .rotateX(angle)
        .translate(0, hub, 0),
    ),
    {
      tag: CABINS[i % CABINS.length]!,
      geometry: new BoxGeometry(WHEEL.cabin, WHEEL.cabin, WHEEL.cabin).translate(
        0,
        hub + radius * Math.cos(angle) - WHEEL.cabin / 2,
        radius * Math.sin(angle),
      ),
    },
  ]);
  const lean = Math.atan2(0.45 * radius, hub);
  const legs = [-1, 1].flatMap((side) =>
    [-1, 1].map((way) =>
      steel(
        new CylinderGeometry(0.45, 0.7, hub / Math.cos(lean), 5)
          .translate(0, -hub / Math.cos(lean) / 2, 0)
          .rotateX(way * lean)
          .translate(side * (WHEEL.thickness / 2 + 1), hub, 0),
      ),
    ),
  );
  return [...rims, ...spokes, ...legs];
}

/** Glass between wide floors, as narrow again as it is high. */
function towerParts({ width }: Plot): Part<string>[] {
  return Array.from({ length: TOWER.storeys }, (_, storey) => {
    const size = width * (1 - TOWER.drawnIn * storey);
    const foot = storey * TOWER.height;
    const slab = size + 2 * TOWER.eaves;
    return [
      {
        tag: GLASS,
        geometry: new BoxGeometry(size, TOWER.height, size).translate(0, foot + TOWER.height / 2, 0),
      },
      { tag: FLOOR, geometry: new BoxGeometry(slab, 0.7, slab).translate(0, foot + TOWER.height, 0) },
    ];
  }).flat();
}
