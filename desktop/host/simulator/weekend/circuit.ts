// The circuit of the simulated weekend, if nobody asks for another. Cars drive it, and the workshop draws its track map,
// from this one list.

export interface Straight {
  straightM: number;
  name?: string;
}

export interface Corner {
  /** Degrees turned, positive to the right. */
  turn: number;
  /** Metres from the centre line to the corner's middle. */
  radiusM: number;
  number?: number;
  name?: string;
}

export type CircuitSection = Straight | Corner;

export interface Circuit {
  trackId: number;
  name: string;
  displayName: string;
  shortName: string;
  configuration: string;
  city: string;
  country: string;
  latitudeDeg: number;
  longitudeDeg: number;
  /** If anybody knows it. */
  altitudeM?: number;
  turns: number;
  isOval: boolean;
  /** What holds a car in a corner: metres a second squared, and how much more for each of its speed squared. */
  grip: { tyres: number; downforce: number };
  /** In the direction of the lap, beginning at the start and finish line; the list ends where it began. */
  sections: readonly CircuitSection[];
  /** Metres from the line: negative before it. All stalls lie behind it, so an in lap ends in the pit lane. */
  pitLane: PitLane;
}

export interface PitLane {
  entryM: number;
  firstStallM: number;
  lastStallM: number;
  exitM: number;
  speedKmh: number;
}

const SECTIONS: readonly CircuitSection[] = [
  { straightM: 422.2, name: "Reta da Feira" },
  { turn: 78, radiusM: 38, number: 1, name: "Moinho" },
  { straightM: 99 },
  { turn: -56, radiusM: 64, number: 2, name: "Lagar" },
  { straightM: 241.3 },
  { turn: 52, radiusM: 170, number: 3, name: "Encosta" },
  { straightM: 131.2 },
  { turn: 80, radiusM: 82, number: 4, name: "Mirante" },
  { straightM: 788.6, name: "Reta do Rio" },
  { turn: 112, radiusM: 28, number: 5, name: "Ponte Velha" },
  { straightM: 132.1 },
  { turn: -96, radiusM: 46, number: 6, name: "Azenha" },
  { straightM: 187.6 },
  { turn: -34, radiusM: 220, number: 7, name: "Pinhal" },
  { straightM: 253 },
  { turn: 60, radiusM: 80, number: 8, name: "Eira" },
  { straightM: 75.9 },
  { turn: 84, radiusM: 50, number: 9, name: "Celeiro" },
  { straightM: 493.7, name: "Reta das Vinhas" },
  { turn: -104, radiusM: 62, number: 10, name: "Ferradura" },
  { straightM: 138.1 },
  { turn: 118, radiusM: 58, number: 11, name: "Forno" },
  { straightM: 218.4 },
  { turn: 48, radiusM: 110, number: 12, name: "Capela" },
  { straightM: 139.3 },
  { turn: 18, radiusM: 420, number: 13, name: "Portão" },
  { straightM: 401.1, name: "Reta da Feira" },
];

export const CIRCUIT = Object.freeze({
  trackId: 9001,
  name: "valdoura gp",
  displayName: "Circuito de Valdoura",
  shortName: "Valdoura",
  configuration: "Grande Prémio",
  city: "Valdoura",
  country: "Portugal",
  latitudeDeg: 40.9,
  longitudeDeg: -7.6,
  altitudeM: 512,
  widthM: 14,
  turns: 13,
  isOval: false,
  grip: { tyres: 24, downforce: 0 },
  sections: SECTIONS,
  pitLane: { entryM: -270, firstStallM: 25, lastStallM: 265, exitM: 310, speedKmh: 80 },
});

export function isCorner(section: CircuitSection): section is Corner {
  return "turn" in section;
}

export function sectionLengthM(section: CircuitSection): number {
  return isCorner(section) ? (Math.abs(section.turn) * Math.PI * section.radiusM) / 180 : section.straightM;
}

export function lapLengthM({ sections }: Pick<Circuit, "sections">): number {
  return sections.reduce((sum, section) => sum + sectionLengthM(section), 0);
}

export const LAP_LENGTH_M = lapLengthM(CIRCUIT);
