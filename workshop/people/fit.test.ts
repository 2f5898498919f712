// The ceremony puts its own eyeballs, caps, collars and lettering on these people, each at a fixed place. A new face or
// suit must still fit them.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { BufferGeometry } from "three";
import { describe, expect, test } from "vitest";
import { readShapes } from "../../public/broadcast/podium-3d/shapes";
import type { SeatedFile, StandingFile } from "../../public/broadcast/podium-sequence/assets";

type Triple = [number, number, number];

/**
 * These paths start at the working directory, so the tests have to run from the root of the
 * project.
 */
const folder = (scene: string) => `public/broadcast/podium-${scene}/assets`;
const read = (scene: string, name: string) =>
  JSON.parse(readFileSync(join(folder(scene), name), "utf8")) as object;
const standing = readShapes<StandingFile>(read("3d", "ceremony-people.json"));
const seated = readShapes<SeatedFile>(read("room", "seated-people.json"));

/**
 * The attribute must have three values for each vertex.
 */
function points(geometry: BufferGeometry, attribute = "position"): Triple[] {
  return triples(geometry.getAttribute(attribute).array);
}
/**
 * Serves for places, and also for an index, where each triple is the three corners of one
 * triangle.
 */
function triples(values: ArrayLike<number>): Triple[] {
  return Array.from({ length: values.length / 3 }, (_, i) => [
    values[3 * i]!,
    values[3 * i + 1]!,
    values[3 * i + 2]!,
  ]);
}
/**
 * On an empty list reduce throws, so a selection below that finds no vertices fails its test
 * instead of passing unseen. Spreading the values into Math.min could exceed the number of
 * arguments a call may have.
 */
const range = (values: number[]) => ({
  from: values.reduce((a, b) => Math.min(a, b)),
  to: values.reduce((a, b) => Math.max(a, b)),
});
/**
 * In the head's own measures: headPosition has to be added for its place on the body.
 */
const head = points(standing.head);

test("the files hold everybody, standing and seated, with one and the same head", () => {
  // Whatever is not a geometry, such as joints and headPosition, is passed over.
  const names = (people: object) =>
    Object.entries(people).flatMap(([name, part]) => (part.isBufferGeometry ? name : []));
  expect(names(standing).sort()).toEqual([
    "crowdDetailed",
    "crowdDetailedHead",
    "crowdSimple",
    "crowdSimpleHead",
    "hands",
    "handsOnChest",
    "head",
    "officialBody",
    "shoes",
    "suit",
    "suitHandOnChest",
  ]);
  expect(names(seated).sort()).toEqual(["hands", "head", "suit"]);
  // Since both heads are equal vertex by vertex, the tests below measure only the standing one.
  expect(points(seated.head)).toEqual(head);
  expect(seated.anatomy).toBe("adult-male-race-overall");
  for (const people of [standing, seated]) {
    expect(people.joints.map(({ name }) => name).sort()).toEqual(["l-upper-arm", "r-upper-arm", "torso"]);
    // Left is where x is positive. A mirrored body would have the right names and still fail here.
    expect(people.joints.find(({ name }) => name === "l-upper-arm")!.start[0]).toBeGreaterThan(0.1);
  }
});

test("every suit knows where its cloth lies on the unposed body", () => {
  for (const suit of [standing.suit, standing.suitHandOnChest, seated.suit]) {
    // One triple for each vertex, with its place on the unposed body. That is why the seated suit
    // has to span the same heights as the standing ones, from below 0.12 to above 1.53.
    const tailoring = points(suit, "tailoring");
    expect(tailoring).toHaveLength(points(suit).length);
    const height = range(tailoring.map(([, y]) => y));
    expect(height.from).toBeLessThan(0.12);
    expect(height.to).toBeGreaterThan(1.53);
  }
});

