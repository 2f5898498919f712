// What a description names around its circuit: buildings, water and other roads, where they lie beside the track.
import type { Place, Surrounding } from "./description";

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

/** In one straight line, as most pit lanes run. */
export const beside = (fromM: number, toM: number, rightM: number): Place[] => [
  [fromM, rightM],
  [toM, rightM],
];

/** Keeps its distance from the track through bends. */
export function alongside(fromM: number, toM: number, rightM: number): Place[] {
  const steps = Math.ceil((toM - fromM) / 60);
  return Array.from({ length: steps + 1 }, (_, i) => [fromM + ((toM - fromM) * i) / steps, rightM]);
}

export const grandstand = (fromM: number, toM: number, rightM: number): Surrounding =>
  building(15, ...beside(fromM, toM, rightM));

/** The garages beside the pit lane, and behind them the teams' yard with two rows of tents. */
export function paddock(fromM: number, toM: number, rightM: number): Surrounding[] {
  const behind = (awayM: number) => rightM + Math.sign(rightM) * awayM;
  const yardM = 100;
  const tents = [34, 70].flatMap((awayM) =>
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
    building(18, ...beside(fromM, toM, rightM)),
    ...tents,
  ];
}

/** Garages in straight rows inside an oval, 96 m from its front straight, which may bend away from them, and the teams' lorries. */
export function infield(fromM: number, toM: number): Surrounding[] {
  const place = (awayM: number, aheadM: number): Place => [0, -96 - awayM, aheadM];
  const lorries = Array.from({ length: Math.floor((toM - fromM) / 13) }, (_, i) => fromM + 6 + i * 13);
  return [
    yard(place(-14, fromM - 20), place(-14, toM + 20), place(105, toM + 20), place(105, fromM - 20)),
    ...[0, 34, 68].map((awayM) => building(14, place(awayM, fromM), place(awayM, toM))),
    ...lorries.map((aheadM) => building(4, place(82, aheadM), place(98, aheadM))),
  ];
}
