// The bridge on which a lap passes over itself, and the banks of earth that its road climbs on.

import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
} from "three";
import { smoothstep } from "../scene/numbers";
import type { BarrierCourse } from "./barrier-course";
import { type Bridge, carriesRoad, FLOOR_M } from "./bridges";
import { painted } from "./clearance";
import { type CoverWithLand, traceRing } from "./ground";
import { BRIDGE_M, type Overpass } from "./overpass";
import { ribbon } from "./surface";
import { type GroundPoint, smoothed, type TrackModel } from "./track";
import { addSurface, HEIGHTS, type Venue } from "./venue";

interface Place extends GroundPoint {
  y: number;
}

/** From the foot on the left over both shoulders to the foot on the right. */
type Section = [Place, Place, Place, Place];
/** Its corners in turn, beginning anywhere. */
type Face = [Place, Place, Place, Place];

export interface Earthworks {
  /** Each of them climbs to a bridge, or comes down from one. */
  banks: Section[][];
  /** Those of other roads than the lap's. */
  ramps: Section[][];
  /** Both ends of the bridge on which the lap passes over itself. */
  deck?: [Section, Section];
}

const EVERY_M = 4;
const RAMP_M = 88;
/** Metres to the side for each metre down. */
const SLOPE = 1.9;
/** Behind the barrier. */
const SHOULDER_M = 0.9;
/** From the lower road's edge to the walls that carry the bridge, and from them to its piers. */
const WALL_M = 4.6;
const PIER = { size: 0.8, fromWall: 0.5, count: 4 };
const DECK_M = 1;
/** The bridge's ends run along the lower road; further away, the banks lie square to their own road again. */
const SLANTED_M = 80;
/** Below what is painted on it, so that nothing flickers. */
const COVER_M = 0.2;
/** The drawing's pixels would show along its edges. */
const EVEN_M = 8;
const BEFORE_SURFACES = -2000;
const CONCRETE = "#85868a";
const TARMAC = "#2c2d31";

export function planEarthworks(
  track: TrackModel,
  courses: readonly BarrierCourse[],
  bridges: readonly Bridge[],
): Earthworks {
  const ramps = bridges.filter(carriesRoad).flatMap(rampsOf);
  const own = track.overpass && banksOfLap(track, track.overpass, courses);
  if (!own) return { banks: ramps, ramps };
  return { banks: [...own, ...ramps], ramps, deck: [own[0].at(-1)!, own[1][0]!] };
}

/** Straight on from both ends of the bridge. */
function rampsOf({ middle, direction, from, to, widthM }: Bridge): Section[][] {
  const half = widthM / 2 + SHOULDER_M;
  const sectionAt = (along: number, height: number): Section => {
    const place = (left: number, y: number): Place => ({
      x: middle.x + along * direction.x + left * direction.z,
      y,
      z: middle.z + along * direction.z - left * direction.x,
    });
    const foot = half + SLOPE * height;
    return [place(foot, 0), place(half, height), place(-half, height), place(-foot, 0)];
  };
  const steps = Array.from({ length: RAMP_M / EVERY_M + 1 }, (_, i) => i * EVERY_M);
  const heightAfter = (away: number) => FLOOR_M * smoothstep(RAMP_M, 0, away);
  return [
    [...steps].reverse().map((away) => sectionAt(from - away, heightAfter(away))),
    steps.map((away) => sectionAt(to + away, heightAfter(away))),
  ];
}

