// Borders and coasts, small enough to be served.

/** Places in turn, longitude before latitude, in twelfths of a degree. The first is given, the others as steps from the one before. */
export type Outline = number[];

/** Shapes that share their borders: each piece of border is there once, and shapes name the pieces around them. */
export interface Topology {
  transform: { scale: [number, number]; translate: [number, number] };
  arcs: [number, number][][];
  objects: Record<string, { geometries: Shape[] }>;
}
type Shape = { type: "Polygon"; arcs: number[][] } | { type: "MultiPolygon"; arcs: number[][][] };

const STEPS_A_DEGREE = 12;
const ROUND_THE_EARTH = 360 * STEPS_A_DEGREE;

/** Each country as the outlines of its pieces. */
export function countryOutlines(topology: Topology): Outline[][] {
  return outlinesOf(topology, "countries");
}

export function landOutlines(topology: Topology): Outline[] {
  return outlinesOf(topology, "land").flat();
}

function outlinesOf({ transform: { scale, translate }, arcs, objects }: Topology, name: string): Outline[][] {
  const pieces = arcs.map((arc) => {
    let [x, y] = [0, 0];
    return arc.map(([dx, dy]) => {
      x += dx;
      y += dy;
      return [x * scale[0] + translate[0], y * scale[1] + translate[1]] as const;
    });
  });
  // A negative number is the same piece, walked the other way.
  const around = (ring: number[]) =>
    ring.flatMap((piece) => (piece < 0 ? pieces[~piece]!.toReversed() : pieces[piece]!).slice(1));
  return objects[name]!.geometries.map((shape) => {
    const rings =
      shape.type === "Polygon" ? shape.arcs : shape.type === "MultiPolygon" ? shape.arcs.flat() : [];
    return rings.map((ring) => inSteps(around(ring))).filter((outline) => outline.length >= 8);
  });
}

function inSteps(places: (readonly [number, number])[]): Outline {
  const outline: Outline = [];
  let [x, y] = [0, 0];
  for (const [longitude, latitude] of [...places, places[0]!]) {
    const nextY = Math.round(latitude * STEPS_A_DEGREE);
    let nextX = Math.round(longitude * STEPS_A_DEGREE);
    // Where the map ends, countries do not.
    if (outline.length > 0) nextX += Math.round((x - nextX) / ROUND_THE_EARTH) * ROUND_THE_EARTH;
    if (outline.length > 0 && nextX === x && nextY === y) continue;
    outline.push(nextX - x, nextY - y);
    [x, y] = [nextX, nextY];
  }
  return outline;
}
