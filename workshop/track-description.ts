// How a circuit is described. Each has a file of its own in tracks/, from which everything that maps show is drawn.

export interface Bend {
  /** Degrees turned, positive to the right. */
  turn: number;
  radiusM: number;
  /** A bend without a number is a kink. */
  number?: number;
  name?: string;
}

export interface Straight {
  straightM: number;
  name?: string;
}

export type Section = Bend | Straight;

/** Metres along the lap, then to the right of the centre line, then straight ahead from there. */
export type Place = readonly [atM: number, rightM: number, aheadM?: number];

/** The groups that readers of the scenery know. */
export type SceneryGroup = "pavement" | "glossy" | "water" | "building" | "bridge";

export interface Surrounding {
  group: SceneryGroup | "unused track";
  /** The places are the middle of a band this wide; without a width they are the outline of an area. */
  widthM?: number;
  places: readonly Place[];
}

export interface CircuitDescription {
  id: number;
  /** The same lap under other ids of the simulator: scanned again, with other pits, or with a chicane more or less. */
  alsoIds?: readonly number[];
  name: string;
  lapM: number;
  widthM: number;
  /**
   * Where the lap sets off to on the drawing, which has north at its top: 0 is east, 90 south. Ovals have their front
   * straight at the bottom instead, as on television.
   */
  headingDeg: number;
  /** Where the lap crosses itself, if it does: metres along the lap on the one road and on the other. */
  crossing?: readonly [number, number];
  /** In the direction of the lap, beginning at the start and finish line. */
  sections: readonly Section[];
  /** From where it leaves the track to where it joins it again. */
  pitLane: readonly Place[];
  /** Kerbs and run-off areas come from the corners and need no entry. */
  around: readonly Surrounding[];
}

export const straight = (straightM: number, name?: string): Straight => ({ straightM, name });
export const right = (turn: number, radiusM: number, number?: number, name?: string): Bend => ({
  turn,
  radiusM,
  number,
  name,
});
export const left = (turn: number, radiusM: number, number?: number, name?: string): Bend =>
  right(-turn, radiusM, number, name);

const band =
  (group: Surrounding["group"]) =>
  (widthM: number, ...places: Place[]): Surrounding => ({ group, widthM, places });
export const building = band("building");
export const bridge = band("bridge");
export const river = band("water");
export const road = band("pavement");
export const unusedTrack = band("unused track");
export const lake = (...places: Place[]): Surrounding => ({ group: "water", places });
export const yard = (...places: Place[]): Surrounding => ({ group: "pavement", places });

/** Keeps its distance from the track through bends. */
export function alongside(fromM: number, toM: number, rightM: number): Place[] {
  const steps = Math.ceil((toM - fromM) / 60);
  return Array.from({ length: steps + 1 }, (_, i) => [fromM + ((toM - fromM) * i) / steps, rightM]);
}

export const grandstand = (fromM: number, toM: number, rightM: number): Surrounding =>
  building(15, [fromM, rightM], [toM, rightM]);

/** The garages beside the pit lane, and behind them the teams' yard with so many rows of tents. */
export function paddock(fromM: number, toM: number, rightM: number, rows = 2): Surrounding[] {
  const behind = (awayM: number) => rightM + Math.sign(rightM) * awayM;
  const yardM = 28 + 36 * rows;
  const tents = Array.from({ length: rows }, (_, row) => 34 + 36 * row).flatMap((awayM) =>
    Array.from({ length: Math.floor((toM - fromM) / 26) }, (_, i) => fromM + 13 + i * 26).map((atM) =>
      building(17, [atM, behind(awayM)], [atM, behind(awayM + 13)]),
    ),
  );
  return [
    yard(
      [fromM - 20, behind(-9)],
      [toM + 20, behind(-9)],
      [toM + 20, behind(yardM)],
      [fromM - 20, behind(yardM)],
    ),
    building(18, [fromM, rightM], [toM, rightM]),
    ...tents,
  ];
}

/** Garages in straight rows inside an oval, whose front straight may bend away from them, and the teams' lorries. */
export function infield(fromM: number, toM: number, leftM: number, atM = 0): Surrounding[] {
  const place = (awayM: number, aheadM: number): Place => [atM, -leftM - awayM, aheadM];
  const lorries = Array.from({ length: Math.floor((toM - fromM) / 13) }, (_, i) => fromM + 6 + i * 13);
  return [
    yard(place(-14, fromM - 20), place(-14, toM + 20), place(105, toM + 20), place(105, fromM - 20)),
    ...[0, 34, 68].map((awayM) => building(14, place(awayM, fromM), place(awayM, toM))),
    ...lorries.map((aheadM) => building(4, place(82, aheadM), place(98, aheadM))),
  ];
}

/** A small oval inside a large one, between two distances to the left of the start line. */
export function ovalWithin(straightM: number, fromLeftM: number, toLeftM: number): Surrounding {
  const halfM = straightM / 2;
  const endM = halfM + (toLeftM - fromLeftM) / 2;
  const middleM = (fromLeftM + toLeftM) / 2;
  const round: Place[] = [
    [0, -fromLeftM, -halfM],
    [0, -fromLeftM, halfM],
    [0, -middleM, endM],
    [0, -toLeftM, halfM],
    [0, -toLeftM, -halfM],
    [0, -middleM, -endM],
  ];
  return unusedTrack(9, ...round, round[0]!);
}

/** For layouts that share roads: one after the other, with their corners numbered anew. */
export function inLapOrder(...parts: readonly Section[][]): Section[] {
  let number = 0;
  return parts
    .flat()
    .map((section) => (isBend(section) && section.number ? { ...section, number: ++number } : section));
}

export function isBend<Any extends Section>(section: Any): section is Any & Bend {
  return "turn" in section;
}