function banksOfLap(
  track: TrackModel,
  { overM, slant, stretch }: Overpass,
  courses: readonly BarrierCourse[],
): [Section[], Section[]] {
  const { halfW, height } = track;
  const fromCrossing = (halfW + WALL_M) * stretch;
  const shoulder = (s: number, side: -1 | 1) => {
    const barrier = courses.find((course) => course.side === side)!.barrier[track.index(s)]!;
    return side * ((barrier || halfW) + SHOULDER_M);
  };
  const sectionAt = (away: number): Section => {
    const middle = overM + away;
    const slanted = slant * smoothstep(fromCrossing + SLANTED_M, fromCrossing, Math.abs(away));
    const place = (offset: number, isFoot: boolean): Place => {
      const s = middle + slanted * offset;
      return { ...track.point(s, offset), y: isFoot ? 0 : track.heightAt(s) };
    };
    const reach = SLOPE * track.heightAt(middle);
    const [right, left] = [shoulder(middle, -1), shoulder(middle, 1)];
    return [place(left + reach, true), place(left, false), place(right, false), place(right - reach, true)];
  };
  const bank = (direction: -1 | 1) => {
    const sections: Section[] = [];
    for (let away = fromCrossing; ; away += EVERY_M) {
      sections.push(sectionAt(direction * away));
      if (height[track.index(overM + direction * away)] === 0) break;
    }
    return direction < 0 ? sections.reverse() : sections;
  };
  return [bank(-1), bank(1)];
}

/** Tells whether the ground is covered there. */
export function onBanks(track: TrackModel, { banks }: Earthworks): (x: number, z: number) => boolean {
  if (banks.length === 0) return () => false;
  return painted(track, (pen) => {
    for (const bank of banks) {
      pen.beginPath();
      traceRing(pen, [...bank.map((section) => section[0]), ...bank.map((section) => section[3]).reverse()]);
      pen.fill();
    }
  });
}

export function buildEarthworks(
  venue: Venue,
  { banks, ramps, deck }: Earthworks,
  courses: readonly BarrierCourse[],
  coverWithLand: CoverWithLand,
  isPaved: (x: number, z: number) => boolean,
): void {
  const { scene, track, dayTint } = venue;
  if (banks.length === 0) return;
  const floor = deck ? facesOf(deck, [1, 2]) : [];
  scene.add(hideWhatLiesBelow([...banks.flatMap((bank) => facesOf(bank)), ...floor]));

  const earth = geometryOf(banks.flatMap((bank) => facesOf(bank)));
  addSurface(scene, coverWithLand(earth), HEIGHTS.bank);
  const road = dayTint(new MeshStandardMaterial({ color: TARMAC, roughness: 0.9 }), 2.6);
  const roads = [...ramps.flatMap((ramp) => facesOf(ramp, [1, 2])), ...floor];
  addSurface(scene, new Mesh(geometryOf(roads), road), HEIGHTS.inactive);
  if (ramps.length > 0)
    addSurface(scene, coverWithLand(geometryOf(groundBetween(ramps))), HEIGHTS.underBridge);
  const concrete = new MeshStandardMaterial({ color: CONCRETE, roughness: 0.9, side: DoubleSide });
  const faces = [...banks.map(endWall), ...(deck ? [...edgesOf(deck), ...piersOf(track)] : [])];
  const walls = new Mesh(geometryOf(faces), dayTint(concrete, 1.7));
  walls.castShadow = walls.receiveShadow = true;
  scene.add(walls);
  if (deck) paveRunOffs(venue, courses, isPaved);
}

/** Surfaces are painted one over the other, whatever their height, so the road below would shine through. */
function hideWhatLiesBelow(faces: readonly Face[]): Mesh {
  const unseen = new MeshBasicMaterial({ colorWrite: false, shadowSide: DoubleSide });
  const cover = new Mesh(geometryOf(faces).translate(0, -COVER_M, 0), unseen);
  cover.renderOrder = BEFORE_SURFACES;
  cover.castShadow = true;
  return cover;
}

/** Between neighbouring columns of the sections: all of them, unless others are asked for. */
function facesOf(sections: readonly Section[], [first, last] = [0, 3]): Face[] {
  return sections.slice(1).flatMap((next, i) => {
    const here = sections[i]!;
    return Array.from({ length: last! - first! }, (_, k): Face => {
      const [left, right] = [first! + k, first! + k + 1];
      return [here[left]!, here[right]!, next[right]!, next[left]!];
    });
  });
}