// Vertices that share a place get the mean of their normals. Where front and back of something thin meet in one place,
// nothing remains of it, and the picture gets holes of no colour that spread with every blur.
test.each<[string, BufferGeometry]>([
  ["head", standing.head],
  ["suit", standing.suit],
  ["suit with the hand on the chest", standing.suitHandOnChest],
  ["seated suit", seated.suit],
])("the %s keeps a normal everywhere", (_, shape) => {
  const places = points(shape);
  // First step: each triangle adds its normal to its three corners. The cross product is not
  // brought to length 1, so large triangles count for more.
  const normals = places.map((): Triple => [0, 0, 0]);
  for (const corners of triples(shape.index!.array)) {
    const [a, b, c] = corners.map((corner) => places[corner]!) as [Triple, Triple, Triple];
    const [u, v] = [b.map((value, axis) => value - a[axis]!), c.map((value, axis) => value - a[axis]!)];
    for (const corner of corners) {
      for (let axis = 0; axis < 3; axis++) {
        // The two other axes in turn: for x they are y and z, for y they are z and x.
        const [j, k] = [(axis + 1) % 3, (axis + 2) % 3];
        normals[corner]![axis]! += u[j]! * v[k]! - u[k]! * v[j]!;
      }
    }
  }
  // Second step: vertices in one place add up their normals, each at length 1. A front of (0, 0,
  // 1) and a back of (0, 0, -1) leave 0, which the last line refuses.
  const shared = new Map<string, Triple>();
  normals.forEach((normal, i) => {
    // Rounded to a hundredth of a millimetre, so that tiny differences do not part vertices that
    // share a place.
    const place = places[i]!.map((value) => Math.round(value * 1e5)).join();
    const sum = shared.get(place) ?? [0, 0, 0];
    // A vertex without any area around it has length 0; dividing by 1 instead keeps NaN out of the
    // sum.
    const length = Math.hypot(...normal) || 1;
    shared.set(place, sum.map((value, axis) => value + normal[axis]! / length) as Triple);
  });
  expect(range([...shared.values()].map((normal) => Math.hypot(...normal))).from).toBeGreaterThan(0.01);
});

describe("measures", () => {
  test("a standing driver is 1.80 m tall, a seated one keeps his cap in the picture", () => {
    const soles = range(points(standing.shoes).map(([, y]) => y)).from;
    const crown = standing.headPosition[1] + range(head.map(([, y]) => y)).to;
    // Two digits allow less than 0.005 either way, so 5 mm here and at the crown.
    expect(soles).toBeCloseTo(0, 2);
    expect(crown).toBeCloseTo(1.8, 2);
    expect(standing.headPosition[1]).toBeCloseTo(1.57, 3);
    expect(seated.headPosition[1]).toBeLessThanOrEqual(1.17);
    // Only cloth near the middle and not far forward counts, so that the legs in front cannot set
    // the lowest point.
    const seat = points(seated.suit).filter(([x, , z]) => Math.abs(x) < 0.15 && z < 0.25);
    expect(range(seat.map(([, y]) => y)).from).toBeCloseTo(0.53, 1);
  });

  test("hair and cap fit over the skull", () => {
    // The angle is 0 towards the face and half a turn at the back, around an axis at z 0.055.
    const scalp = head.filter(([x, y, z]) => y > hairline(Math.atan2(x, z - 0.055)) && Math.abs(x) < 0.08);
    // Distance from the middle of an ellipsoid, where 1 is its surface: (0, 0.232, 0.055) gives
    // 0.122 / 0.122 = 1. The scalp may stand out by less than a tenth.
    const outside = scalp.map(([x, y, z]) => Math.hypot(x / 0.092, (y - 0.11) / 0.122, (z - 0.055) / 0.112));
    expect(range(outside).to).toBeLessThan(1.1);
    // The same in two dimensions, with an ellipse that reaches further to the front than to the
    // back. Here the head has to stay 3% inside.
    const underCap = head
      .filter(([, y]) => y > 0.17)
      .map(([x, , z]) => Math.hypot(x / 0.09, (z - 0.047) / (z > 0.047 ? 0.129 : 0.095)));
    expect(range(underCap).to).toBeLessThan(0.97);
  });

  test("eyes look out of open lids, under a forehead that carries brows", () => {
    const inFront = (x: number, y: number) => surfaceDepth(standing.head, x, y);
    standing.eyeCenters.forEach(([x, y, z], i) => {
      // Both eyes are held to one place, mirrored by the sign of x, with 2 mm to spare.
      expect(Math.hypot(Math.abs(x) - 0.032, y - 0.119, z - 0.131)).toBeLessThan(0.002);
      expect(Math.sign(x)).toBe(i === 0 ? 1 : -1);
      const iris = z + 0.0108;
      // Skin in front of the iris at its middle or 5 mm to either side would mean a lid that is
      // closed too far.
      for (const aside of [-0.005, 0, 0.005]) expect(inFront(x + aside, y)).toBeLessThan(iris);
      // The upper lid lies over the eyeball, not behind it.
      expect(inFront(x, y + 0.0065)).toBeGreaterThan(iris - 0.001);
      expect(inFront(x, y + 0.016)).toBeGreaterThan(z);
    });
  });

  test("names and ties reach the cloth they are printed on", () => {
    for (const people of [standing, seated]) {
      // Measured down from the head, so one rule serves both poses: for the standing driver it is
      // 1.57 - 0.158 = 1.412.
      const height = people.headPosition[1] - 0.158;
      const band = points(people.suit).filter(([x, y]) => Math.abs(x) < 0.1 && Math.abs(y - height) < 0.02);
      const depth = range(band.map(([, , z]) => z));
      expect(depth.from).toBeGreaterThan(-0.2);
      expect(depth.from).toBeLessThan(0);
      // The seated suit is held only to the limits at its back.
      if (people === standing) expect(depth.to).toBeLessThan(0.26);
    }
    const chest = points(standing.officialBody).filter(([x, y]) => Math.abs(x) < 0.05 && y > 1.3 && y < 1.5);
    expect(range(chest.map(([, , z]) => z)).to).toBeLessThan(0.27);
  });
});