/** From the ramp that leads to a bridge to the one that comes down from it. */
function groundBetween(ramps: readonly Section[][]): Face[] {
  return ramps.flatMap((ramp, i): Face[] => {
    const next = ramps[i + 1];
    if (i % 2 === 1 || !next) return [];
    const [start, end] = [ramp.at(-1)!, next[0]!];
    const onGround = (place: Place) => ({ ...place, y: 0 });
    return [[onGround(start[0]), onGround(start[3]), onGround(end[3]), onGround(end[0])]];
  });
}

/** Below the bridge that the bank leads to. */
function endWall(bank: readonly Section[]): Face {
  const [first, last] = [bank[0]!, bank.at(-1)!];
  const [left, leftTop, rightTop, right] = first[1].y > last[1].y ? first : last;
  return [left, right, lower(rightTop, DECK_M / 2), lower(leftTop, DECK_M / 2)];
}

function edgesOf([start, end]: readonly [Section, Section]): Face[] {
  return ([1, 2] as const).map((side) => [
    lower(start[side], DECK_M),
    lower(end[side], DECK_M),
    end[side],
    start[side],
  ]);
}

function lower(place: Place, byM: number): Place {
  return { ...place, y: place.y - byM };
}

function piersOf(track: TrackModel): Face[] {
  const { underM, stretch } = track.overpass!;
  const { count, size, fromWall } = PIER;
  const reach = track.halfW * stretch;
  return [-1, 1].flatMap((side) =>
    Array.from({ length: count }, (_, i) => underM + reach * ((2 * i) / (count - 1) - 1)).flatMap((s) => {
      const offset = side * (track.halfW + WALL_M - fromWall);
      const corners = [
        [-1, -1],
        [1, -1],
        [1, 1],
        [-1, 1],
      ].map(([ahead, left]) => track.point(s + (ahead! * size) / 2, offset + (left! * size) / 2));
      return corners.map((corner, k): Face => {
        const next = corners[(k + 1) % 4]!;
        const top = BRIDGE_M - DECK_M;
        return [
          { ...corner, y: 0 },
          { ...next, y: 0 },
          { ...next, y: top },
          { ...corner, y: top },
        ];
      });
    }),
  );
}

/** The drawings' paved areas lie on the ground, below the banks. */
function paveRunOffs(
  { scene, track, dayTint }: Venue,
  courses: readonly BarrierCourse[],
  isPaved: (x: number, z: number) => boolean,
): void {
  const { n, step, halfW, height } = track;
  const tarmac = dayTint(new MeshStandardMaterial({ color: TARMAC, roughness: 0.92 }), 2.6);
  for (const side of [-1, 1]) {
    const { barrier } = courses.find((course) => course.side === side)!;
    const edge = new Float64Array(n).fill(halfW);
    for (let i = 0; i < n; i++) {
      const isPavedAt = (away: number) => {
        const { x, z } = track.point(i * step, side * away);
        return isPaved(x, z);
      };
      while (height[i]! > 0 && edge[i]! < barrier[i]! - 1 && isPavedAt(edge[i]! + 1)) edge[i]!++;
    }
    const even = smoothed(edge, EVEN_M / step, 2);
    const band = ribbon(track, {
      from: () => side * halfW,
      to: (sample) => side * even[sample]!,
      y: HEIGHTS.paved,
      mask: even.map((away) => Number(away > halfW)),
    });
    addSurface(scene, new Mesh(band, tarmac), HEIGHTS.paved);
  }
}

function geometryOf(faces: readonly Face[]): BufferGeometry {
  const positions = faces.flatMap((face) =>
    [0, 1, 2, 0, 2, 3].flatMap((corner) => {
      const { x, y, z } = face[corner]!;
      return [x, y, z];
    }),
  );
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new Float32BufferAttribute(positions, 3));
  geometry.computeVertexNormals();
  return geometry;
}