test.each([
  ["crowdDetailed", 700],
  ["crowdDetailedHead", 300],
  ["crowdSimple", 100],
  ["crowdSimpleHead", 80],
  ["officialBody", 20_000],
] as const)("%s has at most %i triangles", (name, most) => {
  // The index has three entries for each triangle.
  expect(standing[name].index!.count / 3).toBeLessThanOrEqual(most);
});

test("all files together stay small, and models bring no pictures of their own", () => {
  const files = ["3d", "room", "champagne", "cinematic"].flatMap((scene) =>
    readdirSync(folder(scene)).map((name) => join(folder(scene), name)),
  );
  // The pattern sees the whole path, so a scene folder with one of these words in its name would
  // bring in all its files.
  const ours = files.filter((path) => /people|hair|skin|cap|hand/.test(path));
  const sizes = ours.map((path) => {
    const content = readFileSync(path);
    // A .glb holds its description as plain JSON text, where pictures would be listed under this
    // key.
    if (path.endsWith(".glb")) expect(content.includes('"images"')).toBe(false);
    return content.length;
  });
  expect(sizes.reduce((sum, size) => sum + size, 0)).toBeLessThan(20e6);
});

/** Where the ceremony's hair ends, by the angle from the face. */
function hairline(angle: number): number {
  // Goes from 0 to 1 between two shares of the half turn, level at both ends, and stays there
  // outside them.
  const smooth = (from: number, to: number) => {
    const t = Math.min(1, Math.max(0, (Math.abs(angle) / Math.PI - from) / (to - from)));
    return t * t * (3 - 2 * t);
  };
  // 0.2 over the face, 0.115 at the side and 0.075 at the very back. Three quarters of the way
  // round, the second step is half done: 0.115 - 0.02 = 0.095.
  return 0.2 - 0.085 * smooth(0.24, 0.34) - 0.04 * smooth(0.5, 1);
}

/** The foremost point of a mesh straight ahead of a place on the face. */
function surfaceDepth(geometry: BufferGeometry, x: number, y: number): number {
  // Looks along z at each triangle and asks whether (x, y) lies within it. Where no triangle does,
  // the answer is negative infinity, which passes a "less than" and fails a "greater than".
  const { array } = geometry.getAttribute("position");
  const index = geometry.index!.array;
  let foremost = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < index.length; i += 3) {
    const [a, b, c] = [index[i]! * 3, index[i + 1]! * 3, index[i + 2]! * 3];
    const [bx, by] = [array[b]! - array[a]!, array[b + 1]! - array[a + 1]!];
    const [cx, cy] = [array[c]! - array[a]!, array[c + 1]! - array[a + 1]!];
    // Twice the area as seen from the front, with a sign. Dividing by it cancels the sign, so
    // triangles facing either way count.
    const area = bx * cy - cx * by;
    const toB = ((x - array[a]!) * cy - cx * (y - array[a + 1]!)) / area;
    const toC = (bx * (y - array[a + 1]!) - (x - array[a]!) * by) / area;
    // Written as a negation so that NaN, from a triangle seen edge-on with area 0, is skipped as
    // well. Points on an edge count as inside.
    if (!(toB >= 0 && toC >= 0 && toB + toC <= 1)) continue;
    const z = array[a + 2]! + toB * (array[b + 2]! - array[a + 2]!) + toC * (array[c + 2]! - array[a + 2]!);
    foremost = Math.max(foremost, z);
  }
  return foremost;
}
